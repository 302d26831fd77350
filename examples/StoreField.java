// Somebody writes two words. The field is kept as bytes, comes back in a new input method, and a
// third word is written into it.
//
// `Pen`, in tests/java, stands in for a device's pen, and knows the folder of the build. The exit
// status tells run.sh whether all went as expected: an application needs neither.

import com.quentacore.*;
import java.util.*;

public class StoreField {
    static InputMethod open(String name) {
        InputMethodConfig config = new InputMethodConfig();
        config.addResource(Pen.BUILD + "/resources/en_US-ak-cur.res");
        config.setFreezeTimeout(250); // ms: after that the words are settled, and it is idle
        InputMethod writing = new CursiveInputMethod(name);
        writing.setConfig(config);
        if (writing.failed()) {
            throw new IllegalStateException(writing.errorString());
        }
        return writing;
    }

    static byte[] store(InkField field) {
        Archive archive = new Archive();
        archive.writeInkField(field);
        return archive.getBytes();
    }

    static InkField restore(byte[] bytes) {
        return new Archive(bytes).readInkField(null); // null: the ink has no objects of ours on it
    }

    public static void main(String[] arguments) {
        List<Pen.Ink> ink = Pen.write(Pen.CURSIVE, "write hello dear ", "write world");
        InputMethod yesterday = open("yesterday");
        ink.get(0).drawAndWait(yesterday);
        byte[] bytes = store(yesterday.field());
        System.out.println("Written:    " + yesterday.field().selectedLabel());
        System.out.println("Stored in   " + bytes.length + " bytes");

        try {
            restore(Arrays.copyOf(bytes, bytes.length - 1));
            System.exit(1);
        } catch (RuntimeException refusal) {
            System.out.println("With one byte missing: " + refusal.getMessage());
        }

        InputMethod today = open("today");
        today.setField(restore(bytes));
        today.waitIdle();
        System.out.println("Restored:   " + today.field().selectedLabel());

        ink.get(1).drawAndWait(today);
        String text = today.field().selectedLabel();
        System.out.println("Written on: " + text);
        System.exit(text.equals("hello dear world") ? 0 : 1);
    }
}
