import java.io.IOException;
import java.io.UncheckedIOException;
import java.nio.file.Files;
import java.nio.file.Paths;
import java.util.Locale;

/** Times and sizes for the Java benchmarks; each printed line ends with its target. */
final class Measure {
    private static final int BATCHES = 15;

    private Measure() {}

    /** Of the quickest batch: the first ones warm up, and others may meet a busy machine. */
    static double nanosEach(int callsInBatch, Runnable call) {
        long best = Long.MAX_VALUE;
        for (int batch = 0; batch < BATCHES; batch++) {
            long start = System.nanoTime();
            for (int i = 0; i < callsInBatch; i++) {
                call.run();
            }
            best = Math.min(best, System.nanoTime() - start);
        }
        return (double) best / callsInBatch;
    }

    /** A number of the process's status, such as "Threads", or "VmRSS" in kB. */
    static long status(String name) {
        try {
            return Files.readAllLines(Paths.get("/proc/self/status")).stream()
                    .filter(line -> line.startsWith(name + ":"))
                    .mapToLong(line -> Long.parseLong(line.replaceAll("\\D", ""))).sum();
        } catch (IOException failure) {
            throw new UncheckedIOException(failure);
        }
    }

    static void print(String name, double value, String unit, String target) {
        System.out.printf(Locale.ROOT, "%-44s %10.1f %-8s target: %s%n", name, value, unit, target);
    }
}
