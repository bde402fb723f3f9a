#pragma once

#include "catalogue/AssetEnums.h"
#include "catalogue/Refs.h"
#include "settings/AdminFlags.h"
#include "settings/Credentials.h"
#include "settings/Export.h"
#include "settings/FieldRestrictions.h"
#include "settings/Roles.h"
#include "settings/Session.h"
#include "store/PersistableRootObject.h"
#include "vocabulary/KeywordSuggestions.h"

namespace Velmora {

class Batch;
enum class BatchType;

/// Decides which country new assets get as the place where they were created.
enum class ShootCountryMode {
    /// The country that the user has last given an asset.
    LastUsed = 0,
    None = 10,
    Fixed = 20,
};

template <>
inline constexpr auto EnumMembers<ShootCountryMode> = EnumTable<ShootCountryMode>({
    {ShootCountryMode::LastUsed, u"LastUsed"},
    {ShootCountryMode::None, u"None"},
    {ShootCountryMode::Fixed, u"Fixed"},
});

/// An array with a value for each type of assets and batches: photo, editorial photo, illustration, video, editorial
/// video.
template <typename T>
using PerAssetType = std::array<T, 5>;

/// The account's data: the user's settings, the sign-ins, and what the portal says about the user. A new object has the
/// values of a new account.
struct AdminFields : PersistableObject {
    /// 1 if the program copies imported files of this type into its data folder, and otherwise 0.
    PerAssetType<qint32> ImportFlags = {1, 1, 1, 0, 0};
    /// The folders from which the user has last added assets.
    PerAssetType<QString> LastPathAssets = {};
    QString LastPathReleases = {}, LastPathExport = {}, LastPathStatements = {};

    /// The first sync of a new account imports everything that was ever published.
    AdminFlags Flags = AdminFlags(qint32(AdminFlag::FullSyncRequested) | qint32(AdminFlag::ImportFullPortfolio));
    Credentials ReservedCredentials = {}, TRU = {}, LUMBRE = {}, QUARRIN = {};
    Velmora::LoginData LoginData = {};

    /// The portal's data about the user.
    QString Domain = {}, Tier = {}, UserID = {}, IntegrationID = {}, VendorID = {}, SignatoryID = {}, UserName = {},
            LumbreUserName = {}, LumbreUserID = {}, Email = {}, FirstName = {}, LastName = {};
    Velmora::Roles Roles = {};
    Velmora::FieldRestrictions FieldRestrictions = {};

    Velmora::Session Session = {};
    Velmora::KeywordSuggestions KeywordSuggestions = {};
    Velmora::Export Export = {};

    Velmora::ShootCountryMode ShootCountryMode = Velmora::ShootCountryMode::LastUsed;
    const Country* ShootCountry = nullptr;
    QUuid ActiveBatchID = {};
    /// Identifies this account on this computer.
    QUuid AccountID = QUuid::createUuid();

    /// The artist names of the published assets, and how many assets have each name. The names are in the order in
    /// which they were found.
    std::vector<std::pair<QString, qint32>> QuarrinArtistNames = {};
    /// The user's profile on the agency's accounting site, as the site writes it.
    QString ProfileName = {}, ProfileNumber = {}, ProfileSince = {}, ProfilePayment = {};
    qint32 RoyaltyRate1 = 0, RoyaltyRate2 = 0, RoyaltyRate3 = 0;
    qint32 PortfolioCountLumbre0 = 0, PortfolioCountLumbre1 = 0, PortfolioCountQuarrin0 = 0, PortfolioCountQuarrin1 = 0;

    /// A hash of the portal's last list of recent activity. Nothing uses it.
    QByteArray ActivityHash = {};
    qint32 ActivityCount1 = 0, ActivityCount2 = 0;

    /// The last time of each of these actions. LastSyncOn, ActivityFetchedOn, PortfolioImportedOn and LastUploadOn are
    /// in UTC, the others in local time.
    std::optional<DateTime> UserDataReadOn = {}, V2DataImportedOn = {}, LastSyncOn = {}, ActivityFetchedOn = {},
                            PortfolioImportedOn = {}, StatementsImportedOn = {}, BoardsSyncedOn = {},
                            BriefsSyncedOn = {}, FieldRestrictionsFetchedOn = {}, LastUploadOn = {},
                            RewardsSyncedOn = {};

    /// The number of statements after the last complete import or deletion. If the catalogue has none although this
    /// number is positive, the file of the statements was damaged.
    qint32 StatementCount = 0;
    /// How often the account was loaded.
    qint32 LoadCount = 0;
    /// The relay is the server through which the program signs in at the portal. These numbers say how often its answer
    /// wasn't authentic: for the sign-in page, for the sign-in itself and for its renewal.
    qint32 RelayCount1 = 0, RelayCount2 = 0, RelayCount3 = 0;

    /// Nothing uses these fields, but the file contains them.
    std::array<qint32, 5> ReservedCounts = {};
    std::optional<DateTime> ReservedDate1 = {}, ReservedDate2 = {};

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const AdminFields&) const = default;
};

