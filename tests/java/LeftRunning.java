import com.quentacore.*;

/** A program that returns from main while its workers are idle or busy. It must end, and well. */
public final class LeftRunning {
    public static void main(String[] arguments) {
        Pen.Ink ink = Pen.write(Pen.CURSIVE, "write hello dear world").get(0);
        ink.drawAndWait(Pen.cursive(new InputMethodListener()));
        ink.draw(Pen.cursive(new InputMethodListener()));
        ink.draw(Pen.cursive(null));
        InkSearchTest.configured(new InkSearchListener()).cancel();
        Samples.document().save();
        Sketch.Canvas canvas = new Sketch.Canvas();
        GeometryComponent component = Sketch.open(new GeometryComponentListener(), canvas);
        Sketch.draw(component, Sketch.CORNER);
        canvas.awaitLines(2);
        Sketch.draw(component, Sketch.CORNER);
    }
}
