#include "settings/Admin.h"

#include "base/Json.h"
#include "portal/KRT_UserAccount.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "settings/Options.h"
#include "store/RootFiles.h"
#include "submission/Batches.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

class AdminTest : public TestWorld {
protected:
    AdminTest() { Env::Init("Account3"); }

    /// Saves the account, and returns what the next start of the program reads.
    AdminFields SaveAndReload() {
        EXPECT_TRUE(WaitFor(admin.PersistToFile()));
        Admin next;
        EXPECT_EQ(WaitFor(next.UnpersistFromFile()), LoadResult::Loaded);
        return next.Data();
    }

    void LoadAccount() { WaitFor(admin.UnpersistFromFile()); }

    void Save() {
        admin.NotifyChanged();
        ASSERT_TRUE(WaitFor(admin.PersistToFile()));
    }

    /// Simulates a start of the program, which loads the account and saves it again. Returns what it has loaded.
    static AdminFields RestartAndSave() {
        Admin account;
        WaitFor(account.UnpersistFromFile());
        const AdminFields loaded = account.Data();
        account.NotifyChanged();
        EXPECT_TRUE(WaitFor(account.PersistToFile()));
        return loaded;
    }

    /// From now on, passwords and sign-ins are stored in a file outside the data folder. Before, the account's record
    /// contains them.
    void StoreSecretsInSeparateFile() { Env::Current().SecretsPath = GetTempPath("config/Velmora"); }

    QString GetSecretsFile() const {
        return GetTempPath("config/Velmora/" + admin.Data().AccountID.toString(QUuid::WithoutBraces));
    }

    Admin& admin = Dbs::Admin();
};

/// Returns an account that differs from a new one in every field.
AdminFields MakeNonDefaultFields() {
    AdminFields f;
    f.ImportFlags = {0, 0, 0, 1, 1};
    f.LastPathAssets = {"/10", "/20", "/30", "/40", "/50"};
    f.LastPathReleases = "/releases";
    f.LastPathExport = "/export";
    f.LastPathStatements = "/statements";
    f.Flags = AdminFlags(0x8001);
    f.ReservedCredentials = {"reserved", "1", 0};
    f.TRU = {"tru", "2", 0};
    f.LUMBRE = {"lumbre", "pässword", 0};
    f.QUARRIN = {"quarrin", "secret-4", 2};
    f.LoginData = {"user", "refresh", "the-handle", 4, DateTime::UtcNow(), DateTime::UtcNow()};
    int n = 0;
    for (QString* text : {&f.Domain, &f.Tier, &f.UserID, &f.IntegrationID, &f.VendorID, &f.SignatoryID, &f.UserName,
                          &f.LumbreUserName, &f.LumbreUserID, &f.Email, &f.FirstName, &f.LastName})
        *text = "text " + QString::number(++n);
    f.Roles.RoleFlags = 0x123456789A;
    f.FieldRestrictions.ByType[AssetAPIType()].MaxBatchSize = 12;
    f.Session.UIEvents[3] = 4;
    f.KeywordSuggestions = {1, 2};
    f.Export = {ExportFormat::Comma, 5};
    f.ShootCountryMode = ShootCountryMode::Fixed;
    f.ShootCountry = Refs::UnitedStates();
    f.ActiveBatchID = QUuid::createUuid();
    f.QuarrinArtistNames = {{"Zoe", 3}, {"Ann", 5}};
    for (qint32* number : {&f.RoyaltyRate1, &f.RoyaltyRate2, &f.RoyaltyRate3, &f.PortfolioCountLumbre0,
                           &f.PortfolioCountLumbre1, &f.PortfolioCountQuarrin0, &f.PortfolioCountQuarrin1,
                           &f.ActivityCount1, &f.ActivityCount2, &f.RelayCount1, &f.RelayCount2, &f.RelayCount3})
        *number = ++n;
    f.ActivityHash = "hash";
    for (auto* date :
         {&f.UserDataReadOn, &f.V2DataImportedOn, &f.LastSyncOn, &f.ActivityFetchedOn, &f.PortfolioImportedOn,
          &f.StatementsImportedOn, &f.BoardsSyncedOn, &f.BriefsSyncedOn, &f.FieldRestrictionsFetchedOn, &f.LastUploadOn,
          &f.RewardsSyncedOn, &f.ReservedDate1, &f.ReservedDate2})
        *date = DateTime(2020, 1, ++n - 23);
    f.ReservedCounts = {1, 2, 3, 4, 5};
    f.StatementCount = 6;
    std::tie(f.ProfileName, f.ProfileNumber, f.ProfileSince, f.ProfilePayment) = std::tuple("a", "b", "c", "d");
    return f;
}

