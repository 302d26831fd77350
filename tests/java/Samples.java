import com.quentacore.*;
import java.io.ByteArrayOutputStream;
import java.lang.reflect.Method;
import java.nio.channels.*;
import java.util.*;
import java.util.function.Supplier;

/**
 * A new, live object of every class that a native takes. A class without a row is made by its
 * constructor without arguments, and a list gets one sample of its elements.
 */
final class Samples {
    private static final Map<Class<?>, Supplier<?>> table = new HashMap<>();

    static {
        row(boolean.class, () -> true);
        row(char.class, () -> 'g');
        row(short.class, () -> (short) 1);
        row(int.class, () -> 0);
        row(long.class, () -> 1L);
        row(float.class, () -> 1f);
        row(double.class, () -> 1.0);
        row(Integer.class, () -> 0);
        row(Long.class, () -> 1L);
        row(Float.class, () -> 1f);
        row(String.class, () -> "a");
        row(byte[].class, () -> new byte[] {'a'});
        row(float[].class, () -> new float[8]);
        row(List.class, ArrayList::new);

        row(Char.class, () -> new Char('a'));
        row(KxString.class, () -> new KxString("a b"));
        row(Point.class, () -> new Point(3, 4));
        row(Rect.class, () -> new Rect(0, 0, 30, 40));
        row(Transform.class, () -> new Transform(2, 2, 5, 5));
        row(ColorComponent.class, () -> Color.getPink().blueComponent());
        row(Path.class, Samples::path);
        row(Log.class, () -> new Log(Log.Type.Tools));
        row(InkDebug.class, () -> new InkDebug(Log.Type.Tools));
        row(UnicodeDatabase.class, () -> new ListUnicodeDb().get(0));
        row(VectorByte.class, () -> new VectorByte(2));
        row(VectorChar.class, () -> new VectorChar(2));

        row(IntegerRange.class, () -> new IntegerRange(1, 2));
        row(InkItem.class, Samples::stroke);
        row(InkLocation.class, () -> new InkLocation(stroke()));
        row(ItemRange.class, () -> new ItemRange(stroke()));
        row(InkRange.class, () -> new InkRange(stroke()));
        row(InkTag.class, () -> new InkTag(InkTag.Name.User, new InkRange(stroke())));
        row(InkField.class, Samples::field);
        row(Segment.class, () -> field().segments().get(0));
        row(Candidate.class, () -> field().segments().get(0).selectedCandidate());

        row(InputMethod.class, () -> Pen.cursive(null));
        row(InputMethodConfig.class, () -> Pen.config(Pen.CURSIVE));

        row(ItfReader.class, () -> new ItfReader(Scratch.path("missing.itf")));
        row(InkSearch.class, () -> InkSearchTest.configured(null));
        row(ReadableByteChannel.class, () -> InkSearchTest.channel(new byte[3]));
        row(WritableByteChannel.class, () -> Channels.newChannel(new ByteArrayOutputStream()));

        row(Document.class, Samples::document);
        row(Page.class, () -> document().page(0));
        row(DocumentListener.class,
                () -> Handles.wrap(DocumentListener.class, Handles.newDocumentListener()));
        row(Tool.class, () -> Handles.wrap(Tool.class, Handles.newPen()));
        row(IInkStorable.class, () -> new Stroke(path()));
        row(Stroke.class, () -> new Stroke(path()));
        row(ArcPrimitive.class, () -> new ArcPrimitive(50, 50, 20, 10, 0, 0, 3));
        row(LinePrimitive.class, () -> new LinePrimitive(1, 2, false, 3, 4, true));
        row(PointPrimitive.class, () -> new PointPrimitive(5, 6));
        row(Component.class, () -> Sketch.open(null, null));
        row(GeometryComponent.class, () -> Sketch.open(null, null));
    }

    private Samples() {}

    private static <T> void row(Class<T> type, Supplier<? extends T> sample) {
        table.put(type, sample);
    }

    static Object of(Class<?> type) throws ReflectiveOperationException {
        if (table.containsKey(type)) {
            return table.get(type).get();
        }
        Object sample = type.getConstructor().newInstance();
        if (sample instanceof List) {
            Method add = type.getMethod("add", Object.class);
            add.invoke(sample, of(type.getMethod("get", int.class).getReturnType()));
        }
        return sample;
    }

    static Path path() {
        Path path = new Path();
        path.addSampledLine(new Point(10, 20), new Point(40, 60), 10);
        return path;
    }

    /** Has one square page, and is not saved. */
    static Document document() {
        Document document = new Document(Scratch.path("document"));
        document.addPage();
        document.page(0).setHeight(document.page(0).width());
        return document;
    }

    /** All are equal. */
    static InkItem stroke() {
        return InkItem.createStroke(path(), new KxTimeStamp(1000L));
    }

    /** One word of one character. */
    static InkField field() {
        return InkField.fromItem(stroke(), "a");
    }
}
