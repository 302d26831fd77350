import com.quentacore.*;
import java.util.concurrent.Semaphore;

/** What it costs to have a page drawn by Java, and to move stored ink across. */
public final class DrawingCosts {
    private static final int ITEMS = 2000;
    private static final int DRAWS = 1000;

    private static final class Counter extends GeometryRendererDelegate {
        final Semaphore draws = new Semaphore(0);
        int strokes;

        @Override
        public void beginModelDrawUpdate() {
            strokes = 0;
        }

        @Override
        public void drawPendingStroke(Stroke stroke, long itemID) {
            strokes++;
        }

        @Override
        public void endModelDrawUpdate() {
            if (strokes == ITEMS) {
                draws.release();
            }
        }
    }

    public static void main(String[] arguments) {
        Counter counter = new Counter();
        GeometryComponent component = new GeometryComponent();
        component.setRendererDelegate(counter);
        forwardedCalls(component);
        draws(component, counter);
        component.delete();
        archiveBytes();
    }

    /** The natives of a delegate reach the proxy by its handle, as the renderer does. */
    private static void forwardedCalls(Component component) {
        long proxy = quentacoreJNI.Component_getRendererDelegate(Component.getCPtr(component), component);
        LinePrimitive line = new LinePrimitive(1, 2, false, 3, 4, false);
        double nanos = Measure.nanosEach(5 * ITEMS, () -> quentacoreJNI.IRendererDelegate_drawLine(
                proxy, null, LinePrimitive.getCPtr(line), line, 1));
        Measure.print("java_forwardedDrawLine", nanos, "ns", "under 5000 ns");
        Path path = new Path();
        path.addSampledLine(new Point(0, 0), new Point(100, 100), 100);
        Stroke stroke = new Stroke(path);
        nanos = Measure.nanosEach(10 * ITEMS, () -> quentacoreJNI.IRendererDelegate_drawPendingStroke(
                proxy, null, Stroke.getCPtr(stroke), stroke, 1));
        double copy = Measure.nanosEach(ITEMS, () -> quentacoreJNI.delete_Stroke(
                quentacoreJNI.new_Stroke__SWIG_2(Stroke.getCPtr(stroke), stroke)));
        Measure.print("java_forwarded2000Strokes", nanos * ITEMS / 1e6, "ms",
                "under 10 ms beside their copies");
        Measure.print("java_forwarded2000Strokes/copies", copy * ITEMS / 1e6, "ms", "none");
    }

    /** A component that is not configured keeps the strokes as they were drawn. */
    private static void draws(GeometryComponent component, Counter counter) {
        Document document = new Document();
        document.addPage();
        component.setPage(document.page(0));
        component.setFrame(0, 0, 1024, 1024);
        for (int i = 0; i < ITEMS; i++) {
            float x = 150 + i % 10 * 70;
            float y = 10 + i / 10 * 5;
            component.penDown(x, y);
            for (int point = 1; point < 10; point++) {
                component.penMove(x + 5 * point, y + point % 3);
            }
            component.penUp(x + 50, y);
        }
        component.initialize();

        long before = Measure.status("VmRSS");
        long[] highest = new long[2];
        for (int draw = 0; draw < DRAWS; draw++) {
            component.drawFrame();
            counter.draws.acquireUninterruptibly();
            int half = 2 * draw / DRAWS;
            highest[half] = Math.max(highest[half], Measure.status("VmRSS") - before);
        }
        Measure.print("java_1000Draws/firstHalf", highest[0] / 1024.0, "MB more", "levels off");
        Measure.print("java_1000Draws/secondHalf", highest[1] / 1024.0, "MB more", "levels off");
    }

    private static void archiveBytes() {
        byte[] bytes = new byte[10 << 20];
        Measure.print("java_archiveOf10MB", Measure.nanosEach(2, () -> new Archive(bytes).delete()) / 1e6,
                "ms", "one block: a few copies of memory");
    }
}
