#pragma once

#include <cstdint>
#include <memory>
#include <ostream>

#include "brush/parameterizedbrush.h"
#include "core/sharedptr.h"
#include "render/stroke/graphicpath.h"

class Resampler;

namespace nivu {

class PressureSimulator;
class Stroke;

/// The chain of elements that makes ink of pen points, as a brush has it:
///
///   pressure simulator → smoother, if any → resampler → result
///
/// Give it the points, `replay` them as often as you like, and take the stroke or read the result.
/// It belongs to one thread.
class Pipeline {
public:
    enum class Type : std::int32_t {
        Full = 0,         ///< the whole chain; so is any other value
        PreStorage = 1,   ///< ends in the resampler, which then only collects
        PostStorage = 2,  ///< begins with the resampler, for points that have their widths
    };

    Pipeline(Type type, ParameterizedBrush brush);
    ~Pipeline();

    /// Builds the chain anew, without points.
    void setBrush(const ParameterizedBrush& newBrush);

    void moveTo(float x, float y, float pressure);
    void lineTo(float x, float y, float pressure);
    /// Sends the whole stroke so far through the chain.
    void replay();
    /// The smoothed points of the last replay with their widths, not resampled. They are gone from
    /// the pipeline until the next replay.
    SharedPtr<Stroke> takePreStorageResult();

    /// Resamples a finished stroke into the result, and changes nothing else.
    void send(const Stroke& stroke);
    /// Points at a distance that follows their width. Null in a pre-storage chain.
    const GraphicPath* result() const { return resultPath.get(); }

private:
    void init();
    void initPressureSimulator();
    void initSmoother();
    void initResampler();
    float resamplingStep() const;
    IPipelineElement& head();

    const Type type;
    ParameterizedBrush brush;
    std::unique_ptr<GraphicPath> resultPath;
    std::unique_ptr<Resampler> resampler;
    std::unique_ptr<IPipelineElement> smoother;
    std::unique_ptr<PressureSimulator> pressureSimulator;
};

std::ostream& operator<<(std::ostream& stream, const Pipeline& pipeline);

}  // namespace nivu
