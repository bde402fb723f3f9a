#include "exchange/StatementFile.h"

#include "base/GZip.h"
#include "exchange/SaleTexts.h"
#include "exchange/TSV_Sale.h"
#include "media/InputFile.h"
#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "store/RootFiles.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

/// Removes the first line from a text and returns it. Lines end with LF, CR or both.
QStringView ExtractLine(QStringView& text) {
    const auto isEnd = [](QChar c) { return c == u'\n' || c == u'\r'; };
    const auto end = std::ranges::find_if(text, isEnd);
    const QStringView line = text.first(end - text.begin());
    const bool isPair = text.sliced(line.size()).startsWith(u"\r\n");
    text = text.sliced(std::min(line.size() + (isPair ? 2 : 1), text.size()));
    return line;
}

/// Converts lines to sales. Most texts, such as the names of countries, occur in many lines. So each text is converted
/// and stored only once.
class SaleReader {
public:
    SaleReader(const TSV_SaleHeader& header, QStringView headerLine) : header_(header), headerLine_(headerLine) {}

    void ReadLine(QStringView line, std::vector<StatementFile::Contract>& contracts) {
        const TSV_Sale row(header_, line);
        const std::pair contractKey(row.GetValue(QStringLiteral("ContractID")),
                                    row.GetValue(QStringLiteral("RoyaltyMonth")));
        auto& contract =
            contracts[FindOrCreate(contractIndexes_, contractKey, [&] { return FindOrAddContract(row, contracts); })];
        const auto sale = std::make_shared<SaleFields>(ReadSale(row, line));
        sale->StatementID = contract.statement.ID;
        contract.sales.push_back(sale);
        contract.lines.push_back(line);
    }

private:
    template <typename Value>
    using ByText = QHash<QStringView, Value>;

    template <typename Key, typename Value>
    static const Value& FindOrCreate(QHash<Key, Value>& cache, const Key& key, auto create) {
        const auto found = cache.constFind(key);
        return found == cache.cend() ? *cache.insert(key, create()) : *found;
    }

    /// Returns the position of the row's contract in `contracts`, and adds the contract if it is new. Compares the
    /// converted values, because the file may contain the same contract and month in different spellings.
    static size_t FindOrAddContract(const TSV_Sale& row, std::vector<StatementFile::Contract>& contracts) {
        StatementFields statement;
        row.FillStatement(statement);
        const auto same = std::ranges::find_if(contracts, [&](const auto& contract) {
            return contract.statement.Matches(statement.ContractID, statement.Period, statement.Type);
        });
        const size_t index = size_t(same - contracts.begin());
        if (index == contracts.size())
            contracts.emplace_back().statement = std::move(statement);
        return index;
    }

    SaleFields ReadSale(const TSV_Sale& row, QStringView line) {
        SaleFields sale;
        sale.SalesDate = row.SalesDate();
        sale.GrossRoyalty = Money(row.GrossRoyalty());
        sale.LicenseFee = Money(row.GetDecimalValue(QStringLiteral("LicenseFee")));
        sale.RoyaltyRate = FindOrCreate(rates_, row.GetValue(QStringLiteral("RoyaltyRate")),
                                        [&] { return Sale::ToStoredRoyaltyRate(row.RoyaltyRate()); });
        sale.InvoiceNumber = row.GetValue(QStringLiteral("InvoiceNumber")).toString();
        sale.Exclusive = row.Exclusive();

        const auto getText = [&](const QString& column) {
            const QStringView value = row.GetValue(column);
            return FindOrCreate(texts_, value, [&] { return SparseField<QString>(value.toString()); });
        };
        sale.AssetMasterID = *getText(QStringLiteral("AssetNumber"));
        sale.Agent = getText(QStringLiteral("Agent"));
        sale.RightsUsage = getText(QStringLiteral("RightsUsage"));
        sale.RightsTerritoryDuration = getText(QStringLiteral("RightsTerritoryDuration"));

        const auto parseText = [&](const QString& column, auto& cache, auto* parse, auto unknown) {
            const QStringView value = row.GetValue(column);
            const auto found = FindOrCreate(cache, value, [&] { return parse(value); });
            if (!found)
                ReportUnknownText(column, value, line);
            return found.value_or(unknown);
        };
        sale.Collection =
            parseText(QStringLiteral("Collection"), collections_, SaleTexts::ParseCollection, SaleCollection());
        sale.ProductType =
            parseText(QStringLiteral("ProductType"), products_, SaleTexts::ParseProductType, SaleProductType());
        sale.Site = parseText(QStringLiteral("Site"), sites_, SaleTexts::ParseSite, SaleSite());
        sale.Region = parseText(QStringLiteral("Region"), regions_, SaleTexts::ParseRegion, SaleRegion());
        sale.AssetType = parseText(QStringLiteral("AssetType"), types_, SaleTexts::ParseAssetType, AssetType());
        sale.Territory = parseText(QStringLiteral("Country"), territories_, SaleTexts::ParseTerritory, qint16(-1));
        return sale;
    }

