package com.quentacore;

import java.util.concurrent.CompletableFuture;

/**
 * One attempt to free a native object, as a second delete of that object sees it.
 *
 * <p>The second must not wait for the end of the first: it may come from a last callback, for which
 * the first waits. Nor may it just return: the first may be a callback's, and be refused. So it
 * waits until the native has accepted or refused the first, which that does before anything else.
 */
final class Deletion {
    private static final ThreadLocal<Deletion> latest = new ThreadLocal<>();
    private static final Deletion certain = new Deletion();

    static {
        certain.end();
    }

    private final CompletableFuture<Boolean> accepted = new CompletableFuture<>();

    private Deletion() {}

    /** On the thread that is about to call the object's delete native. */
    static Deletion begin(Object object) {
        boolean mayBeRefused = object instanceof InputMethod || object instanceof InkSearch
                || object instanceof Component;
        if (!mayBeRefused) {
            return certain;
        }
        Deletion attempt = new Deletion();
        latest.set(attempt);
        return attempt;
    }

    /** Called by the native, before it waits for the object's threads. */
    private static void accept() {
        Deletion attempt = latest.get();
        if (attempt != null) {
            attempt.accepted.complete(true);
        }
    }

    void refuse() {
        accepted.complete(false);
    }

    /** After the native. True when the object is gone. */
    boolean end() {
        accepted.complete(true); // unless it was refused
        return accepted.join();
    }

    boolean wasRefused() {
        return !accepted.getNow(true);
    }

    /** False when it is refused. */
    boolean awaitAcceptance() {
        return accepted.join();
    }
}
