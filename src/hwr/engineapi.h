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

/// A piece of an input from one item to another, both included. An item is a point of a stroke.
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

// Callbacks. They run on the thread that made the call, before it returns.

/// Returns the bytes read: fewer than asked for are no end, 0 is; more are a failure.
using kxReadCallback = size_t(void* buffer, size_t size, void* user);
/// Returns the bytes written; anything but the size is a failure.
using kxWriteCallback = size_t(const void* data, size_t size, void* user);
/// Returns false to stop the run.
using kxProgressCallback = bool(uint32_t done, uint32_t total, void* user);
/// Runs when the last reference to a user object goes; the object still answers.
using kxDestroyCallback = void(_kxReference* engine, _kxReference* object);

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