/// The account: the user's data, sign-ins and settings. Read the fields with Data(), and change them with Change(),
/// which also saves them. Passwords and sign-ins are stored in a file outside the data folder.
class Admin : public PersistableRootRecord<AdminFields> {
public:
    Event<> ActiveBatchChanged;
    /// Raised when a user name, a password or the sign-in has changed.
    Event<> CredentialsChanged;
    /// Raised when the user has changed the preferences for keyword suggestions. Code that changes
    /// AdminFields::KeywordSuggestions must raise this event.
    Event<> KeywordingChanged;
    Event<> ShutdownAfterUploadChanged;

    static constexpr PersistID Format = PersistID::Make(2);

    QString NameForFile() const override { return "Admin"; }

    PersistID FileFormat() const override { return Format; }

    /// Returns the path of the record of any account, even if it isn't open. `accountDirName` is the name of its
    /// folder.
    static QString GetPathInAccount(const QString& accountDirName);

    /// Resets everything except the user's ID. The program needs this ID to notice when another user signs in.
    void Reset();

    /// Counts one use of a command. Doesn't save the account, so the count is only saved when something else changes.
    void CountUse(UIEvent event) { data_.Session.IncUIEvent(event); }

    /// True if nobody has signed in yet. The program then opens its preferences, where the user can sign in.
    bool MemberConfigNeeded() const { return !Data().LoginData.ArePresent(); }

    bool UserDataIsValid() const { return Data().UserDataReadOn.has_value(); }

    /// Returns the name of the account in lists and messages: the user's name and site. Empty if nobody has signed in
    /// yet.
    QString GetLabel() const;

    // The site to which the account belongs

    bool DomainIsQUARRIN() const;
    bool DomainIsLUMBRE() const;
    QString DomainUrl() const;
    /// Returns the user name and password for the account's site.
    const Credentials& DomainCredentials() const;
    bool UserHasQuarrinPortfolio() const;

    bool UserHasLumbrePortfolio() const { return DomainIsLUMBRE(); }

    bool UserHasRewardsAccess() const { return UserHasQuarrinPortfolio(); }

    // Sign-ins

    /// Example: `admin.SetCredentials(&AdminFields::QUARRIN, name, password)`
    void SetCredentials(Credentials AdminFields::* site, const QString& userName, const QString& password);
    void SetLogin(const QString& handle, const QString& refreshToken);
    /// Forgets the sign-in at the portal, but not the user's name.
    void ForgetPortalSignIn();

    // Settings

    QUuid ActiveBatchID() const { return Data().ActiveBatchID; }

    void SetActiveBatchID(const QUuid& id);

    /// Returns the batch to which the user has limited the lists. New assets are added to this batch. Null if the user
    /// has chosen none, or if it was deleted.
    std::shared_ptr<Batch> ActiveBatch() const;
    void SetActiveBatch(const std::shared_ptr<Batch>& batch);

    QString GetLastPathAsset(AssetType type) const;
    void SetLastPathAsset(AssetType type, const QString& folder);
    bool CopyFileOnImport(BatchType type) const;
    void SetCopyFileOnImport(BatchType type, bool copy);

    /// Returns the country that new assets get as the place where they were created, or null.
    const Country* ShootCountry() const;
    /// Stores the country that the user has given an asset, so that new assets get it, too. Does nothing unless
    /// ShootCountryMode is LastUsed.
    void SetShootCountry(const Country* countryForNewAssets);
    void SetFixedShootCountry(const Country* country);

    /// True if the computer will shut down after the upload. The program resets this after each upload and at its
    /// start.
    bool ShutdownAfterUpload() const { return Data().Flags.Is(AdminFlag::ShutdownAfterUpload); }

    void SetShutdownAfterUpload(bool on);

    // The portfolio

    bool IsKnownQuarrinArtistName(const QString& name) const;
    QString QuarrinArtistNamesAsString() const;
    void ResetQuarrinArtistNames();
    void AddQuarrinArtistName(const QString& name);
    /// Returns the artist name that most published assets have. If none is known, returns the user's name on Lumbre.
    QString GetMainQuarrinArtistName() const;

    int GetRoyaltyRate(MediaType type) const;
    QString GetLumbreUploadStatus(MediaType type) const;
    void SetOfficialPortfolioCount(int count, bool isVideoCount);

protected:
    Task<> OnLoaded() override;
    EncodeFunction MakeEncoder() const override;
    std::function<ApplyFunction(BinaryReader&)> MakeParser() override;

private:
    void NotifyIfActiveBatchChanged();

    /// True until the first save of this run, which also removes passwords and sign-ins from the backups.
    mutable bool mustCleanBackups_ = true;
    /// The files with passwords and sign-ins of accounts that were reset in this run. The next save deletes them.
    QStringList obsoleteSecretsFiles_;
    /// The active batch when ActiveBatchChanged was last raised.
    QUuid lastNotifiedBatchID_;
};

} // namespace Velmora
