import static org.junit.Assert.*;

import com.quentacore.*;
import java.lang.ref.WeakReference;
import java.util.*;
import org.junit.After;
import org.junit.Test;

/** The application keeps objects of its own on the ink. */
public class UserParamsTest {
    private static final Transform shift = new Transform(1, 1, 5, 0);

    /** Says in the new object how it came from the old. */
    private static class Deriver extends InkItemUserParamsListener {
        @Override
        public Object createUserParamsFrom(InkItem source, InkItem derived, int firstPoint,
                Transform transform) {
            return source.getUserParams() + " from " + firstPoint + " by "
                    + (int) transform.getXTranslation() + ", " + derived.length() + " points";
        }
    }

    private static InkItem stroke(Object userParams, InkItemUserParamsListener listener) {
        InkItem stroke = Samples.stroke();
        stroke.setUserParams(userParams, listener);
        return stroke;
    }

    @After
    public void noObjectOutlivesItsInk() {
        Garbage.collectUntil("the registry is empty", () -> Garbage.userParamsCount() == 0);
    }

    @Test
    public void anObjectGivenAtPenUpStaysOnItsStrokeThroughEdits() {
        List<Pen.Ink> inks = Pen.write(Pen.CURSIVE, "write dear ", "write world", "strike 0");
        Set<Thread> derivers = Collections.synchronizedSet(new HashSet<>());
        InkItemUserParamsListener listener = new InkItemUserParamsListener() {
            @Override
            public Object createUserParamsFrom(InkItem source, InkItem derived, int firstPoint,
                    Transform transform) {
                derivers.add(Thread.currentThread());
                return source.getUserParams();
            }
        };
        InputMethod inputMethod = Pen.cursive(null);
        Object[] colours = {new Object(), new Object()};
        for (int word = 0; word < colours.length; word++) {
            for (Path stroke : inks.get(word).strokes) {
                Pen.trace(inputMethod, stroke);
                inputMethod.penUpWithUserParams(colours[word], listener);
            }
            inputMethod.waitIdle();
        }
        assertEquals("dear world", inputMethod.field().selectedLabel());
        assertSame(colours[0], inputMethod.field().segments().get(0).items().get(0).getUserParams());

        inks.get(2).drawAndWait(inputMethod); // moves "world" to the left
        assertEquals("world", inputMethod.field().selectedLabel().trim());
        for (InkItem item : inputMethod.field().items()) {
            assertSame(item.is(InkItem.Type.Stroke) ? colours[1] : null, item.getUserParams());
        }
        derivers.remove(Thread.currentThread());
        assertFalse("the worker has derived objects", derivers.isEmpty());
        inputMethod.delete();
    }

    @Test
    public void theListenerDerivesTheObjectsOfNewItems() {
        InkItem stroke = stroke("red", new Deriver());
        assertEquals("red from 0 by 5, 10 points", stroke.mapped(shift).getUserParams());
        assertEquals("red from 2 by 0, 3 points",
                stroke.simplified(new IntegerRange(2, 4)).getUserParams());
        assertNull(stroke("red", new InkItemUserParamsListener()).mapped(shift).getUserParams());
        assertEquals("red", stroke("red", null).mapped(shift).getUserParams());
        assertNull(stroke(null, null).getUserParams());
    }

    @Test
    public void anItemsListenerCanBeHandedOn() {
        Deriver deriver = new Deriver();
        InkItem first = stroke("red", deriver);
        assertEquals("blue from 0 by 5, 10 points",
                stroke("blue", first.userParamsListener()).mapped(shift).getUserParams());
        assertFalse(first.updateUserParametersListener(deriver));
        assertTrue(first.updateUserParametersListener(null));

        Segment plain = InkField.fromItem(stroke("green", null), "a").topLevelSegment();
        Segment served = plain.updateUserParametersListener(deriver);
        assertNull(plain.items().get(0).userParamsListener());
        assertEquals("green from 0 by 5, 10 points",
                served.mapped(shift, new ListInkItem()).items().get(0).getUserParams());
    }

    @Test
    public void itemsOutliveTheirListener() {
        InkItem other = stroke("blue", new Deriver());
        InkItemUserParamsListener listener = new Deriver();
        InkItem orphan = stroke("red", listener);
        listener.delete();
        WeakReference<Object> deleted = new WeakReference<>(listener);
        listener = null;
        Garbage.assertCollected("the listener", deleted);

        assertNull(orphan.mapped(shift).getUserParams());
        assertEquals("red", orphan.getUserParams());
        assertNotNull(other.mapped(shift).getUserParams());
    }

    @Test
    public void theFirstExceptionOfTheListenerEndsTheNative() {
        int[] calls = {0};
        InkItemUserParamsListener listener = new InkItemUserParamsListener() {
            @Override
            public Object createUserParamsFrom(InkItem source, InkItem derived, int firstPoint,
                    Transform transform) {
                if (++calls[0] == 2) {
                    return "is dropped with the result, while the exception is pending";
                }
                throw new IllegalStateException("call " + calls[0]);
            }
        };
        ListInkItem items = new ListInkItem();
        for (long time = 1; time <= 3; time++) {
            InkItem item = stroke("red", listener);
            item.setTimeStamp(new KxTimeStamp(time));
            items.add(item);
        }
        InkField field = InkField.fromItemList(items, "a");
        assertEquals("call 1",
                assertThrows(IllegalStateException.class, () -> field.mapped(shift)).getMessage());
        assertEquals(3, calls[0]);
    }

    @Test
    public void aRefusedCallRegistersNothing() {
        InkItem deletedItem = Samples.stroke();
        deletedItem.delete();
        assertThrows(NullPointerException.class, () -> deletedItem.setUserParams("red", null));
        Deriver deletedListener = new Deriver();
        deletedListener.delete();
        assertThrows(NullPointerException.class, () -> stroke("red", deletedListener));
        assertEquals(0, Garbage.userParamsCount());
    }

    @Test
    public void aWordGivesTheObjectsOfItsBoxes() {
        InkItem box = InkItem.createCharBox(new Rect(0, 0, 10, 10));
        assertNull(InkField.fromItem(box, "a").segments().get(0).getUserParams(0));
        box.setUserParams("bold", null);
        InkField field = InkField.fromItem(box, "a");
        assertEquals("bold", field.segments().get(0).getUserParams(0));

        Candidate reading = new Candidate();
        reading.setType(Candidate.Type.Word);
        reading.append(new Segment());
        Segment withoutInk = new Segment();
        withoutInk.append(reading);
        withoutInk.select(0);
        Object[][] refused = {
            {field.topLevelSegment(), 0, "candidate type is not Word"},
            {field.segments().get(0), -1, "character index parameter is not valid"},
            {field.segments().get(0), 1, "character index parameter is not valid"},
            {withoutInk, 0, "character index InkItems list is empty"},
        };
        for (Object[] row : refused) {
            assertEquals("kx::Segment " + row[2], assertThrows(RuntimeException.class,
                    () -> ((Segment) row[0]).getUserParams((Integer) row[1])).getMessage());
        }
    }
}
