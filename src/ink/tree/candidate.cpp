/*
 * Answers questions about one reading of some ink: its text, type, ink and how it joins the next
 * reading. What was not set directly is derived from the segments on first use and kept in the
 * data. Each setter calls `detach` before it writes, and changes to the segments go through
 * `changingSegments`, which drops the joined text and ink. The tests for spaces, line breaks and
 * grafting, the hash and equality all read the text through `label`, so a set label and a joined
 * one count alike.
 */
#include "ink/tree/candidate.h"

#include <algorithm>
#include <string_view>

#include "ink/tree/treedata.h"

namespace kx {
namespace {

// Both characters at a seam must agree on each of these: both of the script or neither.
constexpr nivu::Char::Type graftingScripts[] = {nivu::Char::ArabicLetter,   nivu::Char::LatinLetter,
                                                nivu::Char::CyrillicLetter, nivu::Char::GreekLetter,
                                                nivu::Char::HebrewLetter,   nivu::Char::ThaiLetter};
// One of these on either side is enough to keep the two apart.
constexpr nivu::Char::Type standingAlone[] = {
    nivu::Char::CJKFullSizeCharacter, nivu::Char::LatinPunctuation, nivu::Char::CJKPunctuation,
    nivu::Char::ArabicPunctuation,    nivu::Char::UnsortedSymbol,   nivu::Char::ThaiPunctuation};

// Two Latin letters read on; a Latin letter before a Cyrillic one does not, as each script is on
// one side only.
bool readOn(nivu::Char left, nivu::Char right) {
    const auto inOneOnly = [=](nivu::Char::Type script) {
        return left.is(script) != right.is(script);
    };
    const auto inEither = [=](nivu::Char::Type type) { return left.is(type) || right.is(type); };
    return std::ranges::none_of(graftingScripts, inOneOnly) &&
           std::ranges::none_of(standingAlone, inEither);
}

bool consistsOfSpaces(std::string_view text) {
    constexpr std::string_view space = " ", ideographicSpace = "\u3000";
    // The body runs at least once, so empty text gives false.
    do {
        if (text.starts_with(space))
            text.remove_prefix(space.size());
        else if (text.starts_with(ideographicSpace))
            text.remove_prefix(ideographicSpace.size());
        else
            return false;
    } while (!text.empty());
    return true;
}

}  // namespace

Candidate::Candidate() = default;

float Candidate::resemblanceScore() const {
    return data->resemblanceScore;
}
float Candidate::normalizedRecognitionScore() const {
    return data->normalizedRecognitionScore;
}
int Candidate::flags() const {
    return data->flags;
}
const nivu::List<Segment>& Candidate::segments() const {
    return data->segments;
}
const nivu::SharedPtr<nivu::Data>& Candidate::typeParams() const {
    return data->typeParams;
}

const nivu::String& Candidate::label() const& {
    // A label that was set wins over the segments' text.
    if (!data->label.isEmpty() || data->segments.isEmpty())
        return data->label;
    // Goes down through the selected candidates, whose own labels may be joined in the same way.
    return data->joinedLabel.get([this] {
        std::string joined;
        for (const Segment& segment : data->segments)
            joined += segment.selectedCandidate().label().string();
        return nivu::String(std::move(joined));
    });
}

Candidate::Type Candidate::type() const {
    // The shared empty data gives its type as it is and is not resolved to `Char`.
    if (data->type != Undefined || data == emptyData())
        return data->type;
    // Judged by depth, and by the first segment alone: no segments is a `Char`, a first part
    // without segments makes a `Word`, anything deeper a `Sentence`.
    return data->resolvedType.get([this] {
        if (data->segments.isEmpty())
            return Char;
        const Candidate firstPart = data->segments.first().selectedCandidate();
        return firstPart.segments().isEmpty() ? Word : Sentence;
    });
}

InkRange Candidate::inkRange() const {
    if (data->segments.isEmpty())
        return InkRange();
    return data->joinedInk.get([this] {
        const nivu::List<Segment>& parts = data->segments;
        // A lone part's ink is taken as it is, without being pieced together.
        if (parts.size() == 1)
            return parts.first().inkRange();
        // Counted first so that the list is allocated once.
        int count = 0;
        for (const Segment& part : parts)
            count += part.payload().inkRange.rangeCount();
        nivu::List<ItemRange> pieces;
        pieces.reserve(count);
        for (const Segment& part : parts)
            for (const ItemRange& range : part.payload().inkRange.ranges())
                pieces.append(range);
        return InkRange::fromPieces(std::move(pieces));
    });
}

void Candidate::setResemblanceScore(float score) {
    detach();
    data->resemblanceScore = score;
}

void Candidate::setNormalizedRecognitionScore(float score) {
    detach();
    data->normalizedRecognitionScore = score;
}

void Candidate::setFlags(int flags) {
    detach();
    data->flags = flags;
}

void Candidate::setType(Type type) {
    detach();
    data->type = type;
    // Setting `Undefined` makes the next `type()` derive it afresh.
    data->resolvedType.clear();
}

void Candidate::setLabel(const nivu::String& label) {
    detach();
    // The joined text depends on the segments alone, so it can stay; it shows again if an empty
    // label is set.
    data->label = label;
}

void Candidate::setTypeParams(const nivu::SharedPtr<nivu::Data>& typeParams) {
    detach();
    data->typeParams = typeParams;
}

void Candidate::setSegments(nivu::List<Segment> segments) {
    changingSegments() = std::move(segments);
}

void Candidate::append(const Segment& segment) {
    changingSegments().append(segment);
}

bool Candidate::isEmpty() const {
    // Segments count even when their text is empty.
    return data->segments.isEmpty() && data->label.isEmpty();
}
bool Candidate::isLineBreak() const {
    return label().string() == std::string_view("\n");
}
bool Candidate::isTab() const {
    return label().string() == std::string_view("\t");
}

bool Candidate::isSpace() const {
    return consistsOfSpaces(label().string());
}

bool Candidate::isWhitespace() const {
    const std::string_view text = label().string();
    // A line break or tab must stand alone: "\n\n" and " \n" are not whitespace here, while any
    // run of spaces is.
    return text == "\n" || text == "\t" || consistsOfSpaces(text);
}
bool Candidate::isBidiMarker() const {
    const nivu::String& text = label();
    // Bidi markers lie outside ASCII, so the first byte often settles it without decoding a
    // character.
    const bool beginsInAscii = static_cast<unsigned char>(*text.bytes()) < 0x80;
    return !beginsInAscii && text.firstChar().is(nivu::Char::BidiMarker);
}

bool Candidate::seamlesslyGraftsTo(const Candidate& next) const {
    // The flag on either side forbids the graft.
    if (isWhitespace() || next.isWhitespace() || ((flags() | next.flags()) & NoSeamlessGraft))
        return false;
    const nivu::String left = label(), right = next.label();
    // A candidate with neither label nor segments grafts to anything that passed the first test;
    // one whose segments merely have no text does not count as empty.
    if (left.isEmpty() || right.isEmpty())
        return isEmpty() || next.isEmpty();
    // Only the two characters at the seam matter.
    return readOn(left.lastChar(), right.firstChar());
}

std::uint64_t Candidate::hashCode() const {
    nivu::HashFold fold;
    // Takes in what equality compares, so equal candidates have equal hashes; scores and type
    // parameters are left out of both.
    fold.add(label().hashCode()).add(type());
    for (const Segment& segment : data->segments)
        fold.add(segment.hashCode());
    return fold.add(flags()).value();
}

nivu::List<Segment>& Candidate::changingSegments() {
    // Must come before the clearing, which would otherwise reach candidates that share the data.
    detach();
    // A label set earlier would hide the text of the new segments.
    data->label.clear();
    data->joinedLabel.clear();
    data->hasOneCharacterPerPart.clear();
    data->joinedInk.clear();
    return data->segments;
}

bool operator==(const Candidate& a, const Candidate& b) {
    // Shared data settles it without comparing the segments one by one.
    return a.sharesDataWith(b) || (a.label() == b.label() && a.type() == b.type() &&
                                   a.segments() == b.segments() && a.flags() == b.flags());
}

}  // namespace kx
