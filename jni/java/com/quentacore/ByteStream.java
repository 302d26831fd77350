package com.quentacore;

import java.util.function.LongConsumer;

/** A native input stream over the bytes of a vector, for the natives that read a record. */
final class ByteStream {
    private ByteStream() {}

    /** Lends the stream's address to the reader. False when that has found the bytes broken. */
    static boolean read(VectorChar bytes, LongConsumer reader) {
        long stream = open(VectorChar.getCPtr(bytes), bytes);
        boolean whole;
        try {
            reader.accept(stream);
        } finally {
            whole = close(stream);
        }
        return whole;
    }

    private static native long open(long handle, VectorChar bytes);

    private static native boolean close(long stream);
}
