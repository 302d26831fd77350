#pragma once

#include <cstddef>
#include <cstdint>

/// The interface of the handwriting engine, a library of its own that is opened at run time: its
/// entry points, the records that cross the border, and the numbers of its types, properties,
/// interfaces and errors.
///
/// Text is UTF-8 wherever the charset is null. Texts and ranges come in two calls: with a null
/// pointer the engine sets the count; then the count is the room in the buffer on entry and what
/// was written on return, without a closing NUL. An object that a call returns is released by the
/// caller, once.

/// An engine or one of its objects.
struct _kxReference;

struct _kxString {
    char* bytes;
    int64_t byteCount;  ///< -1: up to the NUL
};

struct _kxPoint {
    float x, y;
};

struct _kxRectangle {
    float x, y, width, height;
};

/// A piece of an input from one item to another, both included. An item is a point of a stroke, and
/// a component a stroke. The numbers end at 32,767, so an input of more strokes is not read: its
/// ink is kept, without readings.
struct _kxRangeElement {
    int16_t firstUnit, firstComponent, firstItem;
    int16_t lastUnit, lastComponent, lastItem;
};

struct _kxInputRange {
    _kxRangeElement* elements;
    uint64_t count;
};

/// A line of writing: its baseline at x is `baseline + skew * x`. All zero: no line there.
struct _kxTextLine {
    float skew;
    float baseline;
    float midlineShift;
};

struct _kxMathItem {
    int32_t item;  ///< counts strokes and characters together, as they were added
};

struct _kxShapeInk {
    int32_t stroke;
    float firstPoint, lastPoint;
};

struct _kxShapeLine {
    _kxPoint first, last;
};

struct _kxDecoratedShapeLine {
    _kxShapeLine line;
    int32_t firstDecoration, lastDecoration;  ///< 1: arrow head
};

/// Angles are in radians, in the ellipse's own frame; a closed one sweeps 2 pi. The second radius
/// is the larger one and lies along the orientation.
struct _kxShapeArc {
    _kxPoint center;
    float firstRadius, secondRadius;
    float orientation, startAngle, sweepAngle;
};

struct _kxDecoratedShapeArc {
    _kxShapeArc arc;
    int32_t firstDecoration, lastDecoration;  ///< 1: arrow head
};

static_assert(sizeof(_kxString) == 16 && sizeof(_kxInputRange) == 16);
static_assert(sizeof(_kxRangeElement) == 12 && sizeof(_kxTextLine) == 12);
static_assert(sizeof(_kxDecoratedShapeLine) == 24 && sizeof(_kxDecoratedShapeArc) == 36);

// Records of the document store.

struct _kxExtent {
    float xMin, yMin, xMax, yMax;
};

struct _kxCircle {
    float x, y, radius;
};

struct _kxTransform {
    float sx, sy, tx, ty, shx, shy;
};

/// Angles are in radians; the major radius lies along the orientation.
struct _kxArc {
    _kxPoint center;
    float majorRadius, minorRadius;
    float orientation, startAngle, sweepAngle;
};

/// Links the items of an ink tag to the styles that they are drawn with.
struct _kxLayoutInk {
    int64_t tagId;
    const char* penStyle;
    const char* fontStyle;
};

struct _kxLayoutImage {
    const char* name;
    _kxRectangle box;
    const void* data;
    const char* mimeType;  ///< may be null
};

struct _kxLayoutItemData {
    enum : int64_t { inkItem = 1, imageItem = 2, linePatternItem = 3 };

    int64_t type;
    union {
        _kxLayoutImage image;  ///< also of a line pattern
        _kxLayoutInk ink;
    };
};

struct _kxPenStyle {
    const char* brush;
    const char* smoothing;
    float width;
    uint32_t color;  ///< 0xRRGGBBAA
};

struct _kxFontStyle {
    const char* family;
    float weight, size, lineHeight;
    const char* style;
    const char* variant;
};

/// Asks for the tags that meet all of its conditions.
struct _kxTagQuery {
    enum : int32_t { byId = 0, byIdAndName = 1, overItems = 2 };

    int64_t id;  ///< -1: any
    _kxReference* charset;
    _kxString name;       ///< empty: any
    _kxReference* items;  ///< an ink query, of which a tag holds at least one item; null: any
    int32_t mode;
};

struct _kxFileSearchOptions {
    int32_t values[3];
    uint8_t flags[4];
};

enum class _kxDocumentAsyncCommand : int32_t {
    save,
    saveAs,
    saveToTemp,
    discardChanges,
    metadata,
    close,
    ink,
    layout,
    content,
};

/// The object that was asked for, else null. Whoever keeps it acquires it.
using _kxDocumentAsyncCommandResult = _kxReference*;

static_assert(sizeof(_kxLayoutItemData) == 48 && offsetof(_kxLayoutItemData, image.mimeType) == 40);
static_assert(sizeof(_kxPenStyle) == 24 && sizeof(_kxFontStyle) == 40 && sizeof(_kxArc) == 28);
static_assert(sizeof(_kxTagQuery) == 48 && sizeof(_kxFileSearchOptions) == 16);

// Callbacks. They run on the thread that made the call, before it returns.

/// Returns the bytes read: fewer than asked for are no end, 0 is; more are a failure.
using kxReadCallback = size_t(void* buffer, size_t size, void* user);
/// Returns the bytes written; anything but the size is a failure.
using kxWriteCallback = size_t(const void* data, size_t size, void* user);
/// Returns false to stop the run.
using kxProgressCallback = bool(uint32_t done, uint32_t total, void* user);
/// Runs when the last reference to a user object goes; the object still answers.
using kxDestroyCallback = void(_kxReference* engine, _kxReference* object);

/// Hears of one file that a search found; returns 0 to go on.
using kxFindCallback = int32_t(const void* path, void* user);

/// Tells how a command of a document or page ended. Unlike the others it may come later, on a
/// thread of the engine: exactly once for a command that was accepted, never for one that was
/// refused.
using kxCompletionCallback = void(_kxReference* object, _kxDocumentAsyncCommand command,
                                  bool success, _kxDocumentAsyncCommandResult result, void* user);

// What kxCreateObjectEx takes, by object type.

struct _kxCharsetInitializer {
    char name[8];  ///< padded with NUL
};

struct _kxUserObjectInitializer {
    void* user;
    kxDestroyCallback* destroy;
};

struct _kxWordQueryInitializer {
    _kxReference* charset;
    const _kxString* word;
    bool caseSensitive, accentSensitive;
    bool wildcards;  ///< "*" stands for any letters
};

struct _kxQueryPairInitializer {
    _kxReference* left;
    _kxReference* right;
};

struct _kxDocumentInitializer {
    _kxReference* charset;
    _kxString path;
    _kxString tempDirectory;  ///< empty: none
    uint8_t flags[2];
};

/// For an ink query its ink, for a selection its page, for a stroke builder what its format gives.
struct _kxObjectInitializer {
    _kxReference* object;
};

struct _kxArcInitializer {
    _kxArc arc;
    uint32_t firstDecoration, lastDecoration;  ///< 1: arrow head
    _kxReference* charset;
    _kxString unit;
};

struct _kxLineInitializer {
    _kxShapeLine line;
    uint32_t firstDecoration, lastDecoration;  ///< 1: arrow head
    _kxReference* charset;
    _kxString unit;
};

struct _kxPointInitializer {
    _kxPoint point;
    _kxReference* charset;
    _kxString unit;
};

