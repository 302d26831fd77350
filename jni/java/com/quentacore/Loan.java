package com.quentacore;

/** A part that lives inside another native object, and how it is told of that one's end. */
final class Loan {
    final Object part;
    final Runnable end;

    Loan(Object part, Runnable end) {
        this.part = part;
        this.end = end;
    }
}
