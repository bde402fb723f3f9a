#pragma once

#include "previews/PreviewPaneVM.h"

namespace Velmora {

enum class AppEvent;

/// The preview pane of the sync section. It shows what the last sync has fetched.
class SyncPreviewVM final : public PreviewPaneVM {
public:
    /// The command of the link that opens the statistics section. ExecAction gets this text when the user clicks the
    /// link.
    static constexpr QStringView StatisticsAction = u"Statistics";

    explicit SyncPreviewVM(const Controls& controls);

private:
    void ConnectToChanges() override;
    Task<Html> CreateHTML() override;
    void ExecAction(const QString& action, const QString& argument) override;
    AppEvent GetPageFailureEvent() const override;
};

} // namespace Velmora
