#include "bidi/bidi.h"

#include <algorithm>

#include "core/portable.h"
#include "core/unicodedatabase.h"

using namespace bidi;

namespace {

constexpr int highestExplicitLevel = 61;
constexpr int highestLevel = highestExplicitLevel + 1;

enum WeakState { AfterAL, AfterR, AfterL };

// Columns: ON L R AN EN AL NSM CS ES ET.
constexpr int stateWeak[20][10] = {
    {3, 2, 1, 8, 8, 0, 0, 3, 3, 3},        //  0 AL
    {4, 2, 1, 9, 10, 0, 1, 4, 4, 6},       //  1 R
    {5, 2, 1, 11, 12, 0, 2, 5, 5, 7},      //  2 L
    {3, 2, 1, 8, 8, 0, 3, 3, 3, 3},        //  3 neutral after AL
    {4, 2, 1, 9, 10, 0, 4, 4, 4, 6},       //  4 neutral after R
    {5, 2, 1, 11, 12, 0, 5, 5, 5, 7},      //  5 neutral after L
    {4, 2, 1, 9, 10, 0, 6, 4, 4, 6},       //  6 ET after R
    {5, 2, 1, 11, 12, 0, 7, 5, 5, 7},      //  7 ET after L
    {3, 2, 1, 8, 8, 0, 8, 13, 3, 3},       //  8 number after AL
    {4, 2, 1, 9, 10, 0, 9, 14, 4, 6},      //  9 AN after R
    {4, 2, 1, 9, 10, 0, 10, 15, 15, 18},   // 10 EN after R
    {5, 2, 1, 11, 12, 0, 11, 16, 5, 7},    // 11 AN after L
    {5, 2, 1, 11, 12, 0, 12, 17, 17, 19},  // 12 EN after L
    {3, 2, 1, 8, 8, 0, 3, 3, 3, 3},        // 13 CS after the number after AL
    {4, 2, 1, 9, 10, 0, 4, 4, 4, 6},       // 14 CS after AN after R
    {4, 2, 1, 9, 10, 0, 4, 4, 4, 6},       // 15 CS or ES after EN after R
    {5, 2, 1, 11, 12, 0, 5, 5, 5, 7},      // 16 CS after AN after L
    {5, 2, 1, 11, 12, 0, 5, 5, 5, 7},      // 17 CS or ES after EN after L
    {4, 2, 1, 9, 10, 0, 18, 4, 4, 18},     // 18 ET after EN after R
    {5, 2, 1, 11, 12, 0, 19, 5, 5, 19},    // 19 ET after EN after L
};

// An action's hexadecimal digits: 1 when the unit joins the run of units that wait for their
// class, the class that the run takes, the class that the unit takes; F leaves them as they are.
constexpr int actionWeak[20][10] = {
    {0x0FF, 0x0FF, 0x0FF, 0x0FF, 0x0F3, 0x0F2, 0x0F2, 0x0F0, 0x0F0, 0x0F0},
    {0x0FF, 0x0FF, 0x0FF, 0x0FF, 0x0F4, 0x0F2, 0x0F2, 0x0F0, 0x0F0, 0x1FF},
    {0x0FF, 0x0FF, 0x0FF, 0x0FF, 0x0F1, 0x0F2, 0x0F1, 0x0F0, 0x0F0, 0x1FF},
    {0x0FF, 0x0FF, 0x0FF, 0x0FF, 0x0F3, 0x0F2, 0x0F0, 0x0F0, 0x0F0, 0x0F0},
    {0x0FF, 0x0FF, 0x0FF, 0x0FF, 0x0F4, 0x0F2, 0x0F0, 0x0F0, 0x0F0, 0x1FF},
    {0x0FF, 0x0FF, 0x0FF, 0x0FF, 0x0F1, 0x0F2, 0x0F0, 0x0F0, 0x0F0, 0x1FF},
    {0x00F, 0x00F, 0x00F, 0x00F, 0x044, 0x002, 0x1FF, 0x000, 0x000, 0x1FF},
    {0x00F, 0x00F, 0x00F, 0x00F, 0x011, 0x002, 0x1FF, 0x000, 0x000, 0x1FF},
    {0x0FF, 0x0FF, 0x0FF, 0x0FF, 0x0F3, 0x0F2, 0x0F3, 0x1FF, 0x0F0, 0x0F0},
    {0x0FF, 0x0FF, 0x0FF, 0x0FF, 0x0F4, 0x0F2, 0x0F3, 0x1FF, 0x0F0, 0x1FF},
    {0x0FF, 0x0FF, 0x0FF, 0x0FF, 0x0F4, 0x0F2, 0x0F4, 0x1FF, 0x1FF, 0x0F4},
    {0x0FF, 0x0FF, 0x0FF, 0x0FF, 0x0F1, 0x0F2, 0x0F3, 0x1FF, 0x0F0, 0x1FF},
    {0x0FF, 0x0FF, 0x0FF, 0x0FF, 0x0F1, 0x0F2, 0x0F1, 0x1FF, 0x1FF, 0x0F1},
    {0x00F, 0x00F, 0x00F, 0x03F, 0x033, 0x002, 0x000, 0x000, 0x000, 0x000},
    {0x00F, 0x00F, 0x00F, 0x03F, 0x004, 0x002, 0x000, 0x000, 0x000, 0x10F},
    {0x00F, 0x00F, 0x00F, 0x00F, 0x044, 0x002, 0x000, 0x000, 0x000, 0x10F},
    {0x00F, 0x00F, 0x00F, 0x03F, 0x001, 0x002, 0x000, 0x000, 0x000, 0x10F},
    {0x00F, 0x00F, 0x00F, 0x00F, 0x011, 0x002, 0x000, 0x000, 0x000, 0x10F},
    {0x0FF, 0x0FF, 0x0FF, 0x0FF, 0x0F4, 0x0F2, 0x0F4, 0x0F0, 0x0F0, 0x0F4},
    {0x0FF, 0x0FF, 0x0FF, 0x0FF, 0x0F1, 0x0F2, 0x0F1, 0x0F0, 0x0F0, 0x0F1},
};

enum NeutralState { NeutralR, NeutralL };

// Columns: ON L R AN EN.
constexpr int stateNeutrals[6][5] = {
    {2, 1, 0, 0, 0},  // 0 R
    {3, 1, 0, 4, 1},  // 1 L
    {2, 1, 0, 0, 0},  // 2 neutral after R
    {3, 1, 0, 4, 1},  // 3 neutral after L
    {5, 1, 0, 4, 1},  // 4 AN after L
    {5, 1, 0, 4, 1},  // 5 neutral after AN after L
};

// As above, except that 0 leaves the class as it is and that a run given 3 takes the direction of
// its embedding.
constexpr int actionNeutrals[6][5] = {
    {0x100, 0x000, 0x000, 0x000, 0x000}, {0x100, 0x000, 0x000, 0x000, 0x001},
    {0x100, 0x030, 0x020, 0x020, 0x020}, {0x100, 0x010, 0x030, 0x030, 0x011},
    {0x100, 0x000, 0x000, 0x000, 0x001}, {0x100, 0x030, 0x020, 0x020, 0x030},
};

constexpr int joinsRun = 0x100;
constexpr int noChange = 0xF;
constexpr int embeddingDirection = 3;

// By the level's parity; columns: L R AN EN.
constexpr int addLevel[2][4] = {{0, 1, 2, 2}, {1, 0, 1, 1}};

int GetDeferredType(int action) {
    return action >> 4 & 0xF;
}

int GetResolvedType(int action) {
    return action & 0xF;
}

int EmbeddingDirection(int level) {
    return level & 1 ? R : L;
}

int GetDeferredNeutrals(int action, int level) {
    const int deferred = GetDeferredType(action);
    return deferred == embeddingDirection ? EmbeddingDirection(level) : deferred;
}

int GetResolvedNeutrals(int action) {
    return GetResolvedType(action);
}

int GreaterEven(int i) {
    return i & 1 ? i + 1 : i + 2;
}

int GreaterOdd(int i) {
    return i & 1 ? i + 2 : i + 1;
}

bool isEmbeddingCode(int type) {
    return type == RLO || type == RLE || type == LRO || type == LRE;
}

void report(int line) {
    nivu::reportAssertion("src/bidi/bidi", line);
}

}  // namespace

