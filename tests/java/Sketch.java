import com.quentacore.*;
import java.util.*;
import java.util.concurrent.*;
import java.util.function.Predicate;

/** A geometry component on a square page of its own, in a frame where pixels are page units. */
final class Sketch {
    private static final int PATIENCE_SECONDS = 60;

    /** Keeps all that it is given, draw by draw. */
    static class Canvas extends GeometryRendererDelegate {
        static final class Picture {
            final List<String> calls = new ArrayList<>();
            final List<LinePrimitive> lines = new ArrayList<>();
            final List<Long> lineIds = new ArrayList<>();
            final List<ParameterizedBrush> lineBrushes = new ArrayList<>();
            final List<ConstraintInfo> constraints = new ArrayList<>();
            final List<Stroke> strokes = new ArrayList<>();
            Thread thread;
        }

        final BlockingQueue<Picture> pictures = new LinkedBlockingQueue<>();
        private Picture picture = new Picture();
        private ParameterizedBrush brush;

        Picture await(Predicate<Picture> wanted) {
            while (true) {
                Picture next = take(pictures);
                if (wanted.test(next)) {
                    return next;
                }
            }
        }

        /** The next picture of a drawing that has settled. */
        Picture awaitLines(int count) {
            return await(each -> each.lines.size() == count
                    && each.strokes.size() == each.constraints.size());
        }

        void hear(String call) {
            picture.calls.add(call);
        }

        @Override
        public void beginModelDrawUpdate() {
            picture = new Picture();
            picture.thread = Thread.currentThread();
        }

        @Override
        public void endModelDrawUpdate() {
            pictures.add(picture);
            picture = new Picture();
        }

        @Override
        public void beginLayerDraw(String name) {
            hear(name + "{");
        }

        @Override
        public void endLayerDraw(String name) {
            hear("}" + name);
        }

        @Override
        public void setBrush(ParameterizedBrush next) {
            brush = next;
        }

        @Override
        public void drawLine(LinePrimitive line, long itemID) {
            picture.lines.add(line);
            picture.lineIds.add(itemID);
            picture.lineBrushes.add(brush);
            hear("line");
        }

        @Override
        public void drawArc(ArcPrimitive arc, long itemID) {
            hear("arc");
        }

        @Override
        public void drawCenter(PointPrimitive center, long itemID) {
            hear("center");
        }

        @Override
        public void drawPendingStroke(Stroke stroke, long itemID) {
            picture.strokes.add(stroke);
            hear("stroke");
        }

        @Override
        public void beginConstraintDraw(ConstraintInfo constraint) {
            picture.constraints.add(constraint);
            hear("[");
        }

        @Override
        public void endConstraintDraw() {
            hear("]");
        }
    }

    /** Two sides of a square, at about a right angle in (200, 500). */
    static final Path CORNER = stroke("200 200 203 500 500 497");

    private Sketch() {}

    /** Through the points "x y x y ...". */
    static Path stroke(String points) {
        return Pen.write(Pen.CURSIVE, "sketch " + points).get(0).strokes.get(0);
    }

    /** Either may be null. Nothing but the component holds its page. */
    static GeometryComponent open(ComponentListener listener, IRendererDelegate delegate) {
        GeometryComponent component = new GeometryComponent();
        component.setComponentListener(listener);
        component.setRendererDelegate(delegate);
        component.setPage(Samples.document().page(0));
        component.setFrame(0, 0, 1024, 1024);
        component.initialize();
        component.setConfig(Pen.config("shape"));
        return component;
    }

    /** All but the pen up, whose point it gives. */
    static Point trace(Component component, Path stroke) {
        component.penDown(stroke.elementAt(0).x(), stroke.elementAt(0).y());
        for (int i = 1; i + 1 < stroke.elementCount(); i++) {
            component.penMove(stroke.elementAt(i).x(), stroke.elementAt(i).y());
        }
        return stroke.lastElement();
    }

    static void draw(Component component, Path stroke) {
        Point end = trace(component, stroke);
        component.penUp(end.x(), end.y());
    }

    /** With as long as a tap may last, since the machine may be busy. */
    static void tap(GeometryComponent component, float x, float y) {
        int key = GeometryComponent.FloatParameter.SingleTapMaxDuration;
        if (component.floatValue(key) != component.valueRange(key)[1]) {
            component.setFloatValue(key, component.valueRange(key)[1]);
        }
        component.penDown(x, y);
        component.penUp(x, y);
    }

    static <T> T take(BlockingQueue<T> queue) {
        try {
            return Objects.requireNonNull(queue.poll(PATIENCE_SECONDS, TimeUnit.SECONDS), "nothing came");
        } catch (InterruptedException interrupted) {
            throw new AssertionError(interrupted);
        }
    }
}
