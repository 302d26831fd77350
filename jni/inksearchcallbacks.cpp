#include "jni/inksearchcallbacks.h"

#include <algorithm>
#include <functional>
#include <mutex>
#include <utility>

#include "jni/countedcopies.h"
#include "jni/hooks.h"

namespace {

using Cache = jni::InkSearchJavaCache;

/// One call of a listener's method; false when there is no listener to call.
struct ListenerCall : jni::JavaCall {
    ListenerCall(void* record, jmethodID Cache::*entry) : JavaCall(record) {
        if (env)
            java = static_cast<jni::SearchListenerRecord*>(record)->peers.borrow(*this);
        if (java.listener)
            target = Cache::instance().*entry;
    }
    explicit operator bool() const { return target; }

    jni::JavaPeers::Objects java;
    jmethodID target = nullptr;
};

bool progress(void* record, jmethodID Cache::*entry, int done, int total) {
    ListenerCall call(record, entry);
    if (!call)
        return true;
    const bool goesOn = call.env->CallBooleanMethod(call.java.listener, call.target, done, total);
    return !call.failed() && goesOn;
}

}  // namespace

void InkSearchListenerConfiguredCallback(kx::InkSearch*, kx::InputMethod::Error error,
                                         void* record) {
    if (ListenerCall call(record, &Cache::configuredMethod); call)
        call.callVoid(call.java.listener, call.target, call.java.owner, static_cast<jint>(error));
}

void InkSearchListenerCallback(nivu::List<kx::SearchResult>& results, void* record) {
    ListenerCall call(record, &Cache::searchCallBackMethod);
    const Cache& cache = Cache::instance();
    if (!call || !cache.listSearchResultConstructor)
        return;
    if (const jobject list =
            call.wrap(cache.listSearchResultClass, cache.listSearchResultConstructor, results))
        call.callVoid(call.java.listener, call.target, list);
    else
        throwJavaException(call.env, jni::NullPointerException, "KxListSearchResult is null");
}

bool InkSearchListenerIndexingProgressCallback(int done, int total, void* record) {
    return progress(record, &Cache::indexingProgressMethod, done, total);
}

bool InkSearchListenerSearchProgressCallback(int done, int total, void* record) {
    return progress(record, &Cache::searchProgressMethod, done, total);
}

void InkSearchListenerCanceledCallback(void* record) {
    if (ListenerCall call(record, &Cache::searchCanceledMethod); call)
        call.callVoid(call.java.listener, call.target);
}

size_t InkSearchIndexWriteCallback(const void* bytes, size_t size, void* record) {
    auto& channel = *static_cast<jni::ChannelRecord*>(record);
    const jint taken = channel.transfer(const_cast<void*>(bytes), size);
    channel.lacksBytes |= !std::cmp_equal(taken, size);
    return static_cast<size_t>(std::max(taken, 0));
}

size_t InkSearchIndexReadCallback(void* buffer, size_t size, void* record) {
    const jint given = static_cast<jni::ChannelRecord*>(record)->transfer(buffer, size);
    return static_cast<size_t>(std::max(given, -1));
}

namespace jni {

namespace {

/// Guards which listener each record serves, and the listeners' lists of that. Taken before the
/// mutex of a record's peers; no Java method runs under it.
constinit std::mutex tiesMutex;

void untie(SearchListenerRecord& record) {
    const std::lock_guard lock(tiesMutex);
    ++record.listenerChanges;
    record.peers.release();
}

/// An ink search's share in its record; listeners have the others.
struct RecordShare {
    ~RecordShare() { untie(*record); }

