import static org.junit.Assert.*;

import com.quentacore.*;
import java.lang.reflect.*;
import java.nio.file.Files;
import java.nio.file.Paths;
import java.util.*;
import org.junit.After;
import org.junit.Test;

/**
 * Every native of natives.txt exists, links, is called, and checks its arguments; every method of
 * the Java classes is called too.
 */
public class NativesTest {
    /** What the samples make a native throw. */
    private static final String[][] expectedExceptions = {
        {"Segment_getUserParams", "kx::Segment character index InkItem type is not valid"},
        {"GeometryComponent_setState", "The archive can't be read"},
        {"InkSearch_search", "java.io.IOException: The search index is broken or cut short"},
        {"List[^_]*_add", "java.lang.UnsupportedOperationException: A list grows at its end only"},
    };

    /** The methods whose result Java does not own: constants, parts that write through, proxies. */
    private static final String LENDING = "(Char|Color)_get.*|GeometryUserParams_getBrush"
            + "|ConstraintInfo_getMTimestamp|InkItem_userParamsListener";

    /** For the last so many arguments of a native, which are bare addresses. */
    private static final Object[][] addresses = {
        {".*_setSerialized.*", 1, Handles.stream()},
        {".*_setBackgroundImage", 1, Handles.floats()},
        {".*_valueRange", 2, Handles.floats()},
        {".*Delegate_(begin|end)ItemID", 1, Handles.metadata()},
        {".*setItemInfoFunc", 1, Handles.itemInfoContext()},
    };

    private final Map<String, Method> natives = new TreeMap<>();
    private final List<String> contract;
    private final List<String> faults = new ArrayList<>();

    public NativesTest() throws Exception {
        for (Method method : quentacoreJNI.class.getDeclaredMethods()) {
            assertNull(method.getName(), natives.put(method.getName(), method));
        }
        contract = Files.readAllLines(Paths.get(System.getProperty("quenta.sources"), "natives.txt"));
    }

    @After
    public void noFaults() {
        Log.disable();
        Log.disableSerialization();
        assertTrue(String.join("\n", faults), faults.isEmpty());
    }

    @Test
    public void theDeclarationsAndTheExportsAreTheContract() {
        compare("declared", natives.keySet());
        String prefix = "Java_com_quentacore_quentacoreJNI_";
        Set<String> exported = new TreeSet<>();
        for (String line : Pen.run("", System.getProperty("quenta.nm"), "-D", "--defined-only",
                Pen.BUILD + "/lib/libQuentaCore.so")) {
            String symbol = line.substring(line.lastIndexOf(' ') + 1);
            if (symbol.startsWith(prefix)) {
                exported.add(symbol.substring(prefix.length()).replace("_1", "_"));
            }
        }
        compare("exported", exported);
    }

    @Test
    public void eachNativeRunsOnLiveObjects() throws Exception {
        for (String name : contract) {
            Call call = new Call(natives.get(name));
            expect(name, expectedOutcome(name), call.outcome(RuntimeException.class));
            if (name.endsWith("_SWIGUpcast")) {
                assertEquals(name, call.arguments[0], call.result);
            }
        }
    }

    @Test
    public void eachNativeChecksItsObjectsAndArrays() throws Exception {
        for (String name : contract) {
            Method method = natives.get(name);
            if (takesBareHandle(name)) {
                method.invoke(null, 0L);
                continue;
            }
            List<Class<?>> types = Arrays.asList(method.getParameterTypes());
            for (int i = 0; i < types.size(); i++) {
                Class<?> type = types.get(i);
                if (type.isPrimitive()) {
                    continue;
                }
                Call call = new Call(method);
                call.arguments[i] = null;
                if (isWrapped(type)) {
                    call.arguments[i - 1] = 0L;
                }
                int nth = Collections.frequency(types.subList(0, i + 1), type);
                expect(name + " without " + type.getSimpleName() + "#" + nth,
                        NullTexts.of(name, type.getSimpleName(), nth),
                        call.outcome(NullPointerException.class));
            }
        }
    }

    @Test
    public void eachMethodRunsAndItsResultBorrowsNothing() throws Exception {
        Set<Class<?>> classes = new LinkedHashSet<>(Collections.singleton(quentacore.class));
        natives.values().stream().flatMap(each -> Arrays.stream(each.getParameterTypes()))
                .filter(NativesTest::isWrapped).forEach(classes::add);
        for (Class<?> type : classes) {
            List<Executable> operations = new ArrayList<>(Arrays.asList(type.getConstructors()));
            Arrays.stream(type.getDeclaredMethods())
                    .filter(each -> Modifier.isPublic(each.getModifiers()) && !each.isBridge())
                    .forEach(operations::add);
            for (Executable operation : operations) {
                Call call = new Call(operation);
                expect(operation.toString(), expectedOutcome(call.name),
                        call.outcome(RuntimeException.class));
                if (operation instanceof Method && call.result != call.receiver
                        && isBorrowed(call.result) && !call.name.matches(LENDING)) {
                    faults.add(operation + " gives what its object may free");
                }
            }
        }
    }

