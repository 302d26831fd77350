#pragma once

#include <jni.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace support {

/// A Java VM that stands in `javaVM` while it lives. Every thread starts detached.
///
/// It fails the test for what would abort a real VM: a call from a detached thread or with an
/// exception pending, a reference used after its end, a function that it does not know.
class FakeJava {
public:
    /// Gets and returns objects as `newObject` gives them, whatever references the caller holds.
    using Method = std::function<jvalue(const std::vector<jvalue>& arguments)>;

    FakeJava();
    ~FakeJava();
    FakeJava(const FakeJava&) = delete;
    FakeJava& operator=(const FakeJava&) = delete;

    void addClass(const std::string& name);
    /// Adds the class as well.
    void addStaticMethod(const std::string& className, const std::string& name,
                         const std::string& signature, Method body);
    /// The same for a method of objects of just this class, or for the constructor "<init>". The
    /// body gets the object before the arguments.
    void addMethod(const std::string& className, const std::string& name,
                   const std::string& signature, Method body);
    /// An object that lives as long as this VM.
    jobject newObject(const std::string& className);
    jobject newByteArray(const std::string& bytes);
    std::string bytesOf(jobject array) const;
    /// For a method's body: it ends with this exception, given as "class: message".
    void raise(const std::string& exception);

    void refuseThreads();
    void refuseFrames();

    /// What native code called since the last reading, on all threads: "FindClass a/B".
    std::vector<std::string> takeCalls();
    /// The calling thread's, as "class: message"; empty when there is none.
    std::string pendingException() const;
    int attachedThreads() const;
    /// References that native code made and did not give back.
    int localReferences() const;
    int globalReferences() const;

private:
    struct State;
    std::unique_ptr<State> state;
};

}  // namespace support
