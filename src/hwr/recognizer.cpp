/*
 * Gives the optional operations of a recogniser a default, so that an implementation may leave
 * them out. The settings are ignored, tagging adds nothing to the lists, `autoTagAlien` hands the
 * field back unchanged, and there is no grammar.
 */
#include "hwr/recognizer.h"

namespace kx {

void Recognizer::tag(const InkField&, nivu::List<HwrTagName>&, nivu::List<InkRange>&) {}

void Recognizer::setSpeedQualityCompromise(int) {}

void Recognizer::setCandidateListSize(Candidate::Type, unsigned int) {}

void Recognizer::setModifier(Modifiers, bool) {}

void Recognizer::setAbortIfNotGesture(bool) {}

void Recognizer::setCharactersEnabled(const nivu::String&, bool) {}

void Recognizer::setSpecialCharactersEnabled(bool) {}

void Recognizer::setCircledCharactersEnabled(bool) {}

void Recognizer::setStrictAlienCharactersEnabled(bool) {}

void Recognizer::setTaggingEnabled(bool) {}

void Recognizer::prefixReco(bool) {}

InkField Recognizer::autoTagAlien(const InkField& field) {
    return field;
}

nivu::TRVResource* Recognizer::getGrammar() const {
    return nullptr;
}

}  // namespace kx
