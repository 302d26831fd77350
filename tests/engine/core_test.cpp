/*
 * Checks the engine's C entry points from outside: errors, reference counts, storing and loading
 * of resources, and properties. Objects are references that a test makes, hands to calls together
 * with their engine, and releases; the fixture counts what is left at the end. After a failed call
 * the tests often look at the error, which belongs to one engine and one thread, so the look has
 * to come before the next call to that engine.
 */
#include <thread>

#include "engine.h"
#include "support/memory.h"
#include "support/scratchfile.h"

using namespace engineapi;
using support::Memory;

namespace {

struct EngineCore : EngineTest {
    // The name is passed as exactly 8 bytes, the literal's own zero included, so shorter names are
    // padded: UTF-8 has five characters, two written zeros and the final one.
    Reference charset(const char (&name)[8]) const {
        return kx.kxCreateObjectEx(engine, type::charset, name, sizeof name);
    }
};

struct EngineThreads : EngineTest {};

}  // namespace

TEST_F(EngineCore, RefusesAnotherMajorVersion) {
    EXPECT_FALSE(kx.kxCreateEngine(0x8000000, nullptr));
}

TEST_F(EngineCore, EachEngineHasItsOwnErrorAndObjects) {
    const Reference other = kx.kxCreateEngine(interfaceVersion, nullptr);
    const Reference input = create(type::textInput);
    EXPECT_FALSE(create(12345));
    EXPECT_EQ(error(), error::noSuchType);
    EXPECT_EQ(kx.kxGetError(other), error::none);
    EXPECT_EQ(kx.kxGetType(other, input), 0);
    EXPECT_EQ(kx.kxGetError(other), error::invalidObject);
    std::thread([&] { EXPECT_EQ(error(), error::none) << "another thread's error"; }).join();
    EXPECT_EQ(kx.kxGetType(engine, input), type::textInput);
    EXPECT_EQ(error(), error::none);
    release(input);
    kx.kxDestroyEngine(other);
}

TEST_F(EngineCore, TellsHowATypeCanBeMade) {
    const struct {
        int32_t type, error;
    } cases[] = {
        {type::userObjects, error::typeNotConcrete},
        {type::charset, error::noSuchConstructor},
        {type::mathGrammar, error::noSuchConstructor},
        {-1, error::noSuchType},
    };
    for (const auto& c : cases) {
        EXPECT_FALSE(create(c.type));
        EXPECT_EQ(error(), c.error) << c.type;
    }
    // Six bytes, five characters and the final zero, fail for their size; the padded KOI8-R below
    // has the right size and fails for its name.
    EXPECT_FALSE(kx.kxCreateObjectEx(engine, type::charset, "UTF-8", 6));
    EXPECT_EQ(error(), error::invalidSize);
    EXPECT_FALSE(charset("KOI8-R\0"));
    EXPECT_EQ(error(), error::noSuchElement);
    release(charset("UTF-8\0\0"));
    EXPECT_EQ(error(), error::none);
}

TEST_F(EngineCore, NullIsAnErrorAndNoCrash) {
    EXPECT_FALSE(kx.kxCreateObject(nullptr, type::textInput));
    EXPECT_FALSE(kx.kxGetInterface(nullptr, TextInputInterface::number));
    kx.kxReleaseObject(engine, nullptr);
    kx.kxDestroyEngine(nullptr);
    EXPECT_FALSE(kx.kxAcquireObject(engine, nullptr));
    EXPECT_EQ(error(), error::noSuchObject);
    EXPECT_FALSE(kx.kxLoadObject(engine, nullptr, nullptr));
    EXPECT_EQ(error(), error::invalidCallback);
    EXPECT_FALSE(kx.kxLoadObjectFromFile(engine, nullptr, nullptr, nullptr));
    EXPECT_FALSE(table<TextInputInterface>().startUnit(engine, nullptr, unit::text));
    EXPECT_EQ(error(), error::noSuchObject);

    const Reference input = create(type::textInput);
    const auto& operations = table<TextInputInterface>();
    EXPECT_FALSE(operations.addString(engine, input, nullptr, nullptr));
    EXPECT_TRUE(operations.startUnit(engine, input, unit::text));
    EXPECT_FALSE(operations.addStroke(engine, input, nullptr, 4, nullptr, 4, 3));
    EXPECT_FALSE(operations.addStroke(engine, input, nullptr, 4, nullptr, 4, -3));
    // The input stands where the candidates belong: a live reference of the wrong type gives
    // invalidObject, not noSuchObject as null does above.
    EXPECT_FALSE(operations.addCharacter(engine, input, input, 0, 0, 1, 1));
    EXPECT_EQ(error(), error::invalidObject);
    release(input);
}

TEST_F(EngineCore, ObjectsOutliveTheirEngine) {
    const Reference other = kx.kxCreateEngine(interfaceVersion, nullptr);
    const Reference left = kx.kxCreateObject(other, type::fileSystem);
    kx.kxDestroyEngine(other);
    // The engine is gone but can still be named: the call fails, and the error can be asked for
    // with the same reference.
    EXPECT_FALSE(kx.kxAcquireObject(other, left));
    EXPECT_EQ(kx.kxGetError(other), error::noSuchEngine);
    kx.kxReleaseObject(other, left);
}

