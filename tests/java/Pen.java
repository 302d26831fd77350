import com.quentacore.*;
import java.io.*;
import java.nio.charset.StandardCharsets;
import java.util.*;

/** Handwriting for input methods, from the pen of the C++ tests. */
final class Pen {
    static final String BUILD = System.getProperty("quenta.build");
    static final String CURSIVE = "en_US-ak-cur";

    /** What one step has written. */
    static final class Ink {
        final List<Path> strokes = new ArrayList<>();

        /** Moves the pen as fast as it goes, and does not wait. */
        void draw(InputMethod inputMethod) {
            for (Path stroke : strokes) {
                trace(inputMethod, stroke);
                inputMethod.penUp();
            }
        }

        /** Each stroke is later than the one before. */
        ListInkItem items() {
            ListInkItem items = new ListInkItem();
            for (Path stroke : strokes) {
                items.add(InkItem.createStroke(stroke, new KxTimeStamp(1000L * (items.size() + 1))));
            }
            return items;
        }

        void drawAndWait(InputMethod inputMethod) {
            draw(inputMethod);
            inputMethod.waitIdle();
        }
    }

    private Pen() {}

    /** The steps are those of parts/printink.cpp. */
    static List<Ink> write(String alphabet, String... steps) {
        List<Ink> inks = new ArrayList<>();
        for (String line : run(String.join("\n", steps), BUILD + "/examples/printink", alphabet)) {
            Ink ink = new Ink();
            for (String stroke : line.isEmpty() ? new String[0] : line.split(";")) {
                Path path = new Path();
                String[] numbers = stroke.split(" ");
                for (int i = 0; i < numbers.length; i += 2) {
                    path.lineTo(Float.parseFloat(numbers[i]), Float.parseFloat(numbers[i + 1]));
                }
                ink.strokes.add(path);
            }
            inks.add(ink);
        }
        return inks;
    }

    /** All but the pen up. */
    static void trace(InputMethod inputMethod, Path stroke) {
        inputMethod.penDown();
        for (int i = 0; i < stroke.elementCount(); i++) {
            inputMethod.penMove(stroke.elementAt(i));
        }
    }

    static InputMethodConfig config(String alphabet) {
        InputMethodConfig config = new InputMethodConfig();
        config.addResourceDir(BUILD + "/resources");
        config.addResource(alphabet + ".res");
        // Tests wait for it, so it is the least. But Hebrew words and fractions are read wrongly when
        // they settle half-written, as they would if a busy machine held the pen up for that long.
        config.setFreezeTimeout(alphabet.matches("(he_IL|math).*") ? 1000 : 250);
        return config;
    }

    /** Configured, with this listener or none. */
    static CursiveInputMethod cursive(InputMethodListener listener) {
        CursiveInputMethod inputMethod = new CursiveInputMethod("cursive");
        inputMethod.setListener(listener);
        inputMethod.setConfig(config(CURSIVE));
        return inputMethod;
    }

    /** The lines that another process prints, which runs this class of the tests. */
    static List<String> runJava(String mainClass, String... arguments) {
        List<String> command = new ArrayList<>(Arrays.asList(
                System.getProperty("java.home") + "/bin/java", "-Xcheck:jni", "-Xmx64m",
                "-XX:+UseSerialGC", "-XX:-UsePerfData",
                "-Djava.library.path=" + System.getProperty("java.library.path"),
                "-Dquenta.build=" + System.getProperty("quenta.build"),
                "-cp", System.getProperty("java.class.path"), mainClass));
        command.addAll(Arrays.asList(arguments));
        return run("", command.toArray(new String[0]));
    }

    /** The lines that a program prints for this input. */
    static List<String> run(String input, String... command) {
        try {
            Process program = new ProcessBuilder(command).redirectErrorStream(true).start();
            try (OutputStream stream = program.getOutputStream()) {
                stream.write(input.getBytes(StandardCharsets.UTF_8));
            }
            List<String> lines = new ArrayList<>();
            try (BufferedReader reader = new BufferedReader(
                    new InputStreamReader(program.getInputStream(), StandardCharsets.UTF_8))) {
                reader.lines().forEach(lines::add);
            }
            if (program.waitFor() != 0) {
                throw new AssertionError(command[0] + " failed: " + lines);
            }
            return lines;
        } catch (IOException | InterruptedException failure) {
            throw new AssertionError(failure);
        }
    }
}
