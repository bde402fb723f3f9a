#include "settings/Admin.h"

#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/AccountSecrets.h"
#include "settings/Options.h"
#include "submission/Batches.h"

#include <QDir>

namespace Velmora {

/// Returns the path of the file in which this computer stores an account's passwords and sign-ins. `folder` is
/// Env::State::SecretsPath. Empty if the account's record contains them.
static QString GetSecretsPath(const QString& folder, const QUuid& accountID) {
    return folder.isEmpty() ? QString() : folder + '/' + accountID.toString(QUuid::WithoutBraces);
}

void Admin::Reset() {
    // The reset changes AccountID, and thus the name of the file with the account's passwords and sign-ins. Let the
    // next save delete the old file, because a save that is still running may write it again.
    if (const QString path = GetSecretsPath(Env::Current().SecretsPath, Data().AccountID); !path.isEmpty())
        obsoleteSecretsFiles_ << path;
    Change([](AdminFields& f) {
        const QString owner = f.UserID;
        f = {};
        f.UserID = owner;
    });
    NotifyIfActiveBatchChanged();
    CredentialsChanged();
    KeywordingChanged();
}

QString Admin::GetPathInAccount(const QString& accountDirName) {
    const QString path = QDir(Env::DataPathAccount()).relativeFilePath(Admin().CurPath());
    return Env::DataPath() + u'/' + accountDirName + u'/' + path;
}

auto Admin::MakeEncoder() const -> EncodeFunction {
    const QString path = GetSecretsPath(Env::Current().SecretsPath, Data().AccountID);
    if (path.isEmpty())
        return PersistableRootRecord::MakeEncoder();
    return [path, dbs = PathForFile(), backups = Env::DataPathAccountBackups(), account = Data(),
            areBackupsDue = std::exchange(mustCleanBackups_, false), abandoned = obsoleteSecretsFiles_]() mutable {
        for (const QString& file : abandoned)
            QFile::remove(file);
        try {
            AccountSecrets::MoveToFileAndEraseElsewhere(path, account, dbs, backups, areBackupsDue);
        } catch (const std::exception&) {
            // After this failure, `account` still contains the passwords and sign-ins. So they are stored in the
            // account's record until a later save can write their own file.
            if (VL::IsFirstReportToBackend(AppEvent::FileNotWritten, path))
                VL::ReportAppEvent(AppEvent::FileNotWritten, std::current_exception(), path);
        }
        return EncodeRecordFile(account, Format);
    };
}

auto Admin::MakeParser() -> std::function<ApplyFunction(BinaryReader&)> {
    return [this, folder = Env::Current().SecretsPath](BinaryReader& from) -> ApplyFunction {
        const auto account = std::make_shared<AdminFields>();
        Unpersist(from, *account);
        // Read the passwords and sign-ins together with the record. If the account got them later, a save could come
        // before that and erase them.
        if (const QString path = GetSecretsPath(folder, account->AccountID); !path.isEmpty())
            AccountSecrets::FillInMissingSecrets(*account, AccountSecrets::ReadFile(path));
        return [this, account] { data_ = std::move(*account); };
    };
}

Task<> Admin::OnLoaded() {
    NotifyIfActiveBatchChanged();
    // The dialog for choosing an account also loads other accounts. Only the open account decides which columns the
    // lists have.
    if (this == &Dbs::Admin())
        Dbs::Options().SetAssetColumnsForSite(DomainIsQUARRIN());
    co_return;
}

QString Admin::GetLabel() const {
    const QString site = DomainIsQUARRIN() ? " (Quarrin)" : " (Lumbre)";
    return Data().LoginData.UserName + (UserDataIsValid() ? site : QString());
}

// The sites

bool Admin::DomainIsQUARRIN() const {
    return Data().Domain == Literals::QuarrinDomain;
}

bool Admin::DomainIsLUMBRE() const {
    return Data().Domain == Literals::LumbreDomain;
}

QString Admin::DomainUrl() const {
    const auto& pages = Deployment::Current().pages;
    return DomainIsLUMBRE() ? pages.Lumbre : pages.Quarrin;
}

const Credentials& Admin::DomainCredentials() const {
    return DomainIsQUARRIN() ? Data().QUARRIN : Data().LUMBRE;
}

bool Admin::UserHasQuarrinPortfolio() const {
    return DomainIsQUARRIN() || Data().Roles.UserIsExclusiveToLumbre();
}

// Sign-ins

void Admin::SetCredentials(Credentials AdminFields::* site, const QString& userName, const QString& password) {
    const Credentials& current = Data().*site;
    if (current.UserName == userName && current.Password == password)
        return;
    Change([&](AdminFields& f) {
        (f.*site).UserName = userName;
        (f.*site).Password = password;
    });
    CredentialsChanged();
}

void Admin::SetLogin(const QString& handle, const QString& refreshToken) {
    const LoginData& current = Data().LoginData;
    if (current.Handle == handle && current.RefreshToken == refreshToken)
        return;
    Change([&](AdminFields& f) {
        f.LoginData.Handle = handle;
        f.LoginData.RefreshToken = refreshToken;
        f.LoginData.ChangedOn = DateTime::UtcNow();
    });
    CredentialsChanged();
}

void Admin::ForgetPortalSignIn() {
    Change([](AdminFields& f) {
        f.LoginData.Handle.clear();
        f.LoginData.RefreshToken.clear();
        f.LoginData.ChangedOn = DateTime::UtcNow();
    });
    CredentialsChanged();
}

// Settings

void Admin::SetActiveBatchID(const QUuid& id) {
    if (id == ActiveBatchID())
        return;
    Change([&](AdminFields& f) { f.ActiveBatchID = id; });
    NotifyIfActiveBatchChanged();
}

void Admin::NotifyIfActiveBatchChanged() {
    if (std::exchange(lastNotifiedBatchID_, ActiveBatchID()) != ActiveBatchID())
        ActiveBatchChanged();
}

std::shared_ptr<Batch> Admin::ActiveBatch() const {
    return Dbs::Batches()[ActiveBatchID()];
}

void Admin::SetActiveBatch(const std::shared_ptr<Batch>& batch) {
    SetActiveBatchID(batch ? batch->Data().ID : QUuid());
}

/// Returns the index of a type in a PerAssetType. Both AssetType and BatchType have the values 10, 20, 30, 40 and 50.
static std::optional<size_t> GetTypeIndex(int type) {
    return type >= 10 && type <= 50 && type % 10 == 0 ? std::optional<size_t>(type / 10 - 1) : std::nullopt;
}

QString Admin::GetLastPathAsset(AssetType type) const {
    return Data().LastPathAssets[GetTypeIndex(int(type)).value_or(0)];
}

void Admin::SetLastPathAsset(AssetType type, const QString& folder) {
    Change([&](AdminFields& f) { f.LastPathAssets[GetTypeIndex(int(type)).value_or(0)] = folder; });
}

bool Admin::CopyFileOnImport(BatchType type) const {
    const auto index = GetTypeIndex(int(type));
    return index && Data().ImportFlags[*index] & 1;
}

void Admin::SetCopyFileOnImport(BatchType type, bool copy) {
    if (const auto index = GetTypeIndex(int(type)))
        Change([&](AdminFields& f) { f.ImportFlags[*index] = copy ? 1 : 0; });
}

const Country* Admin::ShootCountry() const {
    return Data().ShootCountryMode == ShootCountryMode::None ? nullptr : Data().ShootCountry;
}

void Admin::SetShootCountry(const Country* countryForNewAssets) {
    if (Data().ShootCountryMode == ShootCountryMode::LastUsed)
        Change([&](AdminFields& f) { f.ShootCountry = countryForNewAssets; });
}

void Admin::SetFixedShootCountry(const Country* country) {
    Change([&](AdminFields& f) {
        f.ShootCountryMode = ShootCountryMode::Fixed;
        f.ShootCountry = country;
    });
}

void Admin::SetShutdownAfterUpload(bool on) {
    if (on == ShutdownAfterUpload())
        return;
    Change([&](AdminFields& f) { f.Flags.Set(AdminFlag::ShutdownAfterUpload, on); });
    ShutdownAfterUploadChanged();
}

// The portfolio

bool Admin::IsKnownQuarrinArtistName(const QString& name) const {
    return std::ranges::count(Data().QuarrinArtistNames, name, &std::pair<QString, qint32>::first) > 0;
}

QString Admin::QuarrinArtistNamesAsString() const {
    QStringList names;
    for (const auto& [name, count] : Data().QuarrinArtistNames)
        names << name;
    return names.join(Literals::ListSeparator);
}

void Admin::ResetQuarrinArtistNames() {
    Change([](AdminFields& f) { f.QuarrinArtistNames.clear(); });
}

void Admin::AddQuarrinArtistName(const QString& name) {
    if (Data().QuarrinArtistNames.size() > 100) {
        VL::ReportAppEvent(AppEvent::TooManyArtistNames, nullptr, "Names: " + QuarrinArtistNamesAsString());
        return;
    }
    Change([&](AdminFields& f) {
        const auto known = std::ranges::find(f.QuarrinArtistNames, name, &std::pair<QString, qint32>::first);
        if (known == f.QuarrinArtistNames.end())
            f.QuarrinArtistNames.emplace_back(name, 1);
        else
            ++known->second;
    });
}

QString Admin::GetMainQuarrinArtistName() const {
    std::pair<QString, qint32> best;
    for (const auto& entry : Data().QuarrinArtistNames)
        if (entry.second > best.second)
            best = entry;
    return best.first.isEmpty() ? Data().LumbreUserName : best.first;
}

int Admin::GetRoyaltyRate(MediaType type) const {
    switch (type) {
    case MediaType::Photo:
        return Data().RoyaltyRate1;
    case MediaType::Illustration:
        return Data().RoyaltyRate2;
    case MediaType::Video:
        return Data().RoyaltyRate3;
    case MediaType::None:
        break;
    }
    return 0;
}

QString Admin::GetLumbreUploadStatus(MediaType type) const {
    const Roles& roles = Data().Roles;
    if (!roles.UserCanUploadToLumbre(type))
        return Env::rsc(Phrase::NoUploadRights);
    const QString kind = Env::rsc(roles.UserIsExclusiveToLumbre(type) ? Phrase::Exclusive : Phrase::NonExclusive);
    return QStringLiteral("%1 (%2%)").arg(kind).arg(GetRoyaltyRate(type));
}

void Admin::SetOfficialPortfolioCount(int count, bool isVideoCount) {
    Change([&](AdminFields& f) {
        if (DomainIsLUMBRE())
            (isVideoCount ? f.PortfolioCountLumbre1 : f.PortfolioCountLumbre0) = count;
        else
            (isVideoCount ? f.PortfolioCountQuarrin1 : f.PortfolioCountQuarrin0) = count;
    });
}

} // namespace Velmora
