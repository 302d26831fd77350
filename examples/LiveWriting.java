// Somebody writes three words with a pen, and strikes one out. The argument is the build's folder.

import com.quentacore.*;
import java.io.*;
import java.util.*;

public class LiveWriting {
    /** Is told of every change, on the input method's own thread. */
    static class Page extends InputMethodListener {
        @Override
        public void configured(InputMethod writing, int error) {
            if (error != InputMethod.Error.None) {
                System.err.println(writing.errorString());
            }
        }

        @Override
        public void update(InputMethod writing) {
            InkField field = writing.field();
            int waiting = field.pendingStrokes().size();
            System.out.println("  \"" + field.selectedLabel() + "\""
                    + (waiting == 0 ? "" : " and " + waiting + " strokes to read"));
        }

        // A gesture does its usual edit unless its callback does something else.
        @Override
        public void eraseGesture(InputMethod writing, InkRange range) {
            System.out.println("Struck out " + range.rangeCount() + " strokes");
            super.eraseGesture(writing, range);
        }
    }

    public static void main(String[] arguments) throws IOException {
        String build = arguments[0];
        CursiveInputMethod writing = new CursiveInputMethod("example");
        writing.setListener(new Page());

        InputMethodConfig config = new InputMethodConfig();
        config.addResourceDir(build + "/resources");
        config.addResource("en_US-ak-cur.res");
        config.setFreezeTimeout(250); // ms: after that the words are settled, and it is idle
        writing.setConfig(config);
        if (writing.failed()) {
            System.exit(1);
        }

        Scanner pen = pen(build, "write hello \nwrite dear \nwrite world\nstrike 1\n");
        while (pen.hasNextLine()) {
            draw(writing, pen.nextLine());
            writing.waitIdle();
        }

        String text = writing.field().selectedLabel();
        writing.delete(); // with a listener it is never collected
        System.out.println("What stays: " + text);
        System.exit(text.equals("hello world") ? 0 : 1);
    }

    /** The ink is "x y x y ...;" for each stroke. */
    static void draw(InputMethod writing, String ink) {
        for (String stroke : ink.split(";")) {
            String[] xy = stroke.split(" ");
            writing.penDown();
            for (int i = 0; i < xy.length; i += 2) {
                writing.penMove(new Point(Float.parseFloat(xy[i]), Float.parseFloat(xy[i + 1])));
            }
            writing.penUp();
        }
    }

    /** A desk has no pen: a small program gives one line of ink for each step. */
    static Scanner pen(String build, String steps) throws IOException {
        Process program = new ProcessBuilder(build + "/examples/printink", "en_US-ak-cur").start();
        try (OutputStream input = program.getOutputStream()) {
            input.write(steps.getBytes("UTF-8"));
        }
        return new Scanner(program.getInputStream(), "UTF-8");
    }
}
