#include "ink/beautification/beautification.h"
#include "ink/field/inkfield.h"
#include "ink/inkdebug.h"

namespace kx {

namespace {

/// The baselines of the line being walked over and of the one before it.
struct LineWalk {
    float current = Segment::baselineUndefined;  ///< undefined before the line's first ink
    float previous = Segment::baselineUndefined;

    void breakLine() {
        previous = current;
        current = Segment::baselineUndefined;
    }
    bool staysOnPreviousLine(float baseline) const {
        return current == Segment::baselineUndefined && previous != Segment::baselineUndefined &&
               baseline <= previous;
    }
    bool leavesCurrentLine(float baseline) const {
        return current != Segment::baselineUndefined && baseline != current;
    }
};

/// Whether every line has one baseline, below that of the line before it.
bool linesAreInOrder(const nivu::List<Segment>& words) {
    LineWalk lines;
    for (const Segment& word : words) {
        if (word.isLineBreak()) {
            lines.breakLine();
        } else if (!word.isEmpty()) {
            const float baseline = word.baseline();
            if (baseline == Segment::baselineUndefined || lines.staysOnPreviousLine(baseline) ||
                lines.leavesCurrentLine(baseline))
                return false;
            lines.current = baseline;
        }
    }
    return true;
}

/// Puts words into lines again: one baseline for each line, and no break before a line that lies
/// no lower than the one above it.
class LineBuilder {
public:
    explicit LineBuilder(const InkLayout& layout) : layout(layout) {}

    void add(const Segment& word);
    /// All words; what still waits comes last.
    nivu::List<Segment> finished();

private:
    void addInk(Segment word);
    /// Where the first word of a joined line belongs among the words of the line above.
    int positionByX(const Segment& word) const;
    void insertWaiting(int& position);

    const InkLayout layout;
    nivu::List<Segment> words;
    nivu::List<Segment> pendingBreak;  ///< none or one
    nivu::List<Segment> heldWords;     ///< without ink; they go in front of the next ink
    LineWalk lines;
};

void LineBuilder::add(const Segment& word) {
    if (word.isLineBreak()) {
        pendingBreak = {word};
        lines.breakLine();
    } else if (word.isEmpty()) {
        heldWords.append(word);
    } else {
        addInk(word);
    }
}

void LineBuilder::addInk(Segment word) {
    float baseline = word.baseline();
    bool moves = false;
    if (baseline == Segment::baselineUndefined) {
        InkDebug(nivu::Log::InkFields) << "!! Undefined baseline on a non-empty word !!";
        baseline = layout.getNearestGuideline(word.inkRange().barycenter().y());
        moves = true;
    }
    const bool joinsPreviousLine = lines.staysOnPreviousLine(baseline);
    if (joinsPreviousLine) {
        InkDebug(nivu::Log::InkFields) << "!! Identical successive lines !!";
        pendingBreak.clear();
        baseline = lines.previous;
    }
    if (lines.leavesCurrentLine(baseline)) {
        InkDebug(nivu::Log::InkFields)
            << "!! Successive words on a line with different baselines !!";
        baseline = lines.current;
        moves = true;
    }
    if (moves)
        word = word.beautified(0, updateBaselineFunc, &baseline);

    int position = joinsPreviousLine ? positionByX(word) : words.size();
    insertWaiting(position);
    words.insert(position, word);
    lines.current = baseline;
}

int LineBuilder::positionByX(const Segment& word) const {
    const float right = word.inkRange().boundingRect().getRight();
    int position = words.size();
    for (; position > 0; --position) {
        const Segment& before = words[position - 1];
        if (before.isLineBreak() ||
            (!before.isEmpty() && before.inkRange().boundingRect().getLeft() < right))
            break;
    }
    return position;
}

void LineBuilder::insertWaiting(int& position) {
    for (nivu::List<Segment>* waiting : {&pendingBreak, &heldWords}) {
        for (const Segment& word : *waiting)
            words.insert(position++, word);
        waiting->clear();
    }
}

nivu::List<Segment> LineBuilder::finished() {
    int end = words.size();
    insertWaiting(end);
    return words;
}

}  // namespace

Segment InkField::createLineBreak() {
    // One for all, since every stroke writes all lines anew. Never destroyed: workers may run at
    // exit.
    static const auto* const lineBreak = new Segment(Segment::fromLabel("\n").promoted());
    return *lineBreak;
}

int InkField::lineBreaksCount() const {
    return lineRangesFromLineBreaks().size();
}

nivu::List<InkRange> InkField::lineRangesFromLineBreaks() const {
    const Candidate text = data->topLevelSegment.selectedCandidate();
    nivu::List<InkRange> lines;
    nivu::List<InkRange> line;
    const auto endLine = [&] {
        if (!line.isEmpty())
            lines.append(InkRange::unionOf(line));
        line.clear();
    };
    for (const Segment& word : text.segments()) {
        if (word.isLineBreak())
            endLine();
        else if (!word.isEmpty())
            line.append(word.inkRange());
    }
    endLine();
    return lines;
}

nivu::List<int> InkField::lineNumbers(const nivu::List<Segment>& words) {
    nivu::List<int> numbers;
    numbers.reserve(words.size());
    int line = 0;
    bool hasInk = false;
    for (const Segment& word : words) {
        numbers.append(line);
        if (!word.isLineBreak()) {
            hasInk = hasInk || !word.isEmpty();
        } else if (hasInk) {
            ++line;
            hasInk = false;
        }
    }
    return numbers;
}

InkField InkField::lineBreaksNormalized() const {
    if (data->inkLayout.guidelineCount() == 0)
        return *this;
    const nivu::List<Segment> words = segments(Candidate::Word);
    if (linesAreInOrder(words))
        return *this;
    LineBuilder builder(data->inkLayout);
    for (const Segment& word : words)
        builder.add(word);
    InkField field = withWords(builder.finished());
    field.setTransform(nivu::Transform());
    return field;
}

}  // namespace kx