TEST_F(AdminTest, TheAccountSurvivesARestart) {
    LoadAccount();
    admin.Change([](AdminFields& f) {
        f = MakeNonDefaultFields();
        // A newer version of the program may have stored more fields at the end of the record.
        f.UnreadTail = "fields of a newer version";
    });
    AdminFields reloaded = SaveAndReload();
    EXPECT_EQ(*reloaded.UnreadTail, "fields of a newer version");
    EXPECT_EQ(reloaded.LoadCount, 1) << "the start was not counted";
    reloaded.LoadCount = 0;
    EXPECT_EQ(reloaded, admin.Data());
}

TEST_F(AdminTest, NamesAndPasswordsAreEncryptedInTheAccountsFile) {
    LoadAccount();
    admin.Change([](AdminFields& f) {
        f.QUARRIN = {.UserName = "my name", .Password = "pässword"};
        f.LoginData.Handle = "my API key";
    });
    Save();
    const QByteArray file = InflateFile(ReadWholeFile(admin.CurPath()));
    for (const char* secret : {"my name", "pässword", "my API key"})
        EXPECT_FALSE(file.contains(secret)) << "the file contains this text: " << secret;
}

TEST_F(AdminTest, AUserWhoWantsItMustSignInAgainAfterEachStart) {
    LoadAccount();
    admin.Change([](AdminFields& f) {
        f.QUARRIN = {.UserName = "name", .Password = "password"};
        f.QUARRIN.SetForgetPassword(true);
        f.LoginData.UserName = "user";
        f.LoginData.Handle = "handle";
        f.LoginData.RefreshToken = "token";
        f.LoginData.SetForgetHandle(true);
    });
    const AdminFields reloaded = SaveAndReload();
    EXPECT_EQ(reloaded.QUARRIN.UserName, "name");
    EXPECT_EQ(reloaded.QUARRIN.Password, "");
    EXPECT_TRUE(reloaded.QUARRIN.ForgetPassword());
    EXPECT_EQ(reloaded.LoginData.UserName, "user");
    EXPECT_EQ(reloaded.LoginData.Handle, "");
    EXPECT_EQ(reloaded.LoginData.RefreshToken, "");
    EXPECT_TRUE(admin.Data().LoginData.LoginIsOk()) << "the user is signed out before the program quits";
}

TEST_F(AdminTest, APasswordThatCannotBeDecryptedIsLostButNothingElse) {
    LoadAccount();
    admin.Change([](AdminFields& f) { f = MakeNonDefaultFields(); });
    Save();
    // Another version of the program may have another passphrase.
    const Deployment deployment = Deployment::Current();
    Deployment otherDeployment = deployment;
    otherDeployment.passphrases.Password = "another";
    Deployment::SetCurrent(otherDeployment);
    Admin reloaded;
    WaitFor(reloaded.UnpersistFromFile());
    Deployment::SetCurrent(deployment);
    EXPECT_NE(reloaded.Data().QUARRIN.Password, MakeNonDefaultFields().QUARRIN.Password);
    EXPECT_EQ(reloaded.Data().QUARRIN.UserName, MakeNonDefaultFields().QUARRIN.UserName);
    EXPECT_EQ(reloaded.Data().LastPathStatements, MakeNonDefaultFields().LastPathStatements);
    EXPECT_GT(CountEvents(AppEvent::DecryptionFailed), 0);
}

