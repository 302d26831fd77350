import static org.junit.Assert.*;

import com.quentacore.*;
import java.util.*;
import org.junit.Test;
import org.junit.function.ThrowingRunnable;

/** How text, numbers, lists and plain values cross, and who owns them. */
public class ValuesTest {
    @Test
    public void textCrossesUnchanged() {
        for (String text : new String[] {"", "a\0b\0", "Ébène שלום", "𝄞 and 😀"}) {
            assertEquals(text, new KxString(text).toString());
            Candidate candidate = new Candidate();
            candidate.setLabel(text);
            assertEquals(text, candidate.label());
            ListString list = new ListString();
            list.add(text);
            assertEquals(Arrays.asList(text), list);
        }
        assertEquals(0x1F600, new KxString("a😀").at(1).unicode());
        assertEquals(Arrays.asList("e\u0301", "😀"), StringUtils.graphemes("e\u0301😀"));

        byte[] noText = new byte[256];
        for (int i = 0; i < noText.length; i++) {
            noText[i] = (byte) -i;
        }
        long string = quentacoreJNI.new_KxString__SWIG_3(noText);
        assertArrayEquals(noText, quentacoreJNI.KxString_add(string, null, new byte[0]));
        quentacoreJNI.delete_KxString(string);
    }

    @Test
    public void numbersKeepTheirWidthOrTheirLowBits() {
        assertEquals('A', new Char('\u0141').unicode());
        assertEquals(0xE9, new Char(0xA9C3).unicode());
        assertEquals(0xE9, new Char("é").unicode());
        assertTrue(new Char("😀").isNull());
        assertEquals(Char.getHanOne_unicode(), Char.getHanFirst().unicode());
        assertEquals(1L << 40, new KxTimeStamp(1L << 40).milliseconds());
        assertEquals(0xFF223344L, new Color(0x1FF223344L).packed());

        InkItem item = new InkItem();
        item.setDuration(0x1FFFFFFFFL);
        assertEquals(0xFFFFFFFFL, item.duration());
        InkLayout layout = new InkLayout();
        layout.setModifiers(-1);
        assertEquals(-1, layout.modifiers());
        ListLong longs = new ListLong();
        longs.add(Long.MIN_VALUE);
        assertEquals(Arrays.asList(Long.MIN_VALUE), longs);
        VectorChar chars = new VectorChar();
        chars.add((short) 500);
        assertEquals(244, chars.get(0));
    }

    @Test
    public void shorterOverloadsPassTheDefaults() {
        assertEquals("3.14159", KxString.number(Math.PI));
        assertEquals("llo", new KxString("hello").mid(2));
        Log.enable(0x10100);
        Log.enable();
        assertEquals(0x101FF, Log.getFilter());
        Log.disable();
        assertEquals(0x10000, Log.getFilter());
        Log.disable(-1);
    }

    @Test
    public void colourComponentsAreAddressesThatNobodyFrees() {
        Color pink = Color.getPink();
        Color turned = new Color(pink.alphaComponent(), pink.blueComponent(), pink.greenComponent(),
                new Color(0L).redComponent());
        assertEquals(0xFFCBC000L, turned.packed());
        assertEquals(ColorComponent.getCPtr(pink.redComponent()),
                ColorComponent.getCPtr(turned.redComponent()));
        pink.delete();
        assertEquals(0xFFC0CBFFL, Color.getPink().packed());
    }

    @Test
    public void equalValuesAreEqualObjectsWithOneHash() throws Exception {
        int compared = 0;
        for (java.lang.reflect.Method method : quentacoreJNI.class.getMethods()) {
            if (method.getName().contains("_nativeEquals")) {
                Class<?> type = method.getParameterTypes()[1];
                Object value = Samples.of(type);
                Object twin = type == KxString.class ? new KxString(value.toString())
                        : type.getConstructor(type).newInstance(value);
                assertEquals(type.getName(), value, twin);
                assertEquals(type.getName(), value.hashCode(), twin.hashCode());
                assertFalse(type.getName(), value.equals(null) || value.equals("a b"));
                compared++;
            }
        }
        assertTrue(compared > 0);
        assertNotEquals(new Point(1, 2), new Point(2, 1));
        assertNotEquals(new KxString("a"), new KxString("b"));
    }