int BidiParagraph(int& baselevel, int* classes, int* levels, int count) {
    if (baselevel < 0)
        baselevel = baseLevel(classes, count);
    const int length = resolveParagraphs(classes, count);
    resolveExplicit(baselevel, 0, classes, levels, length, 0);
    resolveWeak(baselevel, classes, levels, length);
    resolveNeutrals(baselevel, classes, levels, length);
    resolveImplicit(classes, levels, length);
    return length;
}

void BidiLines(int baselevel, int* text, const int* classes, int* levels, int count,
               const bool* breaks) {
    while (count > 0) {
        const int length = resolveLines(breaks, count);
        resolveWhitespace(baselevel, classes, levels, length);
        reorder(baselevel, text, levels, length);
        text += length;
        classes += length;
        levels += length;
        if (breaks)
            breaks += length;
        count -= length;
    }
}

int resolveParagraphs(int* classes, int count) {
    for (int i = 0; i < count; ++i) {
        if (classes[i] == B) {
            classes[i] = BN;
            return i + 1;
        }
    }
    return std::max(count, 0);
}

int baseLevel(const int* classes, int count) {
    for (int i = 0; i < count; ++i) {
        if (classes[i] == L)
            return 0;
        if (classes[i] == R || classes[i] == AL)
            return 1;
    }
    return 0;
}

