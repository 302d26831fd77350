// Ink search, whose index goes to a channel and comes from one.

%{
#include "jni/inksearchcallbacks.h"
%}

%define %channel(PARAMETER, JAVA_CLASS)
%typemap(jtype) jobject PARAMETER "java.nio.channels.JAVA_CLASS"
%typemap(jstype) jobject PARAMETER "java.nio.channels.JAVA_CLASS"
%typemap(in, throws="java.io.IOException") jobject PARAMETER "$1 = $input;"
%enddef
%channel(indexOut, WritableByteChannel)
%channel(indexIn, ReadableByteChannel)

%listener(kx::InkSearchListener)
%nullText(const kx::InkField &searched, "Attempt to dereference null kx::InkField const")
%nullText(const kx::InputMethodConfig &searchConfig,
          "Attempt to dereference null kx::InputMethodConfig const")

// The listener's natives lead back to its Java methods, which therefore don't call them.
%doesNothing(void kx::InkSearchListener::configured)
%doesNothing(void kx::InkSearchListener::indexingCanceled)
%doesNothing(void kx::InkSearchListener::searchCallBack)
%doesNothing(void kx::InkSearchListener::searchCanceled)
%typemap(javaout) bool indexingProgress, bool searchProgress {
    return true;
  }
%typemap(jstype) nivu::List<kx::SearchResult> &results "java.util.List<SearchResult>"

namespace kx {

/// Indexes the ink of a field, and finds words in it.
///
/// Set a listener, configure it with an alphabet, build the index and search: now, or later with
/// the same field and the kept index. To hear of the progress, set the listener once more after the
/// configuration: the one whose listener was set last hears that of all in the process. One that has
/// a listener is never collected: delete it.
///
/// These wait for the listener, so never call them while you hold a lock that it needs: delete,
/// setConfig, setListener, buildIndex and search.
class InkSearch {
public:
    InkSearch();
    %extend {
        InkSearch(const kx::InkSearch &other) { return jni::copyInkSearch(other); }
        ~InkSearch() { jni::deleteInkSearch($self); }

        void setListener(JNIEnv *env, jobject javaSelf, kx::InkSearchListener *listener,
                         jobject javaListener) {
            jni::setListener(env, *$self, javaSelf, listener, javaListener);
        }
        /// Returns when the index is written, and throws when the channel has not taken it all. A run
        /// that is stopped writes nothing. The flags have no effect.
        void buildIndex(JNIEnv *env, const kx::InkField &searched, jobject indexOut, short flags) {
            jni::buildIndex(env, *$self, searched, indexOut, flags);
        }
        /// The listener has got the hits when this returns. A broken or cut index throws instead.
        void search(JNIEnv *env, const kx::InkField &searched, const nivu::String &query,
                    jobject indexIn) {
            jni::search(env, *$self, searched, query, indexIn);
        }
    }
    /// Only the listener hears whether it failed. Not while another thread builds or searches.
    void setConfig(const kx::InputMethodConfig &searchConfig);
    /// Drops a run that has not begun. Any other is stopped by an answer to its progress.
    void cancel();
};

/// Hears of an ink search, on that one's thread; of its configuration on the caller's.
class InkSearchListener {
public:
    %extend {
        InkSearchListener() { return new jni::JavaSearchListener; }
        InkSearchListener(const kx::InkSearchListener &other) {
            return new jni::JavaSearchListener(static_cast<const jni::JavaSearchListener &>(other));
        }
    }

    void configured(kx::InkSearch *search, kx::InputMethod::Error error);
    /// False stops the run.
    bool indexingProgress(int done, int total);
    /// Never called: searchCanceled tells of both.
    void indexingCanceled();
    /// False stops the run.
    bool searchProgress(int done, int total);
    void searchCallBack(nivu::List<kx::SearchResult> &results);
    void searchCanceled();
};

}  // namespace kx