    @Test
    public void anOperationInPlaceGivesItsOwnObject() {
        Point point = new Point(1, 2);
        assertSame(point, point.addAffect(new Point(3, 4)).minusAffect(new Point(1, 1)));
        assertEquals(new Point(3, 5), point);
        KxString text = new KxString("one");
        assertSame(text, text.append(" two").replace("one", "1").remove(1, 1));
        assertEquals("1two", text.toString());
    }

    @Test
    public void listsHoldCopiesAndGrowAtTheEnd() {
        ListPoint list = new ListPoint();
        list.addAll(Arrays.asList(new Point(1, 1), new Point(2, 2)));
        list.get(0).setX(9);
        assertEquals(Arrays.asList(new Point(1, 1), new Point(2, 2)), list);
        assertThrows(UnsupportedOperationException.class, () -> list.add(0, new Point()));
        Point last = list.get(1);
        list.delete();
        assertEquals(2, last.x(), 0);
    }

    @Test
    public void elementsAreCopiedToTheirOwnIndexesOrNotAtAll() {
        Path path = new Path();
        for (int i = 1; i <= 4; i++) {
            path.lineTo(i, -i);
        }
        float[] xs = {9, 9, 9, 9, 9};
        float[] ys = xs.clone();
        int[][] outside = {{-1, 2}, {3, 2}, {4, 0}, {1, -1}, {1, Integer.MAX_VALUE}};
        for (int[] run : outside) {
            path.elements(run[0], run[1], xs, ys);
        }
        path.elements(1, 2, xs, new float[2]);
        path.elements(1, 2, null, ys);
        assertArrayEquals(new float[] {9, 9, 9, 9, 9}, xs, 0);
        assertArrayEquals(xs, ys, 0);

        path.elements(1, 2, xs, ys);
        assertArrayEquals(new float[] {9, 2, 3, 9, 9}, xs, 0);
        assertArrayEquals(new float[] {9, -2, -3, 9, 9}, ys, 0);
    }

    @Test
    public void aWrongIndexOrSizeIsAnException() {
        VectorByte bytes = new VectorByte(2);
        ThrowingRunnable[] outside = {
            () -> new ListInt().get(0),
            () -> new ListString().get(-1),
            () -> Samples.path().elementAt(-1),
            () -> Samples.path().elementAt(10),
            () -> new Path().lastElement(),
            () -> new ItemRange(Samples.stroke()).rangeAt(1),
            () -> new InkRange(Samples.stroke()).rangeAt(-1),
            () -> bytes.get(2),
        };
        for (ThrowingRunnable call : outside) {
            assertThrows(IndexOutOfBoundsException.class, call);
        }
        assertEquals("vector index out of range",
                assertThrows(IndexOutOfBoundsException.class, () -> bytes.set(-1, (short) 1))
                        .getMessage());
        assertThrows(RuntimeException.class, () -> new VectorByte(-1));
        assertThrows(RuntimeException.class, () -> bytes.reserve(-1));
        assertEquals(2, bytes.size());
    }

    @Test
    public void aDeletedObjectIsAnExceptionAndChangesNothing() {
        Point deleted = new Point(1, 1);
        deleted.delete();
        deleted.delete();
        assertEquals("nivu::Point const & reference is null",
                assertThrows(NullPointerException.class, deleted::x).getMessage());
        Path path = Samples.path();
        assertThrows(NullPointerException.class, () -> path.startAt(deleted));
        assertEquals(Samples.path(), path);

        InkDebug derived = new InkDebug(Log.Type.Tools);
        derived.delete();
        assertThrows(NullPointerException.class, () -> new InkDebug(derived));
        assertThrows(NullPointerException.class, () -> new Log(derived));
    }
}
