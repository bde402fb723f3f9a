#include "base/Json.h"

#include <QMap>
#include <gtest/gtest.h>

namespace Velmora {

namespace {

struct Item {
    int version = 0;
    std::optional<QString> sig;

    bool operator==(const Item&) const = default;

    template <class V>
    void Fields(V& v) {
        v("version", version)("sig", sig);
    }
};

/// A struct with a member of each type.
struct AllTypes {
    QString text = "kept";
    bool flag = false;
    qint64 large = 0;
    quint8 small = 0;
    double ratio = 0;
    Decimal price;
    std::optional<int> count = 7;
    std::optional<DateTime> when;
    QUuid id;
    QStringList words;
    std::vector<Item> list;
    QMap<QString, Item> items;

    template <class V>
    void Fields(V& v) {
        v("text", text)("flag", flag)("large", large)("small", small)("ratio", ratio)("price", price)("count", count);
        v("when", when)("id", id)("words", words)("list", list)("items", items);
    }
};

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
    const QByteArray text =
        R"({"text":"Grüße \"x\"","flag":true,"large":-9007199254740993,"small":255,"ratio":0.5,"price":12.34,)"
        R"("count":3,"when":"2021-03-04T05:06:07.25Z","id":"0f8fad5b-d9cb-469f-a165-70867728950e","words":["a","b"],)"
        R"("list":[{"version":1},{"version":2,"sig":""}],"items":{"ffm":{"version":9,"sig":"ab"}}})";
    const auto value = Json::Read<AllTypes>(text);
    EXPECT_EQ(value.text, QString::fromUtf8("Grüße \"x\""));
    EXPECT_EQ(value.large, -9007199254740993);
    EXPECT_EQ(value.price, Decimal::FromLiteral("12.34"));
    EXPECT_EQ(value.items["ffm"], (Item{9, "ab"}));
    EXPECT_EQ(Json::Write(value), text);
}

TEST(Json, MissingMembersKeepTheirDefaultsAndEmptyOptionalsAreLeftOut) {
    const auto value = Json::Read<AllTypes>(R"({"unknown":{"a":[1]},"TEXT":"x","count":null,"words":null})");
    EXPECT_EQ(value.text, "kept");
    EXPECT_EQ(value.count, std::nullopt);

    EXPECT_EQ(Json::Write(Item{}), R"({"version":0})");
    EXPECT_EQ(Json::Write(Item{0, ""}), R"({"version":0,"sig":""})");
    EXPECT_EQ(Json::Write(Item{}, Json::Nulls::Keep), R"({"version":0,"sig":null})");
}

TEST(Json, DatesAreReadWithTheirTimeZone) {
    struct Case {
        const char* text;
        /// In UTC, unless the text has no time zone.
        DateTime expected;
        DateTime::Kind kind;
    };

    const Case cases[] = {
        {.text = "2021-03-04", .expected = {2021, 3, 4}, .kind = DateTime::Kind::Unspecified},
        {.text = "2021-03-04T05:06", .expected = {2021, 3, 4, 5, 6}, .kind = DateTime::Kind::Unspecified},
        {.text = "2021-03-04T05:06:07.125",
         .expected = {2021, 3, 4, 5, 6, 7, 125},
         .kind = DateTime::Kind::Unspecified},
        {.text = "2021-03-04T05:06:07Z", .expected = {2021, 3, 4, 5, 6, 7}, .kind = DateTime::Kind::Utc},
        {.text = "2021-03-04T05:06:07+02:00", .expected = {2021, 3, 4, 3, 6, 7}, .kind = DateTime::Kind::Local},
        {.text = "2021-01-01T00:30:00-01:00", .expected = {2021, 1, 1, 1, 30}, .kind = DateTime::Kind::Local},
    };
    for (const auto& [text, expected, kind] : cases) {
        const auto read = *Json::Read<AllTypes>(QByteArray("{\"when\":\"") + text + "\"}").when;
        EXPECT_EQ(read.GetKind(), kind) << text;
        EXPECT_EQ(kind == DateTime::Kind::Unspecified ? read : read.ToUtc(), expected) << text;
    }

    // The tests run in Europe/Amsterdam, which is two hours ahead of UTC in summer.
    const auto local = DateTime(2021, 7, 1, 12, 0, 0, 500, DateTime::Kind::Utc).ToLocal();
    const auto written = Json::Write(std::vector{local});
    EXPECT_EQ(written, R"(["2021-07-01T14:00:00.5+02:00"])");
    EXPECT_EQ(Json::Read<std::vector<DateTime>>(written).front(), local);
}

TEST(Json, TheErrorMessageSaysWhatIsWrongAndWhere) {
    const std::pair<QByteArray, const char*> cases[] = {
        {R"({"items":{"ffm":{"version":"9"}}})", "items.ffm.version: a whole number in range was expected, not a text"},
        {R"({"list":[{},{"version":1.5}]})",
         "list[1].version: a whole number in range was expected, not the number 1.5"},
        {R"({"small":256})", "small: a whole number in range was expected, not the number 256"},
        {R"({"large":1e400})", "The text is no JSON"},
        {R"({"flag":1})", "flag: true or false was expected, not the number 1"},
        {R"({"text":["secret"]})", "text: a text was expected, not a list"},
        {R"({"when":"2021-02-30T00:00:00"})", "when: a date and time that exist was expected, not a text"},
        {R"({"when":"yesterday"})", "when: a date and time was expected, not a text"},
        {R"({"id":"12"})", "id: an identifier was expected, not a text"},
        {"[]", "The JSON text: an object was expected, not a list"},
        {"", "The text is no JSON"},
        {"<html>", "The text is no JSON: it is wrong at byte 1 of 6"},
        {R"({"text":"cut o)", "The text is no JSON"},
        {"{\"text\":\"\xff\"}", "The text is no JSON"},
        {QByteArray(100'000, '['), "The JSON text is nested too deeply"},
    };
    for (const auto& [text, message] : cases)
        EXPECT_TRUE(GetErrorMessage(text).startsWith(QString::fromUtf8(message)))
            << text.left(80).constData() << ": " << qPrintable(GetErrorMessage(text));
}

} // namespace Velmora
