/*
 * Searches an index for a text, and stores indexes and loads them back. A search clears the cancel
 * flag, loads a stored index if it is given one, and walks the field again to learn which ink each
 * component stands for. It then compiles the words of the query, attaches query and index to a
 * finder and runs it. The occurrences come back as component and point positions, which
 * mComponents turns into ranges of ink items. So the field must be the one that was indexed, and
 * its mapping must be built before results are read. Storing and loading keep to one order: the
 * analyzer entries, then the engine's own data.
 */
#include <algorithm>

#include "core/file.h"
#include "hwr/trvse/engineworker.h"
#include "hwr/trvse/trvseengine.h"
#include "hwr/trvse/trvseindexer.h"
#include "ink/inkdump.h"

namespace kx {
namespace {

using engineapi::call;
using engineapi::Object;
using nivu::Log;
using Occurrences = engineapi::OccurrenceIteratorInterface;

/// Where a stored index comes from.
struct Source {
    /// Also takes the answer -1, with which Java channels end.
    static size_t readSome(void* buffer, size_t size, void* source) {
        // The engine gives its user pointer back untyped; loadIndex passes the address of a Source
        // there.
        const auto& self = *static_cast<const Source*>(source);
        const size_t count = self.read ? self.read(buffer, size, self.user) : 0;
        // As a size_t, -1 is the largest number there is, so it exceeds the size asked for and
        // becomes 0, the end of the stream.
        return count <= size ? count : 0;
    }

    /// False when the stream ends before.
    bool readNumber(int32_t& number) {
        // A channel may give fewer bytes than asked for, say 3 and then 1, so reading goes on
        // until the number is complete.
        size_t done = 0;
        while (done < sizeof number) {
            const size_t count =
                readSome(reinterpret_cast<char*>(&number) + done, sizeof number - done, this);
            // The number may be partly overwritten by now, so callers must not use it after false.
            if (count == 0)
                return false;
            done += count;
        }
        return true;
    }

