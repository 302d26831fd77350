import com.quentacore.UserParamsGrefHelper;
import java.lang.ref.Reference;
import java.lang.reflect.Field;
import java.util.Map;
import java.util.function.BooleanSupplier;

/** Makes the collector and the finaliser do now what they would do some time. */
final class Garbage {
    private static final int ROUNDS = 200;

    private Garbage() {}

    static void collect() {
        System.gc();
        System.runFinalization();
    }

    static void collectUntil(String what, BooleanSupplier done) {
        for (int round = 0; !done.getAsBoolean(); round++) {
            if (round == ROUNDS) {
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
