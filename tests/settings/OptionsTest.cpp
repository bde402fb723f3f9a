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

TEST_F(OptionsTest, AllSettingsSurviveARestart) {
    LoadSettings();
    options.Change([](OptionsFields& f) { f = MakeNonDefaultFields(); });
    ASSERT_TRUE(WaitFor(options.PersistToFile()));
    OptionsFields restarted = ReadSavedSettings();
    EXPECT_EQ(restarted.GlobalSequence, 1) << "the start was not counted";
    restarted.GlobalSequence = 0;
    EXPECT_EQ(restarted, options.Data());
}

TEST_F(OptionsTest, SettingsThatANewerVersionStoredAreKept) {
    // A newer version of the program may have added fields at the end of any of these records. This version can't read
    // them, and keeps them as UnreadTail.
    LoadSettings();
    options.Change([](OptionsFields& f) {
        ViewSection& pane = f.ViewSections[ViewSectionID::Assets];
        ViewSetting& view = pane.Settings.Active();
        StatsOption& preset = pane.StatsOptions.Active();
        const std::vector<PersistableObject*> records = {&f,
                                                         &f.ViewSections,
                                                         &pane,
                                                         &pane.Settings,
                                                         &view,
                                                         &view.Columns,
                                                         &view.Columns.Columns[0],
                                                         &preset,
                                                         &preset.charts[ChartID::Countries],
                                                         &f.Windows[0]};
        char tail = 'a';
        for (PersistableObject* record : records)
            record->UnreadTail = QByteArray(3, tail++);
    });
    ASSERT_TRUE(WaitFor(options.PersistToFile()));
    const QByteArray storedBytes = InflateFile(ReadWholeFile(options.CurPath()));

    Options restarted;
    WaitFor(restarted.UnpersistFromFile());
    // This start was counted. Apart from that, the file must stay the same.
    restarted.Change([](OptionsFields& f) { f.GlobalSequence = 0; });
    ASSERT_TRUE(WaitFor(restarted.PersistToFile()));
    EXPECT_EQ(InflateFile(ReadWholeFile(restarted.CurPath())), storedBytes) << "fields of the newer version were lost";
}

/// Returns what the program reads from a settings file of an older version. The file has the values of `stored`, but
/// lacks the fields that newer versions have added.
OptionsFields ReadAsVersion(int minor, const OptionsFields& stored) {
    BinaryWriter to;
    stored.PersistData(to);
    // Newer versions have only added fields at the end, and the reader stops before them.
    BinaryReader from(to.Bytes(), PersistID::Make(1, 1, minor));
    OptionsFields read;
    EXPECT_TRUE(read.UnpersistData(from));
    return read;
}

