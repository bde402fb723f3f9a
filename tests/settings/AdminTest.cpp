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

TEST_F(AdminTest, TheAccountSurvivesARestartAndItsSecretsAreEncrypted) {
    LoadAccount();
    admin.Change([](AdminFields& f) {
        f = MakeNonDefaultFields();
        f.UnreadTail = "newer";
    });
    AdminFields reloaded = SaveAndReload();
    EXPECT_EQ(reloaded.LoadCount, 1);
    reloaded.LoadCount = 0;
    EXPECT_EQ(reloaded, admin.Data());
    EXPECT_EQ(*reloaded.UnreadTail, "newer");

    const QByteArray file = InflateFile(ReadWholeFile(admin.CurPath()));
    for (const char* secret : {"pässword", "secret-4", "the-handle", "quarrin"})
        EXPECT_FALSE(file.contains(secret)) << secret << " isn't encrypted";
}

TEST_F(AdminTest, SecretsThatAreOnlyForThisRunAreNotStored) {
    LoadAccount();
    admin.Change([](AdminFields& f) {
        f.QUARRIN = {"name", "password", 0};
        f.QUARRIN.SetForgetPassword(true);
        f.LoginData.UserName = "user";
        f.LoginData.Handle = "handle";
        f.LoginData.RefreshToken = "token";
        f.LoginData.SetForgetHandle(true);
    });
    const AdminFields reloaded = SaveAndReload();
    EXPECT_EQ(reloaded.QUARRIN, (Credentials{"name", "", 1}));
    EXPECT_EQ(reloaded.LoginData.Handle + reloaded.LoginData.RefreshToken, "");
    EXPECT_TRUE(reloaded.LoginData.ArePresent());
    EXPECT_FALSE(reloaded.LoginData.LoginIsOk());
    EXPECT_TRUE(admin.Data().LoginData.LoginIsOk()) << "the secrets are also lost for this run";
}

