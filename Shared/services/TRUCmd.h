#pragma once

#include "base/DateTime.h"
#include "base/Task.h"

#include <optional>
#include <vector>

namespace Velmora {

struct TRU_StatementPeriodEntry {
    QString label, value;

    /// Returns the value as a date. If it isn't a date, reports this to our backend and returns January 1 of the year
    /// 1.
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

/// The months for which there are royalty statements.
struct TRU_StatementPeriod {
    QString Status;
    TRU_StatementPeriodOptions options;

    /// Returns the reason why the answer has no list of months. Returns an empty text if there is a list.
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

    /// Returns the ID of the contract, which is the first part of `value`. If there is no value, reports this to our
    /// backend and returns an empty text.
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

/// The client of the agency's accounting service. So far, only tests use this class and its caller,
/// sync/SyncStanding.h.
///
/// It signs in through TRUAuth if necessary. The functions report a failure to our backend, and throw it as one of the
/// exceptions in APIExceptions.h. If the service asks for a sign-in instead of answering, they throw TRUAuthException.
class TRUCmd {
public:
    static Task<TRU_StatementPeriod> GetAvailableStatementPeriod(std::stop_token stop);
    static Task<TRU_AvailableContracts> GetAvailableContracts(const DateTime& date, std::stop_token stop);
    static Task<QByteArray> GetReportsSummary(const DateTime& date, const QString& contract, std::stop_token stop);

    /// Returns the royalty statement for the month of `date`, as a PDF file or a text file.
    static Task<QByteArray> CreateReportsExport(const DateTime& date, const QString& contract, bool asPDF,
                                                std::stop_token stop);

    /// Returns the web page with the contributor's profile.
    static Task<QByteArray> GetProfileAsync(std::stop_token stop);
};

} // namespace Velmora
