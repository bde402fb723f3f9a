#pragma once

#include "previews/PreviewPaneVM.h"
#include "viewmodels/ListFilterVM.h"

namespace Velmora {

/// The pane of the statistics section, which is about the whole catalogue.
class StatsPreviewVM final : public PreviewPaneVM {
public:
    /// `typeSegments` lets the user choose which kinds of sales the charts include.
    StatsPreviewVM(const Controls& controls, ISegmentsMultiVM& typeSegments);

private:
    void OnLoad() override;
    void OnUnload() override;
    void ConnectToChanges() override;
    void OnModeChanged() override;
    Task<Html> CreateHTML() override;
    Task<QByteArray> GetChartsString() override;
    void ExecAction(const QString& action, const QString& argument) override;

    ISegmentsMultiVM& typeSegments_;
    StatsSaleTypeVM types_;
};

} // namespace Velmora