TEST_F(OptionsTest, FilesOfOlderVersionsAreReadAndCompletedWithDefaults) {
    const OptionsFields stored = MakeNonDefaultFields();
    const auto getFlags = [](FlagBank bank) {
        return [bank](const OptionsFields& f) { return qint64(f.Flags[size_t(bank)]); };
    };
    // The settings contain 25 layout values, which are numbered from 1.
    const auto getLayoutValue = [](size_t number) {
        return [number](const OptionsFields& f) { return qint64(f.LayoutValues[number - 1]); };
    };

    // Some settings, each with the version of the file format that has added it.
    const struct {
        int addedInVersion;
        const char* setting;
        std::function<qint64(const OptionsFields&)> getValue;
    } settings[] = {
        {0, "the options for pasting", getFlags(FlagBank::Paste)},
        {1, "the region for uploads", [](auto& f) { return qint64(f.UploadRegion); }},
        {2, "various flags", getFlags(FlagBank::Misc)},
        {3, "layout value 13", getLayoutValue(13)},
        {4, "layout value 16", getLayoutValue(16)},
        {5, "the program's language", [](auto& f) { return f.UILanguage == "ja" ? 1 : 0; }},
        {6, "the filter of batches by status", getFlags(FlagBank::BatchListStatus)},
        {7, "the chosen view of the assets",
         [](auto& f) { return f.ViewSections[ViewSectionID::Assets].Settings.ActiveIndex; }},
        {8, "the filter of the history by type", getFlags(FlagBank::HistoryListType)},
        {10, "the filter of terms by type", getFlags(FlagBank::TermListType)},
        {15, "the filter of boards by type", getFlags(FlagBank::BoardListType)},
        {15, "the number of countries in a chart",
         [](auto& f) {
             return f.ViewSections[ViewSectionID::Stats].StatsOptions.Active().charts.at(ChartID::Countries).maxItems;
         }},
        {16, "layout value 19", getLayoutValue(19)},
        {16, "the size of a preview",
         [](auto& f) { return f.ViewSections[ViewSectionID::Stats].GetPreviewSize(PreviewSizeID::StatsMulti); }},
        {20, "layout value 22", getLayoutValue(22)},
        {21, "layout value 24", getLayoutValue(24)},
        {25, "the position of the last window", [](auto& f) { return f.Windows.back().Left; }},
        {26, "whether other addresses of services are set", [](auto& f) { return f.Mappings ? 1 : 0; }},
        {28, "the filter of briefs by media type", getFlags(FlagBank::BriefListMediaType)},
        {31, "the account that opens", [](auto& f) { return f.ActiveAccountDirName == "Account7" ? 1 : 0; }},
        {33, "the filter of sales by type of asset", getFlags(FlagBank::SaleListAssetType)},
        {36, "the switches from number 64 on", [](auto& f) { return f.Switches2; }},
    };

    for (int minor = 0; minor <= PersistID::CurrentMinor; ++minor) {
        SCOPED_TRACE("file of version " + std::to_string(minor));
        const OptionsFields read = ReadAsVersion(minor, stored);
        for (const auto& [addedInVersion, setting, getValue] : settings)
            if (minor >= addedInVersion)
                EXPECT_EQ(getValue(read), getValue(stored)) << "the program hasn't read this setting: " << setting;
            else
                EXPECT_EQ(getValue(read), getValue(OptionsFields()))
                    << "this setting should have its default: " << setting;
    }
}

TEST_F(OptionsTest, SwitchesThatAnOldFileLacksGetTheValueOfTheLastOneThatItHas) {
    // The program has 64 switches, and each is a bit of a number. Before version 18 of the file format, files contained
    // only the first 32 of them, as a number with a sign. Switch 31 is this sign. So when the program converts the
    // number to 64 bits, the switches from 32 on get the value of switch 31.
    constexpr quint64 FirstAndLastOn = 0x80000001, AllOn = 0xFFFFFFFF;
    const auto joinHalves = [](quint64 switches0To31, quint64 switches32To63) {
        return qint64(switches32To63 << 32 | switches0To31);
    };
    OptionsFields stored;
    stored.Switches = joinHalves(FirstAndLastOn, FirstAndLastOn);
    for (int minor = 0; minor <= PersistID::CurrentMinor; ++minor)
        EXPECT_EQ(ReadAsVersion(minor, stored).Switches,
                  joinHalves(FirstAndLastOn, minor < 18 ? AllOn : FirstAndLastOn))
            << "file of version " << minor;
}

TEST_F(OptionsTest, InvalidValuesInTheSettingsFileAreReplaced) {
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
    const size_t columnCount = options.View(ViewSectionID::Batches).Settings.Views[0].Columns.Columns.size();
    ASSERT_TRUE(WaitFor(options.PersistToFile()));

    Options restarted;
    WaitFor(restarted.UnpersistFromFile());
    EXPECT_EQ(restarted.Data().UploadRegion, UploadRegion::Virginia);
    EXPECT_EQ(restarted.Data().Windows[0].State, 0);
    EXPECT_EQ(restarted.SafeActiveAccountDirName(), "Account3") << "this account is open";
    const ViewSection& pane = restarted.View(ViewSectionID::Batches);
    EXPECT_EQ(pane.Settings.Active(), pane.Settings.Views.back()) << "99 should mean the last view";
    EXPECT_EQ(pane.StatsOptions.Active(), pane.StatsOptions.Presets.front()) << "-3 should mean the first preset";
    EXPECT_EQ(pane.Settings.Views[0].Columns.Columns.size(), columnCount - 1) << "the unknown column was not removed";
}

