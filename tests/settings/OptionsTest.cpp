#include "settings/Options.h"

#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "settings/Admin.h"
#include "store/RootFiles.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class OptionsTest : public TestWorld {
protected:
    OptionsTest() { Env::Init("Account3"); }

    /// Returns the settings that the next start of the program reads.
    static OptionsFields ReadSavedSettings() {
        Options next;
        EXPECT_EQ(WaitFor(next.UnpersistFromFile()), LoadResult::Loaded);
        return next.Data();
    }

    void LoadSettings() { WaitFor(options.UnpersistFromFile()); }

    Options& options = Dbs::Options();
};

/// Returns settings that differ from the defaults in every field.
OptionsFields MakeNonDefaultFields() {
    OptionsFields f;
    f.SoftVersion = {3, 2, 1, 4};
    f.ShowAllReleasesInListForm = f.ShowAllReleasesInEditor = f.UpdateCheckBeta = f.SpareFlag = true;
    f.Switches = qint64(0x8000000180000001);
    f.Switches2 = -2;
    for (size_t i = 0; i < f.Flags.size(); ++i)
        f.Flags[i] = qint32(100 + i);
    f.Flags[size_t(FlagBank::Import)] = 1; // The file doesn't contain this group.
    f.KeywordLanguage = &Refs::Languages().GetForLocale("pt-BR");
    f.UILanguage = "ja";
    for (size_t i = 0; i < f.Windows.size(); ++i)
        f.Windows[i] = {qint32(i), 2, 3, 4};
    for (size_t i = 0; i < f.LayoutValues.size(); ++i)
        f.LayoutValues[i] = qint32(1000 + i);
    f.UploadRegion = UploadRegion::Tokyo;
    f.Mappings.emplace().KrtApi = "https://portal.example/é";
    f.ActiveAccountDirName = "Account7";
    f.ViewSections[ViewSectionID::Assets].Settings.ActiveIndex = 2;
    f.ViewSections[ViewSectionID::Assets].Settings.Active().Columns.SetSortIdx(0, true);
    f.ViewSections[ViewSectionID::Stats].SetPreviewSize(PreviewSizeID::StatsMulti, 77);
    f.ViewSections[ViewSectionID::Stats].StatsOptions.Active().charts[ChartID::Countries].maxItems = 7;
    return f;
}

TEST_F(OptionsTest, SettingsAndLayoutsSurviveARestart) {
    LoadSettings();
    options.Change([](OptionsFields& f) { f = MakeNonDefaultFields(); });
    ASSERT_TRUE(WaitFor(options.PersistToFile()));

    OptionsFields restarted = ReadSavedSettings();
    EXPECT_EQ(restarted.GlobalSequence, 1) << "the start was not counted";
    restarted.GlobalSequence = 0;
    OptionsFields expected = options.Data();
    EXPECT_EQ(restarted, expected);
}

TEST_F(OptionsTest, SettingsThatANewerVersionStoredAreKept) {
    LoadSettings();
    options.Change([](OptionsFields& f) {
        ViewSection& pane = f.ViewSections[ViewSectionID::Assets];
        ViewSetting& view = pane.Settings.Active();
        StatsOption& preset = pane.StatsOptions.Active();
        // A newer version may have added fields to any of these records.
        char tail = 'a';
        for (PersistableObject* record :
             {static_cast<PersistableObject*>(&f), static_cast<PersistableObject*>(&f.ViewSections),
              static_cast<PersistableObject*>(&pane), static_cast<PersistableObject*>(&pane.Settings),
              static_cast<PersistableObject*>(&view), static_cast<PersistableObject*>(&view.Columns),
              static_cast<PersistableObject*>(&view.Columns.Columns[0]), static_cast<PersistableObject*>(&preset),
              static_cast<PersistableObject*>(&preset.charts[ChartID::Countries]),
              static_cast<PersistableObject*>(&f.Windows[0])})
            record->UnreadTail = QByteArray(3, tail++);
    });
    ASSERT_TRUE(WaitFor(options.PersistToFile()));
    const QByteArray storedBytes = InflateFile(ReadWholeFile(options.CurPath()));

    Options restarted;
    WaitFor(restarted.UnpersistFromFile());
    restarted.Change([](OptionsFields& f) { f.GlobalSequence = 0; });
    ASSERT_TRUE(WaitFor(restarted.PersistToFile()));
    EXPECT_EQ(InflateFile(ReadWholeFile(restarted.CurPath())), storedBytes) << "fields of the newer version were lost";
}

