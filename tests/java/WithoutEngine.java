import static org.junit.Assert.*;

import com.quentacore.*;
import org.junit.Test;

/** For a VM whose library has no engine beside it. */
public class WithoutEngine {
    @Test
    public void graphemesGiveTheLibrarysException() {
        RuntimeException thrown =
                assertThrows(RuntimeException.class, () -> StringUtils.graphemes("text"));
        assertTrue(thrown.getMessage(), thrown.getMessage().startsWith("Unable to create"));
    }

    @Test
    public void anInputMethodSaysSo() {
        assertTrue(Pen.cursive(null).failed());
    }
}
