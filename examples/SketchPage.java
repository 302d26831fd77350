// Somebody sketches a rectangle, a triangle and a circle, and gives one side a length and a name.
// The drawing is kept as bytes, and comes back on another page. The argument is a folder for two
// pictures: the page as it was sketched, and as it is afterwards.
//
// `Pen`, in tests/java, stands in for a device's pen, and knows the folder of the build. The exit
// status tells run.sh whether all went as expected: an application needs neither.

import com.quentacore.*;
import com.quentacore.GeometryComponent.*;
import java.io.IOException;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Paths;
import java.util.*;
import java.util.concurrent.*;

public class SketchPage {
    /** Draws the page as SVG. The library calls it on a thread of its own. */
    static class View extends GeometryRendererDelegate {
        private final BlockingQueue<String> pictures = new LinkedBlockingQueue<>();
        private StringBuilder shapes;
        private ParameterizedBrush brush;

        /** A draw that is under way may have begun too early: the next one shows the page as it is. */
        String look(GeometryComponent sketch) throws InterruptedException {
            pictures.clear();
            sketch.drawFrame();
            pictures.take();
            sketch.drawFrame();
            return pictures.take();
        }

        @Override
        public void beginModelDrawUpdate() {
            shapes = new StringBuilder();
        }

        @Override
        public void endModelDrawUpdate() {
            pictures.add("<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"1024\" height=\"1024\">\n"
                    + "<rect width=\"100%\" height=\"100%\" fill=\"white\"/>\n" + shapes + "</svg>\n");
        }

        @Override
        public void beginTemporaryDraw() {
            shapes = new StringBuilder(); // the stroke under the pen, which is in no picture here
        }

        @Override
        public void setBrush(ParameterizedBrush next) {
            brush = next;
        }

        @Override
        public void drawPendingStroke(Stroke stroke, long itemID) {
            draw("stroke", stroke);
        }

        @Override
        public void drawLine(LinePrimitive line, long itemID) {
            draw("line", line);
        }

        @Override
        public void drawArc(ArcPrimitive arc, long itemID) {
            draw("arc", arc);
        }

        private void draw(String kind, IInkStorable shape) {
            Color color = brush.color();
            shapes.append(String.format(Locale.ROOT, "<polyline class=\"%s\" fill=\"none\""
                    + " stroke=\"rgb(%.0f%%,%.0f%%,%.0f%%)\" stroke-width=\"%.1f\" points=\"", kind,
                    100 * color.red(), 100 * color.green(), 100 * color.blue(), brush.width()));
            Path path = shape.path().getFastPolylineOptimal(1, 0.1f); // looks the same, and is short
            for (int i = 0; i < path.elementCount(); i++) {
                Point point = path.elementAt(i);
                shapes.append(String.format(Locale.ROOT, "%.1f,%.1f ", point.x(), point.y()));
            }
            shapes.append("\"/>\n");
        }
    }

    /** Is told what a tap selects. */
    static class Selection extends GeometryComponentListener {
        volatile long id;

        @Override
        public void selected(GeometryComponent sketch, Point middle, long itemID, int type) {
            id = itemID;
        }
    }

    static GeometryComponent open(Page page, ComponentListener listener, View view) {
        GeometryComponent sketch = new GeometryComponent();
        sketch.setPage(page);
        sketch.setFrame(0, 0, 1024, 1024); // on a square page these pixels are its units
        sketch.setComponentListener(listener);
        sketch.setRendererDelegate(view);
        sketch.initialize(); // draws from now on, through the delegate that it has

        InputMethodConfig config = new InputMethodConfig();
        config.addResource(Pen.BUILD + "/resources/shape.res");
        config.setFreezeTimeout(10000); // ms: for so long the strokes stay as they were drawn
        sketch.setConfig(config);
        if (sketch.failed()) {
            throw new IllegalStateException(sketch.errorString());
        }
        return sketch;
    }

    static void draw(GeometryComponent sketch, Path stroke) {
        Point first = stroke.elementAt(0);
        Point last = stroke.lastElement();
        sketch.penDown(first.x(), first.y());
        for (int i = 1; i < stroke.elementCount(); i++) {
            sketch.penMove(stroke.elementAt(i).x(), stroke.elementAt(i).y());
        }
        sketch.penUp(last.x(), last.y());
    }

    static int count(String kind, String picture) {
        return picture.split("class=\"" + kind + "\"", -1).length - 1;
    }

    public static void main(String[] arguments) throws IOException, InterruptedException {
        Document document = new Document();
        for (int i = 0; i < 2; i++) {
            document.addPage();
            document.page(i).setWidth(document.page(i).height());
        }
        View view = new View();
        Selection selection = new Selection();
        GeometryComponent sketch = open(document.page(0), selection, view);
        sketch.setBrushColor(new Color(0x14285aff));
        sketch.setBrushWidth(4);
        sketch.setBooleanValue(BooleanParameter.ShowAllAppliedConstraints, true);
        sketch.enableExplicitDisplay(ConstraintName.LengthValue);

        for (Pen.Ink figure : Pen.write(Pen.CURSIVE,
                "sketch 120 130 520 118 531 380 112 371 117 141",
                "sketch 150 880 560 868 352 522 143 871")) {
            draw(sketch, figure.strokes.get(0));
        }
        draw(sketch, new ArcPrimitive(780, 420, 150, 138, 0.3f, -1.4f, 6.4f).path());
        String before = view.look(sketch);
        System.out.println("Sketched: " + count("stroke", before) + " strokes");

        sketch.currentState(); // lets the strokes settle now
        sketch.penDown(355, 874);
        sketch.penUp(355, 874);
        System.out.printf("A tap selects the triangle's base, %.0f long%n",
                sketch.getItemLength(selection.id).getValue());
        sketch.setItemLength(selection.id, new ItemLength(360, "mm"));
        sketch.setItemInfo(selection.id, new ItemInfo("AB", true));
        byte[] state = sketch.currentState().getBytes();
        String after = view.look(sketch);
        System.out.printf("Afterwards: %d lines, %d circle, %d marks; %s = %.0f%n", count("line", after),
                count("arc", after), count("stroke", after), sketch.getItemInfo(selection.id).getLabel(),
                sketch.getItemLength(selection.id).getValue());
        sketch.delete(); // with a listener or a delegate it is never collected

        sketch = open(document.page(1), selection, view);
        sketch.setState(new Archive(state), null);
        sketch.currentState(); // lets the page follow
        String restored = view.look(sketch);
        System.out.printf("Stored in %d bytes, and restored on another page: %d lines, %d circle%n",
                state.length, count("line", restored), count("arc", restored));
        sketch.delete();

        Files.write(Paths.get(arguments[0], "sketch-before.svg"), before.getBytes(StandardCharsets.UTF_8));
        Files.write(Paths.get(arguments[0], "sketch-after.svg"), after.getBytes(StandardCharsets.UTF_8));
        boolean isRight = count("line", after) == 7 && count("arc", after) == 1
                && count("line", restored) == 7 && count("arc", restored) == 1;
        System.exit(isRight ? 0 : 1);
    }
}
