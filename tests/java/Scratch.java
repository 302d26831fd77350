import java.io.File;
import java.io.IOException;
import java.io.UncheckedIOException;
import java.nio.file.Files;
import java.util.concurrent.atomic.AtomicInteger;

/** Files of this VM's own, which go when it ends. */
final class Scratch {
    private static final AtomicInteger count = new AtomicInteger();
    private static final File folder;

    static {
        try {
            folder = Files.createTempDirectory("scratch").toFile();
        } catch (IOException failure) {
            throw new UncheckedIOException(failure);
        }
        Runtime.getRuntime().addShutdownHook(new Thread(() -> remove(folder)));
    }

    private Scratch() {}

    /** Where nothing is yet. */
    static String path(String ending) {
        return new File(folder, count.incrementAndGet() + ending).getPath();
    }

    private static void remove(File file) {
        File[] children = file.listFiles();
        for (File child : children == null ? new File[0] : children) {
            remove(child);
        }
        file.delete();
    }
}
