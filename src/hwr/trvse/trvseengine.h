/*
 * Declares the engine that makes the recognizers, the indexer and the ink analyzer, and that
 * loads, builds and releases resources for them. The resource overrides add a lock to what Engine
 * does, while the charset methods hand out plain engine references.
 */
#pragma once

#include "hwr/factory.h"

namespace kx {

/// The recognition side's engine. Resource operations take the factory's resources lock.
class TRVSEEngine : public Engine {
public:
    bool init() override;
    std::unique_ptr<HandwritingRecognizer> createHandwritingRecognizer() override;
    std::unique_ptr<HandwritingRecognizer> createCalcRecognizer() override;
    std::unique_ptr<HandwritingRecognizer> createShapeRecognizer() override;
    std::unique_ptr<HandwritingIndexer> createHandwritingIndexer() override;
    std::unique_ptr<Analyzer> createAnalyzer() override;

    nivu::TRVResource* loadResourceFromFile(const nivu::String& path) override;
    int getResourceType(const nivu::TRVResource& resource) const override;
    bool releaseResources() override;
    nivu::TRVResource* buildLexiconResource(const nivu::List<nivu::String>& words) override;
    nivu::TRVResource* buildSubsetKnowledgeResource(const nivu::String& name,
                                                    const nivu::String& characters) override;

    _kxReference* loadCharsetFromFile(const nivu::String& path);
    // Gives null when the name has more bytes than the field of the engine's initializer.
    _kxReference* createCharset(const nivu::String& name);
};

std::ostream& operator<<(std::ostream& stream, const TRVSEEngine& engine);

}  // namespace kx
