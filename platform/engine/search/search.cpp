/*
 * Finds the places in an index where a query of one or more words matches words in a row. A word
 * query holds one Pattern, and a pair strings together the patterns of two queries, so longer
 * queries are built from pairs. Finder moves the query along the index, gathers an Occurrence for
 * each match and puts them in a SearchResult. The result and its iterators share one constant
 * list, which lives as long as any of them.
 */
#include <algorithm>

#include "module.h"
#include "search/index.h"

/// Finding words in an index.
namespace kelantor {

namespace {

// Comparing text

/// The letter without its accent, from U+00C0 on; a blank for what has none.
constexpr std::string_view baseLetters =
    "AAAAAA CEEEEIIII NOOOOO OUUUUY  aaaaaa ceeeeiiii nooooo ouuuuy y"
    "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIi  JjKk LlLlLlLlLlNnNnNn   OoOoOo  "
    "RrRrRrSsSsSsSsTtTtTtUuUuUuUuUuUuWwYyYZzZzZz ";

// U+00C9 lies 9 places after U+00C0, where the table has an E. Letters outside the table, and
// those with a blank there, come back as they are.
char32_t withoutAccent(char32_t letter) {
    constexpr char32_t first = 0xC0;
    const bool isKnown = letter >= first && letter < first + baseLetters.size();
    const char base = isKnown ? baseLetters[letter - first] : ' ';
    return base == ' ' ? letter : static_cast<unsigned char>(base);
}

// These are the combining marks, which follow their letter as characters of their own.
bool isAccent(char32_t character) {
    return character >= 0x300 && character < 0x370;
}

// Handles capitals whose small letters lie at a fixed distance: U+0410 becomes U+0430, and U+0401
// becomes U+0451. U+00D7 is the multiplication sign in the midst of letters, so it is left out.
char32_t lowerCase(char32_t letter) {
    const auto isIn = [letter](char32_t first, char32_t last) {
        return letter >= first && letter <= last;
    };
    if (isIn('A', 'Z') || (isIn(0xC0, 0xDE) && letter != 0xD7) || isIn(0x391, 0x3A9) ||
        isIn(0x410, 0x42F))
        return letter + 0x20;
    return isIn(0x400, 0x40F) ? letter + 0x50 : letter;
}

class Pattern {
public:
    explicit Pattern(const _kxWordQueryInitializer& query);

    bool matches(std::string_view label) const;

private:
    std::u32string folded(std::string_view text) const;

    // Members are initialized in the order of declaration, and folded() reads these flags to make
    // the text, so they must stay before it.
    const bool caseSensitive, accentSensitive, wildcards;
    std::u32string text;
};

Pattern::Pattern(const _kxWordQueryInitializer& query)
    : caseSensitive(query.caseSensitive),
      accentSensitive(query.accentSensitive),
      wildcards(query.wildcards),
      text(folded(textOf(query.charset, query.word))) {}

// The label is folded by the same rules as the pattern was, so that plain comparison of characters
// is enough. Without a "*" the whole word must be equal; with wildcards on, each "*" stands for
// any run of characters, even an empty one.
bool Pattern::matches(std::string_view label) const {
    const std::u32string word = folded(label);
    if (!wildcards || text.find(U'*') == text.npos)
        return word == text;
    // What stands between two "*" may come as early as it can.
    size_t place = 0;
    // Each round takes the part up to the next "*". For "a*c*e" and "abcde", "a" is found at 0,
    // "c" at 2, and "e" then has to end the word.
    for (size_t begin = 0;;) {
        const size_t end = std::min(text.find(U'*', begin), text.size());
        const std::u32string_view part = std::u32string_view(text).substr(begin, end - begin);
        const bool isFirst = begin == 0;
        // The last part may not reach back into what earlier parts have used: "ab*ba" does not
        // match "aba", where 1 character is left for 2. As place never exceeds the size of the
        // word, the subtraction cannot wrap.
        if (end == text.size())
            return word.size() - place >= part.size() && word.ends_with(part);
        place = word.find(part, place);
        // What stands before the first "*" must begin the word; with a leading "*" that part is
        // empty and found at 0.
        if (place == word.npos || (isFirst && place != 0))
            return false;
        place += part.size();
        begin = end + 1;
    }
}

std::u32string Pattern::folded(std::string_view text) const {
    std::u32string result;
    for (char32_t character : codePointsOf(text)) {
        if (!accentSensitive && isAccent(character))
            continue;
        // The accent goes before the case is folded, so U+0100 becomes "A" and then "a"; lowerCase
        // has no rule for U+0100 itself.
        if (!accentSensitive)
            character = withoutAccent(character);
        result += caseSensitive ? character : lowerCase(character);
    }
    return result;
}

// Queries

/// Words that follow each other.
class Query : public Object {
public:
    using Words = std::vector<std::shared_ptr<const Pattern>>;

    explicit Query(const _kxWordQueryInitializer& word)
        : Object(type::wordQuery), allWords{std::make_shared<Pattern>(word)} {}
    explicit Query(const _kxQueryPairInitializer& pair);