TEST_F(OptionsTest, FilesOfOlderVersionsAreReadAndCompletedWithDefaults) {
    const OptionsFields stored = MakeNonDefaultFields();
    BinaryWriter to;
    stored.PersistData(to);
    // Newer versions have only added fields at the end. So the current file can be read as one of an older version.
    const auto readAsVersion = [&](int minor) {
        BinaryReader from(to.Bytes(), PersistID::Make(1, 1, minor));
        OptionsFields read;
        EXPECT_TRUE(read.UnpersistData(from));
        return read;
    };
    const auto getFlags = [](FlagBank bank) {
        return [bank](const OptionsFields& f) { return qint64(f.Flags[size_t(bank)]); };
    };
    const auto getLayoutValue = [](size_t number) {
        return [number](const OptionsFields& f) { return qint64(f.LayoutValues[number - 1]); };
    };

    const struct {
        /// The minor version of the file format that added the value.
        int since;
        std::function<qint64(const OptionsFields&)> value;
    } Cases[] = {
        {0, getFlags(FlagBank::Paste)},
        {1, [](auto& f) { return qint64(f.UploadRegion); }},
        {2, getFlags(FlagBank::Misc)},
        {3, getLayoutValue(13)},
        {4, getLayoutValue(16)},
        {5, [](auto& f) { return f.UILanguage == "ja" ? 1 : 0; }},
        {6, getFlags(FlagBank::BatchListStatus)},
        {7, [](auto& f) { return f.ViewSections[ViewSectionID::Assets].Settings.ActiveIndex; }},
        {8, getFlags(FlagBank::HistoryListType)},
        {10, getFlags(FlagBank::TermListType)},
        {15, getFlags(FlagBank::BoardListType)},
        {15,
         [](auto& f) {
             return f.ViewSections[ViewSectionID::Stats].StatsOptions.Active().charts.at(ChartID::Countries).maxItems;
         }},
        {16, getLayoutValue(19)},
        {16, [](auto& f) { return f.ViewSections[ViewSectionID::Stats].GetPreviewSize(PreviewSizeID::StatsMulti); }},
        {20, getLayoutValue(22)},
        {21, getLayoutValue(24)},
        {25, [](auto& f) { return f.Windows[7].Left; }},
        {26, [](auto& f) { return f.Mappings ? 1 : 0; }},
        {28, getFlags(FlagBank::BriefListMediaType)},
        {31, [](auto& f) { return f.ActiveAccountDirName == "Account7" ? 1 : 0; }},
        {33, getFlags(FlagBank::SaleListAssetType)},
        {36, [](auto& f) { return f.Switches2; }},
    };

    for (int minor = 0; minor <= PersistID::CurrentMinor; ++minor) {
        const OptionsFields read = readAsVersion(minor);
        for (const auto& [since, value] : Cases)
            EXPECT_EQ(value(read), value(minor >= since ? stored : OptionsFields()))
                << "file of version " << minor << ", value added in version " << since;
        // Files before version 18 contain only 32 switches, and the last of them was copied to all others.
        EXPECT_EQ(read.Switches, minor >= 18 ? stored.Switches : qint64(0xFFFFFFFF80000001))
            << "file of version " << minor;
    }
}

TEST_F(OptionsTest, ValuesThatAreOutOfRangeAreCorrected) {
    LoadSettings();
    options.Change([](OptionsFields& f) {
        f.UploadRegion = UploadRegion(9);
        f.Windows[0].State = 7;
        f.ActiveAccountDirName.clear();
        ViewSection& pane = f.ViewSections[ViewSectionID::Batches];
        pane.Settings.ActiveIndex = 99;
        pane.StatsOptions.ActiveIndex = -3;
        pane.Settings.Views[0].Columns.Columns[1].ColumnID = ColumnID(9999);
    });
    ASSERT_TRUE(WaitFor(options.PersistToFile()));

    Options restarted;
    WaitFor(restarted.UnpersistFromFile());
    EXPECT_EQ(restarted.Data().UploadRegion, UploadRegion::Virginia);
    EXPECT_EQ(restarted.Data().Windows[0].State, 0);
    EXPECT_EQ(restarted.SafeActiveAccountDirName(), "Account3");
    const ViewSection& pane = restarted.View(ViewSectionID::Batches);
    EXPECT_EQ(pane.Settings.Active(), pane.Settings.Views.back());
    EXPECT_EQ(pane.StatsOptions.Active(), pane.StatsOptions.Presets.front());
    EXPECT_EQ(pane.Settings.Views[0].Columns.Columns.size(), 11) << "the unknown column was not removed";
}

TEST_F(OptionsTest, AResetKeepsTheViewsAndTheVersion) {
    options.Change([](OptionsFields& f) { f = MakeNonDefaultFields(); });
    const OptionsFields before = options.Data();
    options.Reset();
    OptionsFields expected;
    expected.SoftVersion = before.SoftVersion;
    expected.ViewSections = before.ViewSections;
    expected.InstallID = options.Data().InstallID;
    EXPECT_EQ(options.Data(), expected);
    EXPECT_NE(options.Data().InstallID, before.InstallID) << "the installation has no new ID";
}

