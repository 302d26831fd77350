import static org.junit.Assert.*;

import com.quentacore.*;
import java.lang.ref.WeakReference;
import java.util.*;
import java.util.concurrent.*;
import java.util.function.Consumer;
import org.junit.Test;
import org.junit.function.ThrowingRunnable;

/** Components, their pages, delegates and listeners come and go at any moment. */
public class ComponentLifetimeTest {
    private final List<WeakReference<Object>> watched = new ArrayList<>();

    private <T> T watch(T object) {
        watched.add(new WeakReference<>(object));
        return object;
    }

    private void assertAllCollected() {
        watched.forEach(each -> Garbage.assertCollected("all that the library held", each));
    }

    @Test
    public void onlyTheLastDelegateIsCalledAndTheOtherComponentGoesOn() {
        drawOnTwo();
        assertAllCollected();
    }

    private void drawOnTwo() {
        Sketch.Canvas first = watch(new Sketch.Canvas());
        Sketch.Canvas other = watch(new Sketch.Canvas());
        GeometryComponent one = watch(Sketch.open(watch(new ComponentListener()), first));
        GeometryComponent two = watch(Sketch.open(watch(new GeometryComponentListener()), other));
        Garbage.collect(); // their pages and documents
        Sketch.draw(one, Sketch.CORNER);
        Sketch.draw(two, Sketch.CORNER);
        first.awaitLines(2);

        Sketch.Canvas last = watch(new Sketch.Canvas());
        one.setRendererDelegate(null);
        assertNull(one.getRendererDelegate());
        one.setRendererDelegate(last);
        one.drawFrame();
        last.awaitLines(2);
        first.pictures.clear();
        one.drawFrame();
        last.awaitLines(2);
        assertTrue(first.pictures.isEmpty());

        one.delete();
        other.awaitLines(2);
        Sketch.draw(two, Sketch.stroke("650 700 900 850"));
        other.awaitLines(3);
        Component copy = watch(new Component(two));
        two.delete();
        assertFalse(copy.failed());
        copy.delete();
    }

    @Test
    public void anythingIsReplacedOrDeletedWhileTwoComponentsDraw() {
        Random random = new Random(1);
        for (int round = 0; round < 25; round++) {
            useAtRandom(random);
        }
        assertAllCollected();
    }

    private void useAtRandom(Random random) {
        List<GeometryComponent> components = new ArrayList<>();
        for (int i = 0; i < 2; i++) {
            components.add(watch(Sketch.open(null, watch(new Sketch.Canvas()))));
        }
        List<Consumer<GeometryComponent>> actions = Arrays.asList(
                each -> Sketch.draw(each, Sketch.CORNER),
                each -> Sketch.draw(each, Sketch.CORNER),
                each -> Sketch.tap(each, 201, 300),
                each -> {
                    IRendererDelegate before = each.getRendererDelegate();
                    each.setRendererDelegate(watch(new GeometryRendererDelegate()));
                    Optional.ofNullable(before).ifPresent(IRendererDelegate::delete);
                },
                each -> each.setRendererDelegate(null),
                each -> each.setComponentListener(watch(new GeometryComponentListener() {
                    @Override
                    public void update(Component source) {
                        source.setComponentListener(null);
                        delete();
                    }
                })),
                each -> each.setPage(watch(Samples.document().page(0))),
                each -> each.setPage(null),
                each -> {
                    byte[] state = each.currentState().getBytes();
                    if (state.length > 0) { // else it has no page
                        each.setState(new Archive(state), null);
                    }
                },
                each -> new GeometryComponent(each),
                each -> System.gc(),
                GeometryComponent::undo,
                GeometryComponent::drawFrame);
        for (int step = 0; step < 16; step++) {
            actions.get(random.nextInt(actions.size())).accept(components.get(random.nextInt(2)));
        }
        Collections.shuffle(components, random);
        components.forEach(Component::delete);
    }

    @Test
    public void aDelegateCanNotWaitForItsOwnDraw() {
        GeometryComponent component = Sketch.open(null, new IRendererDelegate());
        ThrowingRunnable[] waiting = {
            component::undo, component::redo, component::clearPage, component::currentState,
            () -> component.setPage(null), () -> component.setState(new Archive(), null),
            () -> component.setItemInfo(1, new ItemInfo("a", true)),
        };
        BlockingQueue<Boolean> canUndo = new LinkedBlockingQueue<>();
        component.setRendererDelegate(new IRendererDelegate() {
            @Override
            public void endModelDrawUpdate() {
                for (ThrowingRunnable call : waiting) {
                    assertThrows(RuntimeException.class, call);
                }
                canUndo.add(component.canUndo());
            }
        });
        Sketch.draw(component, Sketch.CORNER);
        component.currentState(); // lets it settle
        do {
            component.drawFrame();
        } while (!Sketch.take(canUndo));
        component.delete();
    }

    @Test
    public void aCallbackCanNotDeleteOrConfigureItsComponent() {
        GeometryComponent component = Sketch.open(null, new IRendererDelegate());
        BlockingQueue<String> refused = new LinkedBlockingQueue<>();
        Consumer<String> tryIn = callback -> {
            assertThrows(RuntimeException.class, component::delete);
            assertThrows(RuntimeException.class, () -> component.setConfig(Pen.config("shape")));
            refused.add(callback);
        };
        component.setComponentListener(new ComponentListener() {
            @Override
            public void configured(Component source, int error) {
                tryIn.accept("configured");
            }

            @Override
            public void update(Component source) {
                tryIn.accept("update");
            }
        });
        component.setRendererDelegate(new IRendererDelegate() {
            @Override
            public void drawLine(LinePrimitive line, long itemID) {
                tryIn.accept("drawLine");
            }
        });
        component.setConfig(Pen.config("shape"));
        Sketch.draw(component, Sketch.CORNER);
        Set<String> missing = new HashSet<>(Arrays.asList("configured", "update", "drawLine"));
        while (!missing.isEmpty()) {
            missing.remove(Sketch.take(refused));
        }
        component.setComponentListener(null);
        component.setRendererDelegate(null);
        component.delete();
        assertEquals(0, Component.getCPtr(component));
    }
}
