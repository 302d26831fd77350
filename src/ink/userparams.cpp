/*
 * Provides the answers for a host that overrides nothing: derived and merged items get no
 * parameters.
 */
#include "ink/userparams.h"

namespace kx {

nivu::SharedPtr<InkItemUserParams> InkItemUserParamsListener::createUserParamsFrom(
    const InkItem&, const InkItem&, int, const nivu::Transform&) {
    return nullptr;
}

nivu::SharedPtr<InkItemUserParams> InkItemUserParamsListener::createMergedUserParams(
    const InkItem&, const InkItem&) {
    return nullptr;
}

std::vector<char> InkItemUserParamsListener::fromUserParamsToBytes(
    const InkItem&, nivu::SharedPtr<InkItemUserParams>) {
    // With no bytes here and null from `fromBytesToUserParams`, parameters do not survive a
    // conversion to bytes and back.
    return {};
}

nivu::SharedPtr<InkItemUserParams> InkItemUserParamsListener::fromBytesToUserParams(
    const InkItem&, const std::vector<char>&) {
    return nullptr;
}

}  // namespace kx