/// Reads a record without the secrets that are stored in another file.
AdminFields ReadRecord(const QString& path) {
    return ReadRecordFile<AdminFields>(ReadWholeFile(path), Admin::Format);
}

/// Returns all passwords and tokens in one text. It is empty if there are none.
QString GetSecrets(const AdminFields& f) {
    return f.ReservedCredentials.Password + f.TRU.Password + f.LUMBRE.Password + f.QUARRIN.Password
           + f.LoginData.RefreshToken + f.LoginData.Handle;
}

TEST_F(AdminTest, SecretsAreStoredInAFileOutsideTheDataFolder) {
    StoreSecretsInSeparateFile();
    LoadAccount();
    admin.Change([](AdminFields& f) { f = MakeNonDefaultFields(); });
    AdminFields reloaded = SaveAndReload();
    reloaded.LoadCount = 0;
    EXPECT_EQ(reloaded, admin.Data());
    EXPECT_TRUE(QFile::exists(GetSecretsFile()));
    EXPECT_EQ(GetSecrets(ReadRecord(admin.CurPath())), "") << "the data folder contains secrets, too";
}

TEST_F(AdminTest, ASaveRightAfterTheAccountIsLoadedKeepsTheSecrets) {
    StoreSecretsInSeparateFile();
    LoadAccount();
    admin.SetLogin("handle", "token");
    Save();
    // The timer that saves the account may run as soon as the account counts as loaded.
    Admin restarted;
    auto loading = restarted.ApplyReadResult(WaitFor(restarted.ReadFiles()));
    ASSERT_TRUE(restarted.FileLoaded());
    restarted.NotifyChanged();
    EXPECT_TRUE(WaitFor(restarted.PersistToFile()));
    WaitFor(std::move(loading));
    EXPECT_EQ(RestartAndSave().LoginData.RefreshToken, "token") << "the user has to sign in again";
}

TEST_F(AdminTest, OnlyTheUserCanReadTheFileWithTheSecretsAndItsFolder) {
    StoreSecretsInSeparateFile();
    LoadAccount();
    admin.SetLogin("handle", "token");
    Save();
    ASSERT_TRUE(QFile::exists(GetSecretsFile()));
    constexpr int GroupAndOthers = 0x77;
    for (const QString& path : {GetSecretsFile(), QFileInfo(GetSecretsFile()).path()})
        EXPECT_EQ(int(QFile::permissions(path)) & GroupAndOthers, 0) << path.toStdString();
}

TEST_F(AdminTest, SecretsOfAnOlderVersionAreMovedFromTheRecordAndItsBackupsToTheSecretsFile) {
    // Secrets are passwords and sign-ins. Older versions of the program stored them in the account's record. Write such
    // records. Each save keeps the record of the previous one, so after two saves, there are two records with secrets.
    const AdminFields account = MakeNonDefaultFields();
    LoadAccount();
    admin.Change([&](AdminFields& f) { f = account; });
    Save();
    Save();
    const QString backup = Env::DataPathAccountBackups() + "/2024-05-31 12.00.00";
    ASSERT_TRUE(QDir().mkpath(backup) && QFile::copy(admin.CurPath(), backup + "/Admin.db"));
    // A damaged record must not prevent the program from cleaning the others.
    WriteFileAtomically(Env::DataPathAccountDbs() + "/Admin.db.damaged", "damaged");

    // From now on, the current version runs. Its first start loads the old record, and moves the secrets when it saves
    // the account. The second start must find them in their new file.
    StoreSecretsInSeparateFile();
    EXPECT_EQ(GetSecrets(RestartAndSave()), GetSecrets(account));
    EXPECT_EQ(GetSecrets(RestartAndSave()), GetSecrets(account)) << "the secrets are lost after they were moved";
    for (const QString& path : {admin.CurPath(), admin.OldPath(), backup + "/Admin.db"}) {
        EXPECT_EQ(GetSecrets(ReadRecord(path)), "") << path.toStdString();
        EXPECT_EQ(ReadRecord(path).LastPathReleases, account.LastPathReleases) << "more than the secrets was removed";
    }
}

