#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <ostream>
#include <thread>

#include "hwr/indexer.h"
#include "search/inksearchlistener.h"
#include "search/sharedsearchlistener.h"

namespace kx {

/// The worker of an ink search: runs the indexer, one task at a time, from a mailbox of one slot.
///
///   1. Start it.
///   2. Post an index or a search, which replaces what was not taken yet, and wait until it is
///      idle; one caller at a time.
///   3. Destroy it from any other thread: a run is stopped at its next progress.
class InkSearchThread {
public:
    /// The indexer and the listener's place outlive it.
    InkSearchThread(const nivu::String& name, HandwritingIndexer* indexer,
                    SharedSearchListener& listener);
    ~InkSearchThread();

    /// Does nothing the second time, and after the end.
    void startThread();
    void endThread();
    bool isCurrentThread() const;
    /// Of the thread, once it was started.
    std::thread::id id() const { return workerThread.get_id(); }

    void index(const InkField& field, const nivu::String& path);
    void index(const InkField& field, Indexer::WriteCallback write, void* user, unsigned int flags);
    void search(const InkField& field, const nivu::String& query,
                Indexer::ReadCallback read = nullptr, void* user = nullptr);
    /// Any thread, at any time.
    void cancel();
    /// Until the worker was idle after the last index or search that was posted, or does not run.
    /// False when that was a search in a broken index.
    bool waitIdle();

    // For the indexer; the user data is a `SharedSearchListener`.
    static bool indexingProgressCallback(int done, int total, void* listener);
    static bool searchProgressCallback(int done, int total, void* listener);
    static void canceledCallback(void* listener);

    friend std::ostream& operator<<(std::ostream& stream, const InkSearchThread& thread);

private:
    enum Task : std::int32_t { IdleTask, StopTask, IndexTask, SearchTask, CancelTask };
    enum Priority { Lowest, Highest };

    struct Arguments {
        InkField ink{};
        nivu::String path{};
        nivu::String query{};
        Indexer::ReadCallback readCallback = nullptr;
        void* readUserParam = nullptr;
        Indexer::WriteCallback writeCallback = nullptr;
        void* writeUserParam = nullptr;
        unsigned int flags = 0;
    };

    void post(Task newTask, Arguments newArguments);
    /// Nothing replaces a stop. Under `taskMutex`.
    void setTask(Task newTask);

    // On the worker
    void eventLoop();
    /// Waits for a task and runs it; false for the stop.
    bool handleTask();
    void runIndex(const Arguments& taken);
    void runSearch(const Arguments& taken);
    /// Under `taskMutex`, so that no post falls between an empty slot and the count.
    void idleUpdate();
    void setThreadPriority(Priority priority) const;

    const nivu::String name;
    HandwritingIndexer* const indexer;
    SharedSearchListener& listener;
    std::thread workerThread;

    std::mutex taskMutex;  ///< guards the two fields below; taken before `idleMutex`
    Task task = IdleTask;
    Arguments arguments;
    std::condition_variable workCondition;

    std::mutex idleMutex;  ///< guards the four fields below
    bool running = false;
    bool brokenIndex = false;  ///< of the last search
    std::uint64_t idleCount = 0;
    std::uint64_t idleCountAtPost = 0;
    std::condition_variable idleCondition;
};

}  // namespace kx
