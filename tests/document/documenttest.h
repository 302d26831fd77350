#pragma once

// What the tests of documents and pages share: listeners that take notes, and a folder for files.

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <future>
#include <sstream>

#include "document/document.h"
#include "document/toolkit.h"
#include "hwr/documentengine.h"
#include "support/page/pagewriting.h"
#include "support/scratchfile.h"

using Texts = std::vector<std::string>;
using Ids = std::vector<long>;

/// Notes what it is told, on any thread.
class Notes {
public:
    /// What came since the last time.
    Texts take() {
        const std::lock_guard lock(mutex);
        return std::exchange(notes, {});
    }

    std::function<void()> afterEach;

protected:
    template <class... Values>
    void note(const char* what, const Values&... values) {
        std::ostringstream text;
        text << what;
        ((text << ' ' << values), ...);
        {
            const std::lock_guard lock(mutex);
            notes.push_back(text.str());
        }
        if (afterEach)
            afterEach();
    }

private:
    std::mutex mutex;
    Texts notes;
};

class DocumentNotes : public nivu::DocumentListener, public Notes {
    static std::string nameOf(const nivu::String& path) {
        return std::filesystem::path(path.string()).filename();
    }

    void documentSavedToTempWithSuccess(bool success) override { note("temp", success); }
    void documentSavedWithSuccess(bool success) override { note("saved", success); }
    void documentSavedAsWithSuccess(const nivu::String& path, bool success) override {
        note("savedAs", nameOf(path), success);
    }
    void documentPageNumberChanged(int count, bool success) override {
        note("pages", count, success);
    }
    void documentPathChanged(const nivu::String& path, bool success) override {
        note("path", nameOf(path), success);
    }
};

/// Uses the handle that it gets.
class PageNotes : public nivu::IPageListener, public Notes {
    void modified(nivu::Page* page, float xMin, float yMin, float xMax, float yMax,
                  const Ids& ids) override {
        note("modified", xMin, yMin, xMax, yMax, "ids", ids.size());
        page->strokeCount();
    }
    void saveToTempCallbackResult(nivu::Page*, bool success) override { note("temp", success); }
    void saveCallbackResult(nivu::Page* page, bool success) override {
        note("saved", success);
        page->strokeCount();
    }
    void saveAsCallbackResult(nivu::Page*, bool success) override { note("savedAs", success); }
    void discardChangesCallbackResult(nivu::Page*, bool success) override {
        note("discarded", success);
    }
};

/// A folder of its own. The test fails when it leaves an engine object behind.
class DocumentTest : public testing::Test {
protected:
    DocumentTest() {
        std::filesystem::create_directories(folder / "temp");
        nivu::KBVToolkit().setTempDirectory(path("temp"));
        objectsBefore = nivu::EngineFactory::getUserObjCount();
    }

    ~DocumentTest() override {
        finishSaves();
        nivu::Document::flushProxy();
        EXPECT_EQ(nivu::EngineFactory::getUserObjCount(), objectsBefore);
    }

    nivu::String path(const std::string& name) const { return (folder / name).string(); }

    nivu::Document withPages(const std::string& name, int count = 1) const {
        nivu::Document document(path(name));
        while (count-- > 0)
            EXPECT_TRUE(document.addPage());
        return document;
    }

    /// What the file holds, whatever is open; through another spelling of its path.
    nivu::Document loaded(const std::string& name) const {
        nivu::DocumentProxy::removeEntryForFilePath(path("./" + name));
        return nivu::Document(path("./" + name));
    }

    std::string bytesOf(const std::string& name) const { return support::contentOf(folder / name); }

    void setBytes(const std::string& name, const std::string& bytes) const {
        std::ofstream(folder / name, std::ios::binary) << bytes;
    }

    /// Sorted, and without the folder for temporary copies.
    Texts filesIn(const std::string& directory = "") const {
        Texts names;
        for (const auto& entry : std::filesystem::directory_iterator(folder / directory))
            if (entry.path().filename() != "temp")
                names.push_back(entry.path().filename());
        std::sort(names.begin(), names.end());
        return names;
    }

    /// Listing comes after them.
    static void finishSaves() { nivu::KBVToolkit().getFilePaths(); }

    const support::ScratchFile scratch;
    const std::filesystem::path folder = scratch.directory;
    _kxReference* const engine = support::documentEngine();

private:
    int objectsBefore;
};

/// Holds the engine's worker inside a completion, so that the commands behind it stay queued. No
/// file can be opened meanwhile.
class HeldWorker {
public:
    HeldWorker() {
        notes.afterEach = [this] {
            entered.set_value();
            opened.wait();
        };
        document.addListener(&notes);
        const auto isHeld = entered.get_future();
        document.saveToTemp(true);
        isHeld.wait();
    }

    ~HeldWorker() {
        gate.set_value();
        document.removeListener(&notes);
    }

private:
    std::promise<void> entered, gate;
    const std::future<void> opened = gate.get_future();
    DocumentNotes notes;
    nivu::Document document;
};
