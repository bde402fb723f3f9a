#include "services/TRUCmd.h"

#include "portal/KRTUI.h"
#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "services/Addresses.h"
#include "services/ServiceProtocol.h"
#include "services/TRUAuth.h"
#include "services/WebSession.h"
#include "settings/Options.h"

namespace Velmora {

using namespace ServiceProtocol::Accounting;

namespace {

Task<> SignInIfNeeded(bool needed, std::stop_token stop) {
    if (needed)
        co_await TRUAuth::GetLoginAsync({}, stop);
}

/// Signs in again if the session has expired. The current request still fails, but the next one succeeds.
Task<HttpResponse> RenewExpiredSession(std::stop_token stop, HttpResponse answer) {
    co_await SignInIfNeeded(WebSession::IsFromSignInPage(answer), stop);
    co_return answer;
}

void ThrowIfSignInPage(const HttpResponse& answer) {
    if (WebSession::IsFromSignInPage(answer))
        throw TRUAuthException();
}

template <typename T>
void ThrowIfSignedOut([[maybe_unused]] const T& record) {
    if constexpr (requires { record.Status; })
        if (std::ranges::count(PortalProtocol::Site::SignedOutStatuses, QStringView(record.Status)) > 0)
            throw TRUAuthException();
}

template <typename T>
Task<T> SendAndParse(AppEvent failureEvent, HttpRequest request, const std::stop_token& stop) {
    const ServiceClient client(WebSession::MakeHttpSettings(Service::TRU, 256'000'000),
                               WebSession::MakeFailureAndRetryRules(AppEvent::AccountingCallFailed, {5, 30}));
    return ReportFailureAs(failureEvent, client.SendAndParseAsync<T>(
                                             {.request = KRTUI::AddLocaleCookie(std::move(request), true),
                                              .stop = stop,
                                              .signIn = [stop] { return SignInIfNeeded(!TRUAuth::LoggedIn(), stop); },
                                              .onAnswer = std::bind_front(RenewExpiredSession, stop),
                                              .checkAnswer = ThrowIfSignInPage},
                                             ThrowIfSignedOut<T>));
}

QString FormatEntry(const QString& value, const QString& label) {
    return QStringLiteral("Value %1, label %2").arg(value, label);
}

} // namespace

DateTime TRU_StatementPeriodEntry::ValueAsDate() const {
    try {
        return Util::ParseDateType_YYYY_MM_DD(value, '-');
    } catch (const Exception&) {
        VL::ReportAppEvent(AppEvent::PortalDayUnreadable, std::current_exception(), FormatEntry(value, label));
        return {};
    }
}

QString TRU_StatementPeriod::ErrorStr() const {
    if (options.entries)
        return {};
    return Status.isEmpty() ? Env::rsc(Phrase::NoStatementPeriods) : Status;
}

std::optional<DateTime> TRU_StatementPeriod::GetLastPeriodDate() const {
    std::optional<DateTime> last;
    if (options.entries)
        for (const auto& entry : *options.entries)
            last = std::max(last, std::optional(entry.ValueAsDate()));
    return last;
}

std::optional<qint32> TRU_StatementPeriod::PeriodCount() const {
    return options.entries ? std::optional(qint32(options.entries->size())) : std::nullopt;
}

QString TRU_StatementContractEntry::ContractID() const {
    if (!value)
        VL::ReportAppEvent(AppEvent::ContractIDMissing, nullptr, FormatEntry({}, label));
    return value.value_or(QString()).section(':', 0, 0);
}

Task<TRU_StatementPeriod> TRUCmd::GetAvailableStatementPeriod(std::stop_token stop) {
    return SendAndParse<TRU_StatementPeriod>(AppEvent::GetStatementPeriodFailed, {.address = PeriodsPath}, stop);
}

Task<TRU_AvailableContracts> TRUCmd::GetAvailableContracts(const DateTime& date, std::stop_token stop) {
    const QString query = QStringLiteral("?year=%1&month=%2&day=%3").arg(date.Year()).arg(date.Month()).arg(date.Day());
    return SendAndParse<TRU_AvailableContracts>(AppEvent::GetContractsFailed, {.address = ContractsPath + query}, stop);
}

Task<QByteArray> TRUCmd::GetReportsSummary(const DateTime& date, const QString& contract, std::stop_token stop) {
    const QString query = "?date=" + date.Date().toString(Qt::ISODate) + "&contract=" + EncodeQueryValue(contract);
    return SendAndParse<QByteArray>(AppEvent::GetSummaryFailed, {.address = SummaryPath + query}, stop);
}

Task<QByteArray> TRUCmd::CreateReportsExport(const DateTime& date, const QString& contract, bool asPDF,
                                             std::stop_token stop) {
    const auto form = HttpBody::Form({{"summary", "False"},
                                      {"report", "royalties"},
                                      {"year", QString::number(date.Year())},
                                      {"month", QString::number(date.Month())},
                                      {"contract", contract},
                                      {"format", asPDF ? "pdf" : "txt"}});
    return SendAndParse<QByteArray>(AppEvent::ExportReportsFailed,
                                    {.method = "POST", .address = ExportPath, .body = form}, stop);
}

Task<QByteArray> TRUCmd::GetProfileAsync(std::stop_token stop) {
    return SendAndParse<QByteArray>(AppEvent::GetProfileFailed, {.address = ProfilePath}, stop);
}

} // namespace Velmora
