/*
 * Checks how Json::Read and Json::Write convert between JSON texts and C++ values. A struct takes
 * part through its Fields method, which hands each JSON name together with its member to a
 * visitor, so that reading and writing share one list of names. AllTypes is the main target of the
 * reading tests, with Item as its nested value. Tests of rejected texts go through
 * GetErrorMessage, which turns the exception into a text whose beginning is compared. No test
 * depends on the state or the order of the others.
 */
#include "base/Json.h"

#include <QMap>
#include <gtest/gtest.h>

namespace Velmora {

namespace {

struct Item {
    int version = 0;
    std::optional<QString> sig;

    // An item without a signature differs from one with an empty signature, because the optionals
    // are compared too.
    bool operator==(const Item&) const = default;

    // The visitor's call must return something that can be called again, since the members are
    // passed in a chain.
    template <class V>
    void Fields(V& v) {
        v("version", version)("sig", sig);
    }
};

/// A struct with a member of each type.
struct AllTypes {
    // This default isn't empty, so a test can tell a member that was left alone from one that was
    // cleared.
    QString text = "kept";
    bool flag = false;
    qint64 large = 0;
    // Accepts 0 to 255. The tests read 255 successfully and expect an error for 256.
    quint8 small = 0;
    double ratio = 0;
    Decimal price;
    // Starts with a value, so that reading a null has something to remove.
    std::optional<int> count = 7;
    std::optional<DateTime> when;
    QUuid id;
    QStringList words;
    std::vector<Item> list;
    QMap<QString, Item> items;

    template <class V>
    void Fields(V& v) {
        // The order of these calls matters: the round-trip test expects the written members in
        // exactly this order.
        v("text", text)("flag", flag)("large", large)("small", small)("ratio", ratio)("price", price)("count", count);
        v("when", when)("id", id)("words", words)("list", list)("items", items);
    }
};

// Returns an empty text if reading succeeds. No expected beginning matches that, so a wrongly
// accepted text makes the calling test fail.
QString GetErrorMessage(const QByteArray& text) {
    try {
        Json::Read<AllTypes>(text);
    } catch (const JsonException& e) {
        return e.Message();
    }
    return {};
}

} // namespace

TEST(Json, AStructIsWrittenAsTheSameTextFromWhichItWasRead) {
    // AllTypes has a member of each type that the program can read.
    const QByteArray text =
        R"({"text":"Grüße \"x\"","flag":true,"large":-9007199254740993,"small":255,"ratio":0.5,"price":12.34,)"
        R"("count":3,"when":"2021-03-04T05:06:07.25Z","id":"0f8fad5b-d9cb-469f-a165-70867728950e","words":["a","b"],)"
        R"("list":[{"version":1},{"version":2,"sig":""}],"items":{"ffm":{"version":9,"sig":"ab"}}})";
    const auto value = Json::Read<AllTypes>(text);
    EXPECT_EQ(value.text, QString::fromUtf8("Grüße \"x\""));
    // This is -(2^53 + 1). A double would round it to -9007199254740992.
    EXPECT_EQ(value.large, -9007199254740993) << "the number was read as a double, which has fewer digits";
    EXPECT_EQ(value.price, Decimal::FromLiteral("12.34"));
    // If the key were missing, this would give a default item with version 0, and the comparison
    // would fail.
    EXPECT_EQ(value.items["ffm"], (Item{9, "ab"}));
    // The comparison is exact, so the input must already look like the writer's output: no spaces,
    // no zeros at the end of the fraction of a second, and no "sig" in the first list item, which
    // has none.
    EXPECT_EQ(Json::Write(value), text);
}

// None of the three members may cause an error: the unknown one is skipped with its nested value,
// and a null is accepted even for a list that isn't optional.
TEST(Json, AMemberThatTheTextDoesNotHaveKeepsItsDefault) {
    const QString defaultText = AllTypes().text;
    ASSERT_NE(defaultText, "");
    // Names are case-sensitive, so "TEXT" is an unknown member, too.
    EXPECT_EQ(Json::Read<AllTypes>(R"({"unknown":{"a":[1]},"TEXT":"x","words":null})").text, defaultText);
}

TEST(Json, ANullEmptiesAnOptionalMember) {
    ASSERT_TRUE(AllTypes().count) << "without a value in the text, this member must have a default";
    EXPECT_EQ(Json::Read<AllTypes>(R"({"count":null})").count, std::nullopt);
}

TEST(Json, AnEmptyOptionalMemberIsLeftOutOrWrittenAsNull) {
    const Item withoutSignature{.version = 0, .sig = {}}, withEmptySignature{.version = 0, .sig = ""};
    // The version is written although it equals its default. Only the empty optional is left out.
    EXPECT_EQ(Json::Write(withoutSignature), R"({"version":0})");
    EXPECT_EQ(Json::Write(withoutSignature, Json::Nulls::Keep), R"({"version":0,"sig":null})");
    EXPECT_EQ(Json::Write(withEmptySignature), R"({"version":0,"sig":""})") << "an empty text is a value";
}

