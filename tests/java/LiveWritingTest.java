import static org.junit.Assert.*;

import com.quentacore.*;
import java.util.*;
import java.util.concurrent.ConcurrentHashMap;
import java.util.concurrent.CopyOnWriteArrayList;
import java.util.concurrent.atomic.AtomicReference;
import org.junit.Test;

/** Somebody writes with a pen, and a Java listener hears of it. */
public class LiveWritingTest {
    /** Three pieces of writing, and a line through the second. */
    private static final class Sheet {
        String alphabet;
        String[] steps;
        String written;
        String edited;

        Sheet(String alphabet, String written, String edited, String... steps) {
            this.alphabet = alphabet;
            this.written = written;
            this.edited = edited;
            this.steps = steps;
        }

        InputMethod open(InputMethodListener listener) {
            boolean boxed = alphabet.endsWith("iso");
            InputMethod inputMethod = boxed ? new IsolatedInputMethod() : new CursiveInputMethod();
            inputMethod.setListener(listener);
            inputMethod.setConfig(Pen.config(alphabet));
            assertFalse(inputMethod.errorString(), inputMethod.failed());
            if (boxed) {
                inputMethod.setField(boxes(3));
            }
            return inputMethod;
        }

        /** Gives the line, which is still to be drawn. */
        Pen.Ink writeOn(InputMethod inputMethod) {
            List<Pen.Ink> inks = Pen.write(alphabet, steps);
            for (Pen.Ink ink : inks.subList(0, inks.size() - 1)) {
                ink.drawAndWait(inputMethod);
            }
            return inks.get(inks.size() - 1);
        }
    }

    private static final Sheet[] sheets = {
        new Sheet(Pen.CURSIVE, "hello dear world", "hello world",
                "write hello ", "write dear ", "write world", "strike 1"),
        new Sheet("he_IL-ak-cur", "אב הוא שלום", "אב שלום",
                "at 900 100", "write אב ", "write הוא ", "write שלום", "strike 2"),
        new Sheet("en_US-ak-iso", "Hat", "H t",
                "box 0 0 80 80 H", "box 100 0 180 80 a", "box 200 0 280 80 t", "strikebox 100 0 180 80"),
    };

    private static InkField boxes(int count) {
        ListInkField boxes = new ListInkField();
        for (int i = 0; i < count; i++) {
            boxes.add(InkField.fromItem(InkItem.createGuideBox(new Rect(100 * i, 0, 80, 80))));
        }
        InkField field = InkField.grafted(boxes, Candidate.Type.Word);
        InkLayout layout = new InkLayout();
        layout.setModifiers(InkLayout.Modifier.Iso);
        field.setInkLayout(layout);
        return field;
    }

    private static String text(InputMethod inputMethod) {
        return inputMethod.field().selectedLabel().trim();
    }

    @Test
    public void updatesComeOnTheWorkerAndAGestureDoesItsEdit() {
        for (Sheet sheet : sheets) {
            Set<InputMethod> sources = ConcurrentHashMap.newKeySet();
            Map<String, Thread> heard = new ConcurrentHashMap<>();
            InputMethod inputMethod = sheet.open(new InputMethodListener() {
                @Override
                public void update(InputMethod source) {
                    sources.add(source);
                    heard.putIfAbsent(text(source), Thread.currentThread());
                }
            });
            Pen.Ink line = sheet.writeOn(inputMethod);
            assertTrue(heard.keySet().toString(), heard.containsKey(sheet.written));
            assertNotSame(Thread.currentThread(), heard.get(sheet.written));
            assertEquals(Collections.singleton(inputMethod), sources);

            line.drawAndWait(inputMethod);
            assertEquals(sheet.edited, text(inputMethod));
            inputMethod.delete();
        }
    }

