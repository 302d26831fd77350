import com.quentacore.*;
import java.util.Arrays;
import java.util.concurrent.*;
import java.util.concurrent.atomic.AtomicInteger;

/** What it costs to cross between Java and the library. */
public final class BindingCosts {
    private static final Pen.Ink letter = Pen.write(Pen.CURSIVE, "write o").get(0);

    public static void main(String[] arguments) throws InterruptedException {
        values();
        for (int size : new int[] {10, 100000}) {
            elements(size);
        }
        penUpToUpdate();
        callbacks();
        inputMethods();
    }

    private static void values() {
        Point point = new Point(1, 2);
        Measure.print("java_plainNative", Measure.nanosEach(1000000, point::x), "ns", "under 50 ns");
        InkField field = InkField.fromLabel("hello");
        Measure.print("java_ownedCopyMadeAndDeleted",
                Measure.nanosEach(200000, () -> field.topLevelSegment().delete()), "ns",
                "under 2000 ns");
    }

    private static void elements(int size) {
        ListInt list = new ListInt();
        Path path = new Path();
        for (int i = 0; i < size; i++) {
            list.add(i);
            path.lineTo(i, i);
        }
        float[] xs = new float[size];
        float[] ys = new float[size];
        Measure.print("java_listElement/" + size, Measure.nanosEach(100000, () -> list.get(size / 2)),
                "ns", "the same at any size");
        Measure.print("java_tenPathElements/" + size,
                Measure.nanosEach(100000, () -> path.elements(0, 10, xs, ys)), "ns",
                "the same at any size");
    }

    /** As jni_penUpToUpdate does it in C++. */
    private static void penUpToUpdate() throws InterruptedException {
        BlockingQueue<Long> updates = new LinkedBlockingQueue<>();
        InputMethod inputMethod = Pen.cursive(new InputMethodListener() {
            @Override
            public void update(InputMethod source) {
                updates.add(System.nanoTime());
            }
        });
        long[] nanos = new long[200];
        for (int i = 0; i < nanos.length; i++) {
            inputMethod.setField(new InkField());
            inputMethod.waitIdle();
            updates.clear();
            Pen.trace(inputMethod, letter.strokes.get(0));
            long penUp = System.nanoTime();
            inputMethod.penUp();
            nanos[i] = updates.take() - penUp;
            inputMethod.waitReco();
        }
        Point point = new Point(1, 2);
        inputMethod.penDown();
        Measure.print("java_penMove",
                Measure.nanosEach(100000, () -> inputMethod.penMove(point)), "ns", "under 200 ns");
        inputMethod.penAbort();
        inputMethod.delete();
        Arrays.sort(nanos);
        Measure.print("java_penUpToUpdate", nanos[nanos.length / 2] / 1e3, "us",
                "at most 1000 us more than jni_penUpToUpdate");
    }

    private static void callbacks() {
        AtomicInteger heard = new AtomicInteger();
        InputMethod inputMethod = Pen.cursive(new InputMethodListener() {
            @Override
            public void flowSync(InputMethod source, int marker) {
                heard.incrementAndGet();
            }
        });
        printGrowth("java_100000Callbacks", 1000, () -> {
            for (int marker = 0; marker < 100; marker++) {
                inputMethod.setFlowMarker(marker);
            }
            inputMethod.waitIdle();
        });
        inputMethod.delete();
        if (heard.get() != 200000) {
            throw new AssertionError(heard + " markers came back");
        }
    }

    private static void inputMethods() {
        printGrowth("java_1000InputMethods", 1000, () -> {
            InputMethod inputMethod = Pen.cursive(new InputMethodListener());
            letter.draw(inputMethod);
            inputMethod.delete();
        });
    }

    /** Over so many rounds, after as many that let the VM and the allocator settle. */
    private static void printGrowth(String name, int rounds, Runnable round) {
        long[] kilobytes = new long[2];
        long[] threads = new long[2];
        for (int half = 0; half < 2; half++) {
            for (int i = 0; i < rounds; i++) {
                round.run();
            }
            Garbage.collect();
            kilobytes[half] = Measure.status("VmRSS");
            threads[half] = Measure.status("Threads");
        }
        Measure.print(name + "/memory", kilobytes[1] - kilobytes[0], "kB more", "flat");
        Measure.print(name + "/threads", threads[1] - threads[0], "more", "flat");
    }
}
