#pragma once

/// The Unicode bidirectional algorithm with explicit embeddings and overrides, without isolates.
///
/// It works in place on parallel arrays that the caller owns, one entry per unit; a unit may be a
/// character or a whole word. Classes are those of `bidi::BidiClass`; odd levels run right to
/// left. A text is done paragraph by paragraph: `BidiParagraph` on what remains, then `BidiLines`
/// on the paragraph that it found, then on behind it.

/// Resolves the first paragraph and returns its length. A negative base level is first taken from
/// the first strong unit of everything given. The classes must hold S and WS as ON, and are
/// rewritten to what they resolve to.
int BidiParagraph(int& baselevel, int* classes, int* levels, int count);

/// Brings one paragraph's text into visual order, line by line. A line ends after a unit whose
/// break flag is set; null stands for no breaks. Blanks at line ends and around separators go to
/// the base level only where the classes still say S, WS and B: pass a copy of the originals.
void BidiLines(int baselevel, int* text, const int* classes, int* levels, int count,
               const bool* breaks);

// The steps of the two, in order.

/// The length of the first paragraph, its separator included, which becomes BN.
int resolveParagraphs(int* classes, int count);
int baseLevel(const int* classes, int count);
/// One embedding at `level`, ended by its PDF; returns the number of units taken. `direction` is
/// the override L or R, or 0 for none.
int resolveExplicit(int level, int direction, int* classes, int* levels, int count, int nesting);
void resolveWeak(int baselevel, int* classes, int* levels, int count);
void resolveNeutrals(int baselevel, int* classes, const int* levels, int count);
void resolveImplicit(const int* classes, int* levels, int count);

/// The length of the first line.
int resolveLines(const bool* breaks, int count);
void resolveWhitespace(int baselevel, const int* classes, int* levels, int count);
int reorder(int baselevel, int* text, const int* levels, int count);
/// Reorders the leading run of units at this level or above, and returns its length. `reversal`
/// says that a lower level already runs right to left.
int reorderLevel(int level, int* text, const int* levels, int count, bool reversal);
void reverse(int* text, int count);
/// Sets the `run` entries just before `start`.
void SetDeferredRun(int* values, int run, int start, int value);