    @Test
    public void anOverriddenGestureLeavesTheEditToTheApplication() {
        for (Sheet sheet : sheets) {
            AtomicReference<InkRange> struck = new AtomicReference<>();
            InputMethod inputMethod = sheet.open(new InputMethodListener() {
                @Override
                public void eraseGesture(InputMethod source, InkRange range) {
                    struck.set(range);
                }
            });
            sheet.writeOn(inputMethod).drawAndWait(inputMethod);
            assertEquals(sheet.written, text(inputMethod));

            inputMethod.setField(inputMethod.defaultEraseGesture(inputMethod.field(), struck.get()));
            inputMethod.waitIdle();
            assertEquals(sheet.edited, text(inputMethod));
            inputMethod.delete();
        }
    }

    @Test
    public void aTapComesWithItsLocation() {
        AtomicReference<InkLocation> tapped = new AtomicReference<>();
        InputMethod inputMethod = Pen.cursive(new InputMethodListener() {
            @Override
            public void singleTapGesture(InputMethod source, InkLocation location) {
                tapped.set(location);
            }
        });
        inputMethod.enableGestures(InputMethod.Gesture.SingleTap);
        for (Pen.Ink ink : Pen.write(Pen.CURSIVE, "write hello", "tap 0")) {
            ink.drawAndWait(inputMethod);
        }
        InkField field = inputMethod.field();
        inputMethod.delete();
        assertTrue(field.items().contains(tapped.get().item()));
    }

    @Test
    public void withItsListenerRemovedAnInputMethodEditsByItself() {
        InputMethod inputMethod = sheets[0].open(new InputMethodListener() {
            @Override
            public void eraseGesture(InputMethod source, InkRange range) {}
        });
        Pen.Ink line = sheets[0].writeOn(inputMethod);
        inputMethod.setListener(null);
        quentacore.releaseEngine(); // takes nothing from the input method
        line.drawAndWait(inputMethod);
        assertEquals(sheets[0].edited, text(inputMethod));
        inputMethod.delete();
    }

    @Test
    public void aMissingResourceIsReportedBeforeSetConfigReturns() {
        List<String> heard = new ArrayList<>();
        InputMethod inputMethod = new CursiveInputMethod();
        inputMethod.setListener(new InputMethodListener() {
            @Override
            public void configured(InputMethod source, int error) {
                heard.add("configured " + error);
                source.setFlowMarker(7);
            }

            @Override
            public void flowSync(InputMethod source, int marker) {
                heard.add("marker " + marker);
            }
        });
        inputMethod.setConfig(Pen.config("nowhere"));
        assertEquals(Arrays.asList("configured 6", "marker 7"), heard);
        inputMethod.delete();
    }

    @Test
    public void aListenerThatAlwaysThrowsHearsAllAndLosesNoStroke() {
        List<String> heard = new CopyOnWriteArrayList<>();
        InputMethod inputMethod = new CursiveInputMethod();
        inputMethod.setListener(new InputMethodListener() {
            void hear(String what) {
                heard.add(what);
                throw new IllegalStateException(what);
            }

            @Override
            public void configured(InputMethod source, int error) {
                hear("configured");
            }

            @Override
            public void update(InputMethod source) {
                hear(text(source));
            }

            @Override
            public void eraseGesture(InputMethod source, InkRange range) {
                super.eraseGesture(source, range);
                hear("erased");
            }

            @Override
            public void flowSync(InputMethod source, int marker) {
                hear("marker");
            }
        });
        assertEquals("configured", assertThrows(IllegalStateException.class,
                () -> inputMethod.setConfig(Pen.config(Pen.CURSIVE))).getMessage());
        sheets[0].writeOn(inputMethod).drawAndWait(inputMethod);
        inputMethod.setFlowMarker(1);
        inputMethod.waitIdle();

        assertTrue(heard.toString(), heard.containsAll(
                Arrays.asList(sheets[0].written, "erased", sheets[0].edited, "marker")));
        assertEquals(sheets[0].edited, text(inputMethod));
        inputMethod.delete();
    }
}