    const std::shared_ptr<SearchListenerRecord> record = std::make_shared<SearchListenerRecord>();
};

using RecordTable = ProxyRegistry<RecordShare, kx::InkSearch>;
using Copies = CountedCopies<kx::InkSearch>;

}  // namespace

SearchListenerRecord::SearchListenerRecord() {
    setConfiguredCallback(InkSearchListenerConfiguredCallback, this);
    setSearchCallback(InkSearchListenerCallback, this);
    setIndexingProgressCallback(InkSearchListenerIndexingProgressCallback, this);
    setSearchProgressCallback(InkSearchListenerSearchProgressCallback, this);
    setCanceledCallback(InkSearchListenerCanceledCallback, this);
}

ChannelRecord::ChannelRecord(JNIEnv* env, jobject channel, jmethodID method) : method(method) {
    if (!channel)
        throw JavaError{NullPointerException, "null channel"};
    if (!peers.hold(env, {.listener = channel}).listener)
        throw std::bad_alloc();
}

jint ChannelRecord::transfer(void* bytes, size_t size) {
    constexpr jint failure = -1;
    JavaCall call(nullptr, native);
    if (!call.env || !method || hasThrown)
        return failure;
    const jobject channel = peers.borrow(call).listener;
    const jobject buffer = call.env->NewDirectByteBuffer(bytes, static_cast<jlong>(size));
    const jint count = buffer ? call.env->CallIntMethod(channel, method, buffer) : failure;
    hasThrown = call.failed();
    return hasThrown || std::cmp_greater(count, size) ? failure : count;
}

JavaSearchListener::JavaSearchListener(const JavaSearchListener& other) : InkSearchListener() {
    const std::lock_guard lock(tiesMutex);
    ties = other.ties;
    for (Tie& each : ties)
        each.isOwn = false;
}

JavaSearchListener::~JavaSearchListener() {
    const std::lock_guard lock(tiesMutex);
    for (const Tie& each : ties) {
        if (each.isOwn && each.holds())
            each.record->peers.release();
    }
}

void JavaSearchListener::tie(const std::shared_ptr<SearchListenerRecord>& record,
                             JavaPeers::Objects objects) {
    const std::lock_guard lock(tiesMutex);
    ties.push_back({record, record->listenerChanges + 1, true});
    ++record->listenerChanges;
    std::erase_if(ties, [](const Tie& each) { return !each.isOwn || !each.holds(); });
    if (JNIEnv* const env = nivu::currentJavaEnvironment())
        record->peers.hold(env, objects);
}

void JavaSearchListener::configured(kx::InkSearch* search, kx::InputMethod::Error error) {
    record()->configured(search, error);
}

bool JavaSearchListener::indexingProgress(int done, int total) {
    return record()->indexingProgress(done, total);
}

void JavaSearchListener::indexingCanceled() {
    record()->indexingCanceled();
}

bool JavaSearchListener::searchProgress(int done, int total) {
    return record()->searchProgress(done, total);
}

void JavaSearchListener::searchCallBack(nivu::List<kx::SearchResult>& results) {
    record()->searchCallBack(results);
}

void JavaSearchListener::searchCanceled() {
    record()->searchCanceled();
}

std::shared_ptr<SearchListenerRecord> JavaSearchListener::record() const {
    const std::lock_guard lock(tiesMutex);
    const auto last = std::find_if(ties.rbegin(), ties.rend(), std::mem_fn(&Tie::holds));
    return last != ties.rend() ? last->record : std::make_shared<SearchListenerRecord>();
}

kx::InkSearch* copyInkSearch(const kx::InkSearch& search) {
    return Copies::copy(search);
}

void deleteInkSearch(kx::InkSearch* search) {
    if (!search)
        return;
    const RecordShare* const share = RecordTable::find(search);
    const bool isInCallback =
        search->isCalledByItsWorker() || (share && JavaCall::isInCallbackOf(share->record.get()));
    if (!Copies::drop(*search, isInCallback
                                   ? "An ink search can't be deleted by one of its callbacks"
                                   : nullptr))
        return;
    NativeCall::acceptDelete();
    // Not by its setter, which would take the reports of progress away from another ink search.
    if (share)
        untie(*share->record);
    deleteOwner<RecordTable, Copies::Table>(search);
}

void setListener(JNIEnv* env, kx::InkSearch& search, jobject javaSearch,
                 kx::InkSearchListener* listener, jobject javaListener) {
    const std::shared_ptr<SearchListenerRecord>& record = RecordTable::getOrCreate(&search)->record;
    if (!listener) {
        search.setListener(nullptr);
        return untie(*record);
    }
    Cache::filled(env);
    static_cast<JavaSearchListener*>(listener)->tie(record, {javaSearch, javaListener});
    search.setListener(record.get());
}

void buildIndex(JNIEnv* env, kx::InkSearch& search, const kx::InkField& field, jobject channel,
                short flags) {
    ChannelRecord record(env, channel, Cache::filled(env).channelWriteMethod);
    search.buildIndex(field, InkSearchIndexWriteCallback, &record, flags);
    if (record.lacksBytes)
        throw JavaError{IOException, "The channel has not taken the whole search index"};
}

void search(JNIEnv* env, kx::InkSearch& search, const kx::InkField& field,
            const nivu::String& query, jobject channel) {
    ChannelRecord record(env, channel, Cache::filled(env).channelReadMethod);
    if (!search.search(field, query, InkSearchIndexReadCallback, &record))
        throw JavaError{IOException, "The search index is broken or cut short"};
}

}  // namespace jni
