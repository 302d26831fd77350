// The records of the ink model. They work on the blocks behind the handles, since the setters
// would put right, merge or drop what was stored.

#include "ink/tree/treedata.h"
#include "utils/archive.h"
#include "utils/archivestream.h"
#include "utils/archivetrace.h"

namespace kx {

namespace {

/// A new block to read into, or a copy of the handle's to write from.
template <class Block>
nivu::SharedPtr<Block> blockFor(const Archive& archive,
                                const nivu::CopyOnWriteData<Block>& handle) {
    // Reading starts from a new block, so nothing of the target's old state gets into the result.
    // Writing works on a copy, which may be altered, as the candidate's type is, without touching
    // the original.
    return archive.isReading() ? std::make_shared<Block>()
                               : std::make_shared<Block>(handle.payload());
}

/// A type that was resolved outlives a change of the parts, so it is stored.
Candidate::Type heldType(const CandidateData& block) {
    const Candidate::Type* const resolved = block.resolvedType.peek();
    // A resolved type counts only while the type itself is undefined; one that was set wins.
    return block.type == Candidate::Undefined && resolved ? *resolved : block.type;
}

/// The default candidate alone stays without a type; a block of its own would read as a character.
Candidate candidateOf(nivu::SharedPtr<CandidateData> block) {
    const CandidateData& unset = *Candidate::emptyData();
    // One difference is enough to keep the block: a candidate with default scores and no segments
    // but the label "a" stays a block of its own.
    const bool isDefault = block->resemblanceScore == unset.resemblanceScore &&
                           block->normalizedRecognitionScore == unset.normalizedRecognitionScore &&
                           block->flags == unset.flags && block->type == unset.type &&
                           block->segments.isEmpty() && block->label.isEmpty() &&
                           !block->typeParams;
    return isDefault ? Candidate() : Candidate(std::move(block));
}

// The candidate is taken by value, so detaching affects this copy alone. The default one is not
// detached, as it would then no longer be the default. The last case also covers types such as
// shapes.
const char* typeName(Candidate candidate) {
    if (!candidate.sharesDataWith(Candidate()))
        candidate.detach();  // resolving the type of the original would change what is stored
    switch (candidate.type()) {
        case Candidate::Sentence:
            return "Sentence";
        case Candidate::Word:
            return "Word";
        case Candidate::Char:
            return "Char";
        default:
            return "Default";
    }
}

// The lines of the records that have a label. Joining it takes time, so only when it is logged.

InkDebug traceLabel(const char* event, const Candidate& candidate) {
    return traceRecord(4, event, "Candidate") << candidate.label();
}

InkDebug traceLabel(const char* event, const Segment& segment) {
    return traceRecord(2, event, "Segment") << segment.selectedCandidate().label();
}

InkDebug traceLabel(const char* event, const InkField& field) {
    return traceRecord(0, event, "InkField") << field.selectedLabel();
}

template <class T>
void traceStarted(const Archive& archive, const T& value) {
    // When reading, the target still holds its old value, which has nothing to do with the record,
    // so an empty one is logged instead.
    if (isArchiveTraced())
        traceLabel("Started", archive.isReading() ? T() : value);
}

template <class T>
void traceFinished(const T& value) {
    if (!isArchiveTraced())
        return;
    InkDebug line = traceLabel("Finished", value);
    if constexpr (std::is_same_v<T, Candidate>)
        line << "of type " << typeName(value);
}

}  // namespace

// The version header has to come first, because the candidates and items further down choose their
// layout by it. From the top-level segment the transfer recurses: segments hold candidates, which
// hold segments again.
Archive& Archive::operator&(InkField& field) {
    traceStarted(*this, field);
    versionMonitoringInfo();
    const auto block = blockFor(*this, field);
    transfer(block->topLevelSegment, block->pendingStrokes, block->transform, block->tags,
             block->inkLayout);
    // Closing comes before the delivery, since an error may show only then; `failed` is set in
    // that case and the target stays as it was.
    closeStream();
    deliver(field, InkField(block));
    traceFinished(field);
    return *this;
}

Archive& Archive::operator&(Segment& segment) {
    // With 1024 segments open the next one is refused, in both directions. This bounds the
    // recursion, so damaged bytes can't use up the call stack.
    if (nestedSegments == maxNestedSegments) {
        stream->fail("segments are nested too deeply");
        return *this;
    }
    traceStarted(*this, segment);
    const auto block = blockFor(*this, segment);
    // Counts depth and not segments: one with five candidates of one segment each reaches 2, not
    // 6. No return may be put between the two steps, or the count would stay too high for the rest
    // of the archive.
    ++nestedSegments;
    transfer(block->inkRange, block->candidates);
    --nestedSegments;
    transfer(block->selectedIndex, block->baseline, block->baselineSkew, block->midlineShift);
    deliver(segment, Segment(block));
    traceFinished(segment);
    return *this;
}

Archive& Archive::operator&(Candidate& candidate) {
    traceStarted(*this, candidate);
    const auto block = blockFor(*this, candidate);
    // Has to happen before the transfer, since this type is stored and also decides the class of
    // the parameters below.
    block->type = heldType(*block);
    transfer(block->resemblanceScore, block->normalizedRecognitionScore, block->flags,
             block->segments, block->type, block->label);
    // Version 0 doesn't even store the flag that says whether parameters follow, so both
    // directions have to skip the whole call.
    if (version != 0)
        transferTypeParams(block->typeParams, block->type);
    deliver(candidate, candidateOf(block));
    traceFinished(candidate);
    return *this;
}

Archive& Archive::operator&(InkTag& tag) {
    const TracedRecord traced(2, "InkTag");
    InkTag::Name name = tag.name();
    InkRange range = tag.range();
    transfer(name, range);
    deliver(tag, InkTag(name, range));
    return *this;
}

Archive& Archive::operator&(InkRange& range) {
    const TracedRecord traced(4, "InkRange");
    const auto block = blockFor(*this, range);
    transfer(block->ranges);
    // A time that was changed on the way puts its item at another place in the order.
    deliver(range, isReading() ? InkRange::fromPieces(std::move(block->ranges)) : InkRange(block));
    return *this;
}

Archive& Archive::operator&(ItemRange& range) {
    const TracedRecord traced(6, "ItemRange");
    InkItem item = range.item();
    // Empty when reading, because `transferElements` appends to what the list holds and the
    // target's old intervals would remain.
    nivu::List<IntegerRange> intervals = isReading() ? nivu::List<IntegerRange>() : range.ranges();
    transfer(item);
    const int count = transferCount(intervals.size(), sizeof(IntegerRange));
    // Holds for writing too: 4096 intervals pass, 4097 fail the stream, and the loop below then
    // transfers none of them.
    if (count > maxIntervals)
        stream->fail("an item range has too many intervals");
    transferElements(intervals, count);
    deliver(range, ItemRange(item, intervals));
    return *this;
}

Archive& Archive::operator&(InkItem& item) {
    const TracedRecord traced(8, "InkItem");
    // The index tells whether a record follows. With two items in the table, 0 or 1 refers to one
    // of them and nothing more is stored, while 2 announces a new item whose record comes next.
    const int index = transferItemIndex(item);
    if (failed())
        return *this;
    if (!isReading()) {
        if (index == std::ssize(writtenItems)) {
            transferNewItem(item);
            // Added after its record, and under the index just written, so this table numbers the
            // items in the order in which the reader appends them.
            writtenItems.emplace(item, index);
        }
    } else if (index < std::ssize(readItems)) {
        InkDebug(nivu::Log::Archives) << "Getting already deserialized InkItem at index" << index;
        item = readItems[static_cast<std::size_t>(index)];
    } else {
        InkDebug(nivu::Log::Archives) << "Deserializing InkItem not already de-serialized";
        transferNewItem(item);
        readItems.push_back(item);
    }
    return *this;
}

/// Of an equal item in the table, else the one that the item is about to get.
int Archive::transferItemIndex(const InkItem& item) {
    // The table stays empty when reading, so the index starts as 0 and the transfer replaces it.
    const auto known = writtenItems.find(item);
    int index = known == writtenItems.end() ? static_cast<int>(writtenItems.size()) : known->second;
    transfer(index);
    // A negative index would pass the caller's comparison with the table size and reach in front
    // of the table; the failure makes the caller return first.
    if (index < 0)
        stream->fail("an item has a negative index");
    return index;
}

void Archive::transferNewItem(InkItem& item) {
    auto block = blockFor(*this, item);
    const nivu::Rect* const measured = block->boundingRect.peek();
    nivu::Rect bounds = measured ? *measured : nivu::Rect();
    transfer(block->type, block->path, block->timeStamp, block->duration, bounds);
    // A null rectangle stands for a box that was not measured. Setting it would make it pass for a
    // measured one.
    if (!bounds.isNull())
        block->boundingRect.set(bounds);

    // When reading, the block goes into a handle now, because the parameters below are set through
    // the item. When writing, the item itself is used, since its own listener is asked for the
    // user data.
    InkItem transferred = isReading() ? InkItem(std::move(block)) : item;
    transferUserParams(transferred);
    if (version != 0) {
        nivu::SharedPtr<nivu::Data> params = transferred.typeParams();
        transferTypeParams(params, transferred.type());
        if (isReading())
            transferred.setTypeParams(params);
    }
    deliver(item, transferred);
}

// Data that serializes to no bytes is stored like no data at all: the flag is 0 and no count
// follows.
void Archive::transferUserParams(InkItem& item) {
    std::vector<char> bytes;
    if (item.userParams() && !failed())
        bytes = item.getSerializedUserParams();
    if (!transferFlag(!bytes.empty()))
        return;
    // The bytes are taken from the stream even if no listener can use them; otherwise the next
    // record would start in the middle of them.
    transferCountedBytes(bytes);
    if (!isReading() || failed())
        return;
    if (!userParamsListener) {
        InkDebug(nivu::Log::Archives)
            << "No InkItem user parameters factory available for de-serialization";
        return;
    }
    // The listener goes in before the bytes, since it is what rebuilds the host's data from them.
    item.setUserParams(nullptr, userParamsListener);
    item.setSerializedUserParams(std::move(bytes));
}

}  // namespace kx
