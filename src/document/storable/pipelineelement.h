#pragma once

/// One link of the chain through which pen input reaches stored ink and the screen.
///
/// An element receives a stroke as one `moveTo` and the `lineTo`s after it, and hands its result on
/// when it is sent. The third value is a pressure before the pressure simulator, a width after it.
class IPipelineElement {
public:
    virtual ~IPipelineElement() = default;

    virtual void reserve(unsigned int pointCount) = 0;
    /// Withdraws the last points.
    virtual void cancel(unsigned int pointCount) = 0;
    virtual void clear() = 0;
    virtual void moveTo(float x, float y, float w) = 0;
    virtual void lineTo(float x, float y, float w) = 0;
    virtual void send() = 0;
    /// Null disconnects.
    virtual void connectTo(IPipelineElement* element) { next = element; }

protected:
    IPipelineElement* next = nullptr;  ///< not owned
};
