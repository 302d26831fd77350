// The settings of an input method.

%{
#include "im/inputmethodconfig.h"
%}

%nullText(const nivu::List<nivu::String> &, "nivu::List< kx::String > const & reference is null")

namespace kx {

class InputMethodConfig {
public:
    InputMethodConfig();
    InputMethodConfig(const InputMethodConfig &other);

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
    void setSpeedQualityCompromise(int compromise);
    int freezeTimeout() const;
    void setFreezeTimeout(int milliseconds);
    int unfreezeWordCount() const;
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
