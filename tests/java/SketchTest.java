import static org.junit.Assert.*;

import com.quentacore.*;
import com.quentacore.GeometryComponent.*;
import java.lang.ref.WeakReference;
import java.nio.charset.StandardCharsets;
import java.util.*;
import java.util.concurrent.*;
import org.junit.Test;

/** Somebody sketches on a geometry component, and a Java delegate draws the page. */
public class SketchTest {
    private static class Listener extends GeometryComponentListener {
        final BlockingQueue<String> heard = new LinkedBlockingQueue<>();
        volatile Component source;
        volatile Point middle;

        void hear(Component component, String what) {
            source = component;
            heard.add(what);
        }

        String nextButUpdates() {
            String next = Sketch.take(heard);
            return next.equals("update") ? nextButUpdates() : next;
        }

        @Override
        public void configured(Component component, int error) {
            hear(component, "configured " + error);
        }

        @Override
        public void update(Component component) {
            hear(component, "update");
        }

        @Override
        public void selected(GeometryComponent component, Point at, long itemID, int type) {
            middle = at;
            hear(component, "selected " + itemID + " " + type);
        }

        @Override
        public void deselected(GeometryComponent component, long itemID, int type) {
            hear(component, "deselected " + itemID + " " + type);
        }
    }

    private static final Path farLine = Sketch.stroke("650 700 900 850");

    private static List<Point> ends(Sketch.Canvas.Picture picture) {
        List<Point> ends = new ArrayList<>();
        picture.lines.forEach(line -> Collections.addAll(ends, line.p1(), line.p2()));
        return ends;
    }

    @Test
    public void aCornerReachesTheDelegateAsLinesAndMarks() {
        Sketch.Canvas canvas = new Sketch.Canvas();
        GeometryComponent component = Sketch.open(null, canvas);
        component.setBrushColor(Color.getOrange());
        Sketch.draw(component, Sketch.CORNER);
        Sketch.Canvas.Picture picture = canvas.awaitLines(2);
        component.delete();
        Garbage.collect();

        String calls = String.join(" ", picture.calls);
        assertTrue(calls, calls.contains("Content{ line line }Content"));
        assertTrue(calls, calls.matches(".*Constraints\\{( \\[ stroke \\])+ \\}Constraints.*"));
        assertNotSame(Thread.currentThread(), picture.thread);
        assertEquals(Color.getOrange(), picture.lineBrushes.get(0).color());
        assertEquals(2, ends(picture).stream()
                .filter(end -> end.almostEquals(new Point(200, 500), 10)).count());
        assertTrue(picture.constraints.stream().anyMatch(ConstraintInfo::getMApplied));
        assertTrue(picture.constraints.stream().allMatch(each -> Integer.bitCount(each.getMType()) == 1));
        assertFalse(picture.strokes.get(0).path().isEmpty());
    }

    @Test
    public void aPlainDelegateGetsAllButTheBrackets() {
        BlockingQueue<String> drawn = new LinkedBlockingQueue<>();
        GeometryComponent component = Sketch.open(new ComponentListener(), new IRendererDelegate() {
            @Override
            public void drawArc(ArcPrimitive arc, long itemID) {
                drawn.add("arc " + Math.round(arc.maxRadius() / 10));
            }

            @Override
            public void drawCenter(PointPrimitive center, long itemID) {
                drawn.add("center " + center.point().almostEquals(new Point(750, 250), 5));
            }
        });
        Sketch.draw(component, Sketch.CORNER);
        Sketch.draw(component, new ArcPrimitive(750, 250, 100, 100, 0, 0, 6.28f).path());
        assertEquals("arc 10", Sketch.take(drawn));
        assertEquals("center true", Sketch.take(drawn));
        Sketch.tap(component, 200, 350);
        component.delete();
    }

