import static org.junit.Assert.*;

import com.quentacore.*;
import java.lang.reflect.*;
import java.util.*;
import org.junit.Test;

/** Calls values and ink at random, with odd arguments and with what earlier calls gave. */
public class RandomCallsTest {
    private static final int CALLS = Integer.getInteger("quenta.calls", 60000);
    private static final int KEPT_OF_A_CLASS = 12;
    private static final int LONGEST_PATH = 1000; // some operations compare all points with all
    /** Where a number is an amount of memory or work, a huge one is a wish and no fault. */
    private static final String AMOUNTS =
            "repeated|createStringHolder|number|setGuidelines|native_add|add|path";

    private static final Class<?>[] classes = {
        Char.class, KxString.class, StringUtils.class, Point.class, Rect.class, Transform.class,
        Color.class, Path.class, KxTimeStamp.class, IntegerRange.class, InkLocation.class,
        InkItem.class, ItemRange.class, InkRange.class, Candidate.class, Segment.class,
        InkLayout.class, InkTag.class, InkField.class, ListInt.class, ListRect.class,
        ListIntegerRange.class, ListInkLocation.class, ListInkItem.class, ListItemRange.class,
        ListSegment.class, ListInkField.class, ListFloat.class, com.quentacore.Formatter.class,
        Brush.class, ParameterizedBrush.class, Stroke.class, ArcPrimitive.class,
        LinePrimitive.class, GeometryUserParams.class,
    };
    private static final int[] smallInts = {-1, 0, 0, 1, 1, 2, 2, 3, 4, 7, 9, 26, 100};
    private static final long[] hugeNumbers =
            {Integer.MIN_VALUE, Integer.MAX_VALUE, Long.MIN_VALUE, Long.MAX_VALUE, -1};
    private static final float[] floats = {0, -0f, 1, -1, 0.5f, 20, 300, 1e-30f, 1e30f,
        Float.MAX_VALUE, Float.NaN, Float.POSITIVE_INFINITY, Float.NEGATIVE_INFINITY};
    private static final String[] texts =
            {"", " ", "a", "ab cd", "\n", "a\nb", "(שלום 12)", "漢字。", "😀\0x", "e\u0301", "he_IL"};

    private final Random random = new Random(Long.getLong("quenta.seed", 1));
    private final Map<Class<?>, List<Object>> kept = new HashMap<>();

    @Test
    public void nothingCrashes() throws Exception {
        List<Executable> operations = new ArrayList<>();
        for (Class<?> type : classes) {
            operations.addAll(Arrays.asList(type.getConstructors()));
            Arrays.stream(type.getDeclaredMethods())
                    .filter(method -> Modifier.isPublic(method.getModifiers()) && !method.isBridge())
                    .filter(method -> !method.getName().matches("delete|getCPtr"))
                    .forEach(operations::add);
        }
        operations.sort(Comparator.comparing(Executable::toString));
        int refused = 0;
        for (int i = 0; i < CALLS; i++) {
            try {
                keep(call(operations.get(random.nextInt(operations.size()))));
            } catch (InvocationTargetException wrapped) {
                if (!(wrapped.getCause() instanceof RuntimeException)) {
                    throw wrapped;
                }
                refused++;
            }
        }
        assertTrue(refused + " calls were refused", refused < CALLS / 4);
    }

    private Object call(Executable operation) throws Exception {
        boolean mayBeHuge = !operation.getName().matches(AMOUNTS);
        Class<?>[] types = operation.getParameterTypes();
        Object[] arguments = new Object[types.length];
        for (int i = 0; i < types.length; i++) {
            arguments[i] = any(types[i], mayBeHuge);
        }
        if (Boolean.getBoolean("quenta.trace")) {
            System.err.println(operation + " " + Arrays.toString(arguments));
        }
        if (operation instanceof Constructor) {
            return ((Constructor<?>) operation).newInstance(arguments);
        }
        return ((Method) operation).invoke(any(operation.getDeclaringClass(), false), arguments);
    }

    private Object any(Class<?> type, boolean mayBeHuge) throws Exception {
        long number = mayBeHuge && random.nextInt(8) == 0
                ? hugeNumbers[random.nextInt(hugeNumbers.length)]
                : smallInts[random.nextInt(smallInts.length)];
        if (type == int.class || type == Integer.class) {
            return (int) number;
        } else if (type == long.class) {
            return mayBeHuge ? number : Math.abs(number);
        } else if (type == char.class) {
            return (char) random.nextInt(300);
        } else if (type == boolean.class) {
            return random.nextBoolean();
        } else if (type == float.class || type == Float.class || type == double.class) {
            return floats[random.nextInt(floats.length)];
        } else if (type == String.class) {
            return texts[random.nextInt(texts.length)];
        }
        List<Object> ofType = kept.get(type);
        if (ofType != null && random.nextInt(6) != 0) {
            Object earlier = ofType.get(random.nextInt(ofType.size()));
            if (!(earlier instanceof Path) || ((Path) earlier).elementCount() <= LONGEST_PATH) {
                return earlier;
            }
        }
        return keep(Samples.of(type));
    }

    private Object keep(Object value) {
        if (value != null && Arrays.asList(classes).contains(value.getClass())) {
            List<Object> ofType = kept.computeIfAbsent(value.getClass(), type -> new ArrayList<>());
            if (ofType.size() == KEPT_OF_A_CLASS) {
                ofType.remove(0);
            }
            ofType.add(value);
        }
        return value;
    }
}
