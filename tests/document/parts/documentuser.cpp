// documentuser <job> <path>: what the tests have another process do with a document.

#include <unistd.h>

#include <iostream>

#include "document/json.h"
#include "document/page/pagemutex.h"
#include "document/toolkit.h"
#include "support/page/pagewriting.h"

using namespace nivu;

namespace {

/// Each version has one more stroke, and its number of strokes as its width.
void saveUntilKilled(Document document) {
    support::PageProbe probe(document.page(0));
    // std::endl flushes, so whoever reads the output has the process id before the first save
    // begins.
    std::cout << getpid() << std::endl;
    for (int round = 0; round < 1000; ++round) {
        probe.write(support::straightStroke({0, 0}, {9, 9}));
        // A file read after the kill can be checked against itself: 7 strokes belong with a width
        // of 7, and another pair would be a mix of two versions.
        document.setWidth(static_cast<float>(probe.page.strokeCount()));
        document.save(false);
        // Printed once save has returned, so the last number read is a version whose save call was
        // over before the kill.
        std::cout << probe.page.strokeCount() << std::endl;
    }
}

/// Prints how many operations gave something.
void tryEverything(const String& path) {
    Document document(path);
    Page page = document.page(0);
    KBVToolkit toolkit;
    toolkit.setOriginDirectory(".");
    Metadata value(1.0);
    Map<String, Metadata*> all;
    // A braced list is evaluated from left to right, so this is also an order of calls: the
    // document is read and edited before it is moved and removed, and the page is closed before
    // the toolkit works on the path. An operation put elsewhere in the list meets another state
    // and can change the count.
    const bool results[] = {document.width() != 0,
                            document.creationDate() != 0,
                            document.numberOfPages() != 0,
                            document.setWidth(1),
                            document.setMetadataValueForKey(value, "a"),
                            document.getMetadataForKey(value, "a"),
                            document.getAllMetadata(all),
                            document.addPage(),
                            document.removeLastPage(),
                            document.isModified(),
                            document.save(true),
                            document.save(false),
                            document.saveAs(path, false),
                            document.saveToTemp(false),
                            document.move(path),
                            document.remove(),
                            page.setWidth(1),
                            page.strokeCount() != 0,
                            page.save(),
                            page.undo(),
                            page.setBackgroundImage(1, 1, nullptr),
                            page.setBackgroundColor(Color::Red),
                            !page.addObject("a", "b").isEmpty(),
                            PageMutex(page).locked(),
                            !page.close(),
                            toolkit.setTempDirectory("."),
                            !toolkit.getTempDirectory().isEmpty(),
                            !toolkit.getFilePaths().isEmpty(),
                            toolkit.deleteDocumentAtPath(path),
                            toolkit.moveFileFromPathToPath(path, path),
                            Json::appendNumber(nullptr, nullptr, "a", 1)};
    document.closeDocument();
    std::cout << std::count(std::begin(results), std::end(results), true);
}

}  // namespace

// Exits with 2 for a wrong number of arguments and 1 when saveAndLeave has a page or a save
// refused; otherwise with 0, even for a job it does not know.
int main(int count, char** arguments) {
    if (count != 3)
        return 2;
    const std::string job = arguments[1];
    const String path = arguments[2];
    if (job == "describe") {
        const Document document(path);
        std::cout << support::describe(document);
        // The description is printed first, so the tag added here to learn the next id is not in
        // it.
        std::cout << "\nnext " << support::PageProbe(document.page(0)).addTag("ItemID");
    } else if (job == "saveUntilKilled") {
        saveUntilKilled(Document(path));
    } else if (job == "saveAndLeave") {
        // A static local is destroyed only after main has returned, so the handle is still there
        // when the process begins to exit, right after the fifth save(true).
        static Document outlivesMain(path);
        for (int page = 0; page < 5; ++page)
            if (!outlivesMain.addPage() || !outlivesMain.save(true))
                return 1;
    } else if (job == "tryEverything") {
        tryEverything(path);
    }
}
