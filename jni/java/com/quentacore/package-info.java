/**
 * Digital ink: handwriting is read while it is written, calculated with, sketched, searched and kept.
 *
 * <p>Where to begin:
 * <ul>
 *   <li>{@link com.quentacore.CursiveInputMethod} reads text, and
 *       {@link com.quentacore.IsolatedInputMethod} characters in boxes;
 *   <li>{@link com.quentacore.CalcInputMethod} solves calculations;
 *   <li>{@link com.quentacore.GeometryComponent} makes sketches exact;
 *   <li>{@link com.quentacore.InkSearch} finds words;
 *   <li>{@link com.quentacore.Document} keeps pages, and {@link com.quentacore.Archive} what is written.
 * </ul>
 *
 * <p>Paths, lists, fields and other values are for one thread at a time. A NullPointerException that
 * says "... reference is null" means that an object was null, or deleted.
 */
package com.quentacore;
