// Somebody writes three words with a pen, and strikes one out.
//
// `Pen`, in tests/java, stands in for a device's pen, and knows the folder of the build. The exit
// status tells run.sh whether all went as expected: an application needs neither.

import com.quentacore.*;

public class LiveWriting {
    /** Is told of every change, on the input method's own thread. */
    static class Page extends InputMethodListener {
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

    public static void main(String[] arguments) {
        CursiveInputMethod writing = new CursiveInputMethod("example");
        writing.setListener(new Page());

        InputMethodConfig config = new InputMethodConfig();
        config.addResource(Pen.BUILD + "/resources/en_US-ak-cur.res");
        config.setFreezeTimeout(250); // ms: after that the words are settled, and it is idle
        writing.setConfig(config);
        if (writing.failed()) {
            throw new IllegalStateException(writing.errorString());
        }

        String[] steps = {"write hello ", "write dear ", "write world", "strike 1"};
        for (Pen.Ink ink : Pen.write(Pen.CURSIVE, steps)) {
            for (Path stroke : ink.strokes) {
                writing.penDown();
                for (int i = 0; i < stroke.elementCount(); i++) {
                    writing.penMove(stroke.elementAt(i));
                }
                writing.penUp();
            }
            writing.waitIdle();
        }

        String text = writing.field().selectedLabel();
        writing.delete(); // with a listener it is never collected
        System.out.println("What stays: " + text);
        System.exit(text.equals("hello world") ? 0 : 1);
    }
}