struct _kxGlyphInitializer {
    _kxReference* label;  ///< labelled candidates
    _kxPoint corner;
    _kxPoint across, down;  ///< the two sides, from the corner
    _kxReference* charset;
    _kxString unit;
};

static_assert(sizeof(_kxDocumentInitializer) == 48 && sizeof(_kxGlyphInitializer) == 56);
static_assert(sizeof(_kxArcInitializer) == 64 && sizeof(_kxLineInitializer) == 48);
static_assert(sizeof(_kxPointInitializer) == 32);
static_assert(sizeof(_kxWordQueryInitializer) == 24);

// The entry points, as types: `name_t` is the type of the exported C function `name`.

using kxCreateEngine_t = _kxReference*(uint32_t version, const void* parameters);
using kxDestroyEngine_t = void(_kxReference* engine);
using kxGetError_t = int32_t(_kxReference* engine);
using kxSetError_t = void(_kxReference* engine, int32_t code);
using kxGetInterface_t = const void*(_kxReference* engine, int32_t number);
using kxImplements_t = bool(_kxReference* engine, _kxReference* object, int32_t interfaceNumber);
using kxIsCompatible_t = int32_t(_kxReference* engine, int32_t module, int32_t version);
using kxGetTypeProperty_t = bool(_kxReference* engine, int32_t type, int32_t property, void* out,
                                 size_t size);
using kxSetTypeProperty_t = bool(_kxReference* engine, int32_t type, int32_t property,
                                 const void* value, size_t size);
using kxCreateObject_t = _kxReference*(_kxReference* engine, int32_t type);
using kxCreateObjectEx_t = _kxReference*(_kxReference* engine, int32_t type,
                                         const void* initializer, size_t size);
using kxLoadObject_t = _kxReference*(_kxReference* engine, kxReadCallback* read, void* user);
using kxStoreObject_t = bool(_kxReference* engine, _kxReference* object, kxWriteCallback* write,
                             void* user);
using kxAcquireObject_t = _kxReference*(_kxReference* engine, _kxReference* object);
using kxCloneObject_t = _kxReference*(_kxReference* engine, _kxReference* object);
using kxReleaseObject_t = void(_kxReference* engine, _kxReference* object);
using kxIsSame_t = bool(_kxReference* engine, _kxReference* a, _kxReference* b);
using kxGetType_t = int32_t(_kxReference* engine, _kxReference* object);
using kxGetProperty_t = bool(_kxReference* engine, _kxReference* object, int32_t property,
                             void* out, size_t size);
using kxSetProperty_t = bool(_kxReference* engine, _kxReference* object, int32_t property,
                             const void* value, size_t size);
using kxLoadObjectFromFile_t = _kxReference*(_kxReference* engine, _kxReference* charset,
                                             const _kxString* path, const void* zero);
using kxStoreObjectToFile_t = bool(_kxReference* engine, _kxReference* object,
                                   _kxReference* charset, const _kxString* path);

/// Calls DO(name) for every entry point, in the order in which they are looked up.
#define KX_ENTRY_POINTS(DO)  \
    DO(kxCreateEngine)       \
    DO(kxDestroyEngine)      \
    DO(kxGetError)           \
    DO(kxSetError)           \
    DO(kxGetInterface)       \
    DO(kxImplements)         \
    DO(kxIsCompatible)       \
    DO(kxGetTypeProperty)    \
    DO(kxSetTypeProperty)    \
    DO(kxCreateObject)       \
    DO(kxCreateObjectEx)     \
    DO(kxLoadObject)         \
    DO(kxStoreObject)        \
    DO(kxAcquireObject)      \
    DO(kxCloneObject)        \
    DO(kxReleaseObject)      \
    DO(kxIsSame)             \
    DO(kxGetType)            \
    DO(kxGetProperty)        \
    DO(kxSetProperty)        \
    DO(kxLoadObjectFromFile) \
    DO(kxStoreObjectToFile)