TEST(Json, ADateIsReadWithItsTimeZone) {
    using enum DateTime::Kind;

    const struct {
        const char* text;
        /// In UTC, unless the text has no time zone.
        DateTime expected;
        // Any distance from UTC gives Local, even if it isn't that of the computer's own time
        // zone. The expected time shows that the distance was applied: 05:06:07+02:00 is 03:06:07
        // in UTC, and 00:30-01:00 is 01:30.
        DateTime::Kind kind;
    } cases[] = {
        {.text = "2021-03-04", .expected = {2021, 3, 4}, .kind = Unspecified},
        {.text = "2021-03-04T05:06", .expected = {2021, 3, 4, 5, 6}, .kind = Unspecified},
        {.text = "2021-03-04T05:06:07.125", .expected = {2021, 3, 4, 5, 6, 7, 125}, .kind = Unspecified},
        {.text = "2021-03-04T05:06:07Z", .expected = {2021, 3, 4, 5, 6, 7}, .kind = Utc},
        {.text = "2021-03-04T05:06:07+02:00", .expected = {2021, 3, 4, 3, 6, 7}, .kind = Local},
        {.text = "2021-01-01T00:30:00-01:00", .expected = {2021, 1, 1, 1, 30}, .kind = Local},
    };

    for (const auto& [text, expected, kind] : cases) {
        const auto read = *Json::Read<AllTypes>(QByteArray("{\"when\":\"") + text + "\"}").when;
        EXPECT_EQ(read.GetKind(), kind) << text;
        // A time without a zone is compared as it was read, because converting it would need an
        // assumption about its zone.
        EXPECT_EQ(kind == Unspecified ? read : read.ToUtc(), expected) << text;
    }
}

TEST(Json, ALocalTimeIsWrittenWithItsDistanceFromUtc) {
    // The tests run in the time zone of Amsterdam, which is two hours ahead of UTC in summer.
    const auto local = DateTime(2021, 7, 1, 12, 0, 0, 500, DateTime::Kind::Utc).ToLocal();
    const auto written = Json::Write(std::vector{local});
    // 12:00 in UTC becomes 14:00, and 500 milliseconds are shortened to ".5".
    EXPECT_EQ(written, R"(["2021-07-01T14:00:00.5+02:00"])");
    EXPECT_EQ(Json::Read<std::vector<DateTime>>(written).front(), local);
}

TEST(Json, TheErrorMessageSaysWhichValueIsWrong) {
    // A message starts with the path to the value: names and map keys are joined by dots, and list
    // positions count from 0, so "list[1]" is the second item. A date of the right form that
    // doesn't exist, such as February 30, gets another message than a text that is no date.
    const struct {
        const char* json;
        const char* beginOfMessage;
    } cases[] = {
        {.json = R"({"items":{"ffm":{"version":"9"}}})",
         .beginOfMessage = "items.ffm.version: a whole number in range was expected, not a text"},
        {.json = R"({"list":[{},{"version":1.5}]})",
         .beginOfMessage = "list[1].version: a whole number in range was expected, not the number 1.5"},
        // The largest number of this member is 255.
        {.json = R"({"small":256})",
         .beginOfMessage = "small: a whole number in range was expected, not the number 256"},
        {.json = R"({"flag":1})", .beginOfMessage = "flag: true or false was expected, not the number 1"},
        // The message must not contain texts, which may be secret.
        {.json = R"({"text":["secret"]})", .beginOfMessage = "text: a text was expected, not a list"},
        {.json = R"({"when":"2021-02-30T00:00:00"})",
         .beginOfMessage = "when: a date and time that exist was expected, not a text"},
        {.json = R"({"when":"yesterday"})", .beginOfMessage = "when: a date and time was expected, not a text"},
        {.json = R"({"id":"12"})", .beginOfMessage = "id: an identifier was expected, not a text"},
        {.json = "[]", .beginOfMessage = "The JSON text: an object was expected, not a list"},
    };

    for (const auto& [json, beginOfMessage] : cases)
        EXPECT_TRUE(GetErrorMessage(json).startsWith(QString::fromUtf8(beginOfMessage)))
            << json << ": " << qPrintable(GetErrorMessage(json));
}

TEST(Json, ATextThatIsNoJsonIsRejected) {
    const QByteArray texts[] = {
        "",
        "{\"text\":\"cut o",
        // This number is larger than any double.
        "{\"large\":1e400}",
        // This text isn't valid UTF-8.
        "{\"text\":\"\xff\"}",
    };
    for (const QByteArray& text : texts)
        EXPECT_TRUE(GetErrorMessage(text).startsWith("The text is no JSON")) << text.constData();
    // The position counts from 1, so the very first character is reported as byte 1.
    EXPECT_TRUE(GetErrorMessage("<html>").startsWith("The text is no JSON: it is wrong at byte 1 of 6"));
}

TEST(Json, ATextWithTooManyNestedListsIsRejectedBeforeItExhaustsTheStack) {
    // The lists are never closed, so the text is incomplete as well. The expected message shows
    // that the depth is noticed before the end of the text is reached.
    EXPECT_TRUE(GetErrorMessage(QByteArray(100'000, '[')).startsWith("The JSON text is nested too deeply"));
}

} // namespace Velmora
