/*
 * Writes metadata and JSON members, reads them back and compares the result with an expected text
 * or number. The metadata tests build arrays and dictionaries from values they keep on the stack
 * and set them under a key of a document. Where a value has to be refused, the key is read again
 * to show that its earlier value stayed. The last test follows a scope guard through its releases.
 */
#include "document/documenttest.h"
#include "document/finallyhelper.h"
#include "document/json.h"

using namespace engineapi;
using namespace nivu;
using support::consume;

namespace {

// The members are handed over as pointers, so callers keep them alive while the result is in use.
Metadata dictionary(std::initializer_list<std::pair<const char*, Metadata*>> members) {
    Metadata value;
    value.setType(Metadata::DictionaryType);
    for (const auto& [key, member] : members)
        value.getDictionaryValue().insert(key, member);
    return value;
}

Metadata array(const List<Metadata*>& elements) {
    Metadata value;
    value.setType(Metadata::ArrayType);
    value.setArrayValue(elements);
    return value;
}

std::string read(const Document& document, const String& key) {
    Metadata value;
    return document.getMetadataForKey(value, key) ? consume(value) : "absent";
}

using MetadataTest = DocumentTest;

}  // namespace

TEST_F(MetadataTest, NestedValuesComeBackInTheirOrder) {
    Metadata text("é\xff"), number(0.5), yes(true), null, none = array({});
    // The second "z" does not replace the first, and the null member is left out, so this reads as
    // z and a; in the array below a null keeps its place.
    Metadata inner = dictionary({{"z", &text}, {"a", &yes}, {"z", &number}, {"null", &null}});
    Metadata list = array({&number, &null, &inner, &none});
    Document document(path("a"));
    EXPECT_TRUE(document.setMetadataValueForKey(yes, "key"));
    EXPECT_TRUE(document.setMetadataValueForKey(list, "key"));
    EXPECT_EQ(read(document, "key"), "[0.5,null,{z:\"é\xff\",a:true},[]]");
    EXPECT_EQ(read(document, "other"), "absent");

    // 10 characters repeated 10000 times and two quotes make 100002.
    const String longText = String("0123456789").repeated(10000);
    EXPECT_TRUE(document.setMetadataValueForKey(Metadata(longText), "long"));
    EXPECT_EQ(read(document, "long").size(), 100002u);
}

TEST_F(MetadataTest, WhatCannotBeWrittenWholeIsNotWritten) {
    Metadata unknown, itself = array({}), number(1.0);
    unknown.setType(Metadata::Type(6));
    // Holding itself twice doubles the values at each level, so a walk that went on past its depth
    // limit would hardly end.
    itself.setArrayValue({&itself, &itself});
    std::vector<Metadata> levels(65, number);
    // An element points to the next, so levels[0] is 64 arrays around the number and levels[1] is
    // 63. The vector must not grow once these pointers are taken.
    for (size_t i = 0; i + 1 < levels.size(); ++i)
        levels[i] = array({&levels[i + 1]});
    const Metadata tooLong(String(std::string(maxAnswerSize + 1, 'x')));

    Document document(path("a"));
    document.setMetadataValueForKey(number, "key");
    for (const Metadata& value : {unknown, itself, levels[0], tooLong, array({&number, nullptr}),
                                  dictionary({{"a", &number}, {"b", &unknown}})}) {
        EXPECT_FALSE(document.setMetadataValueForKey(value, "key"));
        EXPECT_EQ(read(document, "key"), "1");
    }
    EXPECT_TRUE(document.setMetadataValueForKey(levels[1], "key"));
    EXPECT_TRUE(document.save(false));
    EXPECT_EQ(read(loaded("a"), "key"), std::string(63, '[') + "1" + std::string(63, ']'));
}

TEST_F(MetadataTest, JsonMembersAreTypedAndCopied) {
    FinallyHelper finally;
    const Reference object = call<&JsonInterface::createObject>(engine);
    finally.release(engine, object);
    EXPECT_TRUE(Json::appendNumber(engine, object, "n", -2.5));
    EXPECT_TRUE(Json::appendBoolean(engine, object, "b", true));
    EXPECT_TRUE(Json::appendString(engine, object, "s", "añ€"));
    EXPECT_TRUE(Json::appendTimestamp(engine, object, "t", TimeStamp(int64_t{-1234})));
    // Times 1000 this would exceed INT64_MAX. It is refused, and -1234 stays under the key.
    EXPECT_FALSE(Json::appendTimestamp(engine, object, "t", TimeStamp(int64_t{INT64_MAX / 999})));
    EXPECT_EQ(Json::getNumber(engine, object, "n"), -2.5);
    EXPECT_TRUE(Json::getBoolean(engine, object, "b"));
    EXPECT_EQ(Json::getString(engine, object, "s"), "añ€");
    EXPECT_EQ(Json::getTimestamp(engine, object, "t").milliseconds(), -1234);
    EXPECT_EQ(Json::getNumber(engine, object, "s"), 0);
    EXPECT_EQ(Json::getString(engine, object, "absent"), "");

    const _kxString key = terminatedText("itself");
    // A put replaces the member with a copy of the object as it is now, which makes it one level
    // deeper, until 64 levels are reached. The bound of 100 ends the loop if nothing refuses.
    int levels = 1;
    while (levels < 100 && call<&JsonInterface::put>(engine, object, nullptr, &key, object))
        ++levels;
    EXPECT_EQ(levels, 64) << "a file could not hold more";
}

TEST_F(MetadataTest, AScopeGuardReleasesTheLastFirstAndKeepsTheError) {
    // Static, because a lambda that serves as a plain function pointer cannot capture; the clear
    // is for a repeated run.
    static std::string order;
    order.clear();
    {
        FinallyHelper finally;
        for (const char* name : {"1", "2", "3"}) {
            const _kxUserObjectInitializer user = {
                const_cast<char*>(name), [](Reference engine, Reference object) {
                    order += static_cast<char*>(call<&UserObjectInterface::user>(engine, object));
                }};
            finally.release(engine, kxCreateObjectEx(engine, type::userObject, &user, sizeof user));
        }
        finally.release(engine, kxCreateObject(engine, -1));
    }
    // The failed creation comes last, so the three releases that follow have to leave its error
    // untouched.
    EXPECT_EQ(kxGetError(engine), error::noSuchType);
    EXPECT_EQ(order, "321");
}
