#include "utils/itfreader.h"

#include <algorithm>
#include <clocale>
#include <cmath>
#include <filesystem>
#include <tuple>

#include "ink/inkdebug.h"
#include "utils/itfreaderfields.h"

namespace kx {

namespace {

void useDecimalPoint() {
    // Only when it must be: other threads may be printing.
    const char* const locale = std::setlocale(LC_ALL, nullptr);
    if (!locale || std::string_view(locale) != "C")
        std::setlocale(LC_ALL, "C");
}

nivu::String directoryOf(const nivu::String& path) {
    std::error_code ignored;
    return std::filesystem::absolute(path.c_str(), ignored).parent_path().string();
}

ItfContents read(const nivu::String& path) {
    useDecimalPoint();
    nivu::File file = nivu::openFile(path, "r");
    if (!file) {
        ItfContents nothing;
        nothing.error = {0, ItfReader::CannotOpenFile, path};
        return nothing;
    }
    ItfLines lines(std::move(file));
    return readItfContents(lines, directoryOf(path));
}

/// The mean of a long flat stroke strays from it, by the rounding of its sum.
nivu::Point middleOf(const InkItem& stroke) {
    const nivu::Point mean = stroke.barycenter();
    const nivu::Rect box = stroke.path().boundingRect();
    return {std::fmin(std::fmax(mean.x(), box.getLeft()), box.getRight()),
            std::fmin(std::fmax(mean.y(), box.getTop()), box.getBottom())};
}

/// The strokes whose middle lies in one of the boxes, all of them without a box, in the order of
/// their times. Of equal times, later boxes and later strokes come first.
nivu::List<InkItem> assignStrokes(const nivu::List<InkItem>& strokes,
                                  const std::vector<nivu::Rect>& boxes) {
    std::vector<std::tuple<nivu::TimeStamp, std::ptrdiff_t, int>> order;
    for (int i = 0; i < strokes.size(); ++i) {
        const nivu::Point middle = middleOf(strokes[i]);
        const auto holder = std::ranges::find_if(
            boxes, [&middle](const nivu::Rect& box) { return box.contains(middle); });
        if (boxes.empty() || holder != boxes.end())
            order.emplace_back(strokes[i].timeStamp(), boxes.begin() - holder, -i);
    }
    std::ranges::sort(order);
    nivu::List<InkItem> assigned;
    for (const auto& place : order)
        assigned.append(strokes[-std::get<2>(place)]);
    return assigned;
}

}  // namespace

ItfReader::ItfReader(const nivu::String& path)
    : contents(std::make_shared<ItfContents>(read(path))) {
    if (failed())
        InkDebug(nivu::Log::Setup) << "IftReader : " << errorString();
    else
        InkDebug(nivu::Log::Setup) << "IftReader : reading file" << path;
}

ItfReader::Error ItfReader::errorCode() const {
    return contents->error.code;
}

int ItfReader::errorLine() const {
    return contents->error.line;
}

nivu::String ItfReader::errorString() const {
    return itf::describeError(errorLine(), errorCodeToString(errorCode()), contents->error.message);
}

nivu::String ItfReader::errorCodeToString(Error error) {
    switch (error) {
        case NoError:
            return "No error";
        case CannotOpenFile:
            return "Cannot open file";
        case CannotReadFile:
            return "Cannot read file";
        case MissingStringValue:
            return "Missing string value";
        case MissingIntegerValue:
            return "Missing integer value";
        case InvalidIntegerValue:
            return "Invalid integer value";
        case MissingFloatValue:
            return "Missing float value";
        case InvalidFloatValue:
            return "Invalid float value";
        case MissingInputUnitName:
            return "Missing input unit name";
        case InvalidInputUnitName:
            return "Invalid input unit name";
        case MissingWordValue:
            return "Missing word value";
        default:
            return "Unknown error";
    }
}

const nivu::List<nivu::String>& ItfReader::fields() const {
    return contents->names;
}

InkField ItfReader::field(const nivu::String& name) const {
    const auto found = contents->fields.find(name.string());
    if (found == contents->fields.end())
        return InkField();
    nivu::List<InkItem> pending = assignStrokes(contents->strokes, found->second.activeBoxes);
    const std::int64_t shiftMs = pending.isEmpty() ? 0 : itf::earliestStart(pending).elapsed();
    for (InkItem& stroke : pending)
        stroke.setTimeStamp(stroke.timeStamp().shifted(shiftMs));
    InkField field = found->second.build(shiftMs);
    field.setPendingStrokes(pending);
    return field;
}

InputMethodConfig ItfReader::config(const nivu::String& name) const {
    const auto found = contents->fields.find(name.string());
    return found == contents->fields.end() ? InputMethodConfig() : found->second.config;
}

nivu::String ItfReader::comment(const nivu::String& name) const {
    const auto found = contents->comments.find(name.string());
    return found == contents->comments.end() ? nivu::String() : found->second;
}

nivu::List<InkItem> ItfReader::strokes() const {
    return contents->strokes;
}

}  // namespace kx
