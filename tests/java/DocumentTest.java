import static org.junit.Assert.*;

import com.quentacore.*;
import java.io.File;
import java.io.IOException;
import java.lang.ref.WeakReference;
import java.nio.file.Files;
import java.nio.file.Paths;
import java.util.*;
import org.junit.Test;

/** Documents and their pages, what lies on them, and the brushes that it is written with. */
public class DocumentTest {
    @Test
    public void aSavedDocumentHasItsPagesSizesAndDates() {
        String path = Scratch.path(".document");
        Document document = new Document(path);
        document.setWidth(150);
        document.setCreationDate(1234567890.5);
        for (int i = 0; i < 3; i++) {
            assertTrue(document.addPage());
            document.page(i).setHeight(100 + i);
            document.page(i).setReadDate(1000 + i);
        }
        assertTrue(document.removeFirstPage());
        assertTrue(document.save(false));
        document.addPage();
        document.closeDocument();

        Document opened = new KBVToolkit().createDocumentWithPath(path);
        assertEquals(2, opened.numberOfPages());
        assertEquals(150, opened.width(), 0);
        assertEquals(1234567890.5, opened.creationDate(), 0);
        assertEquals(Document.getDefaultWidth(), opened.page(1).width(), 0);
        assertEquals(102, opened.page(1).height(), 0);
        assertEquals(1001, new Page(opened, 0).readDate(), 0);
    }

    /** The program has dropped them, but the collector has not been there yet. */
    @Test
    public void uncollectedHandlesKeepNoNameFromBeingUsedAgain() throws IOException {
        KBVToolkit toolkit = new KBVToolkit();
        String note = Scratch.path(".document"), name = Scratch.path(".document");
        String diary = Scratch.path(".document");
        List<Document> dropped = new ArrayList<>();
        dropped.add(withPages(note, 2));
        dropped.add(new Document(name));

        Files.copy(Paths.get(note), Paths.get(name));
        dropped.add(new Document(name));
        assertEquals(2, dropped.get(2).numberOfPages());
        assertTrue(dropped.get(2).save(false));

        assertTrue(toolkit.deleteDocumentAtPath(name));
        dropped.add(withPages(name, 3));

        assertTrue(toolkit.moveFileFromPathToPath(name, diary));
        assertEquals(0, new Document(name).numberOfPages());
        dropped.add(withPages(name, 1));
        assertEquals(3, new Document(diary).numberOfPages());
        for (Document each : dropped) {
            each.delete();
        }
    }

    private static Document withPages(String path, int count) {
        Document document = new Document(path);
        for (int i = 0; i < count; i++) {
            assertTrue(document.addPage());
        }
        assertTrue(document.save(false));
        return document;
    }

    @Test
    public void aSaveThatFailsSaysSo() {
        Document document = Samples.document();
        document.addListener(null);
        assertFalse(document.saveAs("/dev/full/nowhere", false));
        assertTrue(document.save(false));
        String moved = Scratch.path(".document");
        assertTrue(new KBVToolkit().moveDocumentToPath(document, moved));
        assertTrue(new File(moved).exists());
    }

    @Test
    public void aPageOutlivesTheProgramsDocument() {
        Document document = Samples.document();
        WeakReference<Object> dropped = new WeakReference<>(document);
        Page between = new Page(document, 0);
        List<Page> pages = Arrays.asList(document.page(0), new Page(between));
        between.delete();
        document = null;
        for (Page page : pages) {
            Garbage.collect();
            page.setWidth(77);
            assertEquals(77, page.width(), 0);
            assertNotNull(dropped.get());
            ((Document) dropped.get()).delete();
            assertNotEquals("", page.addObject("note", "text"));
            page.delete();
        }
        Garbage.assertCollected("the document", dropped);
    }

    @Test
    public void theFinaliserDropsHandlesWhileTheProgramOpensMore() {
        String path = Scratch.path(".document");
        Document first = new Document(path);
        first.addPage();
        assertTrue(first.save(false));
        first.delete();
        for (int round = 0; round < 2000; round++) {
            Page page = new Document(path).page(0);
            assertEquals(Document.getDefaultHeight(), page.height(), 0);
            if (round % 100 == 0) {
                page.saveToTemp();
                System.gc();
            }
        }
    }

    @Test
    public void aStorableAnswersAsItsOwnClass() {
        IInkStorable arc = new ArcPrimitive(50, 60, 20, 10, 0, 0, 3);
        assertEquals("ArcPrimitive", arc.type());
        assertEquals(arc.path(64), pathByBase(arc));
        LinePrimitive line = new LinePrimitive(1, 2, false, 3, 4, true);
        assertEquals(new Point(3, 4), line.p2());
        assertTrue(line.lastHasArrowHead() && !line.firstHasArrowHead());
        assertEquals(-1, new Stroke(Samples.path()).itemID());
    }

    private static Path pathByBase(IInkStorable storable) {
        return Handles.wrap(Path.class,
                quentacoreJNI.IInkStorable_path__SWIG_1(IInkStorable.getCPtr(storable), storable));
    }

    @Test
    public void aBrushIsReadBackFromItsRecord() {
        Brush brush = new Brush();
        brush.configure("FountainPen;Dash");
        brush.setTextureName("Ébène 😀");
        ParameterizedBrush pen = new ParameterizedBrush(brush);
        pen.setBrushColor(Color.getOrange());
        pen.setWidth(3);

        ParameterizedBrush read = new ParameterizedBrush();
        assertFalse(read.setSerializedParametrizedBrush(new VectorChar(5)));
        assertTrue(read.setSerializedParametrizedBrush(pen.getSerializedParameterizedBrush()));
        assertEquals(Color.getOrange(), read.color());
        assertEquals(pen.getHash(), read.getHash());
        Brush plain = new Brush();
        assertTrue(plain.setSerializedBrush(read.brush().getSerializedBrush()));
        assertEquals("Ébène 😀small.png", plain.getTextureName());
        assertEquals("FountainPen;Dash", plain.getBrushDescription());
        assertEquals(brush.getWidthMultiplier(), plain.getWidthMultiplier(), 0);

        assertThrows(NullPointerException.class, () -> plain.setSerializedBrush(null));
        assertEquals("std::istringstream & reference is null", assertThrows(NullPointerException.class,
                () -> quentacoreJNI.Brush_setSerializedBrush(Brush.getCPtr(plain), plain, 0)).getMessage());
    }
}
