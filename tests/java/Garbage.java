import com.quentacore.UserParamsGrefHelper;
import java.lang.ref.Reference;
import java.lang.reflect.Field;
import java.util.Map;
import java.util.concurrent.TimeUnit;
import java.util.function.BooleanSupplier;

/** Makes the collector and the finaliser do now what they would do some time. */
final class Garbage {
    /** The finaliser may be waiting for a worker, on a busy machine. */
    private static final long PATIENCE_NANOS = TimeUnit.SECONDS.toNanos(60);

    private Garbage() {}

    static void collect() {
        System.gc();
        System.runFinalization();
    }

    static void collectUntil(String what, BooleanSupplier done) {
        long start = System.nanoTime();
        while (!done.getAsBoolean()) {
            if (System.nanoTime() - start > PATIENCE_NANOS) {
                throw new AssertionError("Never came about: " + what);
            }
            collect();
        }
    }

    static void assertCollected(String what, Reference<?> reference) {
        collectUntil(what + " is collected", () -> reference.get() == null);
    }

    /** How many objects of the application the library holds on ink. */
    static int userParamsCount() {
        try {
            Field objects = UserParamsGrefHelper.class.getDeclaredField("objects");
            objects.setAccessible(true);
            return ((Map<?, ?>) objects.get(null)).size();
        } catch (ReflectiveOperationException failure) {
            throw new AssertionError(failure);
        }
    }
}
