#include "export/ExportKinds.h"

#include "agency/Sales.h"
#include "base/Failure.h"
#include "catalogue/Term.h"
#include "export/ExportFile.h"
#include "operations/Macro_AggregateTermSales.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"

namespace Velmora {

class Activity;

namespace {

template <typename T>
Task<bool> WriteItems(QString path, ExportItems items) {
    return WriteExportFile<T>(path, items.As<T>());
}

/// Writes terms with their sales. The program calculates these sales only when they are needed, so this function does
/// it first.
Task<bool> WriteTerms(QString path, ExportItems items) {
    co_await Macros::AggregateTermSales().AggregateAsync();
    if (const auto failure = Macros::AggregateTermSales().LastFailure()) {
        Env::Platform().ShowAlertDialog(Env::rsc(Phrase::ExportNotWritten, path, GetUserReason(failure)),
                                        AlertStyle::Warning);
        co_return false;
    }
    if (items.As<Term>() || !Dbs::Admin().ActiveBatch())
        co_return co_await WriteItems<Term>(path, std::move(items));
    // The user has limited the lists to one batch, so only the sales of this batch have been calculated. But a file of
    // all terms must contain the sales of all batches.
    co_return co_await WriteExportFile<Term>(path, MakeSharedList(co_await Dbs::Sales().AddUpSalesPerVocabularyTerm()));
}

/// Writes all activities. Ignores the records that the user has selected in a list, because no list shows activities.
Task<bool> WriteActivities(QString path, ExportItems) {
    return WriteExportFile<Activity>(path);
}

} // namespace

const std::vector<ExportKind>& ExportKind::All() {
    using P = Phrase;
    // clang-format off
    static const std::vector<ExportKind> all = {
        {ExportType::Assets, P::AssetsSection, "Assets", 39,
         {{0, P::General}, {1, P::ExportCollections}, {2, P::ExportLinks}, {3, P::ExportSizes}, {4, P::Video},
          {5, P::ExportEmbedded}, {6, P::Statistics}, {7, P::ExportMoreStatistics}, {8, P::ReleasesSection},
          {9, P::Keywords}},
         WriteItems<Asset>},
        {ExportType::Releases, P::ReleasesSection, "Releases", 40,
         {{10, P::General}, {11, P::ExportLinks}},
         WriteItems<Release>},
        {ExportType::Batches, P::Batches, "Batches", 41,
         {{12, P::General}, {13, P::ExportLinks}, {14, P::Statistics}, {15, P::ExportMoreStatistics}},
         WriteItems<Batch>},
        {ExportType::Terms, P::Keywords, "Terms", 42,
         {{16, P::General}, {17, P::Statistics}, {18, P::ExportMoreStatistics}},
         WriteTerms},
        {ExportType::Boards, P::Boards, "Boards", 43,
         {{19, P::General}, {20, P::Statistics}, {21, P::ExportMoreStatistics}},
         WriteItems<Board>},
        {ExportType::Statements, P::Statements, "Statements", 44,
         {{22, P::General}, {23, P::Statistics}, {24, P::ExportMoreStatistics}},
         WriteItems<Statement>},
        {ExportType::Sales, P::Sales, "Sales", 45,
         {{25, P::General}, {26, P::ExportLinks}},
         WriteItems<Sale>},
        {ExportType::Activities, P::RecentActivity, "Activities", 48, {}, WriteActivities},
    };
    // clang-format on
    return all;
}

} // namespace Velmora
