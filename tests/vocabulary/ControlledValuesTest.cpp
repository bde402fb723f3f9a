#include "vocabulary/ControlledValues.h"

#include "catalogue/Refs.h"
#include "runtime/AppEvent.h"
#include "runtime/Literals.h"
#include "support/TestWorld.h"

#include <QSet>

namespace Velmora {

namespace {

using enum FieldDef;
using ControlledValuesTest = TestWorld;

/// A field whose value the user chooses from a list, and the lengths that its lists must keep. The first entry of a
/// list means that the field has no value.
struct FieldWithList {
    FieldDef field;
    int valueCount;
    /// The portal uses keys for some fields. 0 if there are none.
    int keyCount = 0;
};

constexpr FieldWithList FieldsWithLists[] = {
    {ShootCountry, 268, 268},  {ClipType, 10},
    {ContentProviderTitle, 6}, {OriginalFrameComposition, 3},
    {OriginalFrameRate, 14},   {OriginalMediaFormat, 123},
    {ParentSource, 701},       {PreferredLicenseModel, 4},
    {ProductLine, 4},          {PulledReason, 4},
    {ReleaseInformation, 7},   {ShotSpeed, 4},
    {SiteDestination, 9},      {Source, 1091},
    {VisualColor, 3},          {Collection, 338, 338},
    {IptcCategory, 5, 5},      {Rank, 4, 4},
    {RiskCategory, 4, 4},      {SourceCode, 58, 58},
    {Orientation, 7, 7},       {PeopleCount, 7, 7},
    {FileFormat, 34, 34},      {Embargo, 3, 3},
    {RawMediaType, 10, 10},    {IptcSubjects, 449, 450},
};

TEST_F(ControlledValuesTest, EachListOfValuesKeepsItsLengthBecauseAssetsStorePositions) {
    for (const auto& [field, valueCount, keyCount] : FieldsWithLists) {
        SCOPED_TRACE(Enum<FieldDef>::GetName(field).toUtf8().constData());
        EXPECT_EQ(ControlledValues::GetValues(field).size(), valueCount);
        if (keyCount > 0)
            EXPECT_EQ(ControlledValues::GetKeys(field).size(), keyCount);
        else
            EXPECT_THROW(ControlledValues::GetKeys(field), Exception) << "the portal uses no keys for this field";
    }
}

TEST_F(ControlledValuesTest, EachListOfValuesBeginsWithTheEntryForNoValue) {
    const QString noValue = Literals::MissingValue.toString();
    for (const auto& [field, valueCount, keyCount] : FieldsWithLists) {
        SCOPED_TRACE(Enum<FieldDef>::GetName(field).toUtf8().constData());
        EXPECT_EQ(ControlledValues::GetValues(field).front(), noValue);
        if (keyCount > 0)
            EXPECT_EQ(ControlledValues::GetKeys(field).front(), noValue);
    }
}

TEST_F(ControlledValuesTest, NoListOfValuesContainsTheSameTextTwice) {
    const auto hasDuplicates = [](const QStringList& list) {
        return QSet<QString>(list.begin(), list.end()).size() < list.size();
    };
    for (const auto& [field, valueCount, keyCount] : FieldsWithLists) {
        SCOPED_TRACE(Enum<FieldDef>::GetName(field).toUtf8().constData());
        EXPECT_FALSE(hasDuplicates(ControlledValues::GetValues(field)));
        if (keyCount > 0)
            EXPECT_FALSE(hasDuplicates(ControlledValues::GetKeys(field)));
    }
}

TEST_F(ControlledValuesTest, ValuesKeepTheirPositionsInTheListsOfTheirFields) {
    // For most of these fields, assets store only the position of the value. If a line of a list moved, the assets in
    // the user's catalogue would get another value.
    const struct {
        FieldDef field;
        qint32 position;
        const char* value;
    } cases[] = {
        {Collection, 336, "Brisel"},       {Collection, 337, "Tallisk"},    {SiteDestination, 1, "Creative"},
        {SiteDestination, 4, "Editorial"}, {SiteDestination, 3, "Ostrova"}, {VisualColor, 1, "Black and white"},
        {VisualColor, 2, "Color"},         {RawMediaType, 4, "Video"},      {Source, 926, "Vornhall"},
        {Source, 1060, "Lumbre"},          {ParentSource, 234, "Quarrin"},  {OriginalFrameRate, 7, "25"},
    };

    for (const auto& [field, position, value] : cases)
        EXPECT_EQ(ControlledValues::GetValue(field, position), value);
}

TEST_F(ControlledValuesTest, TheCodesOfCollectionsKeepTheirPositionsInTheList) {
    // The agency sells its assets in collections, each with a code. TPS and TPV stand for the premium collection, and
    // LB1 to LB4 for collections of the site Lumbre. As in all lists of values, no line may be moved or removed.
    const struct {
        qint32 position;
        const char* code;
    } cases[] = {{78, "TPS"}, {253, "TPV"}, {129, "LB1"}, {131, "LB2"}, {132, "LB3"}, {133, "LB4"}};

    for (const auto& [position, code] : cases)
        EXPECT_EQ(ControlledValues::GetKey(Collection, position), code);
}

TEST_F(ControlledValuesTest, TheListForTheCountryFieldHasAllCountriesInAlphabeticalOrder) {
    // The form uses the same position in both lists. The list of the field begins with the entry for no value.
    const auto& countries = Refs::Countries().SortedCountries();
    for (int i = 0; i < int(countries.size()); ++i)
        ASSERT_EQ(ControlledValues::GetValue(ShootCountry, i + 1), countries[size_t(i)]->Name);
}

TEST_F(ControlledValuesTest, TheFrameRateUsesTheListOfTheOriginalFrameRate) {
    // The user chooses the value of both fields from a list. The portal has only one list of frame rates.
    const qint32 position = ControlledValues::GetValueIndex(OriginalFrameRate, "25");
    EXPECT_EQ(ControlledValues::GetValueIndex(FrameRate, "25"), position);
    EXPECT_EQ(ControlledValues::GetValue(FrameRate, position), "25");
}

TEST_F(ControlledValuesTest, FindsTheTextThatBelongsToAKey) {
    EXPECT_EQ(ControlledValues::GetKeyValue(Collection, "LB4"), "Lumbre");
    // In the portal's list of subjects, the last key has no text. So the program shows the key itself.
    EXPECT_EQ(ControlledValues::GetKeyValue(IptcSubjects, ControlledValues::GetKeys(IptcSubjects).last()), "UNC");
    EXPECT_TRUE(Events().empty());
}

TEST_F(ControlledValuesTest, AFieldWithoutAValueIsNotReportedAsAnError) {
    constexpr qint32 NoValue = 0;
    EXPECT_EQ(ControlledValues::GetValue(Title, NoValue), QString());
    EXPECT_EQ(ControlledValues::GetKeyIndex(VisualColor, ""), NoValue);
    EXPECT_TRUE(Events().empty());
}

TEST_F(ControlledValuesTest, APositionOutsideTheListHasNoValueAndIsReported) {
    using enum AppEvent;
    const auto lastPosition = qint32(ControlledValues::GetValues(Source).size()) - 1;
    EXPECT_EQ(ControlledValues::GetValue(Source, lastPosition), ControlledValues::GetValues(Source).last());
    EXPECT_TRUE(Events().empty());
    EXPECT_TRUE(ControlledValues::GetValue(Source, lastPosition + 1).isNull());
    EXPECT_TRUE(ControlledValues::GetValue(Source, -1).isNull());
    EXPECT_EQ(Events(), (std::vector{ValueIndexOutsideList, ValueIndexOutsideList}));
}

TEST_F(ControlledValuesTest, ASubjectForWhichThePortalHasNoTextKeepsItsKey) {
    // The portal's list of subjects ends with the key UNC, which has no text. That is no mistake in our copy of the
    // list: the key must stay, and nobody may invent a text for it.
    const auto lastPosition = qint32(ControlledValues::GetKeys(IptcSubjects).size()) - 1;
    EXPECT_EQ(ControlledValues::GetKey(IptcSubjects, lastPosition), "UNC");
    EXPECT_TRUE(ControlledValues::GetValue(IptcSubjects, lastPosition).isNull());
    EXPECT_EQ(Events(), std::vector{AppEvent::ValueIndexOutsideList}) << "the missing text must be reported";
}

TEST_F(ControlledValuesTest, APositionOutsideTheListOfKeysHasNoKeyAndIsReported) {
    const auto afterLast = qint32(ControlledValues::GetKeys(Rank).size());
    EXPECT_TRUE(ControlledValues::GetKey(Rank, afterLast).isNull());
    EXPECT_EQ(Events(), std::vector{AppEvent::KeyIndexOutsideList});
}

TEST_F(ControlledValuesTest, ATextThatIsNotInTheListCountsAsNoValueAndIsReported) {
    constexpr qint32 NoValue = 0;
    EXPECT_EQ(ControlledValues::GetValueIndex(VisualColor, "color"), NoValue) << "the list has \"Color\"";
    EXPECT_EQ(Events(), std::vector{AppEvent::ValueNotInList});
}

TEST_F(ControlledValuesTest, AKeyThatIsNotInTheListIsReportedOnlyOnce) {
    constexpr qint32 NoValue = 0;
    EXPECT_EQ(ControlledValues::GetKeyIndex(RawMediaType, "Video"), NoValue) << "this is a text and no key";
    EXPECT_EQ(Events(), std::vector{AppEvent::KeyNotInList});
    // The window may ask for the text of the same key again and again.
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(ControlledValues::GetKeyValue(Collection, "XYZ9"), "XYZ9") << "without a text, the key is shown";
    EXPECT_EQ(CountEvents(AppEvent::KeyNotInList), 2);
}

} // namespace

} // namespace Velmora
