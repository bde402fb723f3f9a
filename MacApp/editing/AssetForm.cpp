#include "editing/AssetForm.h"

#include "appkit/Guard.h"
#include "appkit/NSVLSplitView.h"
#include "controls/ButtonVM.h"
#include "controls/ContainerVMs.h"
#include "controls/LabelVM.h"
#include "editing/AssetGeneralPane.h"
#include "editing/AssetKeywordPane.h"
#include "editing/AssetReleasePane.h"
#include "editing/AssetThumbnails.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "undo/UndoHandler.h"

#include <QApplication>
#include <QBoxLayout>
#include <QHideEvent>
#include <QKeyEvent>
#include <QStyleOptionButton>
#include <QTabBar>

#include <deque>

namespace Velmora {

namespace {

struct CountedType {
    AssetType type;
    Phrase name;
    const char* objectName;
    const char* icon;
};

constexpr CountedType CountedTypes[] = {
    {AssetType::Photo, Phrase::Photo, "creativeImageCount", "TypeCreativeStill"},
    {AssetType::EditorialPhoto, Phrase::EditorialPhoto, "editorialImageCount", "TypeEditorialStill"},
    {AssetType::Video, Phrase::Video, "creativeVideoCount", "TypeCreativeVideo"},
    {AssetType::EditorialVideo, Phrase::EditorialVideo, "editorialVideoCount", "TypeEditorialVideo"},
    {AssetType::Illustration, Phrase::Illustration, "creativeIllustrationCount", "TypeCreativeIllustration"},
};

/// A label with an icon and a tooltip. It is a button that ignores clicks and doesn't change its look under the mouse.
class CountLabel final : public NSButton {
public:
    CountLabel() {
        setFlat(true);
        setFocusPolicy(Qt::NoFocus);
    }

protected:
    void mousePressEvent(QMouseEvent* event) override { event->ignore(); }

    void mouseDoubleClickEvent(QMouseEvent* event) override { event->ignore(); }

    void initStyleOption(QStyleOptionButton* option) const override {
        NSButton::initStyleOption(option);
        option->state.setFlag(QStyle::State_MouseOver, false);
    }
};

template <typename Widget>
Widget* SetObjectName(Widget* widget, const char* name) {
    widget->setObjectName(QString::fromLatin1(name));
    return widget;
}

template <typename Layout>
Layout* MakeTightLayout(QWidget* owner, int spacing = 0) {
    auto* layout = new Layout(owner);
    layout->setContentsMargins({});
    layout->setSpacing(spacing);
    return layout;
}

QSplitter* MakePictureSplitter(QWidget* pictures, QWidget* rest, const char* autosaveName, double pictureShare) {
    auto* splitter = SetObjectName(new NSVLSplitView, "editSplitter");
    splitter->setOrientation(Qt::Vertical);
    splitter->addWidget(pictures);
    splitter->addWidget(rest);
    splitter->SetMinSizes(100, 260);
    splitter->SetAutosaveName(QString::fromLatin1(autosaveName), pictureShare);
    return splitter;
}

} // namespace

struct AssetForm::Adapters {
    ButtonVM& AddCountLabel(QWidget& row, const char* name) {
        auto* button = SetObjectName(new CountLabel, name);
        row.layout()->addWidget(button);
        return counts.emplace_back(*button);
    }

