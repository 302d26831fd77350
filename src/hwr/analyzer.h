/*
 * Declares the calls by which ink is sorted into text and kinds of drawing; apart from keeping an
 * id, the work is left to derived classes.
 */
#pragma once

#include "core/string.h"
#include "ink/field/inkfield.h"

namespace nivu {
struct TRVResource;
}

namespace kx {

/// Tells text from drawing.
class Analyzer {
public:
    // Shape and TableLine are numbered the other way round from the engine's `tag`, which gives 4
    // for a table line and 5 for a shape: a cast would swap them.
    enum AnalyzerTagName { NoTag = 0, Text, NonText, Underline, Shape, TableLine };
    using ProgressCallback = void (*)(int done, int total, void* user);

    virtual ~Analyzer() = default;

    virtual bool init() = 0;
    virtual void attachResource(nivu::TRVResource* resource) = 0;
    virtual void detachResources() = 0;
    virtual void analyze(const InkField& field, nivu::List<AnalyzerTagName>& tags,
                         nivu::List<InkRange>& ranges) = 0;
    virtual bool cancel() = 0;
    /// The name in log lines.
    virtual void setId(const nivu::String& id) { this->id = id; }
    virtual void setProgressCallback(ProgressCallback callback, void* user) = 0;
    virtual void setCoordinateResolution(float resolution) = 0;

protected:
    nivu::String id;
};

}  // namespace kx
