/*
 * Declares the callbacks through which an oracle hands its decisions to whoever carries them out.
 * Decisions about a place pass an InkLocation and those about a stretch of ink an InkRange, next
 * to the field concerned; appending needs the field alone. The remaining calls report
 * configuration, pending work and timing.
 */
#pragma once

#include "im/inputmethod.h"

namespace kx {

class EditOracle;

/// What an oracle reports: one decision at a time, on the worker thread.
class EditListener {
public:
    virtual void oracleConfigured(EditOracle* oracle, InputMethod::Error error,
                                  const nivu::String& message) = 0;
    virtual void oracleTagsUpdate(const InkField& field, int pendingStrokeCount,
                                  int retagDelayMs) = 0;
    virtual void oracleAppend(const InkField& field) = 0;
    virtual void oracleGesture(const InkField& field, const nivu::String& label,
                               const InkLocation& location) = 0;
    virtual void oracleSingleTap(const InkField& field, const InkLocation& location) = 0;
    virtual void oracleInsert(const InkField& field, const InkLocation& location) = 0;
    virtual void oracleJoin(const InkField& field, const InkLocation& location) = 0;
    virtual void oracleErase(const InkField& field, const InkRange& range) = 0;
    virtual void oracleOverwrite(const InkField& field, const InkRange& range) = 0;
    virtual void oracleSelection(const InkField& field, const InkRange& range) = 0;
    virtual void oracleUnderline(const InkField& field, const InkRange& range) = 0;
    virtual void oracleJunction(const InkField& field, const InkRange& range) = 0;
    virtual void oraclePerpendicular(const InkField& field, const InkRange& range) = 0;
    virtual void oracleAngle(const InkField& field, const InkRange& range) = 0;
    virtual void oracleParallel(const InkField& field, const InkRange& range) = 0;
    virtual void oracleLength(const InkField& field, const InkRange& range) = 0;
    virtual void oracleDelay(int milliseconds) = 0;
    /// The tagging timer fired.
    virtual void oracleTimeout() = 0;
    virtual void oracleFlowSync(int marker) = 0;

protected:
    // Protected and not virtual, so an implementation cannot be deleted through a pointer to this
    // interface: whoever holds a listener this way does not own it, and its lifetime is managed
    // elsewhere.
    ~EditListener() = default;
};

}  // namespace kx