    std::deque<ButtonVM> counts;
    std::deque<LabelVM> labels;
    /// The titles of the three panes. They are on the tabs, or above the columns.
    std::vector<std::unique_ptr<ILabelVM>> headings;
    std::optional<PagesVM> formOrEmpty;
    std::optional<TabContainerVM> tabs;
    std::optional<AssetsFormVM> form;
    Connection onFontSize;
};

AssetForm::AssetForm(Arrangement arrangement, QWidget* parent)
    : QWidget(parent),
      countsRow_(new QWidget(this)),
      message_(SetObjectName(new NSLabel, "message")),
      thumbnails_(SetObjectName(new AssetThumbnails, "thumbnails")),
      generalPane_(SetObjectName(new AssetGeneralPane, "generalPane")),
      keywordPane_(SetObjectName(new AssetKeywordPane(arrangement == Arrangement::Tabs ? "AssetForm" : "AssetsWindow"),
                                 "keywordPane")),
      releasePane_(new AssetReleasePane(arrangement == Arrangement::Tabs ? ViewSectionID::AssetListReleases
                                                                         : ViewSectionID::AssetsWindowReleases)),
      adapters_(std::make_unique<Adapters>()) {
    auto* selectedCount = SetObjectName(new NSLabel, "selectedFileCount");
    auto* countsRow = MakeTightLayout<QHBoxLayout>(countsRow_, Theme::GridUnit);
    countsRow->addWidget(selectedCount);
    std::vector<AssetsFormVM::Counter> counters;
    for (const CountedType& countedType : CountedTypes) {
        ButtonVM& button = adapters_->AddCountLabel(*countsRow_, countedType.objectName);
        button.SetName(QString::fromLatin1(countedType.icon));
        counters.push_back({countedType.type, countedType.name, button});
    }
    ButtonVM& notEditable = adapters_->AddCountLabel(*countsRow_, "notShownCount");
    message_->SetSecondary(true);
    message_->setWordWrap(true);
    // Even if the reviewers have written a long comment, leave enough space for the form.
    message_->setMaximumHeight(8 * message_->fontMetrics().lineSpacing());
    message_->hide();
    countsRow->addStretch();

    auto* help = SetObjectName(new NSLabel, "noSelectHelpText");
    help->setAlignment(Qt::AlignCenter);
    help->setWordWrap(true);
    help->SetSecondary(true);
    auto* pages = SetObjectName(new QStackedWidget, "formOrEmpty");
    pages->addWidget(help);
    pages->addWidget(arrangement == Arrangement::Tabs ? ArrangePanesOnTabs() : ArrangePanesSideBySide());
    MakeTightLayout<QVBoxLayout>(this)->addWidget(pages);

    SliderHandlerVM& sliderHandler = thumbnails_->SliderHandler();
    adapters_->form.emplace(AssetsFormVM::Controls{.formOrEmpty = adapters_->formOrEmpty.emplace(*pages),
                                                   .noSelectHelpText = adapters_->labels.emplace_back(*help),
                                                   .selectedCount = adapters_->labels.emplace_back(*selectedCount),
                                                   .counters = counters,
                                                   .notEditableCount = notEditable,
                                                   .message = adapters_->labels.emplace_back(*message_),
                                                   .thumbSelector = thumbnails_->PageSelector(),
                                                   .thumbnail = thumbnails_->Thumbnail(),
                                                   .thumbWall = thumbnails_->Wall(),
                                                   .sliderHandler = sliderHandler,
                                                   .tabContainer = tabs_ ? &adapters_->tabs.emplace(*tabs_) : nullptr,
                                                   .generalLabel = *adapters_->headings[0],
                                                   .keywordsLabel = *adapters_->headings[1],
                                                   .releasesLabel = *adapters_->headings[2],
                                                   .generalPane = generalPane_->ViewModel(),
                                                   .keywordPane = keywordPane_->ViewModel(),
                                                   .releasePane = releasePane_->ViewModel()});
    const auto applyFontSizes = [this, &sliderHandler] {
        keywordPane_->SetFontSize(sliderHandler.FontSize());
        generalPane_->SetDescriptionFontSize(sliderHandler.SmallFontSize());
        if (tabs_) {
            QFont font = Theme::Font();
            font.setPixelSize(sliderHandler.FontSize() < 13 ? 11 : sliderHandler.FontSize() < 16 ? 13 : 15);
            tabs_->tabBar()->setFont(font);
        }
    };
    adapters_->onFontSize = sliderHandler.FontSizeChanged.connect(applyFontSizes);
    applyFontSizes();
    connect(qApp, &QApplication::focusChanged, this, [this](const QWidget*, const QWidget* newFocus) {
        // The user has switched to another program, has opened a drop-down list, or has returned to the same field. The
        // text in the field may not be finished, so don't store it yet.
        if (!newFocus || newFocus->window()->windowType() == Qt::Popup || newFocus == focusedField_)
            return;
        // A dialog may open by itself while the user is typing, and the focus returns to the field afterwards. So store
        // the text, but let the user continue the same edit.
        if (newFocus->window()->isModal())
            return RunCatchingExceptions([] { Dbs::UndoHandler().CommitRequested(); });
        if (std::exchange(focusedField_, isAncestorOf(newFocus) ? newFocus : nullptr))
            RunCatchingExceptions([] { Dbs::UndoHandler().CommitTypedTextAndEndEdit(); });
    });
    qApp->installEventFilter(this);
}

AssetForm::~AssetForm() {
    // The fields lose the focus while they are destroyed, so nothing may react to focusChanged any more.
    qApp->disconnect(this);
    ViewModel().Unload();
    // Whenever a tab is destroyed, the tab widget signals that another one is now selected. By then, the adapter that
    // listens to it no longer exists, so block these signals.
    if (tabs_)
        tabs_->blockSignals(true);
}

void AssetForm::hideEvent(QHideEvent* event) {
    // A spontaneous event means that the window was minimized. The user may continue typing when the window returns.
    if (!event->spontaneous())
        RunCatchingExceptions([this] { ViewModel().CommitTypedText(); });
    QWidget::hideEvent(event);
}

AssetsFormVM& AssetForm::ViewModel() {
    return *adapters_->form;
}

QWidget* AssetForm::ArrangePanesOnTabs() {
    tabs_ = SetObjectName(new QTabWidget, "tabPanel");
    tabs_->setDocumentMode(true);
    for (QWidget* pane : std::initializer_list<QWidget*>{generalPane_, keywordPane_, releasePane_}) {
        const int tab = tabs_->addTab(pane, {});
        adapters_->headings.push_back(std::make_unique<TabViewItemVM>(*tabs_, *pane, TabKeys[tab]));
    }
    auto* splitter = MakePictureSplitter(thumbnails_, tabs_, "AssetFormPictures", 0.25);
    countsRow_->setContentsMargins(12, Theme::GridUnit, 12, 0);
    countsRow_->setFixedHeight(Theme::ControlHeight + Theme::GridUnit);
    message_->setContentsMargins(12, 0, 12, Theme::Spacing);
    auto* page = new QWidget;
    auto* column = MakeTightLayout<QVBoxLayout>(page);
    column->addWidget(countsRow_);
    column->addWidget(message_);
    column->addWidget(splitter);
    return page;
}

QWidget* AssetForm::ArrangePanesSideBySide() {
    auto* firstColumn = MakePictureSplitter(thumbnails_, WrapWithHeading(generalPane_), "AssetsWindowPictures", 0.38);
    firstColumn->setMinimumWidth(300);
    columns_ = SetObjectName(new QSplitter, "mainSplitter");
    columns_->setChildrenCollapsible(false);
    columns_->addWidget(firstColumn);
    columns_->addWidget(WrapWithHeading(keywordPane_));
    columns_->addWidget(WrapWithHeading(releasePane_));
    columns_->setCollapsible(2, true);
    ConnectCatchingExceptions(columns_, &QSplitter::splitterMoved, this, [this] {
        const auto widths = columns_->sizes();
        const bool isCollapsed = widths[2] == 0;
        areReleasesCollapsed_ = isCollapsed && !columns_->widget(2)->isHidden();
        userColumnWidths_ = {widths[0], widths[1], isCollapsed ? userColumnWidths_[2] : widths[2]};
        DividerMoved();
    });
    message_->setContentsMargins(Theme::Margin, Theme::Spacing, Theme::Margin, Theme::Spacing);
    auto* page = new QWidget;
    auto* column = MakeTightLayout<QVBoxLayout>(page);
    column->addWidget(message_);
    column->addWidget(columns_, 1);
    return page;
}

QWidget* AssetForm::WrapWithHeading(QWidget* pane) {
    auto* heading = new NSLabel(Theme::TextStyle::Heading);
    heading->setContentsMargins(pane == generalPane_ ? Theme::Margin : 12, 12, 12, 0);
    adapters_->headings.push_back(std::make_unique<LabelVM>(*heading));
    auto* wrapper = new QWidget;
    auto* layout = MakeTightLayout<QVBoxLayout>(wrapper);
    layout->addWidget(heading);
    layout->addWidget(pane, 1);
    return wrapper;
}

bool AssetForm::eventFilter(QObject* watched, QEvent* event) {
    const bool isReleasesDivider = columns_ && watched == columns_->handle(2);
    switch (event->type()) {
    case QEvent::Resize:
        if (columns_ && watched == columns_)
            DistributeWidth();
        return false;
    case QEvent::EnabledChange:
    case QEvent::Show:
        if (watched == fieldToRefocus_ && window()->focusWidget() == focusSubstitute_)
            FocusField(*fieldToRefocus_);
        return false;
    case QEvent::MouseButtonRelease:
        if (isReleasesDivider && areReleasesCollapsed_)
            userColumnWidths_ = widthsBeforeDrag_;
        return false;
    case QEvent::KeyPress: {
        // After the user has selected other assets, the form may still show the previous ones for a moment. Meanwhile,
        // swallow all keys except Tab, because they would edit the wrong assets. Don't move the focus to the asset list
        // instead: there, Backspace deletes the selected assets.
        if (!IsOneOf(Qt::Key(static_cast<QKeyEvent*>(event)->key()), {Qt::Key_Tab, Qt::Key_Backtab}))
            return IsInputBlocked(watched);
        fieldToRefocus_ = nullptr;
        return false;
    }
    case QEvent::MouseButtonPress: {
        if (isReleasesDivider)
            widthsBeforeDrag_ = userColumnWidths_;
        // While a field is locked, another widget has the focus, and the field gets it back when it is unlocked. But if
        // the user clicks that other widget, let it keep the focus.
        if (focusSubstitute_ != this && (watched == focusSubstitute_ || watched->parent() == focusSubstitute_))
            fieldToRefocus_ = nullptr;
        // If the clicked control doesn't take the focus, focus the form itself. If the focus stayed in the asset list,
        // the next Backspace would delete the selected assets.
        const bool isSwallowed = IsInputBlocked(watched);
        if ((isSwallowed || GetsNoFocusByClick(watched)) && !isAncestorOf(QApplication::focusWidget()))
            setFocus(Qt::MouseFocusReason);
        return isSwallowed;
    }
    case QEvent::MouseButtonDblClick:
    case QEvent::ContextMenu:
    case QEvent::InputMethod:
        return IsInputBlocked(watched);
    default:
        return false;
    }
}

/// Qt calls this function when the user presses Tab, but also when the focused field is disabled or hidden because the
/// form now shows a locked asset. In the second case, Qt would focus the next field, and the user would go on typing
/// there. So FocusField focuses a widget in which keys change nothing, until the field can have the focus back.
bool AssetForm::focusNextPrevChild(bool next) {
    QWidget* field = window()->focusWidget();
    if (!field || field == this || !isVisible() || !isAncestorOf(field) || (field->isEnabled() && field->isVisible()))
        return QWidget::focusNextPrevChild(next);
    FocusField(*field);
    return true;
}

void AssetForm::FocusField(QWidget& field) {
    const bool isLocked = !field.isEnabled() || !field.isVisibleTo(window());
    fieldToRefocus_ = isLocked ? &field : nullptr;
    focusSubstitute_ = isLocked ? &FindWidgetToFocusInsteadOf(field) : nullptr;
    // If no asset is selected, the form itself gets the focus, and screen readers read this help text.
    const auto& help = *findChild<QLabel*>(QStringLiteral("noSelectHelpText"));
    setAccessibleName(help.isVisibleTo(this) ? help.text() : QString());
    (isLocked ? *focusSubstitute_ : field).setFocus(Qt::OtherFocusReason);
}

QWidget& AssetForm::FindWidgetToFocusInsteadOf(const QWidget& field) {
    const char* name = keywordPane_->isAncestorOf(&field)   ? "termPanel"
                       : releasePane_->isAncestorOf(&field) ? "releaseGrid"
                                                            : "description";
    auto& part = *findChild<QWidget*>(QString::fromLatin1(name));
    return ViewModel().IsLocked() && part.isVisibleTo(window()) ? part : *this;
}

bool AssetForm::GetsNoFocusByClick(const QObject* receiver) const {
    const auto* control = qobject_cast<const QWidget*>(receiver);
    if (!control || !isAncestorOf(control))
        return false;
    const bool isLockedField = !control->isEnabled() && (control->focusPolicy() & Qt::ClickFocus);
    return isLockedField || (control->focusPolicy() == Qt::TabFocus && qobject_cast<const QAbstractButton*>(control));
}

bool AssetForm::IsInputBlocked(const QObject* receiver) {
    if (!receiver->isWidgetType() || !ViewModel().IsLoadingSelectedAssets())
        return false;
    const auto contains = [receiver = static_cast<const QWidget*>(receiver)](const QWidget* part) {
        return part->isAncestorOf(receiver);
    };
    return contains(thumbnails_) || contains(generalPane_) || contains(keywordPane_) || contains(releasePane_);
}

/// Sets the widths of the columns. If the window is too narrow, the releases get narrower first. The two other columns
/// share the rest.
void AssetForm::DistributeWidth() {
    const QWidget& releases = *columns_->widget(2);
    const int preferredWidth = userColumnWidths_[0] + userColumnWidths_[1];
    const int availableWidth = columns_->width() - 2 * columns_->handleWidth();
    const int releasesWidth = releases.isHidden() || areReleasesCollapsed_
                                  ? 0
                                  : std::max(releases.minimumSizeHint().width(),
                                             std::min(userColumnWidths_[2], availableWidth - preferredWidth));
    const int firstWidth = (availableWidth - releasesWidth) * userColumnWidths_[0] / preferredWidth;
    columns_->setSizes({firstWidth, availableWidth - releasesWidth - firstWidth, releasesWidth});
}

void AssetForm::SetReleasesVisible(bool visible) {
    areReleasesCollapsed_ = false;
    columns_->widget(2)->setVisible(visible);
    DistributeWidth();
}

void AssetForm::FocusTitle() {
    generalPane_->ShowTitleFieldWithCursorAtEnd();
    FocusField(generalPane_->TitleField());
}

void AssetForm::SetEditMode(int mode) {
    if (tabs_)
        tabs_->setCurrentIndex(mode);
    if (mode == 0)
        return FocusTitle();
    FocusField(mode == 1 ? keywordPane_->Field() : releasePane_->List());
}

void AssetForm::ShowKeywordSuggestions() {
    keywordPane_->ViewModel().ActivateRefineType(KeywordRefineType::Suggestions);
}

} // namespace Velmora