TEST_F(OptionsTest, SwitchesAndFlagsChangeOnlyTheirOwnBits) {
    using enum Switch;
    for (const Switch on : {EnableHttpErrorReporting, AutoFetchOnTick, UseKeywordAPIFallback, ForceSequentialFileUpload,
                            ForceSequentialChunkUpload})
        EXPECT_TRUE(options.Is(on)) << int(on);
    EXPECT_FALSE(options.Is(OnlySendCVTerms));
    EXPECT_FALSE(options.Is(UseFIRForBriefs));
    options.Set(UseFIRForBriefs, true);
    EXPECT_TRUE(options.Is(UseFIRForBriefs));
    EXPECT_FALSE(options.Is(EnforceIllustrationRegion)) << "the same bit in the other number has changed";

    constexpr qint32 OneFlag = 0x10;
    constexpr qint32 TwoFlags = 0x6;
    EXPECT_FALSE(options.IsFlagSet(FlagBank::AssetListStatus, OneFlag));
    options.SetFlag(FlagBank::AssetListStatus, true, OneFlag);
    EXPECT_TRUE(options.IsFlagSet(FlagBank::AssetListStatus, OneFlag));
    options.SetFlag(FlagBank::AssetListStatus, false, TwoFlags);
    EXPECT_EQ(options.Data().Flags[size_t(FlagBank::AssetListStatus)], 0x7FFFFFF9);

    EXPECT_TRUE(options.Is(MiscFlag::SubmitAfterUpload));
    EXPECT_TRUE(options.Is(MiscFlag::MakeNewBatchActive));
    options.Set(MiscFlag::MakeNewBatchActive, false);
    EXPECT_FALSE(options.Is(MiscFlag::MakeNewBatchActive));
    EXPECT_EQ(options.Data().Flags[size_t(FlagBank::Misc)], 0x9);
}

TEST_F(OptionsTest, AServiceAddressIsOnlyOverriddenByASecureOne) {
    const QString defaultAddress = Deployment::Current().addresses.MapKRTAPI;
    // The replacement, and the address that is used.
    const std::pair<std::optional<QString>, QString> Cases[] = {
        {std::nullopt, defaultAddress},
        {"https://portal.example/", "https://portal.example/"},
        {"http://127.0.0.1:81/", "http://127.0.0.1:81/"},
        {"http://portal.example/", defaultAddress},
        {"", ""},
    };
    EXPECT_EQ(options.GetServiceAddress(Service::KRTAPI), defaultAddress);
    for (const auto& [replacement, expected] : Cases) {
        options.Change([&](OptionsFields& f) { f.Mappings.emplace().KrtApi = replacement; });
        EXPECT_EQ(options.GetServiceAddress(Service::KRTAPI), expected) << replacement.value_or("none").toStdString();
    }
    options.Change([](OptionsFields& f) { f.Mappings->FirBrief = "other/list"; });
    EXPECT_EQ(options.GetServiceAddress(Service::FIRBRIEF), "other/list")
        << "a path was rejected as an insecure address";
}

TEST_F(OptionsTest, UploadsGoToTheChosenRegionOrItsBackup) {
    options.Change([](OptionsFields& f) { f.UploadRegion = UploadRegion::Ireland; });
    EXPECT_EQ(options.UploadRegionBucket(AssetType::Illustration, false), "ireland");
    EXPECT_EQ(options.UploadRegionBucket(AssetType::Illustration, true), "frankfurt");
    options.Set(Switch::EnforceIllustrationRegion, true);
    EXPECT_EQ(options.UploadRegionBucket(AssetType::Illustration, false), "virginia");
    EXPECT_EQ(options.UploadRegionBucket(AssetType::Illustration, true), "frankfurt");
    EXPECT_EQ(options.UploadRegionBucket(AssetType::Photo, false), "ireland");
    EXPECT_EQ(Options::UploadRegions().size(), 7);
}

TEST_F(OptionsTest, TheFirstStartRequestsAFullSyncAndLaterOnesDoNot) {
    options.Change([](OptionsFields& f) { f.UILanguage = "en"; });
    Dbs::Admin().Change([](AdminFields& f) { f.RelayCount2 = 5; });
    options.EvalSoftVersion();
    EXPECT_TRUE(options.ShowLicenseOnStart());
    const AdminFlags flags = Dbs::Admin().Data().Flags;
    EXPECT_TRUE(flags.Is(AdminFlag::FullSyncRequested));
    EXPECT_TRUE(flags.Is(AdminFlag::ImportFullPortfolio));
    EXPECT_TRUE(flags.Is(AdminFlag::ResetNominations));
    EXPECT_TRUE(flags.Is(AdminFlag::RecalcStatements));
    EXPECT_EQ(Dbs::Admin().Data().RelayCount2, 0);
    options.UpdateSoftVersion();

    Dbs::Admin().Change([](AdminFields& f) { f.Flags = {}; });
    options.EvalSoftVersion();
    EXPECT_FALSE(options.ShowLicenseOnStart());
    EXPECT_EQ(Dbs::Admin().Data().Flags, AdminFlags());
}

} // namespace

} // namespace Velmora
