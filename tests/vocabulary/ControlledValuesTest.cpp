#include "vocabulary/ControlledValues.h"

#include "catalogue/Refs.h"
#include "runtime/AppEvent.h"
#include "support/TestWorld.h"

#include <QSet>

namespace Velmora {

namespace {

using enum FieldDef;
using ControlledValuesTest = TestWorld;

TEST_F(ControlledValuesTest, ListsKeepTheirLengthsSinceAssetsStorePositions) {
    const struct {
        FieldDef field;
        int values;
        int keys = 0;
    } cases[] = {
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

    const QString noValue = ControlledValues::GetValues(Source)[0];
    const auto check = [&](const QStringList& list, int length) {
        EXPECT_EQ(list.size(), length);
        EXPECT_EQ(list[0], noValue);
        EXPECT_EQ(QSet<QString>(list.begin(), list.end()).size(), length) << "a text occurs twice";
    };
    for (const auto& [field, values, keys] : cases) {
        SCOPED_TRACE(Enum<FieldDef>::GetName(field).toUtf8().constData());
        check(ControlledValues::GetValues(field), values);
        if (keys > 0)
            check(ControlledValues::GetKeys(field), keys);
        else
            EXPECT_THROW(ControlledValues::GetKeys(field), Exception);
    }
    EXPECT_TRUE(Events().empty());
}

TEST_F(ControlledValuesTest, ValuesThatTheProgramRefersToKeepTheirPositions) {
    const std::tuple<FieldDef, qint32, const char*> texts[] = {
        {Collection, 336, "Brisel"},       {Collection, 337, "Tallisk"},    {SiteDestination, 1, "Creative"},
        {SiteDestination, 4, "Editorial"}, {SiteDestination, 3, "Ostrova"}, {VisualColor, 1, "Black and white"},
        {VisualColor, 2, "Color"},         {RawMediaType, 4, "Video"},      {Source, 926, "Vornhall"},
        {Source, 1060, "Lumbre"},          {ParentSource, 234, "Quarrin"},  {OriginalFrameRate, 7, "25"},
    };
    for (const auto& [field, index, text] : texts)
        EXPECT_EQ(ControlledValues::GetValue(field, index), text);
    const std::pair<qint32, const char*> collections[] = {{78, "TPS"},  {253, "TPV"}, {129, "LB1"},
                                                          {131, "LB2"}, {132, "LB3"}, {133, "LB4"}};
    for (const auto& [index, key] : collections)
        EXPECT_EQ(ControlledValues::GetKey(Collection, index), key);

    // The country editor uses the same position in both lists.
    const auto& countries = Refs::Countries().SortedCountries();
    for (int i = 0; i < int(countries.size()); ++i)
        ASSERT_EQ(ControlledValues::GetValue(ShootCountry, i + 1), countries[size_t(i)]->Name);
}

TEST_F(ControlledValuesTest, AValueThatItsListLacksIsReportedAndCountsAsNone) {
    EXPECT_EQ(ControlledValues::GetValue(Source, 1090), ControlledValues::GetValues(Source).last());
    EXPECT_EQ(ControlledValues::GetValue(Title, 0), QString());
    EXPECT_EQ(ControlledValues::GetKeyIndex(VisualColor, ""), 0);
    EXPECT_EQ(ControlledValues::GetValueIndex(FrameRate, "25"), 7)
        << "the frame rate must use the list of the original frame rate";
    EXPECT_EQ(ControlledValues::GetKeyValue(Collection, "LB4"), "Lumbre");
    EXPECT_EQ(ControlledValues::GetKeyValue(IptcSubjects, ControlledValues::GetKeys(IptcSubjects)[449]), "UNC");
    EXPECT_TRUE(Events().empty());

    EXPECT_TRUE(ControlledValues::GetValue(Source, 1091).isNull());
    EXPECT_TRUE(ControlledValues::GetValue(Source, -1).isNull());
    EXPECT_TRUE(ControlledValues::GetValue(IptcSubjects, 449).isNull());
    EXPECT_TRUE(ControlledValues::GetKey(Rank, 4).isNull());
    EXPECT_EQ(ControlledValues::GetValueIndex(VisualColor, "color"), 0);
    EXPECT_EQ(ControlledValues::GetKeyIndex(RawMediaType, "Video"), 0);
    // Each missing value is reported only once, although a list may ask for it again and again.
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(ControlledValues::GetKeyValue(Collection, "XYZ9"), "XYZ9");
    using enum AppEvent;
    EXPECT_EQ(Events(), (std::vector{ValueIndexOutsideList, ValueIndexOutsideList, ValueIndexOutsideList,
                                     KeyIndexOutsideList, ValueNotInList, KeyNotInList, KeyNotInList}));
}

} // namespace

} // namespace Velmora
