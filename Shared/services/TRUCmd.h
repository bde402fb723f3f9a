#pragma once

#include "base/DateTime.h"
#include "base/Task.h"

#include <optional>
#include <vector>

namespace Velmora {

struct TRU_StatementPeriodEntry {
    QString label, value;

    /// Reports a value that is no date, and gives the first moment there is.
    DateTime ValueAsDate() const;

    template <class V>
    void Fields(V& v) {
        v("label", label)("value", value);
    }
};

struct TRU_StatementPeriodOptions {
    std::optional<std::vector<TRU_StatementPeriodEntry>> entries;

    template <class V>
    void Fields(V& v) {
        v("entries", entries);
    }
};

/// The periods that there are statements for.
struct TRU_StatementPeriod {
    QString Status;
    TRU_StatementPeriodOptions options;

    /// Empty when there is a list of them.
    QString ErrorStr() const;
    std::optional<DateTime> GetLastPeriodDate() const;
    std::optional<qint32> PeriodCount() const;

    template <class V>
    void Fields(V& v) {
        v("Status", Status)("options", options);
    }
};

struct TRU_StatementContractEntry {
    QString label;
    std::optional<QString> value;

    /// Reports an entry without a value.
    QString ContractID() const;

    template <class V>
    void Fields(V& v) {
        v("label", label)("value", value);
    }
};

struct TRU_AvailableContract {
    QString id, name, type;

    template <class V>
    void Fields(V& v) {
        v("id", id)("name", name)("type", type);
    }
};

struct TRU_AvailableContracts {
    QString Status;
    std::vector<TRU_AvailableContract> contracts;

    template <class V>
    void Fields(V& v) {
        v("Status", Status)("contracts", contracts);
    }
};

/// The accounting service. It signs in through TRUAuth if need be. Failures are reported, and thrown as
/// ServiceClient::SendAndParseAsync does; an answer that asks for a sign-in is TRUAuthException. It stands ready for
/// GetProfileYTDCountsAsync.
class TRUCmd {
public:
    static Task<TRU_StatementPeriod> GetAvailableStatementPeriod(std::stop_token stop);
    static Task<TRU_AvailableContracts> GetAvailableContracts(const DateTime& date, std::stop_token stop);
    static Task<QByteArray> GetReportsSummary(const DateTime& date, const QString& contract, std::stop_token stop);

    /// The statement of that month as a file: a PDF, or else text.
    static Task<QByteArray> CreateReportsExport(const DateTime& date, const QString& contract, bool asPDF,
                                                std::stop_token stop);

    /// In HTML.
    static Task<QByteArray> GetProfileAsync(std::stop_token stop);
};

} // namespace Velmora
