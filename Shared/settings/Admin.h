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

/// What new assets get as their shoot country.
enum class ShootCountryMode {
    /// The country that the user set last.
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

/// A value for each of the five kinds of assets and batches: photo, editorial photo, illustration, video, editorial
/// video.
template <typename T>
using PerAssetType = std::array<T, 5>;

/// What the account's record holds. A new one holds the defaults.
struct AdminFields : PersistableObject {
    /// 1: files of that kind are copied into the data folder when they are added.
    PerAssetType<qint32> ImportFlags = {1, 1, 1, 0, 0};
    /// The folders that files came from last.
    PerAssetType<QString> LastPathAssets = {};
    QString LastPathReleases = {}, LastPathExport = {}, LastPathStatements = {};

    /// The first sync of a new account brings all that was ever published.
    AdminFlags Flags = AdminFlags(qint32(AdminFlag::FullSyncRequested) | qint32(AdminFlag::ImportFullPortfolio));
    Credentials ReservedCredentials = {}, TRU = {}, LUMBRE = {}, QUARRIN = {};
    Velmora::LoginData LoginData = {};

    /// What the portal says about the user.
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
    /// Identifies this account on this machine.
    QUuid AccountID = QUuid::createUuid();

    /// The artist names seen in the portfolio and how often, in the order of their coming.
    std::vector<std::pair<QString, qint32>> QuarrinArtistNames = {};
    /// The contributor's profile, in the words of the accounting site.
    QString ProfileName = {}, ProfileNumber = {}, ProfileSince = {}, ProfilePayment = {};
    qint32 RoyaltyRate1 = 0, RoyaltyRate2 = 0, RoyaltyRate3 = 0;
    qint32 PortfolioCountLumbre0 = 0, PortfolioCountLumbre1 = 0, PortfolioCountQuarrin0 = 0, PortfolioCountQuarrin1 = 0;

    /// The last answer about recent activity, to see whether the next one differs.
    QByteArray ActivityHash = {};
    qint32 ActivityCount1 = 0, ActivityCount2 = 0;

    /// When each of these was last done. In UTC: LastSyncOn, PortfolioImportedOn, LastUploadOn.
    std::optional<DateTime> UserDataReadOn = {}, V2DataImportedOn = {}, LastSyncOn = {}, ActivityFetchedOn = {},
                            PortfolioImportedOn = {}, StatementsImportedOn = {}, BoardsSyncedOn = {},
                            BriefsSyncedOn = {}, FieldRestrictionsFetchedOn = {}, LastUploadOn = {},
                            RewardsSyncedOn = {};

    /// The statements that the catalogue had after the last import without a failure.
    qint32 StatementCount = 0;
    /// How often the record was read.
    qint32 LoadCount = 0;
    /// How the steps of the sign-in at the relay went.
    qint32 RelayCount1 = 0, RelayCount2 = 0, RelayCount3 = 0;

    /// Stored, and used by nothing.
    std::array<qint32, 5> ReservedCounts = {};
    std::optional<DateTime> ReservedDate1 = {}, ReservedDate2 = {};

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const AdminFields&) const = default;
};

/// The account: who it is, its sign-ins, and its working choices. Read its fields through Data(), and change them
/// through Change(), which also sees to their saving. Passwords and sign-ins go to a file outside the data folder.
class Admin : public PersistableRootRecord<AdminFields> {
public:
    Event<> ActiveBatchChanged;
    /// A user name, a password or the sign-in changed.
    Event<> CredentialsChanged;
    /// The choice of keyword suggestions changed. Whoever changes it raises this.
    Event<> KeywordingChanged;
    Event<> ShutdownAfterUploadChanged;

    static constexpr PersistID Format = PersistID::Make(2);

    QString NameForFile() const override { return "Admin"; }

    PersistID FileFormat() const override { return Format; }

    /// As a new account begins, but it still knows whose records it holds.
    void Reset();

    /// Counts one use of a command. The count is saved with the next change: mere browsing writes nothing.
    void CountUse(UIEvent event) { data_.Session.IncUIEvent(event); }

    /// Nobody ever signed in: the preferences come first.
    bool MemberConfigNeeded() const { return !Data().LoginData.ArePresent(); }

    bool UserDataIsValid() const { return Data().UserDataReadOn.has_value(); }

    // Which of the two sites the account is on

    bool DomainIsQUARRIN() const;
    bool DomainIsLUMBRE() const;
    QString DomainUrl() const;
    /// The sign-in for that site.
    const Credentials& DomainCredentials() const;
    bool UserHasQuarrinPortfolio() const;

    bool UserHasLumbrePortfolio() const { return DomainIsLUMBRE(); }

    bool UserHasRewardsAccess() const { return UserHasQuarrinPortfolio(); }

    // Sign-ins

    /// `admin.SetCredentials(&AdminFields::QUARRIN, name, password)`
    void SetCredentials(Credentials AdminFields::* site, const QString& userName, const QString& password);
    void SetLogin(const QString& handle, const QString& refreshToken);
    /// Signs out at the portal. Who the user was is still known.
    void InvalidateLogin();

    // Working choices

    QUuid ActiveBatchID() const { return Data().ActiveBatchID; }

    void SetActiveBatchID(const QUuid& id);

    /// The batch that new assets go to. None when there is none, or it is gone.
    std::shared_ptr<Batch> ActiveBatch() const;
    void SetActiveBatch(const std::shared_ptr<Batch>& batch);

    QString GetLastPathAsset(AssetType type) const;
    void SetLastPathAsset(AssetType type, const QString& folder);
    bool CopyFileOnImport(BatchType type) const;
    void SetCopyFileOnImport(BatchType type, bool copy);

    /// The country that new assets get, or none.
    const Country* ShootCountry() const;
    /// Remembers the country that the user gave an asset, if that is the mode.
    void SetShootCountry(const Country* country);
    void SetFixedShootCountry(const Country* country);

    /// Whether the machine is switched off after the upload. That holds for one upload.
    bool ShutdownAfterUpload() const { return Data().Flags.Is(AdminFlag::ShutdownAfterUpload); }

    void SetShutdownAfterUpload(bool on);

    // The portfolio

    bool IsKnownQuarrinArtistName(const QString& name) const;
    QString QuarrinArtistNamesAsString() const;
    void ResetQuarrinArtistNames();
    void AddQuarrinArtistName(const QString& name);
    /// The name that most of the portfolio bears.
    QString GetMainQuarrinArtistName() const;

    int GetRoyaltyRate(MediaType type) const;
    QString GetLumbreUploadStatus(MediaType type) const;
    void SetOfficialPortfolioCount(int count, bool isVideoCount);

protected:
    Task<> OnLoaded() override;
    EncodeFunction MakeEncoder() const override;

private:
    /// This computer's file for the account's secrets. Empty if the account's record keeps them.
    QString SecretsPath() const;
    void NotifyIfActiveBatchChanged();

    /// The first save of each run looks for secrets in the backups.
    mutable bool mustCleanBackups_ = true;
    /// The files of accounts that were reset in this run.
    QStringList obsoleteSecretsFiles_;
    /// The one that listeners know of.
    QUuid lastNotifiedBatchID_;
};

} // namespace Velmora