TEST_F(AdminTest, SecretsAreRemovedFromBackupsEvenIfTheUserHasSignedOutSince) {
    // Older versions stored passwords and sign-ins in the account's record, and so in its backups, too. The first save
    // of this version must remove them from all backups, even if the current record has none.
    LoadAccount();
    admin.Change([](AdminFields& f) { f = MakeNonDefaultFields(); });
    Save();
    const QString backup = Env::DataPathAccountBackups() + "/2024-05-31 12.00.00/";
    ASSERT_TRUE(QDir().mkpath(backup) && QFile::rename(admin.CurPath(), backup + "Admin.db"));
    // After this sign-out, only the backup contains secrets.
    admin.Change([](AdminFields& f) { f = {}; });
    Save();
    ASSERT_NE(GetSecrets(ReadRecord(backup + "Admin.db")), "");

    // Now this version runs, and saves the account.
    StoreSecretsInSeparateFile();
    Save();
    EXPECT_EQ(GetSecrets(ReadRecord(backup + "Admin.db")), "");
}

TEST_F(AdminTest, IfSecretsCannotBeRemovedFromABackupTheNextStartTriesAgain) {
    // Older versions stored passwords and sign-ins in the account's record, and so in its backups, too. Now they are
    // stored in a separate file, and the first save after each start removes them from all backups.
    LoadAccount();
    admin.Change([](AdminFields& f) { f = MakeNonDefaultFields(); });
    Save();
    const QString backup = Env::DataPathAccountBackups() + "/2024-05-31 12.00.00/";
    // The name is so long that a temporary file with an additional suffix can't be created. So the program can't
    // replace this file.
    const QString unwritable = backup + QStringLiteral("Admin").leftJustified(250, '-');
    const QString writable = backup + "Admin.old";
    ASSERT_TRUE(QDir().mkpath(backup) && QFile::copy(admin.CurPath(), unwritable));

    // The first save fails to clean this backup. Later saves don't try again, so there is only one report.
    StoreSecretsInSeparateFile();
    Save();
    Save();
    EXPECT_NE(GetSecrets(ReadRecord(unwritable)), "") << "this test should have made the backup unwritable";
    EXPECT_EQ(CountEvents(AppEvent::FileNotWritten), 1) << "each save reports the same backup again";

    // Under a shorter name, the program can replace the file.
    ASSERT_TRUE(QFile::rename(unwritable, writable));
    RestartAndSave();
    EXPECT_EQ(GetSecrets(ReadRecord(writable)), "") << "the next start hasn't removed the secrets";
}

TEST_F(AdminTest, AResetAlsoDeletesTheSecretsThatASaveIsStillWriting) {
    // After a reset, the account uses another secrets file. The old one must not stay on the disk.
    StoreSecretsInSeparateFile();
    LoadAccount();
    admin.Change([](AdminFields& f) { f = MakeNonDefaultFields(); });
    const QString file = GetSecretsFile();
    // BeginSave returns a function that writes the files, usually on another thread. Here, it runs after the reset.
    const auto writeFiles = admin.BeginSave();
    admin.Reset();
    writeFiles();
    ASSERT_TRUE(QFile::exists(file));
    Save();
    EXPECT_FALSE(QFile::exists(file)) << "the save after the reset hasn't deleted the secrets";
}

TEST_F(AdminTest, TheRecordKeepsTheSecretsWhileTheirFileCannotBeWritten) {
    // Each save writes two files: the account's record, and another one with its secrets, which are passwords and
    // sign-ins. Here, the second one can't be written, because there is a file where the program needs a folder.
    WriteFileAtomically(GetTempPath("config"), "no folder");
    StoreSecretsInSeparateFile();
    LoadAccount();
    admin.Change([](AdminFields& f) { f = MakeNonDefaultFields(); });
    const QString secrets = GetSecrets(MakeNonDefaultFields());
    for (int save = 0; save < 2; ++save) {
        admin.NotifyChanged(); // Without a change, nothing would be saved.
        EXPECT_EQ(GetSecrets(SaveAndReload()), secrets) << "the secrets are lost";
    }
    EXPECT_EQ(CountEvents(AppEvent::FileNotWritten), 1) << "each save reports the same file again";

    // Now the folder can be created, so the next save moves the secrets to their file.
    QFile::remove(GetTempPath("config"));
    admin.NotifyChanged();
    EXPECT_EQ(GetSecrets(SaveAndReload()), secrets);
    EXPECT_EQ(GetSecrets(ReadRecord(admin.CurPath())), "") << "the record still contains the secrets";
}

