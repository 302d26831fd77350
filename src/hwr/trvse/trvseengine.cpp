/*
 * Puts the factory's resources mutex around the resource work of the base class: loading,
 * building, asking for a type and releasing hold it for the whole call to Engine, so that these
 * calls don't overlap, even when they come from different engines. The two charset methods go
 * straight to the engine's interface and take no lock themselves.
 */
#include "hwr/trvse/trvseengine.h"

#include <cstring>

namespace kx {

bool TRVSEEngine::init() {
    return load();
}

nivu::TRVResource* TRVSEEngine::loadResourceFromFile(const nivu::String& path) {
    const std::lock_guard lock(engineFactory.resourcesMutex());
    return Engine::loadResourceFromFile(path);
}

int TRVSEEngine::getResourceType(const nivu::TRVResource& resource) const {
    const std::lock_guard lock(engineFactory.resourcesMutex());
    return Engine::getResourceType(resource);
}

bool TRVSEEngine::releaseResources() {
    const std::lock_guard lock(engineFactory.resourcesMutex());
    return Engine::releaseResources();
}

nivu::TRVResource* TRVSEEngine::buildLexiconResource(const nivu::List<nivu::String>& words) {
    const std::lock_guard lock(engineFactory.resourcesMutex());
    return Engine::buildLexiconResource(words);
}

nivu::TRVResource* TRVSEEngine::buildSubsetKnowledgeResource(const nivu::String& name,
                                                             const nivu::String& characters) {
    const std::lock_guard lock(engineFactory.resourcesMutex());
    return Engine::buildSubsetKnowledgeResource(name, characters);
}

_kxReference* TRVSEEngine::loadCharsetFromFile(const nivu::String& path) {
    const _kxString text = engineapi::argument(path);
    return kxLoadObjectFromFile(handle(), nullptr, &text, nullptr);
}

_kxReference* TRVSEEngine::createCharset(const nivu::String& name) {
    _kxCharsetInitializer initializer = {};
    // Checked before the copy, which would otherwise write past the fixed field. A longer name
    // gives null rather than a shortened charset name; a shorter one leaves the rest of the field
    // zero.
    if (name.byteCount() > static_cast<int>(sizeof initializer.name))
        return nullptr;
    std::memcpy(initializer.name, name.bytes(), static_cast<size_t>(name.byteCount()));
    return kxCreateObjectEx(handle(), engineapi::type::charset, &initializer, sizeof initializer);
}

std::ostream& operator<<(std::ostream& stream, const TRVSEEngine&) {
    return stream << "Engine :";
}

}  // namespace kx