int resolveExplicit(int level, int direction, int* classes, int* levels, int count, int nesting) {
    if (level < 0 || level > highestExplicitLevel || nesting < 0) {
        report(__LINE__);
        level = std::clamp(level, 0, highestExplicitLevel);
    }
    const int lastValidNesting = nesting;
    bool ended = false;
    int i = 0;
    for (; i < count && !ended; ++i) {
        const int type = classes[i];
        if (isEmbeddingCode(type)) {
            const bool leftToRight = type == LRO || type == LRE;
            const int inner = leftToRight ? GreaterEven(level) : GreaterOdd(level);
            classes[i] = BN;
            if (inner <= highestExplicitLevel) {
                const int innerDirection = type == LRO ? L : type == RLO ? R : 0;
                levels[i] = inner;
                i += resolveExplicit(inner, innerDirection, classes + i + 1, levels + i + 1,
                                     count - i - 1, nesting + 1);
                continue;
            }
            // Too deep: the code opens nothing, but its PDF must not end this embedding.
            ++nesting;
        } else if (type == PDF) {
            classes[i] = BN;
            if (nesting > lastValidNesting)
                --nesting;
            else
                ended = nesting != 0;
        }
        levels[i] = level;
        if (direction && classes[i] != BN)
            classes[i] = direction;
    }
    return i;
}

void resolveWeak(int baselevel, int* classes, int* levels, int count) {
    int state = baselevel & 1 ? AfterR : AfterL;
    int level = baselevel;
    int run = 0;
    for (int i = 0; i < count; ++i) {
        if (classes[i] < 0 || classes[i] > BN) {
            report(__LINE__);
            classes[i] = ON;
        }
        if (classes[i] == BN) {
            levels[i] = level;
            const bool last = i == count - 1;
            if (last && level != baselevel) {
                classes[i] = EmbeddingDirection(level);
            } else if (!last && levels[i + 1] != level && classes[i + 1] != BN) {
                // The border of an embedding acts as a strong unit of the higher side.
                levels[i] = std::max(level, levels[i + 1]);
                classes[i] = EmbeddingDirection(levels[i]);
                level = levels[i + 1];
            } else {
                if (run)
                    ++run;
                continue;
            }
        }
        const int type = classes[i];
        const int action = actionWeak[state][type];
        if (GetDeferredType(action) != noChange) {
            SetDeferredRun(classes, run, i, GetDeferredType(action));
            run = 0;
        }
        if (GetResolvedType(action) != noChange)
            classes[i] = GetResolvedType(action);
        if (action & joinsRun)
            ++run;
        state = stateWeak[state][type];
    }
    const int deferred = GetDeferredType(actionWeak[state][EmbeddingDirection(level)]);
    if (deferred != noChange)
        SetDeferredRun(classes, run, count, deferred);
}