    /** Else an editor could not show them. */
    @Test
    public void theClassFilesNameTheParameters() throws Exception {
        Constructor<?> file = Archive.class.getConstructor(boolean.class, KxString.class);
        assertEquals("read", file.getParameters()[0].getName());
    }

    private static String expectedOutcome(String name) {
        return Arrays.stream(expectedExceptions).filter(row -> name.matches(row[0]))
                .map(row -> row[1]).findFirst().orElse(NullTexts.TAKEN);
    }

    private static boolean isBorrowed(Object result) throws Exception {
        for (Class<?> type = result == null ? Object.class : result.getClass(); isWrapped(type);
                type = type.getSuperclass()) {
            for (Field field : type.getDeclaredFields()) {
                if (field.getName().equals("owned")) {
                    field.setAccessible(true);
                    return !field.getBoolean(result);
                }
            }
        }
        return false;
    }

    private void compare(String how, Set<String> found) {
        contract.stream().filter(name -> !found.contains(name))
                .forEach(name -> faults.add(name + " is not " + how));
        found.stream().filter(name -> !contract.contains(name))
                .forEach(name -> faults.add(name + " is " + how + " but not listed"));
        assertEquals("names listed twice", new HashSet<>(contract).size(), contract.size());
    }

    private void expect(String what, String expected, String outcome) {
        if (!expected.equals(outcome)) {
            faults.add(what + ": \"" + outcome + "\" in place of \"" + expected + "\"");
        }
    }

    private static boolean takesBareHandle(String name) {
        return name.startsWith("delete_") || name.endsWith("_SWIGUpcast");
    }

    private static boolean isWrapped(Class<?> type) {
        return type.getName().startsWith("com.quentacore.");
    }

    private static long handleOf(Class<?> type, Object object) throws Exception {
        return (Long) type.getMethod("getCPtr", type).invoke(null, object);
    }

    /** One call of a native, a method or a constructor, with new samples for all that it takes. */
    private static final class Call {
        final Executable operation;
        final String name; // a method's is "Class_method", like that of its native
        final Object[] arguments;
        final List<Object> samples = new ArrayList<>();
        Object receiver;
        Object result;

        Call(Executable operation) throws Exception {
            this.operation = operation;
            Class<?> owner = operation.getDeclaringClass();
            boolean isNative = owner == quentacoreJNI.class;
            name = (isNative ? "" : owner.getSimpleName() + "_") + operation.getName();
            Class<?>[] types = operation.getParameterTypes();
            arguments = new Object[types.length];
            if (takesBareHandle(name)) {
                arguments[0] = bareHandle(name);
                return;
            }
            if (operation instanceof Method && !Modifier.isStatic(operation.getModifiers())) {
                receiver = Samples.of(owner);
                samples.add(receiver);
            }
            for (int i = 0; i < types.length; i++) {
                arguments[i] = Samples.of(types[i]);
                samples.add(arguments[i]);
                if (isNative && isWrapped(types[i])) {
                    arguments[i - 1] = handleOf(types[i], arguments[i]);
                }
            }
            for (Object[] row : addresses) {
                if (name.matches((String) row[0]) && types[types.length - 1] == long.class) {
                    Arrays.fill(arguments, types.length - (Integer) row[1], types.length, row[2]);
                }
            }
        }

        private long bareHandle(String name) throws Exception {
            Class<?> type = Class.forName("com.quentacore." + name.replaceAll("^delete_|_SWIG.*", ""));
            Object sample = Samples.of(type);
            samples.add(sample);
            long handle = handleOf(type, sample);
            if (name.startsWith("delete_")) {
                Method forget = type.getDeclaredMethod("forget");
                forget.setAccessible(true);
                forget.invoke(sample);
            }
            return handle;
        }

        /** The message of an exception of this class, all of any other, or that there was none. */
        String outcome(Class<? extends Throwable> expected) throws Exception {
            try {
                result = operation instanceof Method ? ((Method) operation).invoke(receiver, arguments)
                        : ((Constructor<?>) operation).newInstance(arguments);
                samples.add(result);
                return NullTexts.TAKEN;
            } catch (InvocationTargetException wrapped) {
                Throwable thrown = wrapped.getCause();
                return thrown.getClass() == expected ? thrown.getMessage() : thrown.toString();
            } finally {
                Log.disable();
                for (Object sample : samples) {
                    // Their threads should not wait for the collector.
                    if (sample instanceof InputMethod || sample instanceof InkSearch
                            || sample instanceof Component) {
                        sample.getClass().getMethod("delete").invoke(sample);
                    }
                }
            }
        }
    }
}
