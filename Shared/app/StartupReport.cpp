#include "agency/Activities.h"
#include "agency/Boards.h"
#include "agency/Sales.h"
#include "agency/Statements.h"
#include "base/Json.h"
#include "catalogue/Assets.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/IPlatform.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "store/GuidTools.h"
#include "submission/Batches.h"
#include "submission/Reasons.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"
#include "sync/Macro_ImportV2Data.h"

#include <QLocale>

namespace Velmora {

namespace {

/// A JSON array of values. The backend identifies each value by its index, so never remove a value, even if it is no
/// longer needed.
class ValueList {
public:
    template <typename... Values>
    void Add(const Values&... values) {
        (values_.push_back(Json::ToValue(values)), ...);
    }

    QString Text() const { return QString::fromUtf8(Json::Write(values_)); }

private:
    JsonValue values_ = JsonValue::array();
};

std::optional<QString> FormatDay(const std::optional<DateTime>& moment) {
    return moment ? std::optional(QLocale().toString(moment->Date(), QLocale::ShortFormat)) : std::nullopt;
}

std::optional<QString> FormatUtcTime(const std::optional<DateTime>& moment) {
    return moment ? std::optional(moment->ToUtc().ToQDateTime().toString(u"MM/dd/yyyy HH:mm:ss")) : std::nullopt;
}

QString GetLocaleName(const QLocale& locale) {
    return locale.name().replace('_', '-');
}

JsonValue FlagsToJson(AdminFlags flags) {
    using enum AdminFlag;
    static constexpr std::pair<const char*, AdminFlag> Names[] = {
        {"AllowV2Import", AllowV2Import},
        {"FullSyncRequested", FullSyncRequested},
        {"ImportFullPortfolio", ImportFullPortfolio},
        {"V2DatesImported", V2DatesImported},
        {"SyncStatistics", SyncStatistics},
        {"SyncBoards", SyncBoards},
        {"SyncPortfolio", SyncPortfolio},
        {"SyncToKRT", SyncToKRT},
        {"ResetNominations", ResetNominations},
        {"ShutdownAfterUpload", ShutdownAfterUpload},
        {"AutoSync", AutoSync},
        {"RecalcStatements", RecalcStatements},
        {"SyncBriefs", SyncBriefs},
        {"NeedsEnrollment", NeedsEnrollment},
        {"Terminated", Terminated},
    };
    JsonValue object;
    for (const auto& [name, flag] : Names)
        object[name] = flags.Is(flag);
    return object;
}

QString BuildStartupReport() {
    const OptionsFields& options = Dbs::Options().Data();
    const AdminFields& account = Dbs::Admin().Data();
    const QLocale system = QLocale::system();
    ValueList report;
    report.Add(options.UILanguage, GetLocaleName(QLocale()), system.uiLanguages().value(0), GetLocaleName(system));
    report.Add(options.Windows[0].Width, options.Windows[0].Height, options.Windows[3].Width,
               options.Windows[3].Height);
    report.Add(options.KeywordLanguage->Locale, int(options.UploadRegion));
    report.Add(account.ImportFlags[0], account.ImportFlags[1], account.ImportFlags[2], account.ImportFlags[3]);
    report.Add(FlagsToJson(account.Flags), FormatDay(account.LastSyncOn), FormatDay(account.V2DataImportedOn),
               int(Macro_ImportV2Data::CanBeImported()));
    report.Add(Dbs::Terms().Count(), Dbs::Tags().Count(), Dbs::Releases().Count(), Dbs::Batches().Count(),
               Dbs::Assets().Count(), Dbs::Reviews().Count(), Dbs::Reasons().Count(), Dbs::Statements().Count(),
               Dbs::Sales().Count(), 0, 0);
    report.Add(int(Env::IsMacOS()), FormatUtcTime(account.UserDataReadOn));
    report.Add(account.Domain, account.Tier, account.UserID, account.IntegrationID, account.VendorID,
               account.SignatoryID, account.UserName, account.LumbreUserName, account.LumbreUserID, account.Email,
               account.FirstName, account.LastName, account.Roles.RoleFlags);
    report.Add(options.Flags[size_t(FlagBank::Misc)], options.Switches, int(QSysInfo::WordSize == 64), 0,
               Env::AvailableDiskSpace(), QLocale().dateFormat(QLocale::ShortFormat));
    report.Add(Dbs::Admin().QuarrinArtistNamesAsString(), account.LUMBRE.PLen(), account.QUARRIN.PLen());
    report.Add(FormatDay(account.PortfolioImportedOn), FormatDay(account.BoardsSyncedOn),
               FormatDay(account.StatementsImportedOn), FormatDay(account.ActivityFetchedOn));
    report.Add(account.LUMBRE.UserName, account.QUARRIN.UserName, Dbs::Boards().Count(), Dbs::Activities().Count(),
               account.TRU.PLen(), int(options.UpdateCheckBeta), FormatDay(account.FieldRestrictionsFetchedOn));
    report.Add(options.GlobalSequence, account.LoadCount, account.RelayCount1, account.RelayCount2);
    report.Add(GuidTools::ToBase64(account.AccountID), GuidTools::ToBase64(options.InstallID), options.Switches2,
               Env::DataPath(), Env::Platform().SysPrint());
    return report.Text();
}

} // namespace

void VL::RegStartup2() {
    try {
        ReportAppEvent(AppEvent::StartupUsage, nullptr, BuildStartupReport());
    } catch (...) {
        // Start the program even if the report couldn't be created.
        return;
    }
}

} // namespace Velmora