TEST_F(EngineCore, AUserObjectStillAnswersWhenItGoes) {
    struct User {
        const UserObjectInterface& operations;
        int calls = 0;
    } user{table<UserObjectInterface>()};
    // Captures nothing, as it has to become a plain function pointer, and so fetches the library
    // and the interface itself. Acquiring and releasing the dying object must not start this
    // function again, or calls would go beyond 1. exchangeUser gives back the pointer that was set
    // before, here the User.
    const auto destroy = [](Reference engine, Reference object) {
        const auto& kx = engineLibrary();
        const auto* operations = static_cast<const UserObjectInterface*>(
            kx.kxGetInterface(engine, UserObjectInterface::number));
        kx.kxReleaseObject(engine, kx.kxAcquireObject(engine, object));
        ++static_cast<User*>(operations->exchangeUser(engine, object, nullptr))->calls;
    };
    const _kxUserObjectInitializer initializer = {&user, destroy};
    const Reference object =
        kx.kxCreateObjectEx(engine, type::userObject, &initializer, sizeof initializer);
    // Creation gives one reference and this call a second, so the first release below leaves calls
    // at 0 and the next one makes it 1.
    kx.kxAcquireObject(engine, object);
    release(object);
    EXPECT_EQ(user.calls, 0);
    release(object);
    EXPECT_EQ(user.calls, 1);
}

TEST_F(EngineCore, BuiltResourcesAreStoredAndLoaded) {
    const Reference lexicon = create(type::lexicon);
    // Words that a text format could spoil: a letter beyond ASCII, a space, a backslash at the
    // end, and nothing at all.
    for (const std::string word : {"ink", "caf\xC3\xA9 noir\\", ""}) {
        const _kxString text = kxText(word);
        EXPECT_TRUE(table<LexiconInterface>().addWord(engine, lexicon, nullptr, &text));
    }
    EXPECT_TRUE(table<CompilationInterface>().compile(engine, lexicon, nullptr, nullptr));
    const _kxString late = kxText("late");
    EXPECT_FALSE(table<LexiconInterface>().addWord(engine, lexicon, nullptr, &late));
    EXPECT_EQ(error(), error::modificationAccessDenied);

    Memory stored, again;
    EXPECT_TRUE(kx.kxStoreObject(engine, lexicon, Memory::write, &stored));
    const Reference loaded = kx.kxLoadObject(engine, Memory::read, &stored);
    EXPECT_EQ(kx.kxGetType(engine, loaded), type::lexicon);
    EXPECT_TRUE(kx.kxStoreObject(engine, loaded, Memory::write, &again));
    EXPECT_EQ(again.bytes, stored.bytes);
    release(lexicon);
    release(loaded);

    // Cuts the stored bytes at each length from 0 to one short of the whole, and flips the lowest
    // bit of each byte in turn, which makes E (0x45) a D (0x44). A cut has a fixed error; for
    // damage the refusal alone counts.
    for (size_t size = 0; size < stored.bytes.size(); ++size) {
        Memory cut = {stored.bytes.substr(0, size)};
        EXPECT_FALSE(kx.kxLoadObject(engine, Memory::read, &cut)) << size;
        EXPECT_EQ(error(), error::prematureEndOfData);
        Memory damaged = {stored.bytes};
        damaged.bytes[size] ^= 1;
        EXPECT_FALSE(kx.kxLoadObject(engine, Memory::read, &damaged)) << size;
    }
}

TEST_F(EngineThreads, ShareTheirObjectsButNoErrors) {
    const Reference alphabet = loadResource("he_IL-ak-cur");
    // Both threads use one engine and one alphabet, each with an error code of its own. If the
    // error were shared, a thread could read the other's code. The reference from above is held
    // until both are done, so the alphabet outlives the pairs of acquire and release.
    const auto work = [&](int32_t code) {
        for (int i = 0; i < 200; ++i) {
            release(kx.kxAcquireObject(engine, alphabet));
            release(create(type::textInput));
            kx.kxSetError(engine, code);
            EXPECT_EQ(error(), code);
        }
    };
    std::thread other(work, error::canceled);
    work(error::ioFailure);
    other.join();
    release(alphabet);
}