    // loadIndex fills these two by position, so their order matters.
    Indexer::ReadCallback read;
    void* user;
};

/// The entries that the stream has, however many it announces.
nivu::List<int> loadAnalyzerIndex(Source& source) {
    nivu::List<int> places;
    int32_t count = 0, place = 0;
    if (source.readNumber(count)) {
        // The list grows only by numbers really read. With 5 announced and 3 there, it ends with 3
        // places, and a large count alone takes no memory.
        while (places.size() < count && source.readNumber(place))
            places.append(place);
    }
    return places;
}

}  // namespace

// Searches mIndex as the last indexing or loading left it. The flag is cleared first, so a cancel
// from before this call has no effect on it.
nivu::List<SearchResult> TRVSEIndexer::search(const InkField& field, const nivu::String& query) {
    mCanceled = false;
    return searchIndex(field, query);
}

nivu::List<SearchResult> TRVSEIndexer::search(const InkField& field, const nivu::String& query,
                                              const nivu::String& path) {
    mCanceled = false;
    loadIndex(path);
    return searchIndex(field, query);
}

nivu::List<SearchResult> TRVSEIndexer::search(const InkField& field, const nivu::String& query,
                                              ReadCallback read, void* user) {
    mCanceled = false;
    loadIndex(read, user);
    return searchIndex(field, query);
}

void TRVSEIndexer::storeIndex(const nivu::String& path) const {
    // Checked before opening, because mode "wb" would create the file or empty an existing one.
    if (!mIndex)
        return;
    nivu::File file = nivu::openFile(path, "wb");
    if (!file) {
        InkDebug(Log::Engines) << *this << "error: cannot create file \n" << path;
        return;
    }
    storeIndex(writeFileFunc, file.get());
    // Buffered bytes may be written out only on closing, so this can fail even when the writes
    // before it went well.
    if (!nivu::closeFile(file))
        InkDebug(Log::Engines) << *this << "error: cannot write file \n" << path;
}

void TRVSEIndexer::storeIndex(WriteCallback write, void* user) const {
    // The order of the conditions is the order in the stream. If the entries cannot be written,
    // the engine's part is not begun.
    if (mIndex && write && storeAnalyzerIndex(write, user) &&
        !kxStoreObject(handle(), mIndex.get(), write, user))
        InkDebug(Log::Engines) << *this << "kxStoreObject" << mEngine->errorString();
}

bool TRVSEIndexer::storeAnalyzerIndex(WriteCallback write, void* user) const {
    const auto writeNumber = [=](int32_t number) {
        // A short write counts as a failure, and all_of then stops at that entry.
        return write(&number, sizeof number, user) == sizeof number;
    };
    // The count goes first and tells the reader where the engine's data begin. Places 3 and 7 are
    // stored as the numbers 2, 3 and 7, which makes 12 bytes.
    return writeNumber(mAnalyzerIndex.size()) && std::ranges::all_of(mAnalyzerIndex, writeNumber);
}

void TRVSEIndexer::loadIndex(const nivu::String& path) {
    const nivu::File file = nivu::openFile(path, "rb");
    if (!file) {
        InkDebug(Log::Engines) << *this << "error: cannot open file \n" << path;
        return;
    }
    loadIndex(readFileFunc, file.get());
}

void TRVSEIndexer::loadIndex(ReadCallback read, void* user) {
    if (!mEngine)
        return;
    Source source = {read, user};
    // Has to come before kxLoadObject, which reads on from where the last entry ended.
    mAnalyzerIndex = loadAnalyzerIndex(source);
    mIndex = {handle(), kxLoadObject(handle(), Source::readSome, &source)};
    mIsIndexBroken = !mIndex;
    if (mIsIndexBroken)
        InkDebug(Log::Engines) << *this << "kxLoadObject" << mEngine->errorString();
}

nivu::List<SearchResult> TRVSEIndexer::searchIndex(const InkField& field,
                                                   const nivu::String& text) {
    if (!mEngine)
        return {};
    const Object charset(handle(), mEngine->createCharset("UTF-8"));
    // With true this only fills mComponents for appendInkOf, and the loaded or built index stays
    // as it is.
    buildIndexingInput(field, getTextRangeFromExistingAnalyzerIndex(field), true);
    // Case and accents do not count, and wildcards are on because compileQuery puts asterisks
    // around the words.
    const Object query = compileQuery(charset.get(), text, false, false, true);
    if (!query)
        InkDebug(Log::Engines) << *this << "query" << mEngine->errorString();
    const Object finder(handle(), kxCreateObject(handle(), engineapi::type::finder));
    const auto attach = [&](const Object& object) {
        return call<&engineapi::AttachmentInterface::attach>(handle(), finder.get(), object.get());
    };
    // Query and index must both be attached before the run. The first step that fails ends the
    // chain and gives an empty list.
    if (!finder || !attach(query) || !attach(mIndex) ||
        !call<&engineapi::RunInterface::run>(handle(), finder.get(), notifyInkSearchProgressFunc,
                                             this)) {
        InkDebug(Log::Engines) << *this << "finder" << mEngine->errorString();
        return {};
    }
    return readResults(finder.get());
}

// Pairs the words from the left: "old red barn" becomes ((*old* *red*) *barn*). If the engine
// fails to make one of the parts, the result is null, not a query with fewer words.
Object TRVSEIndexer::compileQuery(_kxReference* charset, const nivu::String& text,
                                  bool caseSensitive, bool accentSensitive, bool wildcards) const {
    Object query;
    for (const nivu::String& word : text.split(' ')) {
        // Two spaces in a row, or one at either end, leave empty parts. Without this check each
        // would become the pattern "**".
        if (word.isEmpty())
            continue;
        // The asterisks let "sun" match inside "sunday".
        const nivu::String pattern = "*" + word + "*";
        const _kxString patternText = engineapi::argument(pattern);
        const _kxWordQueryInitializer wordQuery = {charset, &patternText, caseSensitive,
                                                   accentSensitive, wildcards};
        Object next(handle(), kxCreateObjectEx(handle(), engineapi::type::wordQuery, &wordQuery,
                                               sizeof wordQuery));
        if (query) {
            const _kxQueryPairInitializer pair = {query.get(), next.get()};
            next = {handle(),
                    kxCreateObjectEx(handle(), engineapi::type::queryPair, &pair, sizeof pair)};
        }
        if (!next)
            return Object();
        query = std::move(next);
    }
    return query;
}

nivu::List<SearchResult> TRVSEIndexer::readResults(_kxReference* finder) const {
    const Object found(handle(), call<&engineapi::FinderInterface::result>(handle(), finder));
    if (!found) {
        InkDebug(Log::Engines) << *this << "Search result empty\n";
        return {};
    }
    engineapi::Cursor<Occurrences> occurrence(
        handle(), call<&engineapi::SearchResultInterface::occurrences>(handle(), found.get()));
    if (!occurrence.get())
        InkDebug(Log::Engines) << *this << "Occurrences is null\n";
    nivu::List<SearchResult> results;
    for (; occurrence.isValid(); occurrence.advance()) {
        SearchResult result;
        // Taken before the append, so the first occurrence gets number 1.
        result.setOccurrence(results.size() + 1);
        result.setScore(call<&Occurrences::score>(handle(), occurrence.get()));
        result.setLabel(engineapi::readText([&](_kxString* label) {
            return call<&Occurrences::label>(handle(), occurrence.get(), nullptr, label);
        }));
        result.setInputRange(inkOf(engineapi::readRange([&](_kxInputRange* range) {
            return call<&Occurrences::inputRange>(handle(), occurrence.get(), range);
        })));
        results.append(result);
    }
    return results;
}

InkRange TRVSEIndexer::inkOf(const std::vector<_kxRangeElement>& range) const {
    InkRange ink;
    for (const _kxRangeElement& element : range) {
        nivu::logFmt(Log::Inputs, "found TRVSE inputRange from %d:%d:%d to %d:%d:%d",
                     element.firstUnit, element.firstComponent, element.firstItem, element.lastUnit,
                     element.lastComponent, element.lastItem);
        appendInkOf(ink, element);
    }
    return ink;
}

void TRVSEIndexer::appendInkOf(InkRange& ink, const _kxRangeElement& element) const {
    if (mComponents.isEmpty()) {
        // Without ink to point at, results tell the engine's own positions.
        ink.append(ItemRange(InkItem(), {IntegerRange(element.firstComponent, element.firstItem),
                                         IntegerRange(element.lastComponent, element.lastItem)}));
        return;
    }
    // Components that the mapping does not have are left out, so the index below stays within the
    // list.
    const int first = std::max<int>(element.firstComponent, 0);
    const int last = std::min<int>(element.lastComponent, mComponents.size() - 1);
    for (int i = first; i <= last; ++i) {
        const InkItem& item = mComponents[i].item();
        const IntegerRange whole = mComponents[i].rangeAt(0);
        // Points count from the start of the component. If it covers 40 to 60 of its item,
        // firstItem 5 means 45. Later components begin at 0, which the intersection raises to
        // their own start.
        const int from = i == element.firstComponent ? whole.begin() + element.firstItem : 0;
        // 0 is the last point too.
        const int to = i == element.lastComponent && element.lastItem != 0
                           ? whole.begin() + element.lastItem
                           : whole.end();
        // Also cuts what reaches past the component: with 40 to 60, a lastItem of 30 gives 70 and
        // is brought back to 60.
        const IntegerRange points = whole.intersected(IntegerRange(from, to));
        if (points.isEmpty())
            continue;
        InkDebug(Log::Inputs) << *this << "adding inputRange [" << points.begin() << ","
                              << points.end() << "] of item" << item;
        ink.append(ItemRange(item, points));
    }
}

}  // namespace kx