    const Words& words() const { return allWords; }

private:
    Words allWords;
};

// The words of the left query come first, then those of the right one. The patterns are shared,
// not copied, and stay alive without the two queries. As a word query has one pattern, no query is
// ever empty, which the division by its size and the steps of Finder rely on.
Query::Query(const _kxQueryPairInitializer& pair)
    : Object(type::queryPair), allWords(objectOf<Query>(pair.left).words()) {
    constexpr size_t mostWords = 1000;
    const Words& right = objectOf<Query>(pair.right).words();
    // 600 and 400 words may be paired, 600 and 401 may not.
    if (allWords.size() + right.size() > mostWords)
        throw Failure{error::limitExceeded};
    allWords.insert(allWords.end(), right.begin(), right.end());
}

// Results

struct Occurrence {
    std::string label;
    float score = 0;
    // Empty when nothing was found, which is how Finder tells a match from none.
    std::vector<_kxRangeElement> range;
};

using Occurrences = std::shared_ptr<const std::vector<Occurrence>>;

class OccurrenceIterator : public Iterator {
public:
    explicit OccurrenceIterator(Occurrences occurrences)
        : Iterator(type::occurrenceIterator), occurrences(std::move(occurrences)) {}

    void label(Reference charset, _kxString* text) { giveText(charset, text, occurrence().label); }
    float score() { return occurrence().score; }
    void inputRange(_kxInputRange* range) { giveRange(range, occurrence().range); }

private:
    size_t size() const override { return occurrences->size(); }
    const Occurrence& occurrence() const { return (*occurrences)[current()]; }

    const Occurrences occurrences;
};

class SearchResult : public Object {
public:
    explicit SearchResult(Occurrences occurrences)
        : Object(type::searchResult), found(std::move(occurrences)) {}

    // Each call makes a new iterator over the same list.
    Ref<OccurrenceIterator> occurrences() { return make<OccurrenceIterator>(found); }

private:
    const Occurrences found;
};

// Searching

/// The best reading that matches, or null.
const IndexedWord::Reading* matchOf(const IndexedWord& word, const Pattern& pattern) {
    // The readings are tried in the order of the index. The pointer leads into the word, so it
    // must not outlive it.
    const auto reading = std::ranges::find_if(
        word.readings, [&](const auto& reading) { return pattern.matches(reading.label); });
    return reading == word.readings.end() ? nullptr : &*reading;
}

/// What the query finds at the beginning of these words; without range when it does not.
Occurrence occurrenceAt(std::span<const IndexedWord> words, const Query::Words& query) {
    // Near the end too few words are left for the query; this check also keeps words[i] within
    // bounds.
    if (words.size() < query.size())
        return {};
    Occurrence found;
    for (size_t i = 0; i < query.size(); ++i) {
        const IndexedWord::Reading* reading = matchOf(words[i], *query[i]);
        if (!reading)
            return {};
        // The label is made of the readings as the index has them, not of the query, which may
        // hold wildcards.
        found.label += (i > 0 ? " " : "") + reading->label;
        // Adds up to the mean: scores of 0.5 and 1 give 0.25 + 0.5 = 0.75.
        found.score += reading->score / static_cast<float>(query.size());
        found.range.insert(found.range.end(), words[i].range.begin(), words[i].range.end());
    }
    return found;
}

class Finder : public Recognizer {
public:
    Finder() : Recognizer(type::finder) {}

    Ref<SearchResult> searchResult() { return result; }

protected:
    bool isUseful(const Object& object) const override {
        return dynamic_cast<const Index*>(&object) || dynamic_cast<const Query*>(&object);
    }
    void recognize(Progress& progress) override;
    void forgetResult() override { result = nullptr; }

private:
    Ref<SearchResult> result;
};

void Finder::recognize(Progress& progress) {
    constexpr size_t wordsPerReport = 100;
    const std::span words = needed<Index>(error::missingIndex).words();
    const Query::Words& query = needed<Query>(error::missingQuery).words();
    std::vector<Occurrence> found;
    size_t reported = 0;
    for (size_t i = 0; i < words.size();) {
        // A match can step over several words, so this compares with a threshold instead of
        // looking for multiples of 100. With 200 words it reports 1 at the first word and 50 at
        // word 100; since i stays below the size, it never exceeds 98.
        if (i >= reported) {
            progress.report(static_cast<uint32_t>(1 + 98 * i / words.size()));
            reported = i + wordsPerReport;
        }
        Occurrence occurrence = occurrenceAt(words.subspan(i), query);
        // Matches do not overlap: in "a a a" the query "a a" is found once, at the first word, and
        // the search goes on at the third.
        i += occurrence.range.empty() ? 1 : query.size();
        if (!occurrence.range.empty())
            found.push_back(std::move(occurrence));
    }
    result = make<SearchResult>(std::make_shared<std::vector<Occurrence>>(std::move(found)));
}

// Results and their iterators are not listed, as they are made only by a search.
constexpr TypeEntry types[] = {
    {.number = type::wordQuery, .createFrom = createFrom<Query, _kxWordQueryInitializer>},
    {.number = type::queryPair, .createFrom = createFrom<Query, _kxQueryPairInitializer>},
    {.number = type::finder, .create = create<Finder>},
};

constexpr engineapi::FinderInterface finderInterface = {
    .result = operation<&Finder::searchResult>,
};

constexpr engineapi::SearchResultInterface searchResultInterface = {
    .occurrences = operation<&SearchResult::occurrences>,
};

constexpr engineapi::OccurrenceIteratorInterface occurrenceIteratorInterface = {
    .isAtEnd = operation<&OccurrenceIterator::isAtEnd, true>,
    .next = operation<&OccurrenceIterator::next>,
    .label = operation<&OccurrenceIterator::label>,
    .score = operation<&OccurrenceIterator::score>,
    .inputRange = operation<&OccurrenceIterator::inputRange>,
};

constexpr InterfaceEntry interfaces[] = {
    interfaceOf<Finder>(finderInterface),
    interfaceOf<SearchResult>(searchResultInterface),
    interfaceOf<OccurrenceIterator>(occurrenceIteratorInterface),
};

}  // namespace

extern const Module searchModule;
const Module searchModule = {types, interfaces};

}  // namespace kelantor
