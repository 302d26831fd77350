#include "ink/tree/candidate.h"

#include <algorithm>
#include <string_view>

#include "ink/tree/treedata.h"

namespace kx {
namespace {

constexpr nivu::Char::Type graftingScripts[] = {nivu::Char::ArabicLetter,   nivu::Char::LatinLetter,
                                                nivu::Char::CyrillicLetter, nivu::Char::GreekLetter,
                                                nivu::Char::HebrewLetter,   nivu::Char::ThaiLetter};
constexpr nivu::Char::Type standingAlone[] = {
    nivu::Char::CJKFullSizeCharacter, nivu::Char::LatinPunctuation, nivu::Char::CJKPunctuation,
    nivu::Char::ArabicPunctuation,    nivu::Char::UnsortedSymbol,   nivu::Char::ThaiPunctuation};

bool readOn(nivu::Char left, nivu::Char right) {
    const auto inOneOnly = [=](nivu::Char::Type script) {
        return left.is(script) != right.is(script);
    };
    const auto inEither = [=](nivu::Char::Type type) { return left.is(type) || right.is(type); };
    return std::ranges::none_of(graftingScripts, inOneOnly) &&
           std::ranges::none_of(standingAlone, inEither);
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
    if (!data->label.isEmpty() || data->segments.isEmpty())
        return data->label;
    return data->joinedLabel.get([this] {
        std::string joined;
        for (const Segment& segment : data->segments)
            joined += segment.selectedCandidate().label().string();
        return nivu::String(std::move(joined));
    });
}

Candidate::Type Candidate::type() const {
    if (data->type != Undefined || data == emptyData())
        return data->type;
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
        nivu::List<InkRange> parts;
        parts.reserve(data->segments.size());
        for (const Segment& segment : data->segments)
            parts.append(segment.inkRange());
        return InkRange::unionOf(parts);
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
    data->resolvedType.clear();
}

void Candidate::setLabel(const nivu::String& label) {
    detach();
    data->label = label;
}

void Candidate::setTypeParams(const nivu::SharedPtr<nivu::Data>& typeParams) {
    detach();
    data->typeParams = typeParams;
}

void Candidate::setSegments(const nivu::List<Segment>& segments) {
    changingSegments() = segments;
}

void Candidate::append(const Segment& segment) {
    changingSegments().append(segment);
}

bool Candidate::isEmpty() const {
    return data->segments.isEmpty() && data->label.isEmpty();
}
bool Candidate::isLineBreak() const {
    return label().string() == std::string_view("\n");
}
bool Candidate::isTab() const {
    return label().string() == std::string_view("\t");
}

bool Candidate::isSpace() const {
    constexpr std::string_view space = " ", ideographicSpace = "\u3000";
    const nivu::String& text = label();
    std::string_view rest = text.string();
    while (!rest.empty()) {
        if (rest.starts_with(space))
            rest.remove_prefix(space.size());
        else if (rest.starts_with(ideographicSpace))
            rest.remove_prefix(ideographicSpace.size());
        else
            return false;
    }
    return !text.isEmpty();
}

bool Candidate::isWhitespace() const {
    return isSpace() || isLineBreak() || isTab();
}
bool Candidate::isBidiMarker() const {
    return label().firstChar().is(nivu::Char::BidiMarker);
}

bool Candidate::seamlesslyGraftsTo(const Candidate& next) const {
    if (isWhitespace() || next.isWhitespace() || ((flags() | next.flags()) & NoSeamlessGraft))
        return false;
    const nivu::String left = label(), right = next.label();
    if (left.isEmpty() || right.isEmpty())
        return isEmpty() || next.isEmpty();
    return readOn(left.lastChar(), right.firstChar());
}

std::uint64_t Candidate::hashCode() const {
    nivu::HashFold fold;
    fold.add(label().hashCode()).add(type());
    for (const Segment& segment : data->segments)
        fold.add(segment.hashCode());
    return fold.add(flags()).value();
}

nivu::List<Segment>& Candidate::changingSegments() {
    detach();
    data->label.clear();
    data->joinedLabel.clear();
    data->hasOneCharacterPerPart.clear();
    data->joinedInk.clear();
    return data->segments;
}

bool operator==(const Candidate& a, const Candidate& b) {
    return a.sharesDataWith(b) || (a.label() == b.label() && a.type() == b.type() &&
                                   a.segments() == b.segments() && a.flags() == b.flags());
}

}  // namespace kx