namespace engineapi {

constexpr uint32_t interfaceVersion = 0x7010003;

/// The module with the geometry of strokes: kxIsCompatible(engine, module, version) is 1.
constexpr int32_t geometryModule = 8000;
constexpr int32_t geometryModuleVersion = 4;

namespace type {
enum : int32_t {
    userObjects = 4,  ///< only for type properties
    charset = 101,
    textInput = 108,
    labeledCandidates = 111,
    userObject = 113,
    fileSystem = 200,
    textRecognizer = 303,
    alphabetKnowledge = 308,
    cursiveAlphabetKnowledge = 309,
    cursiveAlphabetKnowledge2 = 310,
    isolatedAlphabetKnowledge = 311,
    lexicon = 315,
    subsetKnowledge = 318,
    textTagger = 324,
    indexer = 802,
    wordQuery = 808,
    queryPair = 809,
    finder = 813,
    analyzer = 2000,
    analyzerInput = 2001,
    analyzerKnowledge = 2002,
    strokeFormat = 3101,
    stroke = 3102,
    strokeBuilder = 3103,
    inkQuery = 3107,
    glyph = 3109,
    arcPrimitive = 3110,
    linePrimitive = 3111,
    pointPrimitive = 3112,
    document = 3200,
    selection = 3202,
    shapeKnowledge = 4001,
    shapeRecognizer = 4002,
    shapeBeautifier = 4003,
    shapeDocument = 4004,
    shapeLine = 4006,
    decoratedShapeLine = 4007,
    shapeArc = 4008,
    decoratedShapeArc = 4009,
    shapeCandidate = 4012,
    mathInput = 5000,
    mathAlphabetKnowledge = 5001,
    mathGrammar = 5002,
    mathRecognizer = 5003,
    mathTerminalNode = 5005,
    mathChoiceNode = 5006,
    mathRuleNode = 5007,
    prefixPredictor = 6000,
};
}  // namespace type

/// Beside each its value. Apart from those of the user objects the high half is an object type.
namespace property {
enum : int32_t {
    userObjectLimit = 0,                    ///< int32, read of the type
    userObjectCount = 1,                    ///< int32, read of the type
    speedQualityCompromise = 0x012C0000,    ///< uint8
    characterListSize = 0x012D0001,         ///< uint32
    wordListSize = 0x012D0002,              ///< uint32
    textListSize = 0x012D0003,              ///< uint32
    partialResult = 0x012D0066,             ///< uint8
    forceLineBreaks = 0x012D0067,           ///< uint8
    smartGuideLines = 0x012D0068,           ///< uint8
    noHyphenatedBreaks = 0x012D006A,        ///< uint8
    symbolWeight = 0x012D006C,              ///< float
    noInterleavedCharacters = 0x012D006E,   ///< uint8
    resourceName = 0x01330000,              ///< _kxString, read only
    analyzerLevel = 0x07D00000,             ///< int32
    shapeRejection = 0x0FA20000,            ///< float, 0: every stroke gets a shape
    shapeAlignment = 0x0FA30000,            ///< float, 0: off
    mathRecognizerTuning = 0x138B0000,      ///< float
    predictorWordListSize = 0x17700000,     ///< uint32
    predictorCompletionLength = 0x17700001  ///< uint32
};
}  // namespace property

namespace error {
enum : int32_t {
    none = 0,
    invalidArgument = 0x1000000,
    noSuchReference = 0x1010000,
    noSuchEngine,
    noSuchObject,
    invalidVersion = 0x1020000,
    indexOutOfBounds = 0x1020002,
    invalidObject,
    invalidOption,
    invalidSize,
    noSuchElement,
    invalidUserBuffer = 0x1030000,
    invalidCallback,
    noSuchType = 0x1040000,
    typeNotConcrete,
    noSuchConstructor,
    noSuchInterface,
    noSuchProperty,
    readOnlyProperty,
    unsupportedSerialization,
    regexSubexpressionImbalance = 0x1050000,
    regexUnmatchedOpenSet,
    regexUnmatchedOpenReference,
    regexTrailingEscape,
    regexInvalidCharacter,
    regexInvalidReference,
    regexUnmatchedCloseSet,
    regexUnmatchedCloseReference,
    regexUnescapedOperator,
    inputLimitExceeded,
    invalidOperation = 0x2000000,
    invalidState = 0x3000000,
    limitExceeded = 0x3010000,
    notCompiled,
    modificationAccessDenied,
    unmatchedInputUnit,
    missingAlphabetKnowledge = 0x3020000,
    missingSource,
    characterStrokeLimitExceeded,
    missingIndex = 0x3030000,
    missingQuery,
    missingShapeKnowledge = 0x3040000,
    unmatchedShapeSegment,
    missingMathAlphabetKnowledge = 0x3050000,
    missingMathGrammar,
    missingAnalyzerKnowledge = 0x3060000,
    missingMusicAlphabetKnowledge = 0x3070000,
    missingMusicGrammar,
    missingMusicStaff,
    notAllowedFromThisThread = 0x3080000,
    runtimeError = 0x4000000,
    outOfMemory,
    ioFailure,
    prematureEndOfData,
    internalError,
    canceled,
    noSuchFile,
};
}  // namespace error

/// The units of a text input.
namespace unit {
enum : uint32_t {
    character = 0x2000000,
    word = 0x2000001,
    textLine = 0x2000002,
    text = 0x2000003,
};
}  // namespace unit

// Interfaces: tables of operations that kxGetInterface gives by number, null when the engine lacks
// the module. All but those of the environment take the engine first. Where nothing else is said,
// a bool tells whether the call succeeded, and an operation named `next` succeeds too when it
// steps behind the last element.

using Reference = _kxReference*;
using NotCalled = void (*)();

/// Anything that resources, queries or predictors can be attached to. It keeps them alive.
struct AttachmentInterface {
    static constexpr int32_t number = 152;
    bool (*attach)(Reference engine, Reference target, Reference object);
    bool (*detach)(Reference engine, Reference target, Reference object);
    int32_t (*count)(Reference engine, Reference target);
    /// Indexes keep still while one object after the other is detached.
    Reference (*at)(Reference engine, Reference target, int32_t index);
};

struct CompilationInterface {
    static constexpr int32_t number = 153;
    NotCalled operation0 = nullptr;
    /// Readies a lexicon for use; it takes no words after that.
    bool (*compile)(Reference engine, Reference lexicon, kxProgressCallback* progress, void* user);
};

struct SourceInterface {
    static constexpr int32_t number = 163;
    bool (*clearSource)(Reference engine, Reference target, const void* zero);
    bool (*setSource)(Reference engine, Reference target, Reference input);
};

struct RunInterface {
    static constexpr int32_t number = 164;
    /// Runs to the end on this thread. The callback may be null.
    bool (*run)(Reference engine, Reference target, kxProgressCallback* progress, void* user);
};

struct LabeledCandidatesInterface {
    static constexpr int32_t number = 166;
    NotCalled operation0 = nullptr;
    bool (*add)(Reference engine, Reference candidates, Reference charset, const _kxString* label,
                float score);
};

struct UserObjectInterface {
    static constexpr int32_t number = 169;
    void* (*user)(Reference engine, Reference object);
    /// Returns the old pointer.
    void* (*exchangeUser)(Reference engine, Reference object, void* user);
    /// Gives the object the caller's own table for an interface.
    bool (*setInterface)(Reference engine, Reference object, int32_t number, const void* table);
};

/// Strides are the bytes from one value to the next. Components (strings, strokes, characters)
/// count from 0 in each unit.
struct TextInputInterface {
    static constexpr int32_t number = 160;
    /// Keeps the coordinate resolution.
    bool (*clear)(Reference engine, Reference input, const void* zero);
    /// Ends the open unit, if there is one.
    bool (*startUnit)(Reference engine, Reference input, uint32_t unit);
    bool (*endUnit)(Reference engine, Reference input, uint32_t unit);
    bool (*addString)(Reference engine, Reference input, Reference charset, const _kxString* text);
    bool (*setCoordinateResolution)(Reference engine, Reference input, float resolution);
    bool (*addGuideBox)(Reference engine, Reference input, float x, float y, float width,
                        float height);
    bool (*addGuideLine)(Reference engine, Reference input, float position);
    bool (*addGuideLineWithMidline)(Reference engine, Reference input, float position,
                                    float midlineShift);
    bool (*addGuideLineWithShifts)(Reference engine, Reference input, float position,
                                   float midlineShift, float ascenderShift, float descenderShift);
    bool (*addGuideLines)(Reference engine, Reference input, int32_t count, float position,
                          float gap);
    bool (*addGuideLinesWithMidline)(Reference engine, Reference input, int32_t count,
                                     float position, float gap, float midlineShift);
    bool (*addGuideLinesWithShifts)(Reference engine, Reference input, int32_t count,
                                    float position, float gap, float midlineShift,
                                    float ascenderShift, float descenderShift);
    bool (*addStroke)(Reference engine, Reference input, const float* x, int32_t strideX,
                      const float* y, int32_t strideY, int32_t pointCount);
    NotCalled operation13 = nullptr;
    /// A known character; a blank has an empty box.
    bool (*addCharacter)(Reference engine, Reference input, Reference candidates, float x, float y,
                         float width, float height);
};

struct LexiconInterface {
    static constexpr int32_t number = 351;
    bool (*addWord)(Reference engine, Reference lexicon, Reference charset, const _kxString* word);
};

struct SubsetKnowledgeInterface {
    static constexpr int32_t number = 352;
    NotCalled operation0 = nullptr;
    bool (*enableAllCharacters)(Reference engine, Reference subset);
    NotCalled operation2 = nullptr;
    NotCalled operation3 = nullptr;
    bool (*disableCharacter)(Reference engine, Reference subset, Reference charset,
                             const _kxString* character);
};

struct TextResultInterface {
    static constexpr int32_t number = 354;
    NotCalled operation0 = nullptr;
    /// The hypotheses for the whole text.
    Reference (*candidates)(Reference engine, Reference result);
};

struct CandidateIteratorInterface {
    static constexpr int32_t number = 355;
    bool (*isAtEnd)(Reference engine, Reference iterator);
    bool (*next)(Reference engine, Reference iterator);
    bool (*label)(Reference engine, Reference iterator, Reference charset, _kxString* label);
    float (*recognitionScore)(Reference engine, Reference iterator);
    Reference (*segments)(Reference engine, Reference iterator);
    float (*resemblanceScore)(Reference engine, Reference iterator);
    int32_t (*flags)(Reference engine, Reference iterator);
};

struct SegmentIteratorInterface {
    static constexpr int32_t number = 356;
    bool (*isAtEnd)(Reference engine, Reference iterator);
    bool (*next)(Reference engine, Reference iterator);
    bool (*inputRange)(Reference engine, Reference iterator, _kxInputRange* range);
    int32_t (*selectedCandidate)(Reference engine, Reference iterator);
    NotCalled operation4 = nullptr;
    Reference (*candidates)(Reference engine, Reference iterator);
};

struct TextLinesInterface {
    static constexpr int32_t number = 359;
    int32_t (*count)(Reference engine, Reference recognizer);
    bool (*line)(Reference engine, Reference recognizer, int32_t index, _kxTextLine* line);
};

/// Present when the engine recognises text.
struct AlphabetKnowledgeInterface {
    static constexpr int32_t number = 400;
    NotCalled operation0 = nullptr;
    NotCalled operation1 = nullptr;
    /// -1 when the alphabet cannot write the label, else 0.
    int32_t (*canProduce)(Reference engine, Reference knowledge, Reference charset,
                          const _kxString* label);
};

struct TextRecognizerInterface {
    static constexpr int32_t number = 401;
    /// An object also when the run gave nothing.
    Reference (*result)(Reference engine, Reference recognizer);
};

struct TextTaggerInterface {
    static constexpr int32_t number = 403;
    NotCalled operation0 = nullptr;
    bool (*setSensitivity)(Reference engine, Reference tagger, int32_t kind, float sensitivity);
    Reference (*tags)(Reference engine, Reference tagger);
};

struct TextTagListInterface {
    static constexpr int32_t number = 404;
    Reference (*iterator)(Reference engine, Reference list);
};

struct TextTagIteratorInterface {
    static constexpr int32_t number = 405;
    bool (*isAtEnd)(Reference engine, Reference iterator);
    bool (*next)(Reference engine, Reference iterator);
    /// 0 text line, 3 erasure, 4 erased text.
    int32_t (*kind)(Reference engine, Reference iterator);
    bool (*inputRange)(Reference engine, Reference iterator, _kxInputRange* range);
};

struct IndexerInterface {
    static constexpr int32_t number = 900;
    /// The index of the last run, or null. It is complete in itself.
    Reference (*index)(Reference engine, Reference indexer);
};

struct FinderInterface {
    static constexpr int32_t number = 901;
    Reference (*result)(Reference engine, Reference finder);
};

struct SearchResultInterface {
    static constexpr int32_t number = 902;
    NotCalled operation0 = nullptr;
    Reference (*occurrences)(Reference engine, Reference result);
};

struct OccurrenceIteratorInterface {
    static constexpr int32_t number = 903;
    bool (*isAtEnd)(Reference engine, Reference iterator);
    bool (*next)(Reference engine, Reference iterator);
    bool (*label)(Reference engine, Reference iterator, Reference charset, _kxString* label);
    float (*score)(Reference engine, Reference iterator);
    bool (*inputRange)(Reference engine, Reference iterator, _kxInputRange* range);
};

/// Each stroke is a unit.
struct AnalyzerInputInterface {
    static constexpr int32_t number = 2100;
    bool (*clear)(Reference engine, Reference input);
    bool (*addStroke)(Reference engine, Reference input, const float* x, int32_t strideX,
                      const float* y, int32_t strideY, int32_t pointCount);
    int32_t (*resultCount)(Reference engine, Reference input);
    NotCalled operation3 = nullptr;
    /// 1 text, 2 no text, 3 underline, 4 table line, 5 shape.
    int32_t (*tag)(Reference engine, Reference input, int32_t unit);
    float (*confidence)(Reference engine, Reference input, int32_t unit);
};

struct AnalyzerInterface {
    static constexpr int32_t number = 2101;
    bool (*run)(Reference engine, Reference analyzer, Reference input, kxProgressCallback* progress,
                void* user);
};

struct ShapeStringInterface {
    static constexpr int32_t number = 4100;
    bool (*text)(Reference engine, Reference string, Reference charset, _kxString* text);
};

/// Counts are -1 on an error, here and in the shape interfaces below.
struct ShapeDocumentInterface {
    static constexpr int32_t number = 4103;
    bool (*clear)(Reference engine, Reference document);
    bool (*addStroke)(Reference engine, Reference document, const float* x, int32_t strideX,
                      const float* y, int32_t strideY, int32_t pointCount);
    NotCalled operation2 = nullptr;
    NotCalled operation3 = nullptr;
    NotCalled operation4 = nullptr;
    int32_t (*segmentCount)(Reference engine, Reference document);
    Reference (*segment)(Reference engine, Reference document, int32_t index);
    NotCalled operation7 = nullptr;
    NotCalled operation8 = nullptr;
    NotCalled operation9 = nullptr;
    NotCalled operation10 = nullptr;
    bool (*setCoordinateResolution)(Reference engine, Reference document, float resolution);
};

struct ShapeLineInterface {
    static constexpr int32_t number = 4104;
    bool (*data)(Reference engine, Reference primitive, _kxShapeLine* line);
};

struct DecoratedShapeLineInterface {
    static constexpr int32_t number = 4105;
    bool (*data)(Reference engine, Reference primitive, _kxDecoratedShapeLine* line);
};

struct ShapeArcInterface {
    static constexpr int32_t number = 4106;
    bool (*data)(Reference engine, Reference primitive, _kxShapeArc* arc);
};

struct DecoratedShapeArcInterface {
    static constexpr int32_t number = 4107;
    bool (*data)(Reference engine, Reference primitive, _kxDecoratedShapeArc* arc);
};

struct ShapeSegmentInterface {
    static constexpr int32_t number = 4108;
    int32_t (*inkCount)(Reference engine, Reference segment);
    bool (*ink)(Reference engine, Reference segment, int32_t index, _kxShapeInk* ink);
    int32_t (*candidateCount)(Reference engine, Reference segment);
    Reference (*candidate)(Reference engine, Reference segment, int32_t index);
};

struct ShapeCandidateInterface {
    static constexpr int32_t number = 4109;
    /// A string object, null without a label; the scores then mean nothing.
    Reference (*label)(Reference engine, Reference candidate);
    float (*resemblanceScore)(Reference engine, Reference candidate);
    float (*recognitionScore)(Reference engine, Reference candidate);
    int32_t (*primitiveCount)(Reference engine, Reference candidate);
    Reference (*primitive)(Reference engine, Reference candidate, int32_t index);
};

struct ShapeProcessorInterface {
    static constexpr int32_t number = 4111;
    bool (*run)(Reference engine, Reference processor, Reference document,
                kxProgressCallback* progress, void* user);
};

/// Strokes and characters are items and count together.
struct MathInputInterface {
    static constexpr int32_t number = 5100;
    bool (*clear)(Reference engine, Reference input);
    bool (*addStroke)(Reference engine, Reference input, const float* x, int32_t strideX,
                      const float* y, int32_t strideY, int32_t pointCount);
    bool (*addCharacter)(Reference engine, Reference input, Reference candidates, float x, float y,
                         float width, float height);
    NotCalled operation3 = nullptr;
    NotCalled operation4 = nullptr;
    int32_t (*hasResult)(Reference engine, Reference input);
    Reference (*root)(Reference engine, Reference input);
};

struct MathRecognizerInterface {
    static constexpr int32_t number = 5103;
    bool (*run)(Reference engine, Reference recognizer, Reference input,
                kxProgressCallback* progress, void* user);
};

struct MathTerminalNodeInterface {
    static constexpr int32_t number = 5104;
    NotCalled operation0 = nullptr;
    int32_t (*itemCount)(Reference engine, Reference node);
    bool (*item)(Reference engine, Reference node, int32_t index, _kxMathItem* item);
    NotCalled operation3 = nullptr;
    bool (*label)(Reference engine, Reference node, int32_t candidate, Reference charset,
                  _kxString* label);
    NotCalled operation5 = nullptr;
    int32_t (*selectedCandidate)(Reference engine, Reference node);
};

struct MathChoiceNodeInterface {
    static constexpr int32_t number = 5105;
    NotCalled operation0 = nullptr;
    NotCalled operation1 = nullptr;
    NotCalled operation2 = nullptr;
    NotCalled operation3 = nullptr;
    Reference (*alternative)(Reference engine, Reference node, int32_t index);
    /// -1: none.
    int32_t (*selectedAlternative)(Reference engine, Reference node);
};

struct MathRuleNodeInterface {
    static constexpr int32_t number = 5106;
    bool (*name)(Reference engine, Reference node, Reference charset, _kxString* name);
    int32_t (*childCount)(Reference engine, Reference node);
    Reference (*child)(Reference engine, Reference node, int32_t index);
};

// The document store. Its objects may be used from any thread. Iterators and lists of items are
// snapshots; the texts that a record points to are good while the object that filled it stays where
// it is. Where an operation fails, `isAtEnd` gives true, and counts, ids and kinds give -1.

struct FileSystemInterface {
    static constexpr int32_t number = 210;
    NotCalled operation0 = nullptr;
    NotCalled operation1 = nullptr;
    NotCalled operation2 = nullptr;
    NotCalled operation3 = nullptr;
    NotCalled operation4 = nullptr;
    /// The document files of a directory, once the saves that were asked for are done.
    bool (*find)(Reference engine, Reference fileSystem, const _kxString* directory,
                 Reference charset, const _kxFileSearchOptions* options, kxFindCallback* found,
                 void* user);
    NotCalled operation6 = nullptr;
    NotCalled operation7 = nullptr;
    /// Likewise after the saves.
    bool (*deleteFile)(Reference engine, Reference fileSystem, const _kxString* path,
                       Reference charset);
    NotCalled operation9 = nullptr;
    NotCalled operation10 = nullptr;
    /// Succeeds too when it is there already.
    bool (*createDirectory)(Reference engine, Reference fileSystem, const _kxString* path,
                            Reference charset, const void* zero);
    bool (*setTempDirectory)(Reference engine, Reference fileSystem, const _kxString* path,
                             Reference charset);
    NotCalled operation13 = nullptr;
    bool (*tempDirectory)(Reference engine, Reference fileSystem, _kxString* path);
};

/// A save holds the document as it was at the call, but for change sets that other threads have
/// open. The result of a command says whether it was accepted.
struct DocumentInterface {
    static constexpr int32_t number = 3220;
    bool (*setTempDirectory)(Reference engine, Reference document, Reference charset,
                             const _kxString* path);
    /// 1: it has changes that are not saved.
    int32_t (*isModified)(Reference engine, Reference document);
    bool (*save)(Reference engine, Reference document, kxCompletionCallback* done, void* user);
    /// Writes a copy: the document keeps its own path, and stays modified.
    bool (*saveAs)(Reference engine, Reference document, Reference charset, const _kxString* path,
                   kxCompletionCallback* done, void* user);
    bool (*saveToTemp)(Reference engine, Reference document, kxCompletionCallback* done,
                       void* user);
    /// Saves nothing. From the call on, the document and its pages refuse changes and saves.
    bool (*close)(Reference engine, Reference document, kxCompletionCallback* done, void* user);
    /// The callback gets the metadata object, at the latest inside `wait`.
    bool (*setCallback)(Reference engine, Reference document, kxCompletionCallback* callback,
                        void* user);
    NotCalled operation7 = nullptr;
    int32_t (*pageCount)(Reference engine, Reference document);
    Reference (*page)(Reference engine, Reference document, int32_t index);
    NotCalled operation10 = nullptr;
    NotCalled operation11 = nullptr;
    Reference (*appendPage)(Reference engine, Reference document);
    /// The new page gets a copy of the ink.
    Reference (*appendPageWithInk)(Reference engine, Reference document, Reference ink);
    bool (*removePage)(Reference engine, Reference document, int32_t index);
    bool (*movePage)(Reference engine, Reference document, int32_t from, int32_t to);
    NotCalled operation16 = nullptr;
    NotCalled operation17 = nullptr;
    bool (*putObject)(Reference engine, Reference document, Reference charset, const _kxString* key,
                      const _kxString* text, const void* zero, const void* anotherZero);
    NotCalled operation19 = nullptr;
    /// Until the commands of the document and of its pages have completed. A completion may wait
    /// too.
    bool (*wait)(Reference engine, Reference document);
};

struct PageInterface {
    static constexpr int32_t number = 3221;
    NotCalled operation0 = nullptr;
    NotCalled operation1 = nullptr;
    NotCalled operation2 = nullptr;
    NotCalled operation3 = nullptr;
    NotCalled operation4 = nullptr;
    bool (*save)(Reference engine, Reference page, kxCompletionCallback* done, void* user);
    bool (*saveToTemp)(Reference engine, Reference page, kxCompletionCallback* done, void* user);
    NotCalled operation7 = nullptr;
    bool (*requestInk)(Reference engine, Reference page, kxCompletionCallback* done, void* user);
    NotCalled operation9 = nullptr;
    bool (*requestMetadata)(Reference engine, Reference page, kxCompletionCallback* done,
                            void* user);
    bool (*requestLayout)(Reference engine, Reference page, kxCompletionCallback* done, void* user);
    bool (*requestContent)(Reference engine, Reference page, kxCompletionCallback* done,
                           void* user);
    /// Deletes the selected ink and layout items.
    bool (*erase)(Reference engine, Reference page, Reference selection);
    NotCalled operation14 = nullptr;
    NotCalled operation15 = nullptr;
    NotCalled operation16 = nullptr;
    NotCalled operation17 = nullptr;
    NotCalled operation18 = nullptr;
    NotCalled operation19 = nullptr;
    NotCalled operation20 = nullptr;
    NotCalled operation21 = nullptr;
    NotCalled operation22 = nullptr;
    /// Delivers the objects that were requested and have not come yet.
    bool (*load)(Reference engine, Reference page);
};

/// Of a page.
struct PageAccessInterface {
    static constexpr int32_t number = 168;
    Reference (*historyManager)(Reference engine, Reference page);
    /// Waits for other holders, and lets its holder in again.
    bool (*lock)(Reference engine, Reference page);
    bool (*unlock)(Reference engine, Reference page);
};

/// A step is a change set, or outside one an addition or deletion of ink.
struct HistoryInterface {
    static constexpr int32_t number = 167;
    /// 1: yes. Never while a change set is open.
    int32_t (*canUndo)(Reference engine, Reference history);
    bool (*undo)(Reference engine, Reference history);
    int32_t (*canRedo)(Reference engine, Reference history);
    bool (*redo)(Reference engine, Reference history);
    /// Change sets nest; the outermost makes the step.
    bool (*startChangeSet)(Reference engine, Reference history);
    bool (*endChangeSet)(Reference engine, Reference history);
};

struct LayoutInterface {
    static constexpr int32_t number = 3225;
    NotCalled operation0 = nullptr;
    bool (*setExtent)(Reference engine, Reference layout, float xMin, float yMin, float xMax,
                      float yMax);
    int32_t (*layerCount)(Reference engine, Reference layout);
    /// A layer iterator on the layer of that name, at its end when there is none.
    Reference (*layer)(Reference engine, Reference layout, Reference charset,
                       const _kxString* name);
    Reference (*layers)(Reference engine, Reference layout);
    bool (*appendLayer)(Reference engine, Reference layout, Reference charset,
                        const _kxString* name);
    NotCalled operation6 = nullptr;
    /// A value, also when there is no style under the key.
    Reference (*penStyle)(Reference engine, Reference layout, Reference charset,
                          const _kxString* key);
    NotCalled operation8 = nullptr;
    /// Fails when the key is taken.
    bool (*addPenStyle)(Reference engine, Reference layout, Reference charset, const _kxString* key,
                        const _kxPenStyle* style);
    NotCalled operation10 = nullptr;
    NotCalled operation11 = nullptr;
    Reference (*fontStyle)(Reference engine, Reference layout, Reference charset,
                           const _kxString* key);
    NotCalled operation13 = nullptr;
    bool (*addFontStyle)(Reference engine, Reference layout, Reference charset,
                         const _kxString* key, const _kxFontStyle* style);
};

struct LayerIteratorInterface {
    static constexpr int32_t number = 3226;
    bool (*isAtEnd)(Reference engine, Reference iterator);
    bool (*next)(Reference engine, Reference iterator);
    bool (*name)(Reference engine, Reference iterator, Reference charset, _kxString* name);
    bool (*backgroundColor)(Reference engine, Reference iterator, uint32_t* color);
    bool (*setBackgroundColor)(Reference engine, Reference iterator, uint32_t color);
    NotCalled operation5 = nullptr;
    NotCalled operation6 = nullptr;
    /// A layout item iterator; without items when this one is at its end.
    Reference (*items)(Reference engine, Reference iterator);
    /// An item that names an ink tag goes and comes back with that tag.
    bool (*appendItem)(Reference engine, Reference iterator, const _kxLayoutItemData* item);
};

struct LayoutItemIteratorInterface {
    static constexpr int32_t number = 3228;
    bool (*isAtEnd)(Reference engine, Reference iterator);
    bool (*next)(Reference engine, Reference iterator);
    bool (*item)(Reference engine, Reference iterator, _kxLayoutItemData* item);
};

struct ValueInterface {
    static constexpr int32_t number = 150;
    static constexpr int32_t noValue = 1;
    int32_t (*kind)(Reference engine, Reference value);
};

struct PenStyleInterface {
    static constexpr int32_t number = 3227;
    bool (*style)(Reference engine, Reference value, _kxPenStyle* style);
};

/// The items of a page (strokes, glyphs, arcs, lines, points) and the tags that group them. A tag
/// goes with its last item, and comes back with it; no id is given twice.
struct InkInterface {
    static constexpr int32_t number = 3126;
    /// The listener is a user object with an `InkListenerInterface`.
    bool (*addListener)(Reference engine, Reference ink, Reference listener);
    /// Waits for a callback that runs on another thread.
    bool (*removeListener)(Reference engine, Reference ink, Reference listener);
    NotCalled operation2 = nullptr;
    bool (*addItem)(Reference engine, Reference ink, Reference item, const int64_t* tagIds,
                    int32_t tagCount);
    NotCalled operation4 = nullptr;
    bool (*erase)(Reference engine, Reference ink, Reference query);
    NotCalled operation6 = nullptr;
    NotCalled operation7 = nullptr;
    NotCalled operation8 = nullptr;
    NotCalled operation9 = nullptr;
    /// The id of a new tag without items. The metadata, a JSON value, may be null.
    int64_t (*addTag)(Reference engine, Reference ink, Reference charset, const _kxString* name,
                      const void* zero, Reference metadata);
    /// Replaces the metadata; the query holds the tag's own items.
    bool (*updateTag)(Reference engine, Reference ink, int64_t id, Reference query,
                      Reference metadata);
    /// 0: no, also when it fails.
    int32_t (*hasTag)(Reference engine, Reference ink, const int64_t* id);
    /// A tag iterator, by ascending id.
    Reference (*tags)(Reference engine, Reference ink, const _kxTagQuery* query);
};

/// Of an ink, a selection, an ink query and the items of a tag; in the order of writing.
struct StrokeListInterface {
    static constexpr int32_t number = 3128;
    int32_t (*count)(Reference engine, Reference list);
    Reference (*at)(Reference engine, Reference list, int32_t index);
};

struct InkTagIteratorInterface {
    static constexpr int32_t number = 3131;
    bool (*isAtEnd)(Reference engine, Reference iterator);
    bool (*next)(Reference engine, Reference iterator);
    NotCalled operation2 = nullptr;
    int64_t (*id)(Reference engine, Reference iterator);
    NotCalled operation4 = nullptr;
    /// A stroke list.
    Reference (*items)(Reference engine, Reference iterator);
    /// A copy; null when the tag has none.
    Reference (*metadata)(Reference engine, Reference iterator);
};

/// What a selecting operation does with the items that were selected before.
namespace selecting {
enum : int32_t {
    replace = 0,
    add = 2,
};
}  // namespace selecting

/// Of a selection and of an ink query. Both begin empty, and leave out what has left the page. A
/// circle or rectangle hits the items that it touches, a polygon those of which it holds a point;
/// to hit nothing is no failure.
struct SelectionInterface {
    static constexpr int32_t number = 3121;
    NotCalled operation0 = nullptr;
    NotCalled operation1 = nullptr;
    bool (*selectRectangle)(Reference engine, Reference selection, const _kxRectangle* rectangle,
                            int32_t how);
    /// From x and y by turns.
    bool (*selectPolygon)(Reference engine, Reference selection, const float* corners,
                          int32_t cornerCount, int32_t how);
    bool (*selectCircle)(Reference engine, Reference selection, const _kxCircle* circle,
                         int32_t how);
    /// All ink that the page has now, and nothing of its background.
    bool (*selectAll)(Reference engine, Reference selection);
    bool (*clear)(Reference engine, Reference selection);
    /// Keeps what the other holds too. Until it is cleared, or a shape, tag or item is selected in
    /// it, it is untouched: it then takes what the other holds, or nothing if that is untouched
    /// too.
    bool (*combine)(Reference engine, Reference selection, Reference other, int32_t mode);
};

struct InkQueryInterface {
    static constexpr int32_t number = 3129;
    NotCalled operation0 = nullptr;
    NotCalled operation1 = nullptr;
    NotCalled operation2 = nullptr;
    /// Fails on an unknown tag, as the next does on an item that is not in the ink.
    bool (*selectTag)(Reference engine, Reference query, int64_t id, int32_t how);
    bool (*selectItem)(Reference engine, Reference query, Reference item, int32_t how);
    NotCalled operation5 = nullptr;
    NotCalled operation6 = nullptr;
    NotCalled operation7 = nullptr;
    /// In an untouched query, leaves the items that the circle touches.
    bool (*restrictToCircle)(Reference engine, Reference query, const _kxCircle* circle,
                             int32_t how);
};

struct PageSelectionInterface {
    static constexpr int32_t number = 3222;
    NotCalled operation0 = nullptr;
    NotCalled operation1 = nullptr;
    /// Holds the items of the layer; shapes then choose among these alone.
    bool (*restrictToLayer)(Reference engine, Reference selection, Reference layerIterator,
                            int32_t how);
    bool (*selectLayoutItem)(Reference engine, Reference selection, Reference itemIterator,
                             int32_t how);
    NotCalled operation4 = nullptr;
    /// The selection's ink as an ink query: what changes one changes the other.
    Reference (*inkQuery)(Reference engine, Reference selection);
};

struct StrokeFormatInterface {
    static constexpr int32_t number = 3123;
    NotCalled operation0 = nullptr;
    /// The first two are the coordinates.
    bool (*addChannel)(Reference engine, Reference format, Reference charset,
                       const _kxString* name);
    NotCalled operation2 = nullptr;
    NotCalled operation3 = nullptr;
    NotCalled operation4 = nullptr;
    NotCalled operation5 = nullptr;
    NotCalled operation6 = nullptr;
    Reference (*builderInitializer)(Reference engine, Reference format);
};

struct StrokeBuilderInterface {
    static constexpr int32_t number = 3125;
    bool (*start)(Reference engine, Reference builder);
    NotCalled operation1 = nullptr;
    NotCalled operation2 = nullptr;
    /// A value for each channel.
    bool (*addPoint)(Reference engine, Reference builder, const float* values, int32_t count);
    Reference (*finish)(Reference engine, Reference builder);
};

/// Of every item: one that is no stroke gives the points of its outline.
struct StrokeInterface {
    static constexpr int32_t number = 3124;
    NotCalled operation0 = nullptr;
    NotCalled operation1 = nullptr;
    NotCalled operation2 = nullptr;
    NotCalled operation3 = nullptr;
    NotCalled operation4 = nullptr;
    NotCalled operation5 = nullptr;
    int32_t (*pointCount)(Reference engine, Reference item);
    /// Not 0: `points` and `channel` can be used.
    int32_t (*isInPlace)(Reference engine, Reference item);
    const _kxPoint* (*points)(Reference engine, Reference item);
    bool (*copyPoints)(Reference engine, Reference item, int32_t first, int32_t count,
                       _kxPoint* points);
    NotCalled operation10 = nullptr;
    /// Of a channel behind the coordinates; null when there is none.
    const float* (*channel)(Reference engine, Reference item, int32_t channel);
    bool (*copyChannel)(Reference engine, Reference item, int32_t channel, int32_t first,
                        int32_t count, float* values, int32_t stride);
};

struct GlyphInterface {
    static constexpr int32_t number = 3133;
    bool (*label)(Reference engine, Reference glyph, Reference charset, _kxString* label);
    bool (*box)(Reference engine, Reference glyph, _kxRectangle* box);
};

struct PrimitiveInterface {
    static constexpr int32_t number = 3134;
    /// A `_kxArc`, a `_kxShapeLine` or a `_kxPoint`.
    bool (*data)(Reference engine, Reference primitive, void* data, size_t size);
    uint32_t (*firstDecoration)(Reference engine, Reference primitive);
    NotCalled operation2 = nullptr;
    uint32_t (*lastDecoration)(Reference engine, Reference primitive);
};

/// The caller's own table, for a user object that listens to an ink. Callbacks come in pairs, on
/// the thread that changes the ink. `strokes` is a stroke list.
struct InkListenerInterface {
    static constexpr int32_t number = 3139;
    void (*onAdded)(Reference engine, Reference listener, Reference ink);
    void (*onRemoved)(Reference engine, Reference listener, Reference ink);
    void (*onPreAddStroke)(Reference engine, Reference listener, Reference ink, Reference stroke);
    void (*onPostAddStroke)(Reference engine, Reference listener, Reference ink, bool success,
                            int32_t, int32_t index);
    void (*onPreAddStrokeEx)(Reference engine, Reference listener, Reference ink, Reference stroke,
                             const int64_t* tagIds, int32_t tagCount);
    void (*onPostAddStrokeEx)(Reference engine, Reference listener, Reference ink, bool success,
                              Reference stroke, const int64_t* tagIds, int32_t tagCount);
    void (*onPreDeleteStrokes)(Reference engine, Reference listener, Reference ink,
                               Reference strokes);
    void (*onPostDeleteStrokes)(Reference engine, Reference listener, Reference ink, bool success,
                                Reference strokes);
    void (*onPreChopStrokes)(Reference engine, Reference listener, Reference ink,
                             Reference strokes);
    void (*onPostChopStrokes)(Reference engine, Reference listener, Reference ink, bool success,
                              Reference strokes);
    void (*onPreTransformStrokes)(Reference engine, Reference listener, Reference ink,
                                  Reference strokes, const _kxTransform* transform);
    void (*onPostTransformStrokes)(Reference engine, Reference listener, Reference ink,
                                   bool success, Reference strokes, const _kxTransform* transform);
    void (*onPreRemoveStroke)(Reference engine, Reference listener, Reference ink, int32_t,
                              int32_t);
    void (*onPostRemoveStroke)(Reference engine, Reference listener, Reference ink, bool success,
                               Reference);
    void (*onPreUnerase)(Reference engine, Reference listener, Reference ink, Reference strokes);
    void (*onPostUnerase)(Reference engine, Reference listener, Reference ink, bool success,
                          Reference strokes);
    void (*onPreUnchopStrokes)(Reference engine, Reference listener, Reference ink,
                               Reference strokes);
    void (*onPostUnchopStrokes)(Reference engine, Reference listener, Reference ink, bool success,
                                Reference strokes);
    void (*onPreAddTag)(Reference engine, Reference listener, Reference ink, const _kxString* name,
                        Reference);
    void (*onPostAddTag)(Reference engine, Reference listener, Reference ink, bool success,
                         int64_t id, bool, bool);
    void (*onPreUpdateTag)(Reference engine, Reference listener, Reference ink, int64_t id,
                           Reference, int32_t);
    void (*onPostUpdateTag)(Reference engine, Reference listener, Reference ink, bool success,
                            int64_t id, Reference, bool);
    void (*onPreDeleteTag)(Reference engine, Reference listener, Reference ink, int64_t id);
    void (*onPostDeleteTag)(Reference engine, Reference listener, Reference ink, bool success,
                            const _kxString* name, Reference);
    void (*onStartChangeSet)(Reference engine, Reference listener, Reference ink);
    void (*onEndChangeSet)(Reference engine, Reference listener, Reference ink, bool success);
};

static_assert(sizeof(InkListenerInterface) == 26 * sizeof(NotCalled));

/// The kinds of JSON values.
namespace json {
enum : int32_t { null, string, number, boolean, object, array, timestamp };
}  // namespace json

/// Values are copied when they are put in and taken out. Only the metadata objects of documents
/// and pages are live.
struct JsonInterface {
    static constexpr int32_t number = 3002;
    int32_t (*kind)(Reference engine, Reference value);
    Reference (*createNull)(Reference engine);
    Reference (*createString)(Reference engine, Reference charset, const _kxString* text);
    Reference (*createNumber)(Reference engine, double number);
    Reference (*createBoolean)(Reference engine, bool boolean);
    Reference (*createObject)(Reference engine);
    Reference (*createArray)(Reference engine);
    NotCalled operation7 = nullptr;
    bool (*stringValue)(Reference engine, Reference value, Reference charset, _kxString* text);
    bool (*numberValue)(Reference engine, Reference value, double* number);
    bool (*booleanValue)(Reference engine, Reference value, bool* boolean);
    /// A member iterator, in the order in which the keys came.
    Reference (*members)(Reference engine, Reference object);
    Reference (*member)(Reference engine, Reference object, Reference charset,
                        const _kxString* key);
    /// Replaces what the key had.
    bool (*put)(Reference engine, Reference object, Reference charset, const _kxString* key,
                Reference value);
    NotCalled operation14 = nullptr;
    int32_t (*length)(Reference engine, Reference array);
    Reference (*element)(Reference engine, Reference array, int32_t index);
    /// At the end with -1.
    bool (*insert)(Reference engine, Reference array, int32_t index, Reference value);
    NotCalled operation18 = nullptr;
    Reference (*createTimestamp)(Reference engine, int64_t microseconds);
    bool (*timestampValue)(Reference engine, Reference value, int64_t* microseconds);
};

struct JsonMemberIteratorInterface {
    static constexpr int32_t number = 3003;
    bool (*isAtEnd)(Reference engine, Reference iterator);
    bool (*next)(Reference engine, Reference iterator);
    bool (*key)(Reference engine, Reference iterator, Reference charset, _kxString* key);
    Reference (*value)(Reference engine, Reference iterator);
};

// The environment: the character tables and texts beneath every engine.

struct EnvironmentType;
struct EnvironmentObject;
struct EnvironmentCharset;
struct Environment;

struct EnvironmentFunctions {
    NotCalled operation0 = nullptr;
    NotCalled operation1 = nullptr;
    EnvironmentType* (*type)(Environment* environment, int32_t number);
    NotCalled operation3 = nullptr;
    NotCalled operation4 = nullptr;
    NotCalled operation5 = nullptr;
    const void* (*interface)(Environment* environment, int32_t number);
    NotCalled operation7 = nullptr;
    NotCalled operation8 = nullptr;
    NotCalled operation9 = nullptr;
    NotCalled operation10 = nullptr;
    NotCalled operation11 = nullptr;
    NotCalled operation12 = nullptr;
    NotCalled operation13 = nullptr;
    NotCalled operation14 = nullptr;
    NotCalled operation15 = nullptr;
    NotCalled operation16 = nullptr;
    EnvironmentObject* (*createObject)(Environment* environment, EnvironmentType* type);
    void (*releaseObject)(Environment* environment, EnvironmentObject* object);
};

struct EnvironmentCore {
    const EnvironmentFunctions* functions;
};

struct Environment {
    void* notUsed[4];
    const EnvironmentCore* core;
};

/// What an engine's reference points to, as far as callers may look.
struct EngineRecord {
    void* notUsed[2];
    Environment* environment;
};

struct EngineReference {
    void* notUsed;
    const EngineRecord* record;
};

/// Null without an engine.
inline Environment* environmentOf(Reference engine) {
    return engine ? reinterpret_cast<const EngineReference*>(engine)->record->environment : nullptr;
}

/// Gets the points of a flattened path; 0 skips the rest of the piece.
struct LinearPathCallbacks {
    /// Once, where the first piece begins.
    int32_t (*moveTo)(Environment* environment, void* user, float x, float y);
    /// Pieces count from 0; `t` falls from 1 at a piece's start to 0 at its exact end, which comes
    /// last.
    int32_t (*lineTo)(Environment* environment, void* user, float x, float y, int32_t piece,
                      float t);
};

struct LinearPath {
    const LinearPathCallbacks* callbacks;
    void* user;
    double tolerance;    ///< how far the lines may lie from the curve
    int32_t pieceCount;  ///< the interpolator's own
};

static_assert(sizeof(LinearPath) == 32);

/// A piece is given by its start, its end, and then its control points. It gives at most 1,024
/// points, a straight one only its end.
struct InterpolatorOperations {
    void (*start)(Environment* environment, LinearPath* path);
    void (*line)(Environment* environment, LinearPath* path, float x0, float y0, float x1,
                 float y1);
    void (*cubic)(Environment* environment, LinearPath* path, float x0, float y0, float x1,
                  float y1, float firstX, float firstY, float secondX, float secondY);
    void (*quadratic)(Environment* environment, LinearPath* path, float x0, float y0, float x1,
                      float y1, float controlX, float controlY);
};

/// Comes from kxGetInterface, though its operations take the environment.
struct InterpolatorInterface {
    static constexpr int32_t number = 3142;
    NotCalled notCalled[14] = {};
    const InterpolatorOperations* operations;
};

/// The type of the environment's text objects.
constexpr int32_t environmentText = 34;

struct EnvironmentTextRecord {
    const char* bytes;
    uint32_t byteCount;
    uint32_t sameByteCount;
};

struct TextPosition {
    uint32_t offset;  ///< in bytes
    uint32_t decoderState[2];
};

struct TextData {
    const char* bytes;
    uint32_t byteLength;
};

struct TextDecoder {
    NotCalled operation0 = nullptr;
    NotCalled operation1 = nullptr;
    NotCalled operation2 = nullptr;
    /// The code point at the position, which moves past it.
    uint32_t (*next)(Environment* environment, const TextData* text, TextPosition* position);
};

struct ClusterIterator {
    const TextData* text;
    const TextDecoder* decoder;
    TextPosition clusterStart;
    TextPosition current;
    int32_t clusterLength;  ///< in code points
    TextPosition lookahead;
    uint32_t lookaheadCodePoint;
    uint32_t lookaheadBits;  ///< all ones: no lookahead
};

static_assert(sizeof(ClusterIterator) == 64 && sizeof(EnvironmentTextRecord) == 16);
static_assert(offsetof(Environment, core) == 32 && offsetof(EngineRecord, environment) == 16);

struct EnvironmentTextInterface {
    static constexpr int32_t number = 34;
    NotCalled operation0 = nullptr;
    void (*prepare)(Environment* environment, EnvironmentObject* text);
    void (*setContent)(Environment* environment, EnvironmentObject* text,
                       const EnvironmentTextRecord* content, EnvironmentCharset* charset);
    NotCalled operation3 = nullptr;
    NotCalled operation4 = nullptr;
    NotCalled operation5 = nullptr;
    NotCalled operation6 = nullptr;
    NotCalled operation7 = nullptr;
    NotCalled operation8 = nullptr;
    NotCalled operation9 = nullptr;
    /// At the start of the text; good until the text changes or goes.
    ClusterIterator (*clusters)(Environment* environment, EnvironmentObject* text);
};

struct EnvironmentCharsetInterface {
    static constexpr int32_t number = 36;
    NotCalled operation0 = nullptr;
    EnvironmentCharset* (*charset)(Environment* environment, const char* name);
};

/// Unicode's classes of characters for finding grapheme clusters.
namespace graphemebreak {
enum : uint32_t {
    CR = 1,
    LF = 2,
    Control = 4,
    Extend = 8,
    L = 16,
    V = 32,
    T = 64,
    LV = 128,
    LVT = 256,
};
}  // namespace graphemebreak

struct CharacterInterface {
    static constexpr int32_t number = 96;
    /// 9: virama.
    int32_t (*combiningClass)(uint32_t codePoint);
    NotCalled operation1 = nullptr;
    NotCalled operation2 = nullptr;
    NotCalled operation3 = nullptr;
    uint32_t (*graphemeBreakBits)(uint32_t codePoint);
    NotCalled operation5 = nullptr;
    /// Scripts 15, 21 and 53 join consonants over a virama.
    int32_t (*script)(uint32_t codePoint);
};

}  // namespace engineapi
