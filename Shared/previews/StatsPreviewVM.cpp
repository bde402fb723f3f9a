/*
 * Connects the pane of statistics to the catalogue: it decides which changes rebuild the page and
 * passes the chosen types of sales on to the charts. The pages come from StatsPreview and the data
 * of the charts from SaleStats, and both cover all assets instead of a selection.
 */
#include "previews/StatsPreviewVM.h"

#include "agency/Sales.h"
#include "catalogue/Assets.h"
#include "grids/AssetGrid.h"
#include "operations/Macros.h"
#include "previews/PageActions.h"
#include "previews/SaleStats.h"
#include "previews/StatsPreview.h"
#include "settings/Admin.h"
#include "sync/Macro_Sync.h"

namespace Velmora {

StatsPreviewVM::StatsPreviewVM(const Controls& controls, ISegmentsMultiVM& typeSegments)
    : PreviewPaneVM(ViewSectionID::Stats, controls), typeSegments_(typeSegments), types_(typeSegments) {}

void StatsPreviewVM::OnLoad() {
    PreviewPaneVM::OnLoad();
    types_.SetIncludeRegular(true);
    types_.Load();
    types_.ModelToView();
}

void StatsPreviewVM::OnUnload() {
    PreviewPaneVM::OnUnload();
    types_.Unload();
}

void StatsPreviewVM::ConnectToChanges() {
    UpdateOn(typeSegments_.SelectionChanged);
    // The function returns true if the page has to be updated. A change without an item may
    // concern any asset, so it always counts.
    UpdateOn(Dbs::Assets().CollectionChanged, [this](const Assets::Change& change) {
        // The charts show only assets that have been sold. Ignore changes of all other assets, because an upload
        // changes many of them, one after the other.
        return Mode() != PreviewMode::StatsCharts || !change.item || change.item->Sales().LastDownloadedAt;
    });
    UpdateOn(Dbs::Sales().CollectionChanged);
    UpdateOn(Macros::Sync().StatusChanged);
    UpdateOn(Dbs::Admin().CredentialsChanged);
}

void StatsPreviewVM::OnModeChanged() {
    // The choice of types affects only the data from GetChartsString, so the other pages hide it.
    typeSegments_.SetVisible(Mode() == PreviewMode::StatsCharts);
}

Task<Html> StatsPreviewVM::CreateHTML() {
    return StatsPreview::AppendHTML(Mode());
}

Task<QByteArray> StatsPreviewVM::GetChartsString() {
    return SaleStats::Create(
        Section(),
        {.allAssets = true, .includeRegular = types_.IncludeRegular(), .includeConnect = types_.IncludeConnect()});
}

void StatsPreviewVM::ExecAction(const QString& action, const QString& argument) {
    // This pane has no selected assets, so the actions get an empty list.
    ExecPageAction<AssetGrid, AssetGridCommand>(action, argument, MakeSharedList<Asset>({}));
}

} // namespace Velmora
