#pragma once

// How an ink search reaches Java: its listener, and the channels that take and give its index.

#include <cstdint>
#include <memory>
#include <vector>

#include "jni/javacall.h"
#include "search/inksearch.h"

// The user data of these five is a `jni::SearchListenerRecord`. While that holds no listener they
// do nothing, and let a run go on; a listener that throws stops it.
void InkSearchListenerConfiguredCallback(kx::InkSearch* search, kx::InputMethod::Error error,
                                         void* record);
/// Java gets a copy of the list.
void InkSearchListenerCallback(nivu::List<kx::SearchResult>& results, void* record);
bool InkSearchListenerIndexingProgressCallback(int done, int total, void* record);
bool InkSearchListenerSearchProgressCallback(int done, int total, void* record);
void InkSearchListenerCanceledCallback(void* record);

// That of these two is a `jni::ChannelRecord`. The channel works on the very bytes. A write that
// fails has taken 0 of them, and a read that fails gives all bits set.
size_t InkSearchIndexWriteCallback(const void* bytes, size_t size, void* record);
size_t InkSearchIndexReadCallback(void* buffer, size_t size, void* record);

namespace jni {

/// Stands on one ink search, for its whole life, for whichever Java listener it has.
struct SearchListenerRecord final : kx::InkSearchListener {
    SearchListenerRecord();
    SearchListenerRecord(const SearchListenerRecord&) = delete;

    JavaPeers peers;
    std::uint64_t listenerChanges = 0;  ///< under the mutex of all ties
};

/// A Java channel, for the one native that waits while the worker uses it.
class ChannelRecord {
public:
    ChannelRecord(JNIEnv* env, jobject channel, jmethodID method);
    ~ChannelRecord() { peers.release(); }

    /// The number of bytes moved; negative for any failure. The channel's exception is thrown by
    /// the native, and ends its use.
    jint transfer(void* bytes, size_t size);

    bool lacksBytes = false;  ///< a write has not taken all that it was given

private:
    JavaPeers peers;
    const jmethodID method;
    NativeCall* const native = NativeCall::current();
    bool hasThrown = false;
};

/// What stands behind a Java listener. Its operations reach that object while an ink search has
/// it; those of a copy reach the same until the copy is set somewhere itself.
class JavaSearchListener final : public kx::InkSearchListener {
public:
    JavaSearchListener() = default;
    JavaSearchListener(const JavaSearchListener& other);
    /// The ink searches that have it let go of its Java object.
    ~JavaSearchListener() override;

    void tie(const std::shared_ptr<SearchListenerRecord>& record, JavaPeers::Objects objects);

    void configured(kx::InkSearch* search, kx::InputMethod::Error error) override;
    bool indexingProgress(int done, int total) override;
    void indexingCanceled() override;
    bool searchProgress(int done, int total) override;
    void searchCallBack(nivu::List<kx::SearchResult>& results) override;
    void searchCanceled() override;

private:
    struct Tie {
        bool holds() const { return record->listenerChanges == change; }

        std::shared_ptr<SearchListenerRecord> record;
        std::uint64_t change;
        bool isOwn;  ///< else that of the listener which this one copies
    };

    /// Of the ink search that got it last and still has it; else an empty one.
    std::shared_ptr<SearchListenerRecord> record() const;

    std::vector<Tie> ties;
};

// The natives of an ink search that do more than call it.

kx::InkSearch* copyInkSearch(const kx::InkSearch& search);
/// Takes null. Throws when a callback wants to end it.
void deleteInkSearch(kx::InkSearch* search);
/// The listener is a `JavaSearchListener`, or null.
void setListener(JNIEnv* env, kx::InkSearch& search, jobject javaSearch,
                 kx::InkSearchListener* listener, jobject javaListener);
void buildIndex(JNIEnv* env, kx::InkSearch& search, const kx::InkField& field, jobject channel,
                short flags);
void search(JNIEnv* env, kx::InkSearch& search, const kx::InkField& field,
            const nivu::String& query, jobject channel);

}  // namespace jni