TEST_F(AdminTest, ADamagedSecretsFileOnlyRequiresANewSignIn) {
    StoreSecretsInSeparateFile();
    LoadAccount();
    admin.SetLogin("handle", "token");
    Save();
    WriteFileAtomically(GetSecretsFile(), "damaged");
    Admin restarted;
    WaitFor(restarted.UnpersistFromFile());
    EXPECT_FALSE(restarted.Data().LoginData.AuthRefreshIsPossible()) << "the user should have to sign in again";
    EXPECT_EQ(CountEvents(AppEvent::FileUnreadable), 0) << "this event tells the user that the catalogue is damaged";

    restarted.SetLogin("new handle", "new token");
    ASSERT_TRUE(WaitFor(restarted.PersistToFile()));
    EXPECT_EQ(RestartAndSave().LoginData.RefreshToken, "new token") << "the new sign-in wasn't stored";
}

TEST_F(AdminTest, ComputersThatShareADataFolderHaveTheirOwnSignIns) {
    // The account's record is in the shared data folder. But each computer has a file of its own with its sign-in.
    const auto switchToComputer = [&](const char* name) { Env::Current().SecretsPath = GetTempPath(name); };
    const auto signIn = [&](const char* computer, const char* user, const char* token) {
        switchToComputer(computer);
        Admin account;
        WaitFor(account.UnpersistFromFile());
        account.SetLogin("handle", token);
        account.Change([&](AdminFields& f) { f.LoginData.UserName = user; });
        EXPECT_TRUE(WaitFor(account.PersistToFile()));
    };
    const auto getTokenAfterRestart = [&](const char* computer) {
        switchToComputer(computer);
        return RestartAndSave().LoginData.RefreshToken;
    };

    signIn("desktop", "ann", "ann's token for the desktop");
    EXPECT_EQ(getTokenAfterRestart("laptop"), "") << "the laptop uses the sign-in of the desktop";
    signIn("laptop", "ann", "ann's token for the laptop");
    // Each start also saves the account. So start both computers twice, to see that this replaces no sign-in.
    for (int start = 0; start < 2; ++start) {
        EXPECT_EQ(getTokenAfterRestart("desktop"), "ann's token for the desktop");
        EXPECT_EQ(getTokenAfterRestart("laptop"), "ann's token for the laptop");
    }

    signIn("laptop", "bob", "bob's token for the laptop");
    EXPECT_EQ(getTokenAfterRestart("desktop"), "") << "the account belongs to bob now, but has the token of ann";
}

