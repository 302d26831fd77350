#pragma once

#include <vector>

#include "engine.h"

/// What the recognisers of all modules have in common.
namespace kelantor {

/// Tells the caller of a run how far it is.
class Progress {
public:
    Progress(kxProgressCallback* callback, void* user) : callback(callback), user(user) {}

    /// `done` is in percent and rises. Fails with canceled when the caller wants to stop.
    void report(uint32_t done);

private:
    kxProgressCallback* const callback;
    void* const user;
};

/// Does the work of a run, which makes a result or fails, between reports of 0 and 100. `forget`
/// drops the result: the old one first, and what there is when the run fails or is stopped.
template <class Forget, class Work>
void runReported(kxProgressCallback* callback, void* user, Forget forget, Work work) {
    forget();
    Progress progress(callback, user);
    try {
        progress.report(0);
        work(progress);
        progress.report(100);
    } catch (...) {
        forget();
        throw;
    }
}

/// An object that resources and helpers can be attached to.
class AttachmentTarget : public Object {
public:
    using Object::Object;

    void attach(Reference object);
    void detach(Reference object);
    int32_t attachmentCount() const { return static_cast<int32_t>(attachments.size()); }
    Ref<Object> attachment(int32_t index) const;

    /// What is attached and of class T, in the order of attaching.
    template <class T>
    std::vector<const T*> attached() const {
        std::vector<const T*> found;
        for (const auto& object : attachments) {
            if (const auto* wanted = dynamic_cast<const T*>(object.get()))
                found.push_back(wanted);
        }
        return found;
    }

    /// The last attached object of class T; fails with the code when there is none.
    template <class T>
    const T& needed(int32_t missingCode) const {
        const auto found = attached<T>();
        if (found.empty())
            throw Failure{missingCode};
        return *found.back();
    }

protected:
    virtual bool isUseful(const Object& object) const = 0;

private:
    /// Detached ones stay as null until all are, so that indexes keep still meanwhile.
    std::vector<Ref<Object>> attachments;
};

/// A target that runs through the common run interface, on a source when it takes one.
class Recognizer : public AttachmentTarget {
public:
    using AttachmentTarget::AttachmentTarget;

    void clearSource(const void*);
    void setSource(Reference input);
    void run(kxProgressCallback* callback, void* user);

protected:
    virtual bool isSource(const Object&) const { return false; }
    /// The work of runReported.
    virtual void recognize(Progress& progress) = 0;
    /// Called by runReported and when the source changes.
    virtual void forgetResult() = 0;

    /// The source as the class that isSource accepted; fails with missingSource.
    template <class T>
    const T& sourceAs() const {
        if (!source)
            throw Failure{error::missingSource};
        return dynamic_cast<const T&>(*source);
    }

private:
    Ref<Object> source;
};

/// The operations that all iterators have; a position behind the last element is no failure.
class Iterator : public Object {
public:
    using Object::Object;

    bool isAtEnd() const { return index >= size(); }
    /// False when it stood at the end already.
    bool next();

protected:
    virtual size_t size() const = 0;
    /// The index of the current element; fails at the end.
    size_t current() const;

private:
    size_t index = 0;
};

}  // namespace kelantor
