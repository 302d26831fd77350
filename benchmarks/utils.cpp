/*
 * Times writing and reading a large ink field, as an archive and as a text test file, and then the
 * reading of texts built to be costly. `page` gives the first four benchmarks the same field of
 * 20000 strokes, and the readers count the strokes that come back. The costly texts come from
 * small functions that repeat a few lines up to a size. Each text ends with a stroke, as an empty
 * field counts as a failure.
 */
#include <benchmark/benchmark.h>

#include "support/archived.h"
#include "support/inkbuilders.h"
#include "support/scratchfile.h"
#include "utils/itfreader.h"
#include "utils/itfwriter.h"

namespace {

using kx::InkField;
using kx::InkItem;

constexpr int strokeCount = 20000;
constexpr size_t megabyte = 1000000;

/// Frozen words of four letters, each letter a stroke of 50 points.
InkField page() {
    nivu::List<kx::Segment> words;
    for (int word = 0; word < strokeCount / 4; ++word) {
        nivu::List<InkField> letters;
        // The strokes are numbered on from word to word: letter 3 of word 2 gets 100 * 11 = 1100,
        // so no two get the same value.
        for (int letter = 0; letter < 4; ++letter)
            letters.append(
                InkField::fromItem(support::straightStroke(50, 100 * (4 * word + letter)), "a"));
        words.append(InkField::grafted(letters, kx::Candidate::Word).segments().first());
        // A space follows each word, the last one too; it is made from a label alone and adds no
        // stroke to the count.
        words.append(kx::Segment::fromLabel(" ").promoted());
    }
    const InkField field = InkField::fromWordSegmentList(words);
    return field.taggedWith(kx::InkTag(kx::InkTag::Frozen, field.topLevelSegment().inkRange()));
}

void utilsWriteArchive(benchmark::State& state) {
    InkField field = page();
    for (auto _ : state) {
        // A new archive for each run, so that its byte count holds one field only.
        kx::Archive archive(kx::Archive::currentVersion);
        archive.transfer(field);
        // 400 bytes a stroke is 8 for each of its 50 points, so there must be at least 8,000,000
        // bytes.
        if (!archive.getBytes() || archive.getByteCount() < strokeCount * 400)
            state.SkipWithError("strokes are missing");
    }
    state.SetLabel("target: under 300 ms");
}
BENCHMARK(utilsWriteArchive)->Unit(benchmark::kMillisecond);

void utilsReadArchive(benchmark::State& state) {
    // Archived once, outside the loop, so just the reading is timed.
    const std::string bytes = support::archived(page());
    for (auto _ : state) {
        InkField field;
        support::archiveOver(bytes).transfer(field);
        if (field.items().size() != strokeCount)
            state.SkipWithError("strokes are missing");
    }
    state.SetLabel("target: under 300 ms");
}
BENCHMARK(utilsReadArchive)->Unit(benchmark::kMillisecond);

void utilsWriteTestFile(benchmark::State& state) {
    const support::ScratchFile file;
    kx::ItfWriter writer;
    writer.setField(page());
    for (auto _ : state)
        writer.write(file.path);
    if (writer.failed())
        state.SkipWithError("not written");
    state.SetLabel("target: about as long as reading it");
}
BENCHMARK(utilsWriteTestFile)->Unit(benchmark::kMillisecond);

void utilsReadTenMegabytesOfStrokes(benchmark::State& state) {
    const support::ScratchFile file;
    kx::ItfWriter writer;
    writer.setField(page());
    writer.write(file.path);
    for (auto _ : state) {
        if (kx::ItfReader(file.path).field().pendingStrokes().size() != strokeCount)
            state.SkipWithError("strokes are missing");
    }
    state.counters["bytes"] = static_cast<double>(file.content().size());
    state.SetLabel("target: under 1 s");
}
BENCHMARK(utilsReadTenMegabytesOfStrokes)->Unit(benchmark::kMillisecond);

/// Lines up to that size; "%1" in them counts down.
std::string filled(const nivu::String& lines, size_t bytes = megabyte) {
    std::string text;
    // Whole copies are added until the size is reached, so the text can run over by almost one
    // copy. `lines` must not be empty, or the loop would not end.
    for (int number = 99999; text.size() < bytes; --number)
        text += lines.arg(number).string();
    return text;
}

/// The file is read, and its first field asked for.
void utilsReadHostileMegabyte(benchmark::State& state, std::string (*text)()) {
    // `text` is called here and not at registration, so a text is built only for a benchmark that
    // runs.
    const support::ScratchFile file(text());
    for (auto _ : state) {
        const kx::ItfReader reader(file.path);
        if (reader.failed() || reader.field(reader.fields().first()).isEmpty())
            state.SkipWithError("not read");
    }
    state.SetLabel("target: under 10 s");
}

const std::string dot = "AddStroke\n1 1\n";

std::string manyFields() {
    return filled("StartField\n", megabyte / 2) + filled(dot, megabyte / 2);
}
std::string fallingTimes() {
    // A copy has 32 bytes, which makes 31250 copies, so the times fall from 99999 to 68750.
    return filled("# timestamp %1\n" + dot);
}
std::string manyActiveBoxes() {
    // The boxes are alike but for the last, which alone ends in 1.
    return filled("AddActiveBox 0 0 1 0\n", megabyte / 2) + "AddActiveBox 0 0 1 1\n" +
           filled(dot, megabyte / 2);
}
std::string oneWord() {
    // No separator stands between the strings, so the letters run on from line to line as one
    // word.
    return filled("AddString " + std::string(188, 'a') + "\n") + "AddCharacter CR\n" + dot;
}
std::string manyWords() {
    // 188 characters a line as in `oneWord`, but with a comma after each letter.
    return filled("AddString " + nivu::String("a,").repeated(94) + "\n") + "AddCharacter CR\n" +
           dot;
}
std::string manyGuideBoxes() {
    return filled("SetGuideBox %1 0 1 1\nAddCharacter a\n") + dot;
}
/// Equal string holders, whose characters lie in many words.
std::string textAtOneTime() {
    return filled("# timestamps 0 0\nAddString a a a a a a a a\n") + "AddCharacter CR\n" + dot;
}

BENCHMARK_CAPTURE(utilsReadHostileMegabyte, manyFields, manyFields)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(utilsReadHostileMegabyte, fallingTimes, fallingTimes)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(utilsReadHostileMegabyte, manyActiveBoxes, manyActiveBoxes)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(utilsReadHostileMegabyte, oneWord, oneWord)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(utilsReadHostileMegabyte, manyWords, manyWords)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(utilsReadHostileMegabyte, manyGuideBoxes, manyGuideBoxes)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(utilsReadHostileMegabyte, textAtOneTime, textAtOneTime)
    ->Unit(benchmark::kMillisecond);

}  // namespace
