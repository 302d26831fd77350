/*
 * Splits a text into grapheme clusters with the engine's decoder and character data, but with
 * joining rules of its own. The two splitting functions walk a `Clusters` object, whose steps are
 * made by `nextGraphemeLength`; that reads one code point ahead and asks `joins` whether it still
 * belongs to the cluster. They share one environment, made at the first use.
 */
#include "hwr/stringutils.h"

#include <stdexcept>

#include "hwr/trvse/trvseengine.h"

namespace kx {

namespace {

using namespace engineapi::graphemebreak;
using engineapi::CharacterInterface;
using engineapi::ClusterIterator;
using engineapi::Environment;

template <class Interface>
const Interface& interfaceOf(Environment* environment) {
    return *static_cast<const Interface*>(
        environment->core->functions->interface(environment, Interface::number));
}

/// An engine that nobody else uses, for its environment.
struct StandaloneEngine {
    TRVSEEngine engine;
    Environment* environment = nullptr;

    StandaloneEngine() {
        engine.init();
        // Failure is read from the error text, not from the result of `init`.
        const std::string error = engine.errorString();
        if (!error.empty())
            throw std::runtime_error("Unable to create an engine for JFUtils: " + error);
        environment = engineapi::environmentOf(engine.handle());
        if (!environment)
            throw std::runtime_error("Unable to create a standalone KelantorJF environment.");
    }
};

/// Walks over a text cluster by cluster.
class Clusters {
public:
    explicit Clusters(const nivu::String& content)
        : functions(*environment->core->functions),
          text(functions.createObject(environment,
                                      functions.type(environment, engineapi::environmentText))) {
        const auto& charsets = interfaceOf<engineapi::EnvironmentCharsetInterface>(environment);
        const auto& texts = interfaceOf<engineapi::EnvironmentTextInterface>(environment);
        const auto byteCount = static_cast<uint32_t>(content.byteCount());
        const engineapi::EnvironmentTextRecord record = {content.bytes(), byteCount, byteCount};
        texts.prepare(environment, text);
        texts.setContent(environment, text, &record,
                         charsets.charset(environment, StringUtils::ENCODING));
        iterator = texts.clusters(environment, text);
    }
    ~Clusters() { functions.releaseObject(environment, text); }
    Clusters(const Clusters&) = delete;
    Clusters& operator=(const Clusters&) = delete;

    /// The length of the next cluster in code points, 0 at the end.
    int next() { return nextGraphemeLength(environment, iterator); }
    // The bytes of the cluster that `next` has just passed. Offsets count bytes, lengths code
    // points: "e" with U+0301 has length 2 but gives 3 bytes.
    nivu::String current() const {
        const uint32_t begin = iterator.clusterStart.offset;
        return {iterator.text->bytes + begin, static_cast<int>(iterator.current.offset - begin)};
    }

private:
    // Must stay the first member: `functions` and `text` are initialised from it, in the order of
    // declaration.
    Environment* const environment = JFUtils::env();
    const engineapi::EnvironmentFunctions& functions;
    engineapi::EnvironmentObject* const text;
    ClusterIterator iterator;
};

/// A code point with its grapheme-break bits.
struct Character {
    uint32_t codePoint;
    uint32_t bits;