TEST_F(AdminTest, TheOldestFileFormatIsReadAndInvalidValuesAreReplaced) {
    // Write an account as the first version of the program did.
    BinaryWriter to;
    Credentials{"name", "password", 0}.PersistData(to);
    QByteArray bytes = to.TakeBytes();
    bytes.chop(4); // The oldest format has no flags here.
    to.WriteRawBytes(bytes);
    // A flag and a number that newer versions ignore.
    to.WriteBool(true);
    to.WriteInt32(77);
    // For each of four types of assets, 1 if the program copies added files into its data folder, and otherwise 0.
    constexpr int Invalid = 7;
    for (const int copiesFiles : {Invalid, 0, 1, Invalid})
        to.WriteInt32(copiesFiles);
    to.WriteString(u"/photos");
    to.WriteString(u"/releases");
    to.WriteString(u"US");
    const QUuid batch = QUuid::createUuid();
    to.WriteGuid(batch);

    BinaryReader from(to.Bytes(), PersistID::Make(2, 1, 0));
    AdminFields read;
    ASSERT_TRUE(read.UnpersistData(from));
    EXPECT_EQ(from.BytesLeft(), 0);
    EXPECT_EQ(read.ReservedCredentials, (Credentials{"name", "password", 0}));
    // The first type are photos, and the last two are videos. The file lacks the fifth type.
    constexpr int DefaultForPhotos = 1, DefaultForVideos = 0;
    EXPECT_EQ(read.ImportFlags, (PerAssetType<qint32>{DefaultForPhotos, 0, 1, DefaultForVideos, DefaultForVideos}));
    EXPECT_EQ(read.ShootCountry, Refs::UnitedStates());
    EXPECT_EQ(read.ActiveBatchID, batch);
    EXPECT_EQ(read.LoadCount, 1)
        << "the program counts how often it has loaded the account, and this is the first time";
    EXPECT_FALSE(read.LoginData.ArePresent()) << "the oldest format contains no sign-in";
    EXPECT_TRUE(read.Flags.Is(AdminFlag::RecalcStatements))
        << "older versions stored no totals of royalty statements, so the program must calculate them";
}

TEST_F(AdminTest, ActiveBatchChangedIsRaisedOncePerChange) {
    int eventCount = 0;
    const Connection onChange = admin.ActiveBatchChanged.connect([&] { ++eventCount; });
    const QUuid noBatch, batch = QUuid::createUuid();
    admin.SetActiveBatchID(noBatch);
    EXPECT_EQ(eventCount, 0);
    admin.SetActiveBatchID(batch);
    admin.SetActiveBatchID(batch);
    EXPECT_EQ(eventCount, 1);
    admin.Reset();
    admin.Reset();
    EXPECT_EQ(eventCount, 2) << "the second reset has raised the event, too, but has changed nothing";
}

TEST_F(AdminTest, LoadingAnAccountWithAnActiveBatchRaisesActiveBatchChanged) {
    LoadAccount();
    admin.SetActiveBatchID(QUuid::createUuid());
    Save();
    int eventCount = 0;
    Admin restarted;
    const Connection onChange = restarted.ActiveBatchChanged.connect([&] { ++eventCount; });
    WaitFor(restarted.UnpersistFromFile());
    EXPECT_EQ(eventCount, 1);
}

TEST_F(AdminTest, ABatchThatDoesNotExistAnyMoreIsNotActive) {
    admin.SetActiveBatchID(QUuid::createUuid());
    EXPECT_EQ(admin.ActiveBatch(), nullptr);
}

TEST_F(AdminTest, CredentialsChangedIsRaisedOncePerChange) {
    int eventCount = 0;
    const Connection onChange = admin.CredentialsChanged.connect([&] { ++eventCount; });
    admin.SetCredentials(&AdminFields::QUARRIN, "name", "password");
    admin.SetCredentials(&AdminFields::QUARRIN, "name", "password");
    EXPECT_EQ(eventCount, 1) << "the same password counts as a change";
    admin.SetLogin("handle", "token");
    const auto changedOn = admin.Data().LoginData.ChangedOn;
    admin.SetLogin("handle", "token");
    EXPECT_EQ(eventCount, 2) << "the same sign-in counts as a change";
    EXPECT_EQ(admin.Data().LoginData.ChangedOn, changedOn) << "the same sign-in counts as a change";
    admin.ForgetPortalSignIn();
    EXPECT_EQ(eventCount, 3);
    EXPECT_FALSE(admin.Data().LoginData.AuthRefreshIsPossible());
}