TEST_F(OptionsTest, AResetKeepsOnlyTheViewsOfTheListsAndTheVersion) {
    options.Change([](OptionsFields& f) { f = MakeNonDefaultFields(); });
    const OptionsFields before = options.Data();
    options.Reset();
    EXPECT_NE(options.Data().InstallID, before.InstallID) << "the installation has no new ID";
    OptionsFields expected;
    expected.SoftVersion = before.SoftVersion;
    expected.ViewSections = before.ViewSections;
    expected.InstallID = options.Data().InstallID;
    EXPECT_EQ(options.Data(), expected);
}

TEST_F(OptionsTest, SomeSwitchesAreOnByDefault) {
    using enum Switch;
    for (const Switch on : {EnableHttpErrorReporting, AutoFetchOnTick, UseKeywordAPIFallback, ForceSequentialFileUpload,
                            ForceSequentialChunkUpload})
        EXPECT_TRUE(options.Is(on)) << int(on);
    for (const Switch off : {OnlySendCVTerms, UseFIRForBriefs})
        EXPECT_FALSE(options.Is(off)) << int(off);
}

TEST_F(OptionsTest, TheFirst64SwitchesAndTheOthersAreIndependent) {
    // They are stored in two numbers. These two switches have the same bit in them.
    static_assert(int(Switch::UseFIRForBriefs) == int(Switch::EnforceIllustrationRegion) + 64);
    options.Set(Switch::UseFIRForBriefs, true);
    EXPECT_TRUE(options.Is(Switch::UseFIRForBriefs));
    EXPECT_FALSE(options.Is(Switch::EnforceIllustrationRegion));
}

TEST_F(OptionsTest, AFlagOfAListChangesNoOtherFlag) {
    constexpr FlagBank Bank = FlagBank::AssetListStatus;
    constexpr qint32 AllFlags = 0x7FFFFFFF, OneFlag = 0x10, TwoFlags = 0x6;
    EXPECT_EQ(options.Data().Flags[size_t(Bank)], AllFlags & ~OneFlag) << "by default, only this flag should be off";
    options.SetFlag(Bank, true, OneFlag);
    EXPECT_TRUE(options.IsFlagSet(Bank, OneFlag));
    options.SetFlag(Bank, false, TwoFlags);
    EXPECT_EQ(options.Data().Flags[size_t(Bank)], AllFlags & ~TwoFlags);
}

TEST_F(OptionsTest, AssetsAreSubmittedAndNewBatchesBecomeActiveUnlessTheUserSwitchesItOff) {
    EXPECT_TRUE(options.Is(MiscFlag::SubmitAfterUpload));
    EXPECT_TRUE(options.Is(MiscFlag::MakeNewBatchActive));
    options.Set(MiscFlag::MakeNewBatchActive, false);
    EXPECT_FALSE(options.Is(MiscFlag::MakeNewBatchActive));
    EXPECT_TRUE(options.Is(MiscFlag::SubmitAfterUpload)) << "another setting has changed, too";
    EXPECT_FALSE(options.Is(MiscFlag::DarkTheme)) << "another setting has changed, too";
}

TEST_F(OptionsTest, TheSettingsCanReplaceTheAddressOfAServiceOnlyByASecureOne) {
    const QString defaultAddress = Deployment::Current().addresses.MapKRTAPI;
    EXPECT_EQ(options.GetServiceAddress(Service::KRTAPI), defaultAddress);

    const struct {
        const char* label;
        std::optional<QString> replacement;
        QString usedAddress;
    } cases[] = {
        {.label = "no replacement", .replacement = std::nullopt, .usedAddress = defaultAddress},
        {.label = "HTTPS", .replacement = "https://portal.example/", .usedAddress = "https://portal.example/"},
        {.label = "HTTP on this computer",
         .replacement = "http://127.0.0.1:81/",
         .usedAddress = "http://127.0.0.1:81/"},
        {.label = "HTTP elsewhere", .replacement = "http://portal.example/", .usedAddress = defaultAddress},
        {.label = "an empty text, which is accepted", .replacement = "", .usedAddress = ""},
    };

    for (const auto& [label, replacement, usedAddress] : cases) {
        options.Change([&](OptionsFields& f) { f.Mappings.emplace().KrtApi = replacement; });
        EXPECT_EQ(options.GetServiceAddress(Service::KRTAPI), usedAddress) << label;
    }
}

