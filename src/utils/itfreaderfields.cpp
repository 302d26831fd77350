#include "utils/itfreaderfields.h"

#include <algorithm>
#include <utility>

namespace kx {

namespace {

constexpr std::string_view commentBlockMark = "###";
constexpr char headerName[] = "metadata";
/// In the header: the single time of a stroke is its start, not its end.
constexpr char startTimesMark[] = "application=Overwrite";
constexpr std::int64_t msPerPoint = 20;  ///< of a stroke with a single time

/// The times of what is read next. Without any given, each item comes 1 ms after the last.
class Clock {
public:
    nivu::TimeStamp start() const { return startTime; }
    nivu::TimeStamp beforeAll() const { return base.shifted(-1); }

    void setStart(std::int64_t ms) { set(base.shifted(ms), endTime, Given::Start); }
    void setEnd(std::int64_t ms) { set(startTime, base.shifted(ms), Given::End); }
    void setBoth(std::int64_t startMs, std::int64_t endMs) {
        set(base.shifted(startMs), base.shifted(endMs), Given::Both);
    }
    void incrementTimeStamps() { set(endTime.shifted(1), endTime.shifted(1), Given::None); }

    InkItem createStroke(const nivu::Path& path) {
        const std::int64_t duration = msPerPoint * (path.elementCount() - 1);
        if (given == Given::End)
            startTime = endTime.shifted(-duration);
        if (given == Given::Start)
            endTime = startTime.shifted(duration);
        const InkItem stroke = InkItem::createStroke(path, startTime, endTime);
        incrementTimeStamps();
        return stroke;
    }

private:
    enum class Given { None, End, Start, Both };

    void set(nivu::TimeStamp start, nivu::TimeStamp end, Given which) {
        startTime = start;
        endTime = end;
        given = which;
    }

    const nivu::TimeStamp base;
    nivu::TimeStamp startTime = base;
    nivu::TimeStamp endTime = base;
    Given given = Given::None;
};

/// Text with its boxes: that of an input unit, or of all finished units of a field.
struct Text {
    bool hasItems() const { return !guideBoxes.isEmpty() || !characters.isEmpty(); }

    std::string label;
    nivu::List<InkItem> guideBoxes;
    nivu::List<InkItem> characters;  ///< boxes and string holders; an empty item for an empty box
};

void dropTrailingBlanks(Text& text) {
    while (text.label.ends_with(' ')) {
        text.label.pop_back();
        text.characters.remove(text.characters.size() - 1);
    }
}

/// Each guide box, followed by its character.
nivu::List<InkItem> interleavedItems(const Text& text) {
    nivu::List<InkItem> items;
    for (int i = 0; i < std::max(text.guideBoxes.size(), text.characters.size()); ++i) {
        if (i < text.guideBoxes.size())
            items.append(text.guideBoxes[i]);
        if (i < text.characters.size() && !text.characters[i].isEmpty())
            items.append(text.characters[i]);
    }
    return items;
}

/// Whether the label was the name of a character, which it is now.
bool resolveName(nivu::String& label) {
    for (const itf::NamedCharacter& named : itf::namedCharacters) {
        if (label.string() == named.name) {
            label = std::string(named.text);
            return true;
        }
    }
    return false;
}

/// Builds the contents line by line. A value that fails counts as 0, and its line still has effect.
class Parser {
public:
    Parser(ItfLines& lines, const nivu::String& directory) : lines(lines), directory(directory) {}

    ItfContents read();

private:
    struct OpenField {
        nivu::String name;
        InkLayout layout;
        InputMethodConfig config;
        Text text;
        std::vector<nivu::Rect> activeBoxes;
        std::string comment;
        bool hasNamedCharacter = false;
    };

    void parseLine();
    void parseKeyword(std::string_view keyword);
    nivu::Rect parseRect(float x);
    nivu::Rect parseRect() { return parseRect(lines.parseFloat()); }

    void handleStartField();
    void startField(const nivu::String& name);
    void endField(bool forced);

    void handleStartInputUnit();
    void endInputUnit();
    void handleSetGuideBox();
    void handleAddCharacter();
    void handleAddString();
    void addToUnit(const nivu::String& label, const InkItem& item);

    void handleSetGuideLines();
    void handleAddActiveBox() { field.activeBoxes.push_back(parseRect()); }
    void handleAddResource();
    void handleAddResDir();
    void handleAddWordToLexicon() { field.config.addLexiconEntry(lines.parseString()); }
    void handleSetSpeedQualityCompromise() {
        field.config.setSpeedQualityCompromise(lines.parseInt());
    }
    void handleSetCharListSize() { setListSize(Candidate::Char); }
    void handleSetWordListSize() { setListSize(Candidate::Word); }
    void handleSetTextListSize() { setListSize(Candidate::Sentence); }
    void setListSize(Candidate::Type type) {
        field.config.setCandidateListSize(type, static_cast<unsigned int>(lines.parseInt()));
    }
    void handleSetFont() {}

    void handleAddStroke() { inStroke = true; }
    bool addPoint();
    void endPath();