TEST_F(AdminTest, TheDomainDecidesToWhichSiteAnAccountBelongs) {
    admin.Change([](AdminFields& f) {
        f.QUARRIN.UserName = "my name on Quarrin";
        f.LUMBRE.UserName = "my name on Lumbre";
    });

    const struct {
        const char* domain;
        const char* userName;
        bool hasLumbre;
        bool hasQuarrin;
    } cases[] = {
        {.domain = "quarrin.example", .userName = "my name on Quarrin", .hasLumbre = false, .hasQuarrin = true},
        {.domain = "lumbre.example", .userName = "my name on Lumbre", .hasLumbre = true, .hasQuarrin = false},
        {.domain = "", .userName = "my name on Lumbre", .hasLumbre = false, .hasQuarrin = false},
    };

    for (const auto& [domain, userName, hasLumbre, hasQuarrin] : cases) {
        SCOPED_TRACE(domain);
        admin.Change([&](AdminFields& f) { f.Domain = domain; });
        EXPECT_EQ(admin.DomainCredentials().UserName, userName);
        EXPECT_EQ(admin.UserHasLumbrePortfolio(), hasLumbre);
        EXPECT_EQ(admin.UserHasQuarrinPortfolio(), hasQuarrin);
    }
}

TEST_F(AdminTest, TheListsHaveTheColumnsAndSettingsOfTheAccountsSite) {
    // Each account belongs to Quarrin or to Lumbre. All accounts of a site share the settings of the lists. An account
    // without a site, such as a new one, uses those of Lumbre.
    const auto loadAccountOf = [&](const char* domain) {
        admin.Change([&](AdminFields& f) { f.Domain = domain; });
        ASSERT_TRUE(WaitFor(admin.PersistToFile()));
        LoadAccount();
    };
    const auto hasQuarrinColumns = [] {
        const auto& columns = Dbs::Options().View(ViewSectionID::Assets).Settings.Active().Columns;
        return columns.ColumnExists(ColumnID::AssetQuarrinCollectionName);
    };
    LoadAccount();
    EXPECT_FALSE(hasQuarrinColumns()) << "a new account has columns of Quarrin";
    loadAccountOf("quarrin.example");
    EXPECT_TRUE(hasQuarrinColumns());
    // The user changes the height of the rows.
    Dbs::Options().EditViewSettings(ViewSectionID::Assets,
                                    [](ViewSection& pane) { pane.Settings.Active().RowHeight = 80; });

    loadAccountOf("lumbre.example");
    EXPECT_FALSE(hasQuarrinColumns());
    const ViewSections defaultSettings;
    EXPECT_EQ(Dbs::Options().View(ViewSectionID::Assets), defaultSettings[ViewSectionID::Assets])
        << "the new row height for accounts of Quarrin has also changed the lists of Lumbre";
}

TEST_F(AdminTest, TheAccountStoresThePortalsDataAboutTheUser) {
    // The portal sends two records. Both contain the tier, and the second one counts.
    const auto user = Json::Read<KRT_UserAccount>(
        R"({"id": "7", "username": "ann", "vendor_id": 12345, "email": null, "needs_enrollment": true,
            "tier": "tier in the first record"})");
    const auto account = Json::Read<KRT_UserAccount>(
        R"({"domain": "lumbre.example", "first_name": "Ann", "terminated": true, "tier": "gold"})");
    ReadFromKRT(admin, user, account);
    const AdminFields& data = admin.Data();
    EXPECT_EQ(data.VendorID, "12345");
    EXPECT_EQ(data.Tier, "gold");
    EXPECT_TRUE(admin.DomainIsLUMBRE());
    EXPECT_TRUE(data.Flags.Is(AdminFlag::NeedsEnrollment));
    EXPECT_TRUE(data.Flags.Is(AdminFlag::Terminated));
    EXPECT_TRUE(admin.UserDataIsValid());
    EXPECT_FALSE(admin.MemberConfigNeeded()) << "the preferences would ask the user to sign in";
}

TEST_F(AdminTest, TheUsersRolesOnThePortalDecideWhatTheUserMayUpload) {
    auto user = Json::Read<KRT_UserAccount>(R"({"roles": ["lumbre_photo", "quarrin_video", "juggler"]})");
    ReadFromKRT(admin, user, {});
    const Roles& roles = admin.Data().Roles;
    EXPECT_TRUE(roles.UserCanUpload(MediaType::Video));
    EXPECT_TRUE(roles.UserIsNonExclusiveToLumbre(MediaType::Photo));
    EXPECT_FALSE(roles.UserCanUpload(MediaType::Illustration));
    EXPECT_EQ(CountEvents(AppEvent::UnknownAccountRole), 1) << "the unknown role \"juggler\" was not reported";

    user.roles.reset();
    ReadFromKRT(admin, user, {});
    EXPECT_TRUE(roles.UserCanUpload(MediaType::Video)) << "an answer without roles has removed the known ones";
}

