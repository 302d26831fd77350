import static org.junit.Assert.*;

import com.quentacore.*;
import java.lang.management.*;
import java.lang.ref.WeakReference;
import java.util.*;
import java.util.concurrent.*;
import java.util.concurrent.atomic.*;
import java.util.function.Consumer;
import java.util.function.Supplier;
import org.junit.Test;

/** Listeners and input methods come and go at any moment. */
public class LifetimeTest {
    private static final List<Pen.Ink> words =
            Pen.write(Pen.CURSIVE, "write hello ", "write dear ", "write world");

    private static InputMethodListener onUpdate(Consumer<InputMethod> action) {
        return new InputMethodListener() {
            @Override
            public void update(InputMethod source) {
                action.accept(source);
                super.update(source);
            }
        };
    }

    /** Tries what a callback must not do, and gives the messages of the refusals. */
    private static List<String> refusals(InputMethod inputMethod) {
        List<String> messages = new ArrayList<>();
        InputMethodConfig config = inputMethod.config();
        for (Runnable call : new Runnable[] {inputMethod::delete, () -> inputMethod.setConfig(config),
                () -> new InputMethod(inputMethod).setConfig(config)}) {
            try {
                call.run();
            } catch (RuntimeException refusal) {
                messages.add(refusal.getMessage());
            }
        }
        return messages;
    }

    private static long workers() {
        return Thread.getAllStackTraces().keySet().stream()
                .filter(thread -> thread.getName().startsWith("Thread-") && thread.isDaemon()).count();
    }

    private static long collections() {
        return ManagementFactory.getGarbageCollectorMXBeans().stream()
                .mapToLong(GarbageCollectorMXBean::getCollectionCount).sum();
    }

    /** More of them than this VM may take, though the Java objects are small. */
    @Test
    public void theCollectorLearnsOfWholePages() {
        ListInkItem strokes = new ListInkItem();
        for (int i = 0; i < 3000; i++) {
            strokes.add(InkItem.createStroke(Samples.path(), new KxTimeStamp(1000L + i)));
        }
        InputMethod inputMethod = Pen.cursive(null);
        InkField page = InkField.fromItemList(strokes);
        inputMethod.setField(page);
        for (Supplier<Object> result : Arrays.<Supplier<Object>>asList(inputMethod::field, page::items)) {
            long before = collections();
            for (int i = 0; i < 5000; i++) {
                assertNotNull(result.get());
            }
            assertTrue(collections() > before);
        }
        inputMethod.delete();
    }

    @Test
    public void listenersAreReplacedWhileSomebodyWrites() throws Exception {
        InputMethod inputMethod = Pen.cursive(null);
        CompletableFuture<Void> writing = CompletableFuture.runAsync(() -> {
            for (Pen.Ink word : words) {
                word.drawAndWait(inputMethod);
            }
        });
        InputMethodListener before = new InputMethodListener();
        for (int round = 0; !writing.isDone(); round++) {
            InputMethodListener next = onUpdate(InputMethod::field);
            inputMethod.setListener(round % 3 == 0 ? null : next);
            before.delete();
            before = next;
            if (round % 5000 == 0) {
                words.get(0).draw(Pen.cursive(null));
                Garbage.collect();
            }
        }
        writing.get();
        assertEquals("hello dear world", inputMethod.field().selectedLabel());
        inputMethod.delete();
        Garbage.collectUntil("the dropped input methods have ended", () -> workers() == 0);
    }

    @Test
    public void anInputMethodIsDeletedAtAnyMoment() {
        Random random = new Random(1);
        for (int round = 0; round < 100; round++) {
            Semaphore updates = new Semaphore(0);
            InputMethod inputMethod = Pen.cursive(onUpdate(source -> {
                updates.release();
                source.setField(source.field());
            }));
            words.get(round % words.size()).draw(inputMethod);
            updates.acquireUninterruptibly(random.nextInt(2));
            inputMethod.delete();
            assertThrows(NullPointerException.class, inputMethod::penDown);
        }
    }

    @Test
    public void aLastCallbackMayUseTheInputMethodThatIsBeingDeleted() throws Exception {
        CountDownLatch inside = new CountDownLatch(1);
        Thread deleter = Thread.currentThread();
        CompletableFuture<WeakReference<Object>> lateListener = new CompletableFuture<>();
        InputMethod inputMethod = Pen.cursive(new InputMethodListener() {
            @Override
            public void flowSync(InputMethod source, int marker) {
                inside.countDown();
                while (!deleter.getStackTrace()[0].getMethodName().startsWith("delete_")) {
                    Thread.yield();
                }
                synchronized (source) {
                    source.delete();
                    source.field();
                    InputMethodListener late = new InputMethodListener();
                    source.setListener(late);
                    lateListener.complete(new WeakReference<>(late));
                }
            }
        });
        inputMethod.setFlowMarker(1);
        inside.await();
        inputMethod.delete();
        assertTrue(lateListener.isDone());
        Garbage.assertCollected("the listener that came late", lateListener.get());
    }

