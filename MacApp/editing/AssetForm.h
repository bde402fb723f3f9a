#pragma once

#include "editing/AssetsFormVM.h"

#include <QPointer>
#include <QWidget>

class QSplitter;
class QTabWidget;

namespace Velmora {

class AssetGeneralPane;
class AssetKeywordPane;
class AssetReleasePane;
class AssetThumbnails;
class NSLabel;

/// The whole form that edits assets: their count, their pictures and its three panes. Its host loads the view-model and
/// gives it the assets and the value of its size slider.
class AssetForm final : public QWidget {
public:
    enum class Arrangement {
        /// Beside the asset list: the pictures above, the panes on tabs.
        Tabs,
        /// In a window of its own.
        SideBySide,
    };

    explicit AssetForm(Arrangement arrangement, QWidget* parent = nullptr);
    /// Stores what was typed last.
    ~AssetForm() override;

    AssetsFormVM& ViewModel();

    /// The row of counts. Side by side, the host gives it a place.
    QWidget& CountsRow() { return *countsRow_; }

    /// Gives the title the keyboard, to type on at its end.
    void FocusTitle();

    /// Brings a pane to the front and moves the focus into it: 0 general, 1 keywords, 2 releases.
    void SetEditMode(int mode);

    /// The keys that open the tabs, in their order. The host of the form makes them work.
    static constexpr QKeyCombination TabKeys[] = {
        QKeyCombination(Qt::ALT, Qt::Key_G), QKeyCombination(Qt::ALT, Qt::Key_K), QKeyCombination(Qt::ALT, Qt::Key_R)};

    /// Suggests keywords for what is typed in the keyword field, or else for the title.
    void ShowSuggestions();

    /// Only side by side.
    void SetReleasesVisible(bool visible);

    /// The user has pushed their divider to the edge.
    bool AreReleasesCollapsed() const { return areReleasesCollapsed_; }

    Event<> DividerMoved;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    void hideEvent(QHideEvent* event) override;

private:
    struct Adapters;

    QWidget* ArrangeOnTabs();
    QWidget* ArrangeSideBySide();
    QWidget* WrapWithHeading(QWidget* pane);
    void DistributeWidth();
    /// True for a locked field of this form, and for a button that can be focused only with Tab.
    bool GetsNoFocusByClick(const QObject* receiver) const;
    /// Whether an entry in this widget would go to assets that are no longer the selected ones.
    bool MayEditPreviousAssets(const QObject* receiver);
    /// Gives a field the focus. While it is locked or hidden, a stand-in has the focus, and the field gets it later.
    void FocusField(QWidget& field);
    /// Returns what can be read beside a field of a locked asset, or the form itself if there is nothing.
    QWidget& FindSubstitute(const QWidget& field);

    QWidget* countsRow_;
    NSLabel* whyLocked_;
    AssetThumbnails* thumbnails_;
    AssetGeneralPane* generalPane_;
    AssetKeywordPane* keywordPane_;
    AssetReleasePane* releasePane_;
    QTabWidget* tabs_ = nullptr;
    QSplitter* columns_ = nullptr;
    /// Of its fields, the one that the keyboard hasn't left for another place in the program.
    const QWidget* focusedField_ = nullptr;
    /// Had the focus until an asset was shown for which it is locked or hidden. Null once it has the focus again, or
    /// the user has pressed Tab.
    QPointer<QWidget> fieldToRefocus_;
    /// Has the focus in place of the locked field.
    QPointer<QWidget> focusSubstitute_;
    /// As the user left the three columns.
    QList<int> userColumnWidths_{404, 580, 334};
    /// Releases that are pushed shut get narrow on the way, and must not come back so.
    QList<int> widthsBeforeDrag_ = userColumnWidths_;
    bool areReleasesCollapsed_ = false;
    std::unique_ptr<Adapters> adapters_;
};

} // namespace Velmora
