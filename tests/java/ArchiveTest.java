import static org.junit.Assert.*;

import com.quentacore.*;
import java.io.File;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Paths;
import java.util.*;
import org.junit.Test;
import org.junit.function.ThrowingRunnable;

/** Ink is stored, with the application's objects on it, and comes back. */
public class ArchiveTest {
    /** The objects are texts. */
    private static class Keeper extends InkItemUserParamsListener {
        @Override
        public Object createUserParamsFrom(InkItem source, InkItem derived, int firstPoint,
                Transform transform) {
            return source.getUserParams();
        }

        @Override
        public byte[] fromUserParamsToBytes(InkItem item, Object userParams) {
            return ((String) userParams).getBytes(StandardCharsets.UTF_8);
        }

        @Override
        public Object fromBytesToUserParams(InkItem item, byte[] bytes) {
            return new String(bytes, StandardCharsets.UTF_8);
        }
    }

    private static InkField written(InkItemUserParamsListener listener) {
        InputMethod inputMethod = Pen.cursive(null);
        int number = 0;
        for (Path stroke : Pen.write(Pen.CURSIVE, "write hello world").get(0).strokes) {
            Pen.trace(inputMethod, stroke);
            inputMethod.penUpWithUserParams("stroke " + number++, listener);
        }
        inputMethod.waitIdle();
        InkField field = inputMethod.field();
        inputMethod.delete();
        return field;
    }

    private static byte[] bytesOf(InkField field) {
        Archive archive = new Archive();
        archive.writeInkField(field);
        return archive.getBytes();
    }

    private static String describe(InkField field) {
        StringBuilder text = new StringBuilder(field.selectedLabel());
        for (InkItem item : field.items()) {
            Path path = item.path();
            text.append(';').append(item.getUserParams());
            for (int i = 0; i < path.elementCount(); i++) {
                text.append(' ').append(path.elementAt(i).x()).append(path.elementAt(i).y());
            }
        }
        return text.toString();
    }

    /** The second process: reads the first file as bytes, and the second as a file. */
    public static void main(String[] paths) throws Exception {
        Archive bytes = new Archive(Files.readAllBytes(Paths.get(paths[0])));
        System.out.println(describe(bytes.readInkField(new Keeper())));
        Archive file = new Archive(true, new KxString(paths[1]));
        System.out.println(describe(file.readInkField(new Keeper())));
    }

    @Test
    public void anotherProcessGetsTextInkAndObjectsBack() throws Exception {
        InkField field = written(new Keeper());
        String expected = describe(field);
        assertTrue(expected, expected.startsWith("hello world;") && expected.contains(";stroke 0 "));
        String bytes = Scratch.path(".bytes");
        String file = Scratch.path(".ink");
        Files.write(Paths.get(bytes), bytesOf(field));
        new Archive(false, new KxString(file)).writeInkField(field);

        assertEquals(Arrays.asList(expected, expected),
                Pen.runJava("ArchiveTest", bytes, file));
        assertFalse(describe(new Archive(bytesOf(field)).readInkField(null)).contains("stroke"));
    }

    @Test
    public void whatCanNotBeReadOrWrittenIsAnException() {
        byte[] bytes = bytesOf(Samples.field());
        KxString full = new KxString("/dev/full");
        Archive missing = new Archive(true, new KxString(Scratch.path(".ink")));
        InkField kept = InkField.fromLabel("kept");
        ThrowingRunnable[] failing = {
            () -> new Archive(Arrays.copyOf(bytes, bytes.length - 1)).readInkField(null),
            () -> new Archive(Arrays.copyOf(bytes, bytes.length / 2)).writeInkField(kept),
            () -> new Archive(new byte[3]).readInt(null),
            () -> missing.readSegment(null),
            () -> new Archive(false, full).writeInkField(Samples.field()),
            () -> new Archive(false, full).writeInkItem(Samples.stroke()),
            () -> new Archive(false, full).writeInt(1),
        };
        for (ThrowingRunnable transfer : failing) {
            assertEquals(RuntimeException.class, assertThrows(Exception.class, transfer).getClass());
        }
        assertEquals("kept", kept.selectedLabel());
    }

    @Test
    public void aListenerThatThrowsEndsTheTransferWithItsException() {
        InkField field = written(new Keeper());
        Archive archive = new Archive(bytesOf(field));
        assertThrows(IllegalStateException.class, () -> archive.readInkField(new Keeper() {
            @Override
            public Object fromBytesToUserParams(InkItem item, byte[] bytes) {
                throw new IllegalStateException();
            }
        }));
    }

    @Test
    public void valuesComeBackInTheirOrderAndTheArchiveDecidesTheDirection() {
        Archive out = new Archive();
        out.writeInt(-7);
        assertEquals(0, out.readInt(null));
        out.writeInkItem(Samples.stroke());
        new Archive(out).writeSegment(Samples.field().topLevelSegment());
        assertEquals(out.getByteCount(), out.getBytes().length);
        assertNotEquals(out, new Archive());

        Archive in = new Archive(out.getBytes());
        assertEquals(-7, in.readInt(null));
        in.writeInt(1);
        assertEquals(Samples.stroke(), in.readInkItem(null));
        assertEquals("a", in.readSegment(null).selectedCandidate().label());
        assertEquals(0, in.getBytes().length);
        assertEquals(0, new Archive(0L).getVersion());
    }

    @Test
    public void theFinaliserMayCloseAFileThatIsBeingWritten() throws Exception {
        for (int round = 0; round < 50; round++) {
            Archive archive = new Archive(false, new KxString(Scratch.path(".ink")));
            Thread closer = new Thread(new Archive(archive)::delete);
            closer.start();
            assertThrows(RuntimeException.class, () -> {
                while (true) {
                    archive.writeInt(1);
                }
            });
            closer.join();
        }
    }

    @Test
    public void anInkTestFileIsWrittenAndReadAgain() {
        InkField field = written(null);
        ItfWriter writer = new ItfWriter();
        writer.setField(field, "greeting");
        writer.setConfig(Pen.config(Pen.CURSIVE), "greeting");
        writer.setComment("in a hurry", "greeting");
        writer.write(Scratch.path("") + File.separator + "nowhere.itf");
        assertEquals(ItfWriter.Error.CannotCreateFile, writer.errorCode());
        String path = Scratch.path(".itf");
        writer.write(path);
        assertFalse(writer.errorString(), writer.failed());

        ItfReader reader = new ItfReader(path);
        assertFalse(reader.errorString(), reader.failed());
        assertEquals("in a hurry", reader.comment("greeting").trim());
        InputMethod inputMethod = new CursiveInputMethod();
        inputMethod.setConfig(reader.config("greeting"));
        inputMethod.setField(reader.field("greeting"));
        inputMethod.waitReco();
        assertEquals("hello world", inputMethod.field().selectedLabel());
        inputMethod.delete();

        ListString names = reader.fields();
        reader.delete();
        assertEquals(Arrays.asList("greeting"), names);
    }
}
