import static org.junit.Assert.*;

import com.quentacore.*;
import java.util.*;
import org.junit.Test;

/** The ink model from Java: what is copied, and what is filled in place. */
public class InkTest {
    @Test
    public void partsOutliveTheirOwners() {
        InkField field = Samples.field();
        Segment root = field.topLevelSegment();
        ListCandidate candidates = root.candidates();
        ListSegment words = field.topLevelSegment().selectedCandidate().segments();
        InkRange range = root.inkRange();
        ListItemRange ranges = range.ranges();
        IntegerRange points = range.rangeAt(0).rangeAt(0);
        Path path = Samples.path();
        Point first = path.elementAt(0);
        Point last = path.lastElement();

        root.append(new Candidate());
        range.setRanges(new ListItemRange());
        path.startAt(0, 0);
        for (Runnable delete : new Runnable[] {field::delete, root::delete, range::delete, path::delete}) {
            delete.run();
        }
        Garbage.collect();

        assertEquals(1, candidates.size());
        assertEquals("a", candidates.get(0).label());
        assertEquals("a", words.get(0).selectedCandidate().label());
        assertEquals(Arrays.asList(new ItemRange(Samples.stroke())), ranges);
        assertEquals(new IntegerRange(0, 9), points);
        assertEquals(new Point(10, 20), first);
        assertEquals(new Point(40, 60), last);
    }

    @Test
    public void changingAPartLeavesItsOwnerAlone() {
        new Segment().candidates().add(new Candidate());
        assertTrue(new Segment().candidates().isEmpty());
        InkItem stroke = Samples.stroke();
        stroke.path().elementAt(0).setX(-1);
        new ItemRange(stroke).item().setDuration(7);
        assertEquals(Samples.stroke(), stroke);
    }

    @Test
    public void reorderLeavesItsSegmentAlone() {
        // Only Arabic words are reordered.
        ListInkField characters = new ListInkField();
        characters.add(InkField.fromItem(Samples.stroke().mapped(new Transform(1, 1, 50, 0)), "\u0628"));
        characters.add(InkField.fromItem(Samples.stroke(), "\u062A"));
        Segment word = InkField.grafted(characters, Candidate.Type.Word).segments().get(0);
        assertEquals("\u062A\u0628", word.reorder(InkLayout.Order.LeftToRight).selectedCandidate().label());
        assertEquals("\u0628\u062A", word.selectedCandidate().label());
    }

    @Test
    public void outArgumentsAreFilledInPlace() {
        InkItem stroke = Samples.stroke();
        InkRange head = new InkRange(new ItemRange(stroke, new IntegerRange(0, 3)));
        InkRange inside = new InkRange();
        InkRange outside = new InkRange();
        assertThrows(NullPointerException.class, () -> new InkRange(stroke).split(head, inside, null));
        assertTrue(inside.isEmpty());
        new InkRange(stroke).split(head, inside, outside);
        assertEquals(head, inside);
        assertEquals(9, outside.end().point());

        ListInkItem cache = new ListInkItem();
        InkRange moved = head.mapped(new Transform(1, 1, 5, 0), cache);
        assertEquals(Arrays.asList(stroke, moved.rangeAt(0).item()), cache);
    }

    @Test
    public void aSegmentHasTheBoundsOfItsInk() {
        Segment word = Samples.field().segments().get(0);
        assertArrayEquals(new float[] {10, 20, 40, 60},
                new float[] {word.leftBound(), word.topBound(), word.rightBound(), word.bottomBound()},
                0.001f);
        assertEquals(Float.MAX_VALUE, Segment.getBaselineUndefined(), 0);
    }

    @Test
    public void textsMadeAtOnceStayApart() {
        Set<InkItem> items = new HashSet<>();
        for (int i = 0; i < 100; i++) {
            items.add(InkItem.createStringHolder(1));
        }
        assertEquals(100, items.size());
    }
}