    void parseComment();
    bool takeStrokeAttribute(std::string_view attribute);
    bool handleTimeStamps();
    bool handleTimeStamp();
    bool handleColor() { return takeAttribute(strokeColor, lines.parseUInt()); }
    bool handleWidth() { return takeAttribute(strokeWidth, lines.parseInt()); }
    template <class T>
    bool takeAttribute(T& attribute, T value);
    bool isWholeAttribute();

    ItfLines& lines;
    const nivu::String directory;
    ItfContents contents;

    bool inCommentBlock = false;
    bool hasHeader = false;  ///< from the first "StartField" on
    bool singleTimesAreStarts = false;
    OpenField field;
    Text unit;
    bool isCharacterUnit = false;

    Clock clock;
    bool inStroke = false;
    std::vector<nivu::Point> points;
    std::int32_t strokeWidth = 0;
    std::uint32_t strokeColor = 0;
};

ItfContents Parser::read() {
    while (lines.readLine())
        parseLine();
    endInputUnit();
    endField(true);
    endPath();
    contents.error = lines.error();
    return std::move(contents);
}

void Parser::parseLine() {
    if (inStroke && addPoint())
        return;
    const std::string_view first = lines.nextToken();
    if (!first.starts_with('#')) {
        parseKeyword(first);
        return;
    }
    // Both marks of a block belong to it.
    const bool closesBlock = inCommentBlock && first == commentBlockMark;
    inCommentBlock = inCommentBlock || first == commentBlockMark;
    parseComment();
    if (closesBlock)
        inCommentBlock = false;
}

void Parser::parseKeyword(std::string_view keyword) {
    static constexpr std::pair<std::string_view, void (Parser::*)()> handlers[] = {
        {itf::addStroke, &Parser::handleAddStroke},
        {itf::startField, &Parser::handleStartField},
        {itf::startInputUnit, &Parser::handleStartInputUnit},
        {itf::setGuideBox, &Parser::handleSetGuideBox},
        {itf::addCharacter, &Parser::handleAddCharacter},
        {itf::addString, &Parser::handleAddString},
        {itf::setGuideLines, &Parser::handleSetGuideLines},
        {itf::addActiveBox, &Parser::handleAddActiveBox},
        {itf::addResource, &Parser::handleAddResource},
        {itf::addResDir, &Parser::handleAddResDir},
        {itf::addWordToLexicon, &Parser::handleAddWordToLexicon},
        {itf::setSpeedQualityCompromise, &Parser::handleSetSpeedQualityCompromise},
        {itf::setCharListSize, &Parser::handleSetCharListSize},
        {itf::setWordListSize, &Parser::handleSetWordListSize},
        {itf::setTextListSize, &Parser::handleSetTextListSize},
        {itf::setFont, &Parser::handleSetFont},
    };
    for (const auto& [name, handler] : handlers) {
        if (keyword == name)
            return (this->*handler)();
    }
}

nivu::Rect Parser::parseRect(float x) {
    const float y = lines.parseFloat();
    const float width = lines.parseFloat();
    const float height = lines.parseFloat();
    return nivu::Rect(x, y, width, height);
}

// Fields

void Parser::handleStartField() {
    const nivu::String name = lines.parseString(false);
    endInputUnit();
    endField(false);
    startField(name);
}

void Parser::startField(const nivu::String& name) {
    if (!std::exchange(hasHeader, true)) {
        contents.comments.emplace(headerName, field.comment);
        singleTimesAreStarts = field.comment.find(startTimesMark) != std::string::npos;
    }
    field = OpenField();
    field.name = name;
}

void Parser::endField(bool forced) {
    // What stands before the first "StartField" is a field only with text or boxes.
    if (!forced && !hasHeader && !field.text.hasItems())
        return;
    contents.names.append(field.name);
    const auto [entry, isFirst] = contents.fields.try_emplace(field.name.string());
    if (!isFirst)
        return;
    const bool isBoxed = !field.text.guideBoxes.isEmpty();
    if (isBoxed)
        field.layout.setModifiers(InkLayout::Iso);
    field.config.addResourceDir(directory);
    dropTrailingBlanks(field.text);
    entry->second = {
        .items = interleavedItems(field.text),
        .label = field.text.label,
        .layout = field.layout,
        .hasInklessSpaces = field.hasNamedCharacter && !isBoxed,  // a blank keeps its guide box
        .config = std::move(field.config),
        .activeBoxes = std::move(field.activeBoxes),
    };
    contents.comments.emplace(field.name.string(), field.comment);
}

// Input units

void Parser::handleStartInputUnit() {
    const nivu::String kind = lines.parseString();
    endInputUnit();
    if (kind.isEmpty())
        lines.setError(ItfReader::MissingInputUnitName);
    else if (kind == itf::charUnit)
        isCharacterUnit = true;
    else if (kind == itf::wordUnit || kind == itf::singleLineUnit || kind == itf::multiLineUnit)
        isCharacterUnit = false;
    else
        lines.setError(ItfReader::InvalidInputUnitName, kind);
}

void Parser::endInputUnit() {
    if (!unit.hasItems())
        return;  // and keeps its kind
    if (isCharacterUnit && unit.characters.isEmpty()) {
        unit.characters.append(InkItem());
        unit.label += itf::space.text;
    }
    field.text.label += unit.label;
    field.text.guideBoxes.extend(unit.guideBoxes);
    field.text.characters.extend(unit.characters);
    unit = Text();
    isCharacterUnit = false;
}

void Parser::handleSetGuideBox() {
    unit.guideBoxes.append(InkItem::createGuideBox(parseRect(), clock.beforeAll()));
}

void Parser::handleAddCharacter() {
    nivu::String label;
    nivu::Rect box;
    const float x = lines.parseFloatOrWord(label);
    if (label.isEmpty()) {
        box = parseRect(x);
        label = lines.parseWord();
        lines.parseFloat();  // the score
    }
    if (label.isEmpty())
        return;
    if (resolveName(label))
        field.hasNamedCharacter = true;
    addToUnit(label, InkItem::createCharBox(box, clock.start()));
}

void Parser::handleAddString() {
    nivu::String label = lines.parseString();
    if (label.isEmpty())
        return;
    resolveName(label);
    addToUnit(label, InkItem::createStringHolder(static_cast<unsigned int>(label.length()),
                                                 clock.start()));
}

void Parser::addToUnit(const nivu::String& label, const InkItem& item) {
    unit.label += label.string();
    unit.characters.append(item);
    clock.incrementTimeStamps();
}

// Layout and configuration

void Parser::handleSetGuideLines() {
    const int count = lines.parseInt();
    const float position = lines.parseFloat();
    const float gap = lines.parseFloat();
    field.layout.setGuidelines(position, gap, count);
    field.layout.setMidlineShift(lines.parseFloat(false));
    field.layout.setAscenderShift(lines.parseFloat(false));
    field.layout.setDescenderShift(lines.parseFloat(false));
}

void Parser::handleAddResource() {
    const nivu::String name = lines.parseString();
    if (name.isEmpty())
        lines.setError(ItfReader::MissingResourceName);
    else
        field.config.addResource(name);
}

void Parser::handleAddResDir() {
    const nivu::String name = lines.parseString();
    if (name.isEmpty())
        lines.setError(ItfReader::MissingResourceDirName);
    else
        field.config.addResourceDir(name);
}

// Strokes

bool Parser::addPoint() {
    const std::optional<nivu::Point> point = lines.point();
    if (point)
        points.push_back(*point);
    else
        endPath();
    return point.has_value();
}

void Parser::endPath() {
    inStroke = false;
    if (points.empty())
        return;
    InkItem stroke = clock.createStroke(nivu::Path(points));
    if (strokeWidth != 0 && strokeColor != 0)
        stroke.setUserParams(
            std::make_shared<InkItemWidthColorUserParams>(strokeWidth, strokeColor), nullptr);
    contents.strokes.append(stroke);
    strokeWidth = 0;
    strokeColor = 0;
    points.clear();
}

// Comments

void Parser::parseComment() {
    if (!inCommentBlock && takeStrokeAttribute(lines.nextToken()))
        return;
    const std::string_view text = lines.line().substr(lines.line().find('#') + 1);
    if (!field.comment.empty())
        field.comment += '\n';
    field.comment += text.substr(0, text.find_first_of(itf::lineEnds));
}

bool Parser::takeStrokeAttribute(std::string_view attribute) {
    if (attribute == itf::timeStamps)
        return handleTimeStamps();
    if (attribute == itf::timeStamp)
        return handleTimeStamp();
    if (attribute == itf::color)
        return handleColor();
    return attribute == itf::width && handleWidth();
}

bool Parser::handleTimeStamps() {
    const std::int64_t start = lines.parseMilliseconds();
    const std::int64_t end = lines.parseMilliseconds();
    if (!isWholeAttribute())
        return false;
    clock.setBoth(start, end);
    return true;
}

bool Parser::handleTimeStamp() {
    const std::int64_t time = lines.parseMilliseconds();
    if (!isWholeAttribute())
        return false;
    if (singleTimesAreStarts)
        clock.setStart(time);
    else
        clock.setEnd(time);
    return true;
}

template <class T>
bool Parser::takeAttribute(T& attribute, T value) {
    if (!isWholeAttribute())
        return false;
    attribute = value;
    return true;
}

/// With other values than it takes, the line is a comment like any other.
bool Parser::isWholeAttribute() {
    const bool isWhole = !lines.failed() && lines.remainingOfLineIsEmpty();
    lines.clearError();
    return isWhole;
}

}  // namespace

InkField ItfContents::Field::build(std::int64_t timeShiftMs) const {
    nivu::List<InkItem> shifted = items;
    for (InkItem& item : shifted)
        item.setTimeStamp(item.timeStamp().shifted(timeShiftMs));
    InkField field = InkField::fromItemList(shifted, label);
    field.setInkLayout(layout);
    return hasInklessSpaces ? field.formatted(InkField::EmptySpacingForm) : field;
}

ItfContents readItfContents(ItfLines& lines, const nivu::String& directory) {
    return Parser(lines, directory).read();
}

}  // namespace kx