TEST_F(AdminTest, SecretsThatCannotBeDecryptedAreDropped) {
    LoadAccount();
    admin.Change([](AdminFields& f) { f = MakeNonDefaultFields(); });
    ASSERT_TRUE(WaitFor(admin.PersistToFile()));
    const Deployment deployment = Deployment::Current();
    Deployment otherDeployment = deployment;
    otherDeployment.passphrases.Password = "another";
    Deployment::SetCurrent(otherDeployment);
    Admin reloaded;
    WaitFor(reloaded.UnpersistFromFile());
    Deployment::SetCurrent(deployment);
    EXPECT_EQ(reloaded.Data().QUARRIN.UserName, "quarrin");
    EXPECT_NE(reloaded.Data().QUARRIN.Password, "secret-4");
    EXPECT_EQ(reloaded.Data().LastPathStatements, "/statements") << "fields without encryption were lost, too";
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

TEST_F(AdminTest, SecretsAreStoredOutsideTheDataFolderInAFileThatOnlyTheUserCanRead) {
    Env::Current().SecretsPath = GetTempPath("config/Velmora");
    LoadAccount();
    admin.Change([](AdminFields& f) { f = MakeNonDefaultFields(); });
    AdminFields reloaded = SaveAndReload();
    reloaded.LoadCount = 0;
    EXPECT_EQ(reloaded, admin.Data());
    EXPECT_EQ(GetSecrets(ReadRecord(admin.CurPath())), "");

    const QString file = GetTempPath("config/Velmora/" + reloaded.AccountID.toString(QUuid::WithoutBraces));
    ASSERT_TRUE(QFile::exists(file));
    constexpr int GroupAndOthers = 0x77;
    for (const QString& path : {file, GetTempPath("config/Velmora")})
        EXPECT_EQ(int(QFile::permissions(path)) & GroupAndOthers, 0) << path.toStdString();
}

TEST_F(AdminTest, SecretsOfAnOlderVersionAreRemovedFromTheRecordAndItsBackups) {
    LoadAccount();
    admin.Change([](AdminFields& f) { f = MakeNonDefaultFields(); });
    ASSERT_TRUE(WaitFor(admin.PersistToFile()));
    admin.NotifyChanged();
    ASSERT_TRUE(WaitFor(admin.PersistToFile()));
    const QString backup = Env::DataPathAccountBackups() + "/2024-05-31 12.00.00";
    ASSERT_TRUE(QDir().mkpath(backup) && QFile::copy(admin.CurPath(), backup + "/Admin.db"));
    WriteFileAtomically(Env::DataPathAccountDbs() + "/Admin.db.damaged", "damaged");

    Env::Current().SecretsPath = GetTempPath("config/Velmora");
    for (int start = 0; start < 2; ++start) {
        Admin account;
        WaitFor(account.UnpersistFromFile());
        EXPECT_EQ(GetSecrets(account.Data()), GetSecrets(MakeNonDefaultFields()));
        account.NotifyChanged();
        ASSERT_TRUE(WaitFor(account.PersistToFile()));
    }
    for (const QString& path : {admin.CurPath(), admin.OldPath(), backup + "/Admin.db"}) {
        EXPECT_EQ(GetSecrets(ReadRecord(path)), "") << path.toStdString();
        EXPECT_EQ(ReadRecord(path).LastPathReleases, "/releases") << path.toStdString();
    }
}

TEST_F(AdminTest, SecretsAreRemovedFromBackupsEvenAfterASignOutOrIfOneBackupCannotBeWritten) {
    LoadAccount();
    admin.Change([](AdminFields& f) { f = MakeNonDefaultFields(); });
    ASSERT_TRUE(WaitFor(admin.PersistToFile()));
    const QString backup = Env::DataPathAccountBackups() + "/2024-05-31 12.00.00/";
    // The name is so long that a temporary file with an additional suffix can't be created.
    const QString unwritable = backup + QStringLiteral("Admin").leftJustified(250, '-');
    ASSERT_TRUE(QDir().mkpath(backup) && QFile::copy(admin.CurPath(), unwritable));
    ASSERT_TRUE(QFile::rename(admin.CurPath(), backup + "Admin.db"));
    // After a sign-out, only the backups contain secrets.
    admin.Change([](AdminFields& f) { f = {}; });
    ASSERT_TRUE(WaitFor(admin.PersistToFile()));

    Env::Current().SecretsPath = GetTempPath("config/Velmora");
    admin.SetLogin("handle", "token");
    EXPECT_EQ(SaveAndReload().LoginData.RefreshToken, "token");
    EXPECT_EQ(GetSecrets(ReadRecord(admin.CurPath())), "");
    EXPECT_EQ(GetSecrets(ReadRecord(backup + "Admin.db")), "");
    EXPECT_NE(GetSecrets(ReadRecord(unwritable)), "") << "this test should have made the backup unwritable";
    admin.NotifyChanged();
    ASSERT_TRUE(WaitFor(admin.PersistToFile()));
    EXPECT_EQ(CountEvents(AppEvent::FileNotWritten), 1) << "each save reports the same backup again";

    const QString writable = backup + "Admin.old";
    ASSERT_TRUE(QFile::rename(unwritable, writable));
    Admin restarted;
    WaitFor(restarted.UnpersistFromFile());
    restarted.NotifyChanged();
    ASSERT_TRUE(WaitFor(restarted.PersistToFile()));
    EXPECT_EQ(GetSecrets(ReadRecord(writable)), "") << "the next start has not removed the remaining secrets";
}

TEST_F(AdminTest, AResetAlsoDeletesTheSecretsThatASaveIsStillWriting) {
    Env::Current().SecretsPath = GetTempPath("config/Velmora");
    LoadAccount();
    admin.Change([](AdminFields& f) { f = MakeNonDefaultFields(); });
    const QString file = GetTempPath("config/Velmora/" + admin.Data().AccountID.toString(QUuid::WithoutBraces));
    const auto save = admin.BeginSave();
    admin.Reset();
    save();
    ASSERT_TRUE(QFile::exists(file));
    ASSERT_TRUE(WaitFor(admin.PersistToFile()));
    EXPECT_FALSE(QFile::exists(file));
}

TEST_F(AdminTest, TheRecordKeepsTheSecretsWhileTheirFileCannotBeWritten) {
    WriteFileAtomically(GetTempPath("config"), "This file is where the folder should be.");
    Env::Current().SecretsPath = GetTempPath("config/Velmora");
    LoadAccount();
    admin.Change([](AdminFields& f) { f = MakeNonDefaultFields(); });
    for (int save = 0; save < 2; ++save) {
        admin.NotifyChanged();
        EXPECT_EQ(GetSecrets(SaveAndReload()), GetSecrets(MakeNonDefaultFields()));
    }
    EXPECT_EQ(CountEvents(AppEvent::FileNotWritten), 1);

    QFile::remove(GetTempPath("config"));
    admin.NotifyChanged();
    EXPECT_EQ(GetSecrets(SaveAndReload()), GetSecrets(MakeNonDefaultFields()));
    EXPECT_EQ(GetSecrets(ReadRecord(admin.CurPath())), "");
}

TEST_F(AdminTest, ADamagedSecretsFileOnlyRequiresANewSignIn) {
    Env::Current().SecretsPath = GetTempPath("config/Velmora");
    LoadAccount();
    admin.SetLogin("handle", "token");
    ASSERT_TRUE(WaitFor(admin.PersistToFile()));
    WriteFileAtomically(GetTempPath("config/Velmora/" + admin.Data().AccountID.toString(QUuid::WithoutBraces)),
                        "damaged");
    admin.NotifyChanged();
    Admin restarted;
    WaitFor(restarted.UnpersistFromFile());
    EXPECT_FALSE(restarted.Data().LoginData.AuthRefreshIsPossible());
    EXPECT_EQ(CountEvents(AppEvent::FileUnreadable), 0) << "this event tells the user that the catalogue is damaged";
    EXPECT_EQ(SaveAndReload().LoginData.RefreshToken, "token") << "a new sign-in isn't stored";
}

TEST_F(AdminTest, ComputersThatShareADataFolderHaveTheirOwnSignIns) {
    // Opens the account on one of the computers, and returns its token. With a new token, the user signs in there.
    const auto open = [&](const char* computer, const QString& user = {}, const QString& newToken = {}) {
        Env::Current().SecretsPath = GetTempPath(computer);
        Admin account;
        WaitFor(account.UnpersistFromFile());
        const QString token = account.Data().LoginData.RefreshToken;
        account.SetLogin("handle", newToken.isEmpty() ? token : newToken);
        if (!user.isEmpty())
            account.Change([&](AdminFields& f) { f.LoginData.UserName = user; });
        account.NotifyChanged();
        WaitFor(account.PersistToFile());
        return token;
    };
    EXPECT_EQ(open("desktop", "ann", "token 1"), "");
    EXPECT_EQ(open("laptop", "ann", "token 2"), "");
    EXPECT_EQ(open("desktop"), "token 1");
    EXPECT_EQ(open("laptop"), "token 2");
    EXPECT_EQ(open("laptop", "bob", "token 3"), "token 2");
    EXPECT_EQ(open("desktop"), "") << "bob's account has the token of ann";
}

TEST_F(AdminTest, TheOldestFileFormatIsReadAndInvalidValuesAreReplaced) {
    BinaryWriter to;
    Credentials{"name", "password", 0}.PersistData(to);
    QByteArray bytes = to.TakeBytes();
    bytes.chop(4); // The oldest format has no flags here.
    to.WriteRawBytes(bytes);
    // A flag and a number that newer versions ignore.
    to.WriteBool(true);
    to.WriteInt32(77);
    // The import flags of four types of assets. 7 is invalid, so the default replaces it.
    for (const int flags : {7, 0, 1, 7})
        to.WriteInt32(flags);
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
    EXPECT_EQ(read.ImportFlags, (PerAssetType<qint32>{1, 0, 1, 0, 0}));
    EXPECT_EQ(read.ShootCountry, Refs::UnitedStates());
    EXPECT_EQ(read.ActiveBatchID, batch);
    EXPECT_EQ(read.LoadCount, 1);
    EXPECT_FALSE(read.LoginData.ArePresent());
    EXPECT_TRUE(read.Flags.Is(AdminFlag::RecalcStatements))
        << "the missing totals of the statements will not be calculated";
}

TEST_F(AdminTest, ActiveBatchChangedIsRaisedOncePerChange) {
    int eventCount = 0;
    const Connection listener = admin.ActiveBatchChanged.connect([&] { ++eventCount; });
    admin.SetActiveBatchID({});
    EXPECT_EQ(eventCount, 0);
    const QUuid id = QUuid::createUuid();
    admin.SetActiveBatchID(id);
    admin.SetActiveBatchID(id);
    EXPECT_EQ(eventCount, 1);
    EXPECT_EQ(admin.ActiveBatch(), nullptr) << "there is an active batch that doesn't exist";
    admin.Reset();
    admin.Reset();
    EXPECT_EQ(eventCount, 2) << "the second reset has raised the event, too, but has changed nothing";

    LoadAccount();
    admin.SetActiveBatchID(id);
    ASSERT_TRUE(WaitFor(admin.PersistToFile()));
    Admin restarted;
    const Connection restartedListener = restarted.ActiveBatchChanged.connect([&] { ++eventCount; });
    WaitFor(restarted.UnpersistFromFile());
    EXPECT_EQ(eventCount, 4) << "loading an account with an active batch must raise the event, too";
}

TEST_F(AdminTest, CredentialsChangedIsRaisedOncePerChange) {
    int eventCount = 0;
    const Connection listener = admin.CredentialsChanged.connect([&] { ++eventCount; });
    admin.SetCredentials(&AdminFields::QUARRIN, "name", "password");
    admin.SetCredentials(&AdminFields::QUARRIN, "name", "password");
    EXPECT_EQ(eventCount, 1);
    admin.SetLogin("handle", "token");
    const auto changedOn = admin.Data().LoginData.ChangedOn;
    admin.SetLogin("handle", "token");
    EXPECT_EQ(eventCount, 2);
    EXPECT_EQ(admin.Data().LoginData.ChangedOn, changedOn);
    admin.InvalidateLogin();
    EXPECT_EQ(eventCount, 3);
    EXPECT_FALSE(admin.Data().LoginData.AuthRefreshIsPossible());
}

TEST_F(AdminTest, TheDomainDecidesWhichSiteAndColumnsAnAccountHas) {
    admin.Change([](AdminFields& f) {
        f.QUARRIN.UserName = "q";
        f.LUMBRE.UserName = "l";
    });

    const struct {
        const char* domain;
        const char* userName;
        bool hasLumbre;
        bool hasQuarrin;
    } Cases[] = {
        {.domain = "quarrin.example", .userName = "q", .hasLumbre = false, .hasQuarrin = true},
        {.domain = "lumbre.example", .userName = "l", .hasLumbre = true, .hasQuarrin = false},
        {.domain = "", .userName = "l", .hasLumbre = false, .hasQuarrin = false},
    };

    for (const auto& [domain, userName, hasLumbre, hasQuarrin] : Cases) {
        admin.Change([&](AdminFields& f) { f.Domain = domain; });
        EXPECT_EQ(admin.DomainCredentials().UserName, userName) << domain;
        EXPECT_EQ(admin.UserHasLumbrePortfolio(), hasLumbre) << domain;
        EXPECT_EQ(admin.UserHasQuarrinPortfolio(), hasQuarrin) << domain;
    }

    LoadAccount();
    admin.Change([](AdminFields& f) { f.Domain = "quarrin.example"; });
    ASSERT_TRUE(WaitFor(admin.PersistToFile()));
    const auto hasQuarrinColumns = [] {
        const auto& columns = Dbs::Options().View(ViewSectionID::Assets).Settings.Active().Columns;
        return columns.ColumnExists(ColumnID::AssetQuarrinCollectionName);
    };
    EXPECT_FALSE(hasQuarrinColumns());
    LoadAccount();
    EXPECT_TRUE(hasQuarrinColumns()) << "the lists still have the columns of Lumbre";
    Dbs::Options().ChangeView(ViewSectionID::Assets, [](ViewSection& pane) { pane.Settings.Active().RowHeight = 80; });
    admin.Change([](AdminFields& f) { f.Domain = "lumbre.example"; });
    ASSERT_TRUE(WaitFor(admin.PersistToFile()));
    LoadAccount();
    EXPECT_FALSE(hasQuarrinColumns());
    EXPECT_EQ(Dbs::Options().View(ViewSectionID::Assets), ViewSections()[ViewSectionID::Assets])
        << "a change for accounts of Quarrin has also changed the lists of Lumbre";
}

TEST_F(AdminTest, TheAccountStoresThePortalsDataAboutTheUser) {
    auto user = Json::Read<KRT_UserAccount>(R"({"id": "7", "username": "ann", "vendor_id": 12345, "email": null,
        "roles": ["lumbre_photo", "quarrin_video", "juggler"], "needs_enrollment": true, "tier": "of the user"})");
    const auto account = Json::Read<KRT_UserAccount>(R"({"domain": "lumbre.example", "first_name": "Ann",
        "terminated": true, "tier": "gold"})");
    ReadFromKRT(admin, user, account);
    const AdminFields& data = admin.Data();
    EXPECT_EQ(data.VendorID, "12345");
    EXPECT_EQ(data.Tier, "gold");
    EXPECT_TRUE(admin.DomainIsLUMBRE());
    EXPECT_TRUE(data.Flags.Is(AdminFlag::NeedsEnrollment));
    EXPECT_TRUE(data.Flags.Is(AdminFlag::Terminated));
    EXPECT_FALSE(admin.MemberConfigNeeded());
    EXPECT_TRUE(admin.UserDataIsValid());
    EXPECT_TRUE(data.Roles.UserIsNonExclusiveToLumbre(MediaType::Photo));
    EXPECT_TRUE(data.Roles.UserCanUpload(MediaType::Video));
    EXPECT_EQ(CountEvents(AppEvent::UnknownAccountRole), 1) << "the unknown role \"juggler\" was not reported";

    user.roles.reset();
    user.vendor_id.reset();
    ReadFromKRT(admin, user, account);
    EXPECT_TRUE(data.Roles.UserCanUpload(MediaType::Video)) << "an answer without roles has removed the known ones";
    EXPECT_EQ(data.VendorID, "");
}

