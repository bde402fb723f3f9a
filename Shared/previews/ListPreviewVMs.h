#pragma once

#include "previews/PreviewVM.h"

namespace Velmora {

class Batch;
class Board;
class Brief;
class HistoryItem;
class Release;
class Review;
class Sale;
class Statement;
class Term;
enum class AppEvent;

/// The preview pane beside a list of records of type T. For each list, ListPreviewVMs.cpp defines which commands the
/// links in the pane can run, which sales the charts show, and which changes update the pane.
template <typename T>
class ListPreviewVM : public PreviewVM<T> {
public:
    explicit ListPreviewVM(const PreviewPaneVM::Controls& controls);

protected:
    Task<Html> CreateHTML() override;
    Task<QByteArray> GetChartsString() override;
    void ExecAction(const QString& action, const QString& argument) override;
    void ConnectToChanges() override;
    AppEvent GetPageFailureEvent() const override;
};

using BatchPreviewVM = ListPreviewVM<Batch>;
using BoardPreviewVM = ListPreviewVM<Board>;
using BriefPreviewVM = ListPreviewVM<Brief>;
using HistoryPreviewVM = ListPreviewVM<const HistoryItem>;
using ReleasePreviewVM = ListPreviewVM<Release>;
using ReviewPreviewVM = ListPreviewVM<Review>;
using SalePreviewVM = ListPreviewVM<Sale>;
using StatementPreviewVM = ListPreviewVM<Statement>;
using TermPreviewVM = ListPreviewVM<Term>;

} // namespace Velmora
