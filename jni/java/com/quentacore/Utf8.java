package com.quentacore;

import java.nio.charset.StandardCharsets;

/** Text as the natives take and give it, whatever the platform's charset. Null stays null. */
final class Utf8 {
    private Utf8() {}

    static byte[] bytes(String text) {
        return text == null ? null : text.getBytes(StandardCharsets.UTF_8);
    }

    static String text(byte[] bytes) {
        return bytes == null ? null : new String(bytes, StandardCharsets.UTF_8);
    }
}