TEST_F(AdminTest, AnAnswerOfThePortalWithoutAVendorIDRemovesTheStoredOne) {
    admin.Change([](AdminFields& f) { f.VendorID = "12345"; });
    ReadFromKRT(admin, Json::Read<KRT_UserAccount>(R"({"id": "7"})"), {});
    EXPECT_EQ(admin.Data().VendorID, "");
}

TEST_F(AdminTest, TheModeDecidesWhichShootCountryNewAssetsGet) {
    const Country* us = Refs::UnitedStates();
    // By default, new assets get the country that the user has last given an asset.
    admin.SetShootCountry(us);
    EXPECT_EQ(admin.ShootCountry(), us);
    admin.Change([](AdminFields& f) { f.ShootCountryMode = ShootCountryMode::None; });
    EXPECT_EQ(admin.ShootCountry(), nullptr);
    admin.SetFixedShootCountry(us);
    admin.SetShootCountry(nullptr);
    EXPECT_EQ(admin.ShootCountry(), us) << "a country that the user has given an asset has replaced the fixed one";
}

TEST_F(AdminTest, TheProgramRemembersForEachTypeOfAssetFromWhichFolderItWasAdded) {
    admin.SetLastPathAsset(AssetType::Illustration, "/art");
    EXPECT_EQ(admin.GetLastPathAsset(AssetType::Illustration), "/art");
    EXPECT_EQ(admin.GetLastPathAsset(AssetType::Photo), "");
    admin.SetLastPathAsset(AssetType::None, "/photos");
    EXPECT_EQ(admin.GetLastPathAsset(AssetType::Photo), "/photos") << "assets without a type should count as photos";
}

TEST_F(AdminTest, TheUserDecidesForEachTypeOfBatchWhetherAddedFilesAreCopied) {
    EXPECT_TRUE(admin.CopyFileOnImport(BatchType::Photo));
    EXPECT_FALSE(admin.CopyFileOnImport(BatchType::Video)) << "videos are large, so they aren't copied by default";
    admin.SetCopyFileOnImport(BatchType::Video, true);
    EXPECT_TRUE(admin.CopyFileOnImport(BatchType::Video));
    constexpr auto UnknownType = BatchType(60);
    admin.SetCopyFileOnImport(UnknownType, true);
    EXPECT_FALSE(admin.CopyFileOnImport(UnknownType));
}

TEST_F(AdminTest, TheMainArtistNameIsTheMostFrequentOne) {
    admin.Change([](AdminFields& f) { f.LumbreUserName = "me"; });
    EXPECT_EQ(admin.GetMainQuarrinArtistName(), "me") << "without any name, the user's name on Lumbre should be used";
    for (const char* name : {"Ann", "Bob", "Cid", "Cid", "Bob"})
        admin.AddQuarrinArtistName(name);
    EXPECT_EQ(admin.GetMainQuarrinArtistName(), "Bob") << "of two equally frequent names, the first should win";
    EXPECT_EQ(admin.QuarrinArtistNamesAsString(), "Ann,Bob,Cid");
}

TEST_F(AdminTest, TheNumberOfArtistNamesIsLimited) {
    constexpr int MaxNames = 101, AdditionalNames = 99;
    for (int i = 0; i < MaxNames + AdditionalNames; ++i)
        admin.AddQuarrinArtistName("artist " + QString::number(i));
    EXPECT_EQ(admin.Data().QuarrinArtistNames.size(), MaxNames);
    EXPECT_EQ(CountEvents(AppEvent::TooManyArtistNames), AdditionalNames);
}

} // namespace

} // namespace Velmora
