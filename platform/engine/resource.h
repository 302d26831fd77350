#pragma once

#include <set>

#include "engine.h"
#include "templates.h"

/// What the recognisers know: objects that are loaded from the files in `resources` or, lexicons
/// and subsets, built by callers. Once attached they are only read, on several threads.
namespace kelantor {

class Resource : public Object {
public:
    Resource(int32_t type, std::string name, std::string_view records)
        : Object(type), resourceName(std::move(name)), records(records) {}

    void getProperty(int32_t property, void* out, size_t size) const override;
    std::string stored() const override { return records; }
    std::string storedName() const override { return resourceName; }

private:
    const std::string resourceName;
    const std::string records;
};

/// The glyphs of a script or of mathematics.
///
///     DIRECTION right-to-left     when it is written so
///     G <label> [D]               begins a glyph; D: a gesture, where the pen's direction counts
///     S <x> <y> <x> <y> ...       a stroke of it
///
/// In the file 10 is the x-height, 0 the baseline and y grows upwards.
class Alphabet : public Resource {
public:
    Alphabet(int32_t type, std::string name, std::string_view records);

    const std::vector<Glyph>& glyphs() const { return allGlyphs; }
    bool isRightToLeft() const { return rightToLeft; }
    /// Whether each character of the label is in some glyph's label, or a blank.
    bool canWrite(std::string_view label) const;

    int32_t canProduce(Reference charset, const _kxString* label) const;

private:
    std::vector<Glyph> allGlyphs;
    std::set<char32_t> characters;
    bool rightToLeft = false;
};

/// `W <word>` for each word.
class Lexicon : public Resource {
public:
    Lexicon() : Resource(type::lexicon, "", {}) {}
    Lexicon(int32_t type, std::string name, std::string_view records);

    bool isReady() const { return ready; }
    bool contains(const std::string& word) const { return words.contains(word); }
    bool hasWordWith(const std::string& beginning) const;

    void addWord(Reference charset, const _kxString* word);
    void compile(kxProgressCallback* progress, void* user);
    std::string stored() const override;

private:
    std::set<std::string> words;
    bool ready = false;
};

/// `X <character>` for each character that must not be recognised.
class SubsetKnowledge : public Resource {
public:
    SubsetKnowledge() : Resource(type::subsetKnowledge, "", {}) {}
    SubsetKnowledge(int32_t type, std::string name, std::string_view records);

    bool allows(std::string_view label) const;

    void enableAllCharacters();
    void disableCharacter(Reference charset, const _kxString* character);
    std::string stored() const override;

private:
    bool othersEnabled = false;
    std::set<char32_t> disabled;
};

/// `R <rule name>` for each rule that a formula may be built with.
class MathGrammar : public Resource {
public:
    MathGrammar(int32_t type, std::string name, std::string_view records);

    bool has(const std::string& rule) const { return rules.contains(rule); }

private:
    std::set<std::string> rules;
};

/// `P <name> <number>` for each measure that a recogniser goes by.
class Measures : public Resource {
public:
    Measures(int32_t type, std::string name, std::string_view records);

    /// Fails with noSuchElement when the file does not give it.
    float operator[](std::string_view measure) const;

private:
    std::vector<std::pair<std::string, float>> measures;
};

class ShapeKnowledge : public Measures {
public:
    using Measures::Measures;
};

class AnalyzerKnowledge : public Measures {
public:
    using Measures::Measures;
};

}  // namespace kelantor
