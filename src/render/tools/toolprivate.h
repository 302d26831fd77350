#pragma once

#include "render/heldpage.h"
#include "render/stroke/pipeline.h"
#include "render/tools/tool.h"

namespace nivu {

/// What all tools do: they hold a brush and the page's ink, feed pen points into a pipeline and
/// show the listener the stroke so far. What a finished stroke does is up to each.
class ToolPrivate : public Tool {
public:
    void setPage(Page* newPage) override;
    void configureRenderer() override;
    void penDown(const pt3& point) override;
    void penMove(const pt3& point) override;
    void penUp(const pt3& point) override;
    void penAbort() override;
    void setParameterizedBrush(const ParameterizedBrush& newBrush) override;
    void setWidth(float width) override;
    void setColor(const Color& color) override;
    void setSmoothingType(ParameterizedBrush::Smoothing smoothing) override;

    const ParameterizedBrush& currentBrush() const { return brush; }

protected:
    ToolPrivate(Page* page, IToolListener* listener,
                Pipeline::Type chain = Pipeline::Type::PreStorage);

    /// Runs after every brush setter, also when the value is the same.
    virtual void brushWasSet() {}

    /// Begins the stroke when the pipeline is empty.
    void addPoint(const pt3& point);

    /// False when the page has none to give, or there is no page.
    bool loadInk();
    bool loadLayout();

    _kxReference* const engine;
    HeldPage page;
    ParameterizedBrush brush;
    Pipeline pipeline;
    engineapi::Object ink, layout;  ///< null until loaded

private:
    void updateTempRendering();

    IToolListener* const listener;
};

}  // namespace nivu
