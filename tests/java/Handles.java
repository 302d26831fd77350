import java.lang.reflect.Constructor;

/** What natives take and no native makes, from parts/handles.cpp. */
final class Handles {
    static {
        System.load(System.getProperty("quenta.handles"));
    }

    private Handles() {}

    /** A Java object over the handle; it frees nothing. */
    static <T> T wrap(Class<T> type, long handle) {
        try {
            Constructor<T> constructor = type.getDeclaredConstructor(long.class, boolean.class);
            constructor.setAccessible(true);
            return constructor.newInstance(handle, false);
        } catch (ReflectiveOperationException failure) {
            throw new AssertionError(failure);
        }
    }

    static native long newPen();

    static native long newDocumentListener();

    /** A stream without bytes. */
    static native long stream();

    /** Sixteen bytes, good for a cell and for pixels. */
    static native long floats();

    /** That of an item, without members. */
    static native long metadata();

    static native long itemInfoContext();
}
