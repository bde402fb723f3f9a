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

/// The form that edits the selected assets. It shows how many they are, their pictures, and three panes: general
/// fields, keywords and releases. The host, which is the window or pane around the form, loads the view-model and
/// passes it the assets and the value of the size slider.
class AssetForm final : public QWidget {
public:
    enum class Arrangement {
        /// For the main window, beside the asset list: the pictures are at the top, and each pane is on a tab.
        Tabs,
        /// For the editor window: each pane is a column.
        SideBySide,
    };

    explicit AssetForm(Arrangement arrangement, QWidget* parent = nullptr);
    /// Stores what the user has typed in the fields.
    ~AssetForm() override;

    AssetsFormVM& ViewModel();

    /// Returns the row that shows how many assets are selected. With Arrangement::SideBySide, the host must insert it
    /// into its own layout.
    QWidget& CountsRow() { return *countsRow_; }

    /// Moves the keyboard focus to the title and the cursor to the end of its text.
    void FocusTitle();

    /// Opens the tab of a pane and moves the keyboard focus into the pane: 0 general fields, 1 keywords, 2 releases.
    void SetEditMode(int mode);

    /// The shortcuts that open the tabs, in the order of the tabs. The form only shows them in tooltips. The window or
    /// pane around the form handles them.
    static constexpr QKeyCombination TabKeys[] = {
        QKeyCombination(Qt::ALT, Qt::Key_G), QKeyCombination(Qt::ALT, Qt::Key_K), QKeyCombination(Qt::ALT, Qt::Key_R)};

    /// Shows suggested keywords for the picture and for the text in the keyword field. If this field is empty, the
    /// title is used instead.
    void ShowKeywordSuggestions();

    /// Shows or hides the column of releases. Call this function only with Arrangement::SideBySide.
    void SetReleasesVisible(bool visible);

    /// True if the user has dragged the divider of the releases to the edge of the window, which hides the releases.
    bool AreReleasesCollapsed() const { return areReleasesCollapsed_; }

    /// Raised when the user drags a divider between the columns.
    Event<> DividerMoved;

protected:
    /// Sees all events of the program before their widgets do.
    ///
    /// Swallows clicks and all keys but Tab in the form while it still shows the previously selected assets, because
    /// they would change the wrong assets. This happens for a moment after the user has selected more than 500 assets,
    /// or has opened another tab with such a selection. ARCHITECTURE.md lists the other places that may swallow a
    /// click.
    ///
    /// Also moves the keyboard focus when a field is locked or unlocked, and adjusts the widths of the columns.
    bool eventFilter(QObject* watched, QEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    void hideEvent(QHideEvent* event) override;

private:
    struct Adapters;

    QWidget* ArrangePanesOnTabs();
    QWidget* ArrangePanesSideBySide();
    QWidget* WrapWithHeading(QWidget* pane);
    void DistributeWidth();
    /// True for a locked field of this form, and for a button that can be focused only with Tab.
    bool GetsNoFocusByClick(const QObject* receiver) const;
    /// True if input into this widget would change the previously selected assets, because the form doesn't show the
    /// new ones yet.
    bool IsInputBlocked(const QObject* receiver);
    /// Moves the keyboard focus to a field. If the field is locked or hidden, the widget from
    /// FindWidgetToFocusInsteadOf gets the focus until the field can have it.
    void FocusField(QWidget& field);
    /// Returns the widget that gets the focus in place of a locked or hidden field. While the selected assets are
    /// locked, this is a list or text in the same pane, which the user can still scroll. Otherwise, or if the pane is
    /// hidden, it is the form itself.
    QWidget& FindWidgetToFocusInsteadOf(const QWidget& field);

    QWidget* countsRow_;
    /// Shows AssetsFormVM::Message.
    NSLabel* message_;
    AssetThumbnails* thumbnails_;
    AssetGeneralPane* generalPane_;
    AssetKeywordPane* keywordPane_;
    AssetReleasePane* releasePane_;
    QTabWidget* tabs_ = nullptr;
    QSplitter* columns_ = nullptr;
    /// The field of this form that the user is editing. It stays the same while the focus is in another program, a
    /// dialog or a drop-down list, since the user may return to the field.
    const QWidget* focusedField_ = nullptr;
    /// The locked or hidden field that gets the focus back as soon as possible. Null if there is none, or if the user
    /// has moved the focus since.
    QPointer<QWidget> fieldToRefocus_;
    /// The widget that has the focus in place of fieldToRefocus_.
    QPointer<QWidget> focusSubstitute_;
    /// The widths that the user has chosen for the three columns. In a narrow window, the columns are narrower.
    QList<int> userColumnWidths_{404, 580, 334};
    /// The widths before the user began to drag the divider of the releases. If the drag hides the releases, these
    /// widths are restored. Otherwise the releases would be very narrow when they appear again.
    QList<int> widthsBeforeDrag_ = userColumnWidths_;
    bool areReleasesCollapsed_ = false;
    std::unique_ptr<Adapters> adapters_;
};

} // namespace Velmora
