/*
 * Collects fields, configurations, comments and loose strokes, and prints them as one page of
 * lines. `write` keeps a fixed order: the start of the page, a section for each name, the strokes
 * of all fields together with the loose ones, and the close. The helpers report failures only to
 * the shared `ItfOutput`; `write` turns them into the writer's own error once the file is closed.
 * What was collected stays, so a page can be written again.
 */
#include "utils/itfwriter.h"

#include <algorithm>

#include "ink/inkdebug.h"
#include "utils/itfnames.h"
#include "utils/itfwriterfield.h"

namespace kx {

namespace {

constexpr std::string_view resourcesFolder = "resources";

bool isBlank(std::string_view text) {
    // True for the empty text as well.
    return text.find_first_not_of(itf::blanks) == std::string_view::npos;
}

/// A line break in a name or path would let it add lines of its own.
void writeTextLine(ItfOutput& output, const char* keyword, std::string_view text) {
    // An empty text gets the keyword alone, since an empty second token would still add a blank. A
    // refused line makes the whole `write` count as failed.
    if (text.find_first_of(itf::lineEnds) != std::string_view::npos)
        output.refuseLine();
    else
        output.writeLine(text.empty() ? ItfLine(keyword) : ItfLine(keyword, text));
}

void writeComment(ItfOutput& output, const std::string& comment) {
    if (comment.empty())
        return;
    // Each line of the comment gets its own '#', or the reader would take the second one for a
    // command. `begin` may equal the size, so "a\n" gives "#a" and a bare "#".
    for (std::size_t begin = 0; begin <= comment.size();) {
        const std::size_t end = std::min(comment.find('\n', begin), comment.size());
        output.writeLine('#' + comment.substr(begin, end - begin));
        begin = end + 1;
    }
}

/// The whole path when it has no such folder, or nothing below it.
std::string_view belowResourcesFolder(std::string_view path) {
    const std::size_t folder = path.find(resourcesFolder);
    if (folder == std::string_view::npos)
        return path;
    // In "data/resources/en/x.res" the folder begins at 5; its 9 letters and the slash lead to 15,
    // which leaves "en/x.res". The minimum keeps substr from throwing when the path ends with the
    // folder.
    const std::string_view below =
        path.substr(std::min(folder + resourcesFolder.size() + 1, path.size()));
    return isBlank(below) ? path : below;
}

void writeConfig(ItfOutput& output, const InputMethodConfig& config, bool withFullPaths) {
    for (const nivu::String& resource : config.resources()) {
        const std::string_view path = resource.c_str();
        if (output.failed())
            break;
        if (isBlank(path))
            output.refuseLine();  // it would stop the reader
        else
            writeTextLine(output, itf::addResource,
                          withFullPaths ? path : belowResourcesFolder(path));
    }
    if (config.speedQualityCompromise() >= 0)
        output.writeLine(ItfLine(itf::setSpeedQualityCompromise, config.speedQualityCompromise()));
    const auto listSize = [&config](Candidate::Type type) {
        return static_cast<int>(config.candidateListSize(type));
    };
    output.writeLine(ItfLine(itf::setCharListSize, listSize(Candidate::Char)));
    output.writeLine(ItfLine(itf::setWordListSize, listSize(Candidate::Word)));
    output.writeLine(ItfLine(itf::setTextListSize, listSize(Candidate::Sentence)));
}

bool isWrittenAsStroke(const InkItem& item) {
    // Typed text and guide boxes are not among these; they go out with the layout of their field.
    return item.is(InkItem::Stroke) || item.is(InkItem::Line) || item.is(InkItem::Arc) ||
           item.is(InkItem::Constraint);
}

/// Null for an item without width and colour.
const InkItemWidthColorUserParams* penOf(const InkItem& item) {
    // The cast gives null both for a null pointer and for user data of another class, so callers
    // need a single test.
    return dynamic_cast<const InkItemWidthColorUserParams*>(item.userParams().get());
}

bool hasDifferentWidthAndColors(const nivu::List<InkItem>& items) {
    const InkItemWidthColorUserParams* first = nullptr;
    for (const InkItem& item : items) {
        // Comparing with the first pen found is enough, as pens that all equal it also equal each
        // other. Items without a pen are passed over: widths 2, none, 2 count as the same, 2,
        // none, 3 as different.
        const InkItemWidthColorUserParams* const pen = penOf(item);
        if (!first)
            first = pen;
        if (pen && (pen->width != first->width || pen->color != first->color))
            return true;
    }
    return false;
}

void writeTimes(ItfOutput& output, const InkItem& stroke, const nivu::TimeStamp& base) {
    // Times are offsets from `base`: with a base of 1000, a stroke from 1200 to 1500 is written
    // with 200 and 500. When both are equal, one number under the other keyword is enough.
    const std::int64_t start = itf::startTimeOf(stroke) - base;
    const std::int64_t end = stroke.timeStamp() - base;
    output.writeLine(start == end ? ItfLine("#", itf::timeStamp, start)
                                  : ItfLine("#", itf::timeStamps, start, end));
}

void writeAddStroke(ItfOutput& output, const InkItem& stroke, bool withPen) {
    // The pen lines stand before the line that begins the stroke, because the points follow that
    // one directly, one to a line.
    if (const InkItemWidthColorUserParams* const pen = withPen ? penOf(stroke) : nullptr) {
        output.writeLine(ItfLine("#", itf::color, pen->color));
        output.writeLine(ItfLine("#", itf::width, pen->width));
    }
    output.writeLine(itf::addStroke);
    const nivu::Path path = stroke.path();
    for (int i = 0; i < path.elementCount() && !output.failed(); ++i)
        output.writeLine(ItfLine(path.elementAt(i)));
}

}  // namespace

void ItfWriter::setField(const InkField& field, const nivu::String& name) {
    addName(name);
    fields.insert(name, field);
}

void ItfWriter::setConfig(const InputMethodConfig& config, const nivu::String& name) {
    addName(name);
    configs.insert(name, config);
}

void ItfWriter::setComment(const nivu::String& comment, const nivu::String& name) {
    addName(name);
    comments.insert(name, comment);
}

void ItfWriter::addStroke(const InkItem& stroke) {
    // Narrower than `isWrittenAsStroke`: lines, arcs and constraints reach the file only as items
    // of a field.
    if (stroke.is(InkItem::Stroke))
        looseStrokes.append(stroke);
}

void ItfWriter::addStrokes(const nivu::List<InkItem>& strokes) {
    for (const InkItem& stroke : strokes)
        addStroke(stroke);
}

void ItfWriter::write(const nivu::String& path) {
    // Must come first, or an error of an earlier `write` would survive a successful one.
    clearError();
    nivu::File file = nivu::openFile(path, "w");
    if (!file) {
        setError(0, CannotCreateFile, path);
        return;
    }
    ItfOutput output(std::move(file));
    output.writeLine(itf::startPage);
    writeFields(output);
    writeStrokes(output);
    // Buffered bytes may fail to reach the disk only at the close, so the result is asked for
    // after it.
    output.close();
    if (output.failed()) {
        // A refused line is counted though nothing is written for it, so this number can point at
        // a line that the file doesn't have.
        setError(output.failedLine(), CannotWriteFile, nivu::String());
        InkDebug(nivu::Log::Setup) << "IftWriter : " << errorString();
    } else {
        InkDebug(nivu::Log::Setup) << "IftWriter : wrote file" << path;
    }
}

nivu::String ItfWriter::errorString() const {
    return itf::describeError(failedLine, errorCodeToString(error), errorMessage);
}

nivu::String ItfWriter::errorCodeToString(Error error) {
    switch (error) {
        case NoError:
            return "No error";
        case CannotCreateFile:
            return "Cannot create file";
        case CannotWriteFile:
            return "Cannot write file";
    }
    return "Unknown error";
}

void ItfWriter::setProperty(Property property, bool enabled) {
    if (property == TimeStamps)
        withTimeStamps = enabled;
    if (property == FullResourcePaths)
        withFullResourcePaths = enabled;
}

void ItfWriter::addName(const nivu::String& name) {
    // The list, not the maps, decides the order of the sections: names stand as they first came,
    // each once, even when a name has a field, a configuration and a comment.
    if (std::ranges::find(names, name) == names.end())
        names.append(name);
}

void ItfWriter::setError(int line, Error code, const nivu::String& message) {
    failedLine = line;
    error = code;
    errorMessage = message;
}

void ItfWriter::writeFields(ItfOutput& output) const {
    for (const nivu::String& name : names) {
        if (output.failed())
            return;
        writeTextLine(output, itf::startField, name.c_str());
        writeComment(output, comments.value(name).string());
        // Asked for first because even a default configuration would write its list sizes. An
        // empty comment writes nothing and needs no such test.
        if (configs.contains(name))
            writeConfig(output, configs.value(name), withFullResourcePaths);
        if (fields.contains(name))
            writeInkField(output, fields.value(name));
    }
}

void ItfWriter::writeStrokes(ItfOutput& output) const {
    nivu::List<InkItem> strokes;
    for (const InkField& field : fields.values()) {
        for (const InkItem& item : field.items()) {
            if (isWrittenAsStroke(item))
                strokes.append(item);
        }
    }
    // The loose strokes join before the base and the pens are worked out, so both hold for the
    // whole page. One common base keeps the pauses between strokes of different fields.
    strokes.extend(looseStrokes);
    if (strokes.isEmpty())
        return;
    const nivu::TimeStamp base = itf::earliestStart(strokes);
    // Decided once for all strokes: if two pens differ, each stroke that has a pen gets its lines;
    // otherwise none does.
    const bool withPens = hasDifferentWidthAndColors(strokes);
    for (const InkItem& stroke : strokes) {
        if (withTimeStamps)
            writeTimes(output, stroke, base);
        writeAddStroke(output, stroke, withPens);
    }
}

}  // namespace kx