TEST_F(EngineCore, HostileResourcesAreRefused) {
    // Some of the less obvious values: 1e99 is beyond the range of a float, the byte FF cannot
    // occur in UTF-8, and the number in braces is far above 10FFFF, the last code point of
    // Unicode.
    const std::string cases[] = {
        "",
        "\n",
        "END\n",
        "KELRES 1 309 en\n",
        "KELRES 2 309 en\nG a\nS 0 0 1 1\nEND\n",
        "KELRES 1 309 en\nEND\n",
        "KELRES 1 309 en\nG a\nEND\n",
        "KELRES 1 309 en\nS 0 0 1 1\nEND\n",
        "KELRES 1 309 en\nG a\nS 0 0\nEND\n",
        "KELRES 1 309 en\nG a\nS 0 0 1\nEND\n",
        "KELRES 1 309 en\nG a\nS 0 0 1 nan\nEND\n",
        "KELRES 1 309 en\nG a\nS 0 0 1 1e99\nEND\n",
        "KELRES 1 309 en\nG a X\nS 0 0 1 1\nEND\n",
        "KELRES 1 309 en\nG \xFF\nS 0 0 1 1\nEND\n",
        "KELRES 1 309 en\nG \\u{FFFFFFFFFFFFF}\nS 0 0 1 1\nEND\n",
        "KELRES 1 309 en\nG \\x\nS 0 0 1 1\nEND\n",
        "KELRES 1 318 subset\nX ab\nEND\n",
        "KELRES 1 4001 shapes\nP size\nEND\n",
        "KELRES 1 12345 en\nEND\n",
        "KELRES 1 108 input\nEND\n",
        "KELRES 99999999999 309 en\nEND\n",
    };
    for (const std::string& bytes : cases) {
        Memory memory = {bytes};
        EXPECT_FALSE(kx.kxLoadObject(engine, Memory::read, &memory)) << bytes;
        EXPECT_NE(error(), error::none) << bytes;
    }
    // Claims to have read one byte more than was asked for, which has to end as ioFailure.
    const auto liar = [](void*, size_t size, void*) { return size + 1; };
    EXPECT_FALSE(kx.kxLoadObject(engine, liar, nullptr));
    EXPECT_EQ(error(), error::ioFailure);
    const _kxString missing = kxText("/no/such/file");
    EXPECT_FALSE(kx.kxLoadObjectFromFile(engine, nullptr, &missing, nullptr));
    EXPECT_EQ(error(), error::noSuchFile);
}

TEST_F(EngineCore, AFailedStoreLeavesTheFileAsItWas) {
    const support::ScratchFile file("before");
    const _kxString path = kxText(file.path);
    const Reference unstorable = create(type::textRecognizer), resource = loadResource("shape");
    // The recognizer cannot be stored, and the attempt must not have emptied or cut the file that
    // was there.
    EXPECT_FALSE(kx.kxStoreObjectToFile(engine, unstorable, nullptr, &path));
    EXPECT_EQ(file.content(), "before");

    EXPECT_TRUE(kx.kxStoreObjectToFile(engine, resource, nullptr, &path));
    const Reference loaded = kx.kxLoadObjectFromFile(engine, nullptr, &path, nullptr);
    EXPECT_EQ(kx.kxGetType(engine, loaded), type::shapeKnowledge);
    for (const Reference object : {unstorable, resource, loaded})
        release(object);
}

TEST_F(EngineCore, ResourcesTellTheirTypeAndName) {
    const struct {
        const char* name;
        int32_t type;
    } cases[] = {
        {"en_US-ak-cur", type::cursiveAlphabetKnowledge},
        {"en_US-ak-iso", type::isolatedAlphabetKnowledge},
        {"he_IL-ak-cur", type::cursiveAlphabetKnowledge},
        {"math-ak", type::mathAlphabetKnowledge},
        {"math-grm", type::mathGrammar},
        {"shape", type::shapeKnowledge},
        {"analyzer", type::analyzerKnowledge},
    };
    for (const auto& c : cases) {
        const Reference resource = loadResource(c.name);
        EXPECT_EQ(kx.kxGetType(engine, resource), c.type);
        // Without a buffer the call gives the length, which counts no final zero: for shape it is
        // 5, so a buffer of 4 is refused and one of 5 is filled.
        _kxString name = {nullptr, -1};
        const auto get = [&] {
            return kx.kxGetProperty(engine, resource, property::resourceName, &name, sizeof name);
        };
        EXPECT_TRUE(get());
        std::string buffer(name.byteCount - 1, '\0');
        name = kxText(buffer);
        EXPECT_FALSE(get()) << "the buffer is too short";
        EXPECT_EQ(error(), error::invalidUserBuffer);
        buffer.resize(buffer.size() + 1);
        name = kxText(buffer);
        EXPECT_TRUE(get());
        EXPECT_EQ(buffer, c.name);
        release(resource);
    }
}

TEST_F(EngineCore, AnAlphabetKnowsWhatItCanWrite) {
    const struct {
        const char *alphabet, *label;
        // 0 when the alphabet can write the label, -1 when it cannot. D7 9C is the Hebrew lamed,
        // C3 A9 an e with an acute accent.
        int32_t answer;
    } cases[] = {
        {"en_US-ak-cur", "ink 8!", 0},
        {"en_US-ak-cur", "\xD7\x9C", -1},
        {"he_IL-ak-cur", "\xD7\x9C", 0},
        {"en_US-ak-iso", "\xC3\xA9", -1},
    };
    for (const auto& c : cases) {
        const Reference alphabet = loadResource(c.alphabet);
        const _kxString label = kxText(c.label);
        EXPECT_EQ(table<AlphabetKnowledgeInterface>().canProduce(engine, alphabet, nullptr, &label),
                  c.answer)
            << c.label;
        release(alphabet);
    }
}
