#pragma once

#include <array>

#include "ink/field/inklayout.h"
#include "ink/tree/candidate.h"

namespace kx {

/// The settings of an input method. The setters check nothing; configuring an input method does.
class InputMethodConfig {
public:
    void addResourceDir(const nivu::String& directory) { resourceDirs.append(directory); }
    /// A path, or a file name that is looked for in the resource directories. An alphabet
    /// resource sets the locale, unless `setLocale` was called.
    void addResource(const nivu::String& name);
    /// The path under which a resource is found; empty when it is not.
    nivu::String searchResource(const nivu::String& name) const;
    /// The paths of the resources that are found.
    nivu::List<nivu::String> resources() const;
    /// The names of the others, as given.
    nivu::List<nivu::String> missingResources() const;

    const nivu::List<nivu::String>& supplementaryLexicon() const { return lexicon; }
    void addLexiconEntry(const nivu::String& word) { lexicon.append(word); }
    void addLexicon(const nivu::List<nivu::String>& words) { lexicon.extend(words); }
    void updateLexicon(const nivu::List<nivu::String>& words) { lexicon = words; }

    /// 0 to 255, or -1 for the engine's own.
    int speedQualityCompromise() const { return speedQuality; }
    void setSpeedQualityCompromise(int compromise) { speedQuality = compromise; }
    /// The age in ms after which words freeze, 250 to 10000.
    int freezeTimeout() const { return freezeMs; }
    void setFreezeTimeout(int milliseconds) { freezeMs = milliseconds; }
    /// How many words around a new stroke stay active.
    int unfreezeWordCount() const { return unfreezeWords; }
    void setUnfreezeWordCount(int count) { unfreezeWords = count; }
    bool unfreezeWordsAccrossLines() const { return unfreezeAcrossLines; }
    void setUnfreezeWordsAccrossLines(bool across) { unfreezeAcrossLines = across; }
    bool strictAlienCharacters() const { return strictAliens; }
    void setStrictAlienCharacters(bool strict) { strictAliens = strict; }
    /// Whether free writing also tries single characters.
    bool autoIso() const { return isolatedToo; }
    void setAutoIso(bool autoIso) { isolatedToo = autoIso; }
    /// For sentences, words and characters; 0 for any other type, which is ignored below.
    unsigned int candidateListSize(Candidate::Type type) const;
    void setCandidateListSize(Candidate::Type type, unsigned int size);
    nivu::String locale() const { return localeName; }
    void setLocale(const nivu::String& locale);
    InkLayout::Direction localeTextDirection() const { return textDirection; }
    bool isPrefixRecognition() const { return prefixes; }
    void setPrefixRecognition(bool prefixRecognition) { prefixes = prefixRecognition; }
    /// 0 for the engine's own.
    float coordinateResolution() const { return resolution; }
    void setCoordinateResolution(float resolution) { this->resolution = resolution; }
    bool chineseCharsAsWords() const { return chineseAsWords; }
    void setChineseCharsAsWords(bool asWords) { chineseAsWords = asWords; }

    friend bool operator==(const InputMethodConfig& a, const InputMethodConfig& b);

private:
    void takeLocaleFromResource(const nivu::String& name);

    nivu::List<nivu::String> resourceDirs;
    nivu::List<nivu::String> resourceNames;
    nivu::List<nivu::String> lexicon;
    int speedQuality = 68;
    int freezeMs = 1500;
    int unfreezeWords = 2;
    bool unfreezeAcrossLines = false;
    bool strictAliens = false;
    bool isolatedToo = true;
    std::array<unsigned int, 3> candidateListSizes = {1, 2, 2};  ///< by `Candidate::Type`
    nivu::String localeName;
    bool localeFromResource = true;
    bool prefixes = false;
    InkLayout::Direction textDirection = InkLayout::LtoR;
    float resolution = 0;
    bool chineseAsWords = true;
};

}  // namespace kx