    @Test
    public void aCallbackCanNotDeleteOrConfigureItsInputMethod() {
        Map<String, List<String>> refused = new ConcurrentHashMap<>();
        InputMethod inputMethod = Pen.cursive(new InputMethodListener() {
            @Override
            public void configured(InputMethod source, int error) {
                refused.put("configured", refusals(source));
            }

            @Override
            public void update(InputMethod source) {
                refused.put("update", refusals(source));
                source.setListener(null);
            }
        });
        InkItemUserParamsListener deriver = new InkItemUserParamsListener() {
            @Override
            public Object createUserParamsFrom(InkItem source, InkItem derived, int firstPoint,
                    Transform transform) {
                refused.put("derive", refusals(inputMethod));
                return "";
            }
        };
        List<Pen.Ink> inks = Pen.write(Pen.CURSIVE, "write dear ", "write world", "strike 0");
        for (Pen.Ink ink : inks) {
            for (Path stroke : ink.strokes) {
                Pen.trace(inputMethod, stroke);
                inputMethod.penUpWithUserParams("", deriver);
            }
            inputMethod.waitIdle();
        }
        assertEquals("world", inputMethod.field().selectedLabel().trim());
        for (String callback : new String[] {"configured", "update", "derive"}) {
            assertEquals(callback + refused, 3, refused.get(callback).size());
        }
        inputMethod.delete();
        assertEquals(0, InputMethod.getCPtr(inputMethod));
    }

    @Test
    public void aDeleteThatMeetsARefusedOneStillFrees() {
        for (int round = 0; round < 20; round++) {
            Semaphore refusals = new Semaphore(0);
            InputMethod inputMethod = Pen.cursive(new InputMethodListener() {
                @Override
                public void flowSync(InputMethod source, int marker) {
                    // Until the other delete is under way, when this one has nothing left to do.
                    while (isRefused(source::delete)) {
                        refusals.release();
                    }
                }
            });
            inputMethod.setFlowMarker(1);
            refusals.acquireUninterruptibly();
            inputMethod.delete();
            assertEquals(0, InputMethod.getCPtr(inputMethod));
        }
    }

    private static boolean isRefused(Runnable call) {
        try {
            call.run();
            return false;
        } catch (RuntimeException refusal) {
            return true;
        }
    }

    @Test
    public void whatIsReplacedOrDeletedCanBeCollected() {
        List<Supplier<InputMethod>> kinds =
                Arrays.asList(InputMethod::new, CursiveInputMethod::new, IsolatedInputMethod::new);
        for (Supplier<InputMethod> kind : kinds) {
            InputMethod inputMethod = kind.get();
            WeakReference<Object> replaced = listenTo(inputMethod);
            WeakReference<Object> removed = listenTo(inputMethod);
            Garbage.assertCollected("a replaced listener", replaced);
            assertNotNull(removed.get());
            inputMethod.setListener(null);
            Garbage.assertCollected("a removed listener", removed);

            WeakReference<Object> last = listenTo(inputMethod);
            WeakReference<Object> deleted = new WeakReference<>(inputMethod);
            inputMethod.delete();
            inputMethod = null;
            Garbage.assertCollected("the last listener", last);
            Garbage.assertCollected("the input method", deleted);
        }
    }

    private static WeakReference<Object> listenTo(InputMethod inputMethod) {
        InputMethodListener listener = new InputMethodListener();
        inputMethod.setListener(listener);
        return new WeakReference<>(listener);
    }

    @Test
    public void aCopyDrivesTheSameInputMethodAndOutlivesIt() {
        AtomicInteger updates = new AtomicInteger();
        CursiveInputMethod original = Pen.cursive(onUpdate(source -> updates.incrementAndGet()));
        CursiveInputMethod copy = new CursiveInputMethod(original);
        words.get(0).drawAndWait(copy);
        assertTrue(updates.get() > 0);
        original.delete();
        words.get(1).drawAndWait(copy);
        assertEquals("hello", copy.field().selectedLabel());
        copy.delete();
    }

    @Test
    public void aCopyKeepsItsOriginalFromTheCollector() {
        InputMethod between = new CursiveInputMethod(Pen.cursive(null));
        InputMethod copy = new InputMethod(between);
        between.delete();
        Garbage.collect();
        words.get(0).drawAndWait(copy);
        assertEquals("hello", copy.field().selectedLabel());
        copy.delete();
    }

    @Test
    public void aWorkerKeepsNothingOfItsCallbacks() {
        InputMethod inputMethod = Pen.cursive(null);
        WeakReference<Object> heard = listenTo(inputMethod);
        for (int marker = 0; marker < 500; marker++) {
            inputMethod.setFlowMarker(marker);
            inputMethod.waitIdle();
        }
        inputMethod.setListener(null);
        Garbage.assertCollected("a listener that the worker has called", heard);
        inputMethod.delete();
    }

    /** A listener that throws on the worker. */
    public static void main(String[] arguments) {
        InputMethod inputMethod = Pen.cursive(onUpdate(source -> {
            throw new IllegalStateException("thrown in update");
        }));
        words.get(0).drawAndWait(inputMethod);
        inputMethod.delete();
    }

    @Test
    public void whatAListenerThrowsIsLoggedWithItsLine() {
        String log = String.join("\n", Pen.runJava("LifetimeTest"));
        assertTrue(log, log.matches(
                "(?s).*IllegalStateException: thrown in update\\s+at .*\\(LifetimeTest.java:\\d+\\).*"));
    }
}