    void ReportUnknownText(const QString& column, QStringView text, QStringView line) {
        if (!VL::IsFirstReportToBackend(AppEvent::UnknownSaleText, QString(column).append(text)))
            return;
        // Also report the bytes of the text, because different characters may look the same.
        const auto bytesOf = [](const QString& letters) {
            QStringList numbers;
            for (const char byte : letters.toUtf8())
                numbers << QString::number(quint8(byte));
            return numbers.join(',');
        };
        VL::ReportAppEvent(AppEvent::UnknownSaleText, nullptr,
                           QStringLiteral("%1: \"%2\" (%3), lowered (%4)\n%5\n%6")
                               .arg(column, text.toString(), bytesOf(text.toString()),
                                    bytesOf(text.toString().toLower()), line.toString().replace('\t', ','),
                                    headerLine_.toString().replace('\t', ',')));
    }

    const TSV_SaleHeader& header_;
    const QStringView headerLine_;
    /// The position of each contract in the list that ReadLine fills. The key consists of the contract's ID and the
    /// month, as the file spells them.
    QHash<std::pair<QStringView, QStringView>, size_t> contractIndexes_;
    ByText<SparseField<QString>> texts_;
    ByText<quint16> rates_;
    ByText<std::optional<SaleCollection>> collections_;
    ByText<std::optional<SaleProductType>> products_;
    ByText<std::optional<SaleSite>> sites_;
    ByText<std::optional<SaleRegion>> regions_;
    ByText<std::optional<AssetType>> types_;
    ByText<std::optional<qint16>> territories_;
};

[[noreturn]] void ThrowUnreadable(int line, const Exception& reason) {
    throw Exception(QString(Env::rsc(Phrase::LineUnreadable, line) % ' ' % reason.Message()).trimmed());
}

TSV_SaleHeader ReadHeader(const QString& path, QStringView line) {
    try {
        if (line.isEmpty())
            throw Exception(QString());
        return TSV_SaleHeader(line);
    } catch (const Exception& e) {
        VL::ReportAppEvent(AppEvent::StatementHeaderUnreadable, std::current_exception(),
                           QStringLiteral("%1, header: %2").arg(path, line.toString()));
        ThrowUnreadable(1, e);
    }
}

} // namespace

StatementFile::StatementFile(const QString& path) {
    ThrowIfSpecialFileOrInvalidName(path);
    text_ = Util::FileReadAllText(path);
    QStringView rest = text_;
    headerLine_ = ExtractLine(rest);
    const TSV_SaleHeader header = ReadHeader(path, headerLine_);
    SaleReader reader(header, headerLine_);
    const auto tabCount = headerLine_.trimmed().count(u'\t');
    const bool endsWithLineBreak = text_.endsWith(u'\n') || text_.endsWith(u'\r');
    // The user will look for this number in a spreadsheet, where the header is line 1.
    for (int number = 2; !rest.isEmpty(); ++number) {
        const QStringView line = ExtractLine(rest);
        // A damaged disk or an interrupted download may have lost a part of the file. Then a line contains null
        // characters, or the file ends in the middle of a sale.
        const bool isCutOff =
            rest.isEmpty() && !endsWithLineBreak && !line.trimmed().isEmpty() && line.count(u'\t') < tabCount;
        const bool isDamaged = isCutOff || line.contains(QChar::Null);
        // Skip lines without a sale. Spreadsheets also write rows in which all cells are empty.
        if (!isDamaged && (!line.contains(u'\t') || line.trimmed().isEmpty()))
            continue;
        try {
            if (isDamaged)
                throw Exception(Env::rsc(Phrase::FileIncomplete));
            reader.ReadLine(line, contracts);
        } catch (const Exception& e) {
            VL::ReportAppEvent(AppEvent::SaleUnreadable, std::current_exception(),
                               QStringLiteral("%1, line %2: %3").arg(path).arg(number).arg(line.left(10'000)));
            ThrowUnreadable(number, e);
        }
    }
    for (Contract& contract : contracts) {
        Money royalty;
        Money fee;
        for (const auto& sale : contract.sales) {
            royalty += sale->GrossRoyalty;
            fee += sale->LicenseFee;
        }
        contract.statement.Actual_GrossRoyalty = royalty.ToDecimal();
        contract.statement.Actual_LicenseFee = fee.ToDecimal();
        contract.statement.ItemCount = qint32(contract.sales.size());
        contract.statement.Status = StatementStatus::Imported;
        contract.statement.FileOrigPath = path;
    }
}

void StatementFile::WriteLines(const Contract& contract, const QString& path) const {
    QString text = headerLine_.toString();
    for (const QStringView line : contract.lines)
        text.append(u"\r\n").append(line);
    WriteFileAtomically(path, GZip(text.toUtf8()));
}

} // namespace Velmora