    @Test
    public void theListenerHearsOfConfigurationUpdatesAndTaps() {
        Listener listener = new Listener();
        Sketch.Canvas canvas = new Sketch.Canvas();
        GeometryComponent component = Sketch.open(listener, canvas);
        assertEquals("configured 0", listener.heard.poll());
        Sketch.draw(component, Sketch.CORNER);
        assertEquals("update", Sketch.take(listener.heard));
        Sketch.Canvas.Picture picture = canvas.awaitLines(2);
        int upright = Math.abs(picture.lines.get(0).p1().x() - picture.lines.get(0).p2().x()) < 20 ? 0 : 1;
        long id = picture.lineIds.get(upright);

        Sketch.tap(component, 201, 300);
        assertEquals("selected " + id + " " + GeometryItemType.LineItem, listener.nextButUpdates());
        assertTrue(listener.middle.almostEquals(new Point(200, 350), 10));
        assertSame(component, listener.source);
        component.deselect();
        assertEquals("deselected " + id + " " + GeometryItemType.LineItem, listener.nextButUpdates());

        assertTrue(component.setItemInfo(id, new ItemInfo("é", true)));
        assertTrue(component.setItemLength(id, new ItemLength(250, "mm")));
        component.currentState(); // lets the page follow
        assertEquals(250, component.getItemLength(id).getValue(), 0.1);
        assertEquals("é", component.getItemInfo(id).getLabel());

        Component plain = new Component(component);
        assertSame(listener, plain.getComponentListener());
        assertSame(canvas, plain.getRendererDelegate());
        plain.setComponentListener(listener);
        listener.heard.clear();
        assertTrue(component.select(id));
        assertTrue(listener.heard.stream().allMatch("update"::equals));
        plain.setComponentListener(null);
        assertNull(component.getComponentListener());
        component.delete();
        plain.delete();
    }

    @Test
    public void stepsAreUndoneAndGoThroughBytesToAnotherComponent() {
        Sketch.Canvas canvas = new Sketch.Canvas();
        GeometryComponent first = Sketch.open(null, canvas);
        first.setBrushColor(Color.getOrange());
        Sketch.draw(first, Sketch.CORNER);
        canvas.awaitLines(2);
        Sketch.draw(first, farLine);
        List<Point> drawn = ends(canvas.awaitLines(3));
        assertTrue(first.undo());
        canvas.awaitLines(2);
        assertTrue(first.redo());
        assertEquals(drawn, ends(canvas.awaitLines(3)));
        Archive written = first.currentState();
        byte[] state = written.getBytes();
        Archive cut = new Archive(Arrays.copyOf(state, state.length - 1));
        for (Archive unreadable : new Archive[] {written, cut}) {
            assertEquals("The archive can't be read", assertThrows(RuntimeException.class,
                    () -> first.setState(unreadable, null)).getMessage());
        }
        assertTrue(first.canUndo());
        first.delete();

        GeometryComponent second = Sketch.open(null, canvas);
        Page page = Samples.document().page(0);
        second.setPage(null);
        assertEquals("The component has no page", assertThrows(RuntimeException.class,
                () -> second.setState(new Archive(state), null)).getMessage());
        second.setPage(page);
        canvas.pictures.clear();
        GeometryUserParamsListener listener = new GeometryUserParamsListener();
        second.setState(new Archive(state), listener);
        listener.delete();
        Sketch.Canvas.Picture restored = canvas.awaitLines(3);
        assertEquals(drawn, ends(restored));
        assertEquals(Color.getOrange(), restored.lineBrushes.get(0).color());
        assertTrue(second.undo());
        canvas.awaitLines(2);
        Sketch.draw(second, farLine);
        canvas.awaitLines(3);
        second.delete();
    }

    @Test
    public void theApplicationsObjectsFollowTheInk() {
        BlockingQueue<Object> sources = new LinkedBlockingQueue<>();
        Sketch.Canvas canvas = new Sketch.Canvas();
        GeometryComponent component = Sketch.open(null, canvas);
        GeometryUserParamsListener deriver = new GeometryUserParamsListener() {
            @Override
            public Object createUserParamsFrom(InkItem source, InkItem derived, int firstPoint,
                    Transform transform) {
                assertThrows(RuntimeException.class, component::delete);
                sources.add(source.getUserParams());
                return source.getUserParams();
            }
        };
        component.setBrushColor(Color.getOrange());
        Point end = Sketch.trace(component, Sketch.CORNER);
        component.penUpWithUserParams("corner", deriver, end.x(), end.y());
        assertEquals(Color.getOrange(), canvas.awaitLines(2).lineBrushes.get(1).color());
        assertEquals("corner", Sketch.take(sources));

        // One that derives nothing, and one that is deleted, cost no line.
        end = Sketch.trace(component, Sketch.stroke("650 600 653 850 900 847"));
        component.penUpWithUserParams("other", new GeometryUserParamsListener(), end.x(), end.y());
        deriver.delete();
        canvas.awaitLines(4);
        component.delete();
        Garbage.collectUntil("the registry is empty", () -> Garbage.userParamsCount() == 0);
    }

