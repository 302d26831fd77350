// Somebody writes two words. The field is kept as bytes, comes back in a new input method, and a
// third word is written into it.

#include <iostream>
#include <vector>

#include "im/cursive/cursiveinputmethod.h"
#include "support/inkbuilders.h"
#include "utils/archive.h"

namespace {

void configure(kx::InputMethod& writing) {
    kx::InputMethodConfig config;
    config.addResourceDir(ENGINE_RESOURCES);
    config.addResource("en_US-ak-cur.res");
    config.setFreezeTimeout(250);  // ms: after that the words are settled, and it is idle
    writing.setConfig(config);
}

std::vector<unsigned char> store(kx::InkField field) {
    kx::Archive archive(kx::Archive::currentVersion);
    archive.transfer(field);
    const unsigned char* const bytes = archive.getBytes();
    return {bytes, bytes + archive.getByteCount()};
}

/// False for bytes that are cut or damaged; the field then stays as it was.
bool restore(const std::vector<unsigned char>& bytes, kx::InkField& field) {
    kx::Archive archive(bytes.data(), static_cast<int>(bytes.size()), kx::Archive::currentVersion);
    archive.transfer(field);
    return !archive.failed();
}

}  // namespace

int main() {
    support::Writer pen;
    std::vector<unsigned char> bytes;
    {
        kx::CursiveInputMethod writing("yesterday");
        configure(writing);
        writing.addStrokes(support::strokes(pen.write("hello dear ")));
        writing.waitIdle();
        bytes = store(writing.field());
        std::cout << "Written:    " << writing.field().selectedLabel() << "\n";
        std::cout << "Stored in   " << bytes.size() << " bytes\n";
    }

    kx::InkField field;
    if (restore({bytes.begin(), bytes.end() - 1}, field))
        return 1;
    std::cout << "With one byte missing they are refused\n";
    if (!restore(bytes, field))
        return 1;

    kx::CursiveInputMethod writing("today");
    configure(writing);
    writing.setField(field);
    writing.waitIdle();
    std::cout << "Restored:   " << writing.field().selectedLabel() << "\n";

    writing.addStrokes(support::strokes(pen.write("world")));
    writing.waitIdle();
    std::cout << "Written on: " << writing.field().selectedLabel() << "\n";
    return writing.field().selectedLabel() == "hello dear world" ? 0 : 1;
}
