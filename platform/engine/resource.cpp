/*
 * Turns stored records into the knowledge that recognisers read, and writes lexicons and subsets
 * back as records. The type table leads from a type number to load, which runs the constructor
 * that parses the records; a record of the wrong kind makes loading fail as a whole. Lexicons and
 * subsets can also be created empty and filled through their interfaces. A lexicon takes words
 * until it is compiled, and only then can it be attached.
 */
#include "resource.h"

#include "module.h"
#include "recognizer.h"
#include "stream.h"

namespace kelantor {

namespace {

// Dividing by this gives glyphs in x-heights, so they do not depend on the units of the file.
constexpr float xHeightInFile = 10;

Stroke readStroke(RecordReader& reader) {
    Stroke stroke;
    while (reader.hasMore()) {
        const float x = reader.number();
        // The sign of y is turned because the file counts upwards from the baseline and the engine
        // downwards. The pair 5 10 becomes (0.5, -1), one x-height above the baseline.
        stroke.push_back({x / xHeightInFile, -reader.number() / xHeightInFile});
    }
    return stroke;
}

// Checks a glyph whose strokes are complete, then derives its box and its normalized form from
// them. It must run after the last S record of the glyph, or the later strokes would be missing
// from both.
void finish(Glyph& glyph) {
    if (glyph.label.empty() || glyph.strokes.empty() || glyph.strokes.size() > mostGlyphStrokes)
        RecordReader::refuse();
    std::vector<SampledStroke> samples;
    for (const Stroke& stroke : glyph.strokes) {
        if (stroke.size() < 2)
            RecordReader::refuse();
        samples.emplace_back(stroke);
        glyph.box.include(samples.back().box);
    }
    glyph.normalized = normalized(samples);
}

// Counts code points, not bytes, so one accented letter passes when it is a single code point but
// not when its accent is a code point of its own. Empty text fails as well.
char32_t onlyCharacter(std::string_view text) {
    const std::u32string characters = codePointsOf(text);
    if (characters.size() != 1)
        throw Failure{error::invalidArgument};
    return characters.front();
}

/// The texts of records that have one text each and are all of one kind.
std::set<std::string> readTexts(std::string_view kind, std::string_view records) {
    // A set, so repeated records count once.
    std::set<std::string> texts;
    for (RecordReader reader(records); reader.next();) {
        if (reader.kind() != kind)
            RecordReader::refuse();
        texts.insert(reader.text());
    }
    return texts;
}

}  // namespace

void Resource::getProperty(int32_t property, void* out, size_t size) const {
    if (property != property::resourceName)
        throw Failure{error::noSuchProperty};
    // The record at out is read as well as written: giveText works on a copy of it, which then
    // goes back to the caller.
    auto text = valueOf<_kxString>(out, size);
    giveText(nullptr, &text, resourceName);
    giveValue(out, size, text);
}

Alphabet::Alphabet(int32_t type, std::string name, std::string_view records)
    : Resource(type, std::move(name), records) {
    for (RecordReader reader(records); reader.next();) {
        if (reader.kind() == "G") {
            allGlyphs.push_back({.label = reader.text(), .strokes = {}});
            // Whatever follows the label marks a gesture, and the next line accepts nothing but D
            // there. Thus "G a" is a plain glyph and "G a D" a gesture.
            allGlyphs.back().isGesture = reader.hasMore();
            if (reader.hasMore() && reader.text() != "D")
                RecordReader::refuse();
        } else if (reader.kind() == "S" && !allGlyphs.empty()) {
            // A stroke belongs to the last glyph begun, so an S record before the first G is
            // refused.
            allGlyphs.back().strokes.push_back(readStroke(reader));
        } else if (reader.kind() == "DIRECTION" && reader.text() == "right-to-left") {
            rightToLeft = true;
        } else {
            RecordReader::refuse();
        }
    }
    if (allGlyphs.empty())
        RecordReader::refuse();
    // Only now does each glyph have all its strokes, as they follow it in records of their own.
    for (Glyph& glyph : allGlyphs) {
        finish(glyph);
        for (const char32_t character : codePointsOf(glyph.label))
            characters.insert(character);
    }
}

bool Alphabet::canWrite(std::string_view label) const {
    // An empty label passes, as it has no character that could be missing.
    return std::ranges::all_of(codePointsOf(label), [&](char32_t character) {
        return character == ' ' || character == '\n' || characters.contains(character);
    });
}

int32_t Alphabet::canProduce(Reference charset, const _kxString* label) const {
    return canWrite(textOf(charset, label)) ? 0 : -1;
}

// The base class gets no records because stored() writes them anew from the words. A loaded
// lexicon is ready at once and takes no more words.
Lexicon::Lexicon(int32_t type, std::string name, std::string_view records)
    : Resource(type, std::move(name), {}), words(readTexts("W", records)), ready(true) {}

bool Lexicon::hasWordWith(const std::string& beginning) const {
    // In sorted order the words with this beginning stand together, from the first word that is
    // not less than it, so one look is enough. Among car, cat and dog, "ca" leads to car and is
    // found, while "cb" leads to dog and is not.
    const auto word = words.lower_bound(beginning);
    return word != words.end() && word->starts_with(beginning);
}

void Lexicon::addWord(Reference charset, const _kxString* word) {
    if (ready)
        throw Failure{error::modificationAccessDenied};
    words.emplace(textOf(charset, word));
}

// The words need no preparation; compiling just closes the lexicon. A cancel at either report
// throws before ready is set, so an open lexicon stays open and can be compiled again.
void Lexicon::compile(kxProgressCallback* callback, void* user) {
    Progress progress(callback, user);
    progress.report(0);
    progress.report(100);
    ready = true;
}

std::string Lexicon::stored() const {
    RecordWriter writer;
    for (const std::string& word : words)
        writer.record("W", word);
    return writer.text();
}

// Loaded knowledge allows whatever is not listed, whereas a newly created one allows nothing until
// enableAllCharacters is called.
SubsetKnowledge::SubsetKnowledge(int32_t type, std::string name, std::string_view records)
    : Resource(type, std::move(name), {}), othersEnabled(true) {
    for (const std::string& character : readTexts("X", records))
        disabled.insert(onlyCharacter(character));
}

bool SubsetKnowledge::allows(std::string_view label) const {
    // One disabled character is enough to rule out a longer label.
    return othersEnabled && std::ranges::none_of(codePointsOf(label), [&](char32_t character) {
               return disabled.contains(character);
           });
}

void SubsetKnowledge::enableAllCharacters() {
    othersEnabled = true;
    // This undoes earlier calls of disableCharacter, so callers enable first and disable
    // afterwards.
    disabled.clear();
}

void SubsetKnowledge::disableCharacter(Reference charset, const _kxString* character) {
    disabled.insert(onlyCharacter(textOf(charset, character)));
}

std::string SubsetKnowledge::stored() const {
    RecordWriter writer;
    for (const char32_t character : disabled)
        writer.record("X", textOf(std::u32string(1, character)));
    return writer.text();
}

// The records are both parsed and kept, as the inherited stored() gives them back unchanged.
MathGrammar::MathGrammar(int32_t type, std::string name, std::string_view records)
    : Resource(type, std::move(name), records), rules(readTexts("R", records)) {}

Measures::Measures(int32_t type, std::string name, std::string_view records)
    : Resource(type, std::move(name), records) {
    for (RecordReader reader(records); reader.next();) {
        if (reader.kind() != "P")
            RecordReader::refuse();
        // Read in a statement of its own because the name comes before the number, and the order
        // in which function arguments are evaluated is not fixed.
        std::string measure = reader.text();
        measures.emplace_back(std::move(measure), reader.number());
    }
}

float Measures::operator[](std::string_view measure) const {
    // Goes through the measures in file order, so the first of two with the same name counts. A
    // missing one is noticed when it is asked for, not when the file is loaded.
    for (const auto& [name, value] : measures) {
        if (name == measure)
            return value;
    }
    throw Failure{error::noSuchElement};
}

// Fits the load member of TypeEntry. The type is passed on because several numbers share the class
// Alphabet.
template <class T>
Ref<Object> load(int32_t type, std::string name, std::string_view records) {
    return make<T>(type, std::move(name), records);
}

// Entries without create can only come from stored records.
constexpr TypeEntry types[] = {
    {.number = type::alphabetKnowledge, .load = load<Alphabet>},
    {.number = type::cursiveAlphabetKnowledge, .load = load<Alphabet>},
    {.number = type::cursiveAlphabetKnowledge2, .load = load<Alphabet>},
    {.number = type::isolatedAlphabetKnowledge, .load = load<Alphabet>},
    {.number = type::mathAlphabetKnowledge, .load = load<Alphabet>},
    {.number = type::lexicon, .create = create<Lexicon>, .load = load<Lexicon>},
    {.number = type::subsetKnowledge,
     .create = create<SubsetKnowledge>,
     .load = load<SubsetKnowledge>},
    {.number = type::mathGrammar, .load = load<MathGrammar>},
    {.number = type::shapeKnowledge, .load = load<ShapeKnowledge>},
    {.number = type::analyzerKnowledge, .load = load<AnalyzerKnowledge>},
};

constexpr engineapi::CompilationInterface compilationInterface = {
    .compile = operation<&Lexicon::compile>,
};

constexpr engineapi::LexiconInterface lexiconInterface = {
    .addWord = operation<&Lexicon::addWord>,
};

constexpr engineapi::SubsetKnowledgeInterface subsetKnowledgeInterface = {
    .enableAllCharacters = operation<&SubsetKnowledge::enableAllCharacters>,
    .disableCharacter = operation<&SubsetKnowledge::disableCharacter>,
};

constexpr engineapi::AlphabetKnowledgeInterface alphabetKnowledgeInterface = {
    .canProduce = operation<&Alphabet::canProduce>,
};

constexpr InterfaceEntry interfaces[] = {
    interfaceOf<Lexicon>(compilationInterface),
    interfaceOf<Lexicon>(lexiconInterface),
    interfaceOf<SubsetKnowledge>(subsetKnowledgeInterface),
    interfaceOf<Alphabet>(alphabetKnowledgeInterface),
};

extern const Module resourceModule;
const Module resourceModule = {types, interfaces};

}  // namespace kelantor