    @Test
    public void whoThrowsKeepsGettingCalls() {
        Listener listener = new Listener() {
            @Override
            void hear(Component component, String what) {
                super.hear(component, what);
                throw new IllegalStateException(what);
            }
        };
        Sketch.Canvas canvas = new Sketch.Canvas() {
            @Override
            void hear(String call) {
                throw new IllegalStateException(call);
            }
        };
        GeometryComponent component = Sketch.open(null, canvas);
        component.setComponentListener(listener);
        assertThrows(IllegalStateException.class, () -> component.setConfig(Pen.config("shape")));
        Sketch.draw(component, Sketch.CORNER);
        long id = canvas.awaitLines(2).lineIds.get(0);
        Sketch.draw(component, farLine);
        canvas.awaitLines(3);
        assertThrows(IllegalStateException.class, () -> component.select(id));
        assertTrue(component.isSelected(id));
        component.delete();
        assertTrue(Collections.frequency(listener.heard, "update") >= 1);
    }

    @Test
    public void anyLayerNameAndItemIdArriveWhole() {
        List<Object> given = new ArrayList<>();
        GeometryComponent component = new GeometryComponent();
        component.setRendererDelegate(new ComponentRendererDelegate() {
            @Override
            public void beginLayerDraw(String name) {
                given.add(name);
            }

            @Override
            public void drawPoint(PointPrimitive point, long itemID) {
                Collections.addAll(given, point.point(), itemID);
            }
        });
        Handles.wrap(IRendererDelegate.class, proxyOf(component)).release(); // ends nothing
        String name = "Ébène\0😀";
        quentacoreJNI.IRendererDelegate_beginLayerDraw(proxyOf(component), null,
                name.getBytes(StandardCharsets.UTF_8));
        PointPrimitive point = new PointPrimitive(5, 6);
        quentacoreJNI.IRendererDelegate_drawPoint(proxyOf(component), null,
                PointPrimitive.getCPtr(point), point, 1L << 40);
        component.delete();
        assertEquals(Arrays.asList(name, new Point(5, 6), 1L << 40), given);
    }

    private static long proxyOf(Component component) {
        return quentacoreJNI.Component_getRendererDelegate(Component.getCPtr(component), component);
    }

    @Test
    public void aListenerWithBothKindsOfProxyIsLetGoOfByBoth() {
        GeometryUserParamsListener listener = new GeometryUserParamsListener();
        new Archive().readInt(listener);
        GeometryComponent component = new GeometryComponent();
        component.penUpWithUserParams(null, listener, 0, 0);
        component.delete();
        listener.delete();
        WeakReference<Object> deleted = new WeakReference<>(listener);
        listener = null;
        Garbage.assertCollected("the listener", deleted);
    }

    @Test
    public void settingsCrossAsTheyAre() {
        GeometryComponent component = new GeometryComponent();
        assertArrayEquals(new float[] {100, 500},
                component.valueRange(FloatParameter.SingleTapMaxDuration), 0);
        component.disableImplicitDisplay(-1);
        component.enableImplicitDisplay(ConstraintName.Parallelism);
        assertEquals(ConstraintName.Parallelism, component.implicitDisplayed());
        assertEquals("float & reference is null", assertThrows(NullPointerException.class,
                () -> quentacoreJNI.GeometryComponent_valueRange(GeometryComponent.getCPtr(component),
                        component, 0, Handles.floats(), 0)).getMessage());
        assertThrows(NullPointerException.class, () -> quentacore.setItemInfoFunc(0, new Segment(), 0));
        component.delete();
    }

    @Test
    public void aLentPartWritesThroughAndEndsWithItsOwner() {
        GeometryUserParams params = new GeometryUserParams(new ParameterizedBrush(), 4);
        params.getBrush().setWidth(3);
        params.associateToItemID(9);
        assertEquals(3, new GeometryUserParams(params).getBrush().width(), 0);
        assertEquals(Arrays.asList(4L, 9L), params.getAssociated());
        ParameterizedBrush brush = params.getBrush();
        params.delete();
        assertThrows(NullPointerException.class, brush::width);

        ConstraintInfo constraint = new ConstraintInfo();
        KxTimeStamp stamp = constraint.getMTimestamp();
        constraint.setMTimestamp(new KxTimeStamp(5L));
        constraint = null;
        Garbage.collect();
        assertEquals(5, stamp.milliseconds());
    }
}