void resolveNeutrals(int baselevel, int* classes, const int* levels, int count) {
    int state = baselevel & 1 ? NeutralR : NeutralL;
    int level = baselevel;
    int run = 0;
    for (int i = 0; i < count; ++i) {
        if (classes[i] == BN) {
            if (run)
                ++run;
            continue;
        }
        if (classes[i] < 0 || classes[i] > EN) {
            report(__LINE__);
            classes[i] = ON;
        }
        const int type = classes[i];
        const int action = actionNeutrals[state][type];
        if (const int deferred = GetDeferredNeutrals(action, level)) {
            SetDeferredRun(classes, run, i, deferred);
            run = 0;
        }
        if (const int resolved = GetResolvedNeutrals(action))
            classes[i] = resolved;
        if (action & joinsRun)
            ++run;
        state = stateNeutrals[state][type];
        level = levels[i];
    }
    const int last = actionNeutrals[state][EmbeddingDirection(level)];
    if (const int deferred = GetDeferredNeutrals(last, level))
        SetDeferredRun(classes, run, count, deferred);
}

void resolveImplicit(const int* classes, int* levels, int count) {
    for (int i = 0; i < count; ++i) {
        if (classes[i] == BN)
            continue;
        if (classes[i] < L || classes[i] > EN) {
            report(__LINE__);
            continue;
        }
        levels[i] += addLevel[levels[i] & 1][classes[i] - 1];
    }
}

int resolveLines(const bool* breaks, int count) {
    if (!breaks)
        return std::max(count, 0);
    for (int i = 0; i < count; ++i)
        if (breaks[i])
            return i + 1;
    return std::max(count, 0);
}

void resolveWhitespace(int baselevel, const int* classes, int* levels, int count) {
    int previousLevel = baselevel;
    int run = 0;
    for (int i = 0; i < count; ++i) {
        const int type = classes[i];
        if (type == WS) {
            ++run;
        } else if (type == BN || type == PDF || isEmbeddingCode(type)) {
            levels[i] = previousLevel;
            ++run;
        } else {
            if (type == S || type == B)
                SetDeferredRun(levels, run + 1, i + 1, baselevel);
            run = 0;
        }
        previousLevel = levels[i];
    }
    SetDeferredRun(levels, run, count, baselevel);
}

int reorder(int baselevel, int* text, const int* levels, int count) {
    // A unit below the base level, which no paragraph gives, stays where it is.
    for (int i = 0; i < count;)
        i += std::max(1, reorderLevel(baselevel, text + i, levels + i, count - i, false));
    return count;
}

int reorderLevel(int level, int* text, const int* levels, int count, bool reversal) {
    // Levels outside the range count as its ends, which bounds the recursion.
    level = std::max(level, 0);
    reversal = reversal || (level & 1);
    int i = 0;
    while (i < count && levels[i] >= level) {
        if (levels[i] > level && level < highestLevel)
            i += reorderLevel(level + 1, text + i, levels + i, count - i, reversal);
        else
            ++i;
    }
    if (reversal)
        reverse(text, i);
    return i;
}

void reverse(int* text, int count) {
    std::reverse(text, text + count);
}

void SetDeferredRun(int* values, int run, int start, int value) {
    std::fill(values + start - run, values + start, value);
}