TEST_F(AdminTest, TheModeDecidesWhichShootCountryNewAssetsGet) {
    const Country* us = Refs::UnitedStates();
    admin.SetShootCountry(us);
    EXPECT_EQ(admin.ShootCountry(), us);
    admin.Change([](AdminFields& f) { f.ShootCountryMode = ShootCountryMode::None; });
    EXPECT_EQ(admin.ShootCountry(), nullptr);
    admin.SetFixedShootCountry(us);
    admin.SetShootCountry(nullptr);
    EXPECT_EQ(admin.ShootCountry(), us) << "an edit has changed the fixed country";
}

TEST_F(AdminTest, EachTypeOfAssetHasItsOwnImportSettings) {
    admin.SetLastPathAsset(AssetType::Illustration, "/art");
    EXPECT_EQ(admin.GetLastPathAsset(AssetType::Illustration), "/art");
    EXPECT_EQ(admin.GetLastPathAsset(AssetType::Photo), "");
    admin.SetLastPathAsset(AssetType::None, "/photos");
    EXPECT_EQ(admin.GetLastPathAsset(AssetType::Photo), "/photos")
        << "the folder of assets without a type isn't used for photos";

    constexpr auto UnknownType = BatchType(60);
    EXPECT_TRUE(admin.CopyFileOnImport(BatchType::Photo));
    EXPECT_FALSE(admin.CopyFileOnImport(BatchType::Video));
    admin.SetCopyFileOnImport(BatchType::Video, true);
    admin.SetCopyFileOnImport(UnknownType, true);
    EXPECT_TRUE(admin.CopyFileOnImport(BatchType::Video));
    EXPECT_FALSE(admin.CopyFileOnImport(UnknownType));
}

TEST_F(AdminTest, TheMainArtistNameIsTheMostFrequentOne) {
    admin.Change([](AdminFields& f) { f.LumbreUserName = "me"; });
    EXPECT_EQ(admin.GetMainQuarrinArtistName(), "me");
    for (const char* name : {"A", "B", "C", "C", "B"})
        admin.AddQuarrinArtistName(name);
    EXPECT_EQ(admin.GetMainQuarrinArtistName(), "B");
    EXPECT_EQ(admin.QuarrinArtistNamesAsString(), "A,B,C");
    constexpr int KnownNames = 3;
    constexpr int NewNames = 200;
    constexpr int MaxNames = 101;
    for (int i = 0; i < NewNames; ++i)
        admin.AddQuarrinArtistName(QString::number(i));
    EXPECT_EQ(admin.Data().QuarrinArtistNames.size(), MaxNames);
    EXPECT_EQ(CountEvents(AppEvent::TooManyArtistNames), KnownNames + NewNames - MaxNames);
}

} // namespace

} // namespace Velmora