TEST_F(OptionsTest, TheSettingsCanReplaceAPathOnAServerByAnyText) {
    // The settings can replace the address of a service, but only by an address with HTTPS. This rule doesn't apply to
    // FIRBRIEF: that is no address, but the path of the list of briefs on a server.
    options.Change([](OptionsFields& f) { f.Mappings.emplace().FirBrief = "other/list"; });
    EXPECT_EQ(options.GetServiceAddress(Service::FIRBRIEF), "other/list");
}

TEST_F(OptionsTest, UploadsGoToTheChosenRegionOrItsBackup) {
    constexpr bool UseBackup = true;
    options.Change([](OptionsFields& f) { f.UploadRegion = UploadRegion::Ireland; });
    EXPECT_EQ(options.UploadRegionBucket(AssetType::Photo, !UseBackup), "ireland");
    EXPECT_EQ(options.UploadRegionBucket(AssetType::Photo, UseBackup), "frankfurt");
}

TEST_F(OptionsTest, ASwitchMakesAllIllustrationsGoToVirginia) {
    constexpr bool UseBackup = true;
    options.Change([](OptionsFields& f) { f.UploadRegion = UploadRegion::Ireland; });
    EXPECT_EQ(options.UploadRegionBucket(AssetType::Illustration, !UseBackup), "ireland");
    options.Set(Switch::EnforceIllustrationRegion, true);
    EXPECT_EQ(options.UploadRegionBucket(AssetType::Illustration, !UseBackup), "virginia");
    EXPECT_EQ(options.UploadRegionBucket(AssetType::Illustration, UseBackup), "frankfurt")
        << "the backup of the chosen region should still be used";
    EXPECT_EQ(options.UploadRegionBucket(AssetType::Photo, !UseBackup), "ireland");
}

TEST_F(OptionsTest, TheUserCanChooseAmongAllSevenUploadRegions) {
    // The portal's file storage accepts uploads in these regions. If it gets another one, change this number.
    constexpr int RegionsOfStorage = 7;
    EXPECT_EQ(Options::UploadRegions().size(), RegionsOfStorage);
}

TEST_F(OptionsTest, OnlyTheFirstStartRequestsAFullSyncAndShowsTheLicense) {
    options.Change([](OptionsFields& f) { f.UILanguage = "en"; });
    options.EvalSoftVersion();
    EXPECT_TRUE(options.ShowLicenseOnStart());
    const AdminFlags flags = Dbs::Admin().Data().Flags;
    EXPECT_TRUE(flags.Is(AdminFlag::FullSyncRequested));
    EXPECT_TRUE(flags.Is(AdminFlag::ImportFullPortfolio));
    EXPECT_TRUE(flags.Is(AdminFlag::ResetNominations));
    EXPECT_TRUE(flags.Is(AdminFlag::RecalcStatements));

    // Simulate the next start of the same version.
    options.UpdateSoftVersion();
    Dbs::Admin().Change([](AdminFields& f) { f.Flags = {}; });
    options.EvalSoftVersion();
    EXPECT_FALSE(options.ShowLicenseOnStart());
    EXPECT_EQ(Dbs::Admin().Data().Flags, AdminFlags()) << "the second start has requested something, too";
}

TEST_F(OptionsTest, AnUpdateForgetsTheFailuresOfTheOldRelay) {
    // The relay is the server through which the program signs in, and RelayCount2 counts its failures. Later versions
    // of the program use a new relay. These settings were last used by an older version.
    Dbs::Admin().Change([](AdminFields& f) { f.RelayCount2 = 5; });
    options.EvalSoftVersion();
    EXPECT_EQ(Dbs::Admin().Data().RelayCount2, 0);
}

} // namespace

} // namespace Velmora
