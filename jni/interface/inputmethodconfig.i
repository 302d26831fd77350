// The settings of an input method.

%{
#include "im/inputmethodconfig.h"
%}

%nullText(const nivu::List<nivu::String> &, "nivu::List< kx::String > const & reference is null")

namespace kx {

/// The settings of an input method or an ink search, which checks them when they are set there.
class InputMethodConfig {
public:
    InputMethodConfig();
    InputMethodConfig(const InputMethodConfig &other);

    /// A path, or a file name that is looked for in the resource directories.
    void addResource(const nivu::String &name);
    void addResourceDir(const nivu::String &directory);
    nivu::String searchResource(const nivu::String &name) const;
    nivu::List<nivu::String> resources() const;
    nivu::List<nivu::String> missingResources() const;

    void addLexiconEntry(const nivu::String &word);
    void addLexicon(const nivu::List<nivu::String> &words);
    void updateLexicon(const nivu::List<nivu::String> &words);
    nivu::List<nivu::String> supplementaryLexicon() const;

    nivu::String locale() const;
    void setLocale(const nivu::String &locale);
    kx::InkLayout::Direction localeTextDirection() const;
    int speedQualityCompromise() const;
    /// From 0 to 255, or -1 for the engine's own.
    void setSpeedQualityCompromise(int compromise);
    int freezeTimeout() const;
    /// The age at which words are settled: 250 to 10000 ms.
    void setFreezeTimeout(int milliseconds);
    int unfreezeWordCount() const;
    /// How many words around a new stroke may still change.
    void setUnfreezeWordCount(int count);
    bool unfreezeWordsAccrossLines() const;
    void setUnfreezeWordsAccrossLines(bool across);
    bool isPrefixRecognition() const;
    void setPrefixRecognition(bool prefixRecognition);
    bool strictAlienCharacters() const;
    void setStrictAlienCharacters(bool strict);
    bool autoIso() const;
    void setAutoIso(bool autoIso);
    unsigned int candidateListSize(kx::Candidate::Type type) const;
    void setCandidateListSize(kx::Candidate::Type type, unsigned int size);
    float coordinateResolution() const;
    void setCoordinateResolution(float resolution);
    bool chineseCharsAsWords() const;
    void setChineseCharsAsWords(bool asWords);

    %equality(kx::InputMethodConfig)
    %javaHashCode(31 * locale().hashCode() + freezeTimeout())
};

}  // namespace kx

%usualNullText(const nivu::List<nivu::String> &)