    bool has(uint32_t classes) const { return bits & classes; }
};

// Lam and a following alef, plain or in one of four other forms, are written as one ligature, so
// they count as one cluster. The reverse order does not.
bool isLamAlef(uint32_t first, uint32_t second) {
    constexpr uint32_t lam = 0x0644;
    return first == lam && (second == 0x0622 || second == 0x0623 || second == 0x0625 ||
                            second == 0x0627 || second == 0x0671);
}

/// Whether a virama joins the consonants on its two sides.
bool isConjunct(const CharacterInterface& characters, uint32_t before, const Character& virama,
                uint32_t after) {
    constexpr int32_t viramaClass = 9;
    // Class 9 is Unicode's combining class for viramas. A virama that opens its cluster has 0
    // before it and joins nothing.
    if (virama.bits != Extend || characters.combiningClass(virama.codePoint) != viramaClass ||
        before == 0)
        return false;
    const int32_t script = characters.script(before);
    return (script == 15 || script == 21 || script == 53) && characters.script(after) == script;
}

/// `before` stands in front of `last` in the same cluster; 0 when there is none.
bool joins(const CharacterInterface& characters, uint32_t before, const Character& last,
           const Character& next) {
    // Has to come before the test for controls, which would split the pair.
    if (last.has(CR) && next.has(LF))
        return true;
    if (last.has(CR | LF | Control) || next.has(CR | LF | Control))
        return false;
    // Hangul syllables from single jamo: U+1112, U+1161, U+11AB are L, V, T and become one cluster
    // of length 3.
    if ((last.has(L) && next.has(L | V | LV | LVT)) || (last.has(V | LV) && next.has(V | T)) ||
        (last.has(LVT | T) && next.has(T)))
        return true;
    constexpr uint32_t nonJoiner = 0x200C, joiner = 0x200D, shadda = 0x0651;
    // Stands before the test for Extend, so these three begin a new cluster whatever their bits
    // say.
    if (next.codePoint == nonJoiner || next.codePoint == joiner || next.codePoint == shadda)
        return false;
    return next.has(Extend) || isLamAlef(last.codePoint, next.codePoint) ||
           isConjunct(characters, before, last, next.codePoint);
}

}  // namespace

const char* const StringUtils::ENCODING = "UTF-8";

nivu::List<int> StringUtils::graphemesPositions(const nivu::String& text) {
    nivu::List<int> positions;
    Clusters clusters(text);
    int position = 0;
    while (const int length = clusters.next()) {
        // Appended before the length is added, so it is the start: "e", U+0301, "x" gives 0 and 2.
        positions.append(position);
        position += length;
    }
    return positions;
}

nivu::List<nivu::String> StringUtils::graphemes(const nivu::String& text) {
    nivu::List<nivu::String> graphemes;
    Clusters clusters(text);
    while (clusters.next())
        graphemes.append(clusters.current());
    return graphemes;
}

Environment* JFUtils::env() {
    // Made once, even with several threads calling. If the constructor throws, the next call tries
    // again.
    static const StandaloneEngine standalone;
    return standalone.environment;
}

// Between calls `current` is the end of the last cluster, and the lookahead holds the character
// after it, or `noLookahead`. With "e", U+0301, "x" the first call takes two characters, finds
// that "x" does not join and returns 2; the second starts from the "x" already read and returns 1;
// the third returns 0.
int nextGraphemeLength(Environment* environment, ClusterIterator& iterator) {
    constexpr uint32_t noLookahead = ~0u;
    const auto& characters = interfaceOf<CharacterInterface>(environment);
    // Reads the character after the cluster into the lookahead. There is none at the end of the
    // text, nor where the decoder does not get on.
    const auto look = [&] {
        iterator.lookahead = iterator.current;
        iterator.lookaheadBits = noLookahead;
        if (iterator.current.offset >= iterator.text->byteLength)
            return false;
        iterator.lookaheadCodePoint =
            iterator.decoder->next(environment, iterator.text, &iterator.lookahead);
        // A decoder that stays in place counts as the end; otherwise the loop below would not
        // finish.
        if (iterator.lookahead.offset <= iterator.current.offset)
            return false;
        iterator.lookaheadBits = characters.graphemeBreakBits(iterator.lookaheadCodePoint);
        return true;
    };

    iterator.clusterStart = iterator.current;
    iterator.clusterLength = 0;
    if (iterator.lookaheadBits == noLookahead && !look())
        return 0;
    // Starts anew for each cluster, so that a virama cannot join across a boundary.
    uint32_t before = 0;
    Character last = {};
    do {
        const Character next = {iterator.lookaheadCodePoint, iterator.lookaheadBits};
        // The first character is taken without asking, so a cluster has at least length 1. On a
        // refusal the lookahead stays filled for the next call.
        if (iterator.clusterLength > 0 && !joins(characters, before, last, next))
            return iterator.clusterLength;
        iterator.current = iterator.lookahead;
        ++iterator.clusterLength;
        // `before` gets the old `last`, which is still 0 after the cluster's first character.
        before = std::exchange(last, next).codePoint;
    } while (look());
    return iterator.clusterLength;
}

}  // namespace kx
