/*
 * Gives an empty result and no lines for whatever input, though recognizeText still asks for an
 * alphabet first; the module has no types or interfaces.
 */
#include "textrecognizer.h"

#include "module.h"

namespace kelantor {

TextResult recognizeText(const TextInput&, const AttachmentTarget& knowledge, const TextSettings&,
                         Progress&) {
    knowledge.needed<Alphabet>(error::missingAlphabetKnowledge);
    return {};
}

std::vector<std::vector<ComponentIndex>> linesOf(const TextInput&, bool) {
    return {};
}

extern const Module textRecognizerModule;
const Module textRecognizerModule = {{}, {}};

}  // namespace kelantor
