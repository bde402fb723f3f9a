/*
 * Shows a card for each kind of record that can be exported, with check boxes for the kind and its
 * groups of fields. The cards aren't in the form's design: MakeCards creates them from
 * ExportKind::All while the adapters are being constructed, and records the check boxes for the
 * tab order. The constructor therefore needs the adapters before it sets the tab order, and aligns
 * the columns of the cards only after the view-model has been loaded and filled.
 */
#include "dialogs/ExportFormController.h"

#include "controls/ButtonVM.h"
#include "controls/CheckBoxVM.h"
#include "controls/ContainerVMs.h"
#include "controls/DropDownVM.h"
#include "controls/ImageViewVM.h"
#include "controls/LabelVM.h"
#include "controls/SegmentsVMs.h"
#include "interface/ui_ExportForm.h"
#include "viewmodels/ExportFormVM.h"

#include <QPainter>

#include <deque>

namespace Velmora {

namespace {

constexpr int GroupsPerRow = 4;

/// Each kind of record has a card with check boxes. Column 0 has the check box for the whole kind, column 1 an icon,
/// and the other columns have check boxes for groups of fields.
constexpr int FirstGroupColumn = 2;

/// A card with a coloured background. Only kinds of records with groups of fields, such as assets, get this background.
class TintedCard final : public QWidget {
protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QColor(62, 178, 172));
        painter.setBrush(Theme::IsDark() ? QColor(33, 78, 78) : QColor(193, 238, 238));
        // The outline is one pixel wide and centred on the path. Moving the path inwards by half a
        // pixel keeps the outline inside the widget: in a card 100 pixels wide, it runs from 0.5
        // to 99.5.
        painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 5, 5);
    }
};

/// Reserves space for a widget while it is hidden, so that the others don't move when the user selects a kind of
/// record.
template <typename Widget>
Widget* RetainSizeWhenHidden(Widget* widget) {
    // sizePolicy returns a copy, so the changed policy must be set again.
    QSizePolicy policy = widget->sizePolicy();
    policy.setRetainSizeWhenHidden(true);
    widget->setSizePolicy(policy);
    return widget;
}

} // namespace

// `form` must remain the last member. Its initializer calls MakeCards, which uses `ui` and fills
// `cardLayouts`, `tabStops`, `checkBoxes` and `icons`, so all of these must be constructed before
// it.
struct ExportFormController::Adapters {
    Ui::ExportForm& ui;
    WindowVM window;
    LabelVM whatToExport{*ui.whatToExport}, formatLabel{*ui.formatLabel}, filesWritten{*ui.filesWritten};
    SegmentsSingleVM what{*ui.what};
    DropDownVM format{*ui.format};
    ProgressBarVM progress{*ui.progress};
    ButtonVM cancel{*ui.cancel}, ok{*ui.ok};
    std::vector<QGridLayout*> cardLayouts;
    QWidgetList tabStops;
    // The view-model gets pointers to these elements. A deque leaves its elements where they are
    // when more are appended at the end, whereas a vector could move them and make the pointers
    // invalid.
    std::deque<CheckBoxVM> checkBoxes;
    std::deque<ImageViewVM> icons;
    ExportFormVM form{{.window = window,
                       .whatToExport = whatToExport,
                       .what = what,
                       .kinds = MakeCards(),
                       .formatLabel = formatLabel,
                       .format = format,
                       .filesWritten = filesWritten,
                       .progress = progress,
                       .cancel = cancel,
                       .ok = ok}};

    Adapters(Ui::ExportForm& widgets, QDialog& dialog) : ui(widgets), window(dialog) {}

    // Adds the box to the card that was created last, so MakeCards must append the card's layout
    // before it calls this. The layout gives the box its parent. The order of the calls becomes
    // the tab order.
    CheckBoxVM* AddCheckBox(const QString& name, int row, int column) {
        auto* box = RetainSizeWhenHidden(new QCheckBox);
        box->setObjectName(name);
        cardLayouts.back()->addWidget(box, row, column);
        tabStops << box;
        return &checkBoxes.emplace_back(*box);
    }

    ImageViewVM* AddIcon(const ExportKind& kind) {
        auto* icon = RetainSizeWhenHidden(new NSImageView);
        icon->setFixedSize(20, 20);
        // The image usually has the same name as the kind. Terms are the exception and use the
        // image for keywords.
        icon->SetImage(NSImage::Named(kind.Type == ExportType::Terms ? "Keywords" : kind.UntranslatedName,
                                      NSImage::Color::Accent));
        cardLayouts.back()->addWidget(icon, 0, 1);
        return &icons.emplace_back(*icon);
    }

    std::vector<ExportFormVM::KindControls> MakeCards() {
        std::vector<ExportFormVM::KindControls> kinds;
        for (const ExportKind& kind : ExportKind::All()) {
            auto* card = kind.Groups.empty() ? new QWidget : new TintedCard;
            ui.kinds->addWidget(card);
            auto* grid = cardLayouts.emplace_back(new QGridLayout(card));
            grid->setContentsMargins(12, Theme::Spacing, 12, Theme::Spacing);
            grid->setHorizontalSpacing(12);
            grid->setVerticalSpacing(Theme::GridUnit);
            // The empty column after the last group, 2 + 4 = 6, takes all the spare width, so the
            // check boxes stay together on the left.
            grid->setColumnStretch(FirstGroupColumn + GroupsPerRow, 1);
            // This reference is valid only until the next element is added to `kinds`, so it must
            // not be used beyond this pass of the loop.
            auto& controls = kinds.emplace_back(&kind, AddCheckBox(kind.UntranslatedName, 0, 0));
            // The last tab stop is the box for the whole kind, which was added just above. Adding
            // a group's box first would make that one bold instead.
            tabStops.back()->setFont(Theme::Font(Theme::TextStyle::Strong));
            if (!kind.Groups.empty())
                controls.icon = AddIcon(kind);
            // Fills the rows from left to right, four groups in each. For example, index 5 goes to
            // row 5 / 4 = 1 and column 2 + 5 % 4 = 3.
            for (int index = 0; const auto& group : kind.Groups) {
                controls.groups.push_back(AddCheckBox("group" + QString::number(group.Bit), index / GroupsPerRow,
                                                      FirstGroupColumn + index % GroupsPerRow));
                ++index;
            }
        }
        return kinds;
    }

    /// Gives each column the same width in all cards. The check boxes must already have their texts.
    void AlignColumns() const {
        for (int column = 0; column < FirstGroupColumn + GroupsPerRow; ++column) {
            int width = 0;
            for (const auto* grid : cardLayouts)
                for (int row = 0; row < grid->rowCount(); ++row)
                    if (const auto* item = grid->itemAtPosition(row, column))
                        width = std::max(width, item->sizeHint().width());
            for (auto* grid : cardLayouts)
                grid->setColumnMinimumWidth(column, width);
        }
    }
};

ExportFormController::ExportFormController(const ExportItems& items, QWidget* parent)
    : DialogController(parent), ui_(std::make_unique<Ui::ExportForm>()) {
    ui_->setupUi(&Window());
    FitToContent();
    ui_->what->SetSegmentCount(2);
    adapters_ = std::make_unique<Adapters>(*ui_, Window());
    // The boxes in `tabStops` exist only now that the adapters have been constructed.
    SetTabOrder(QWidgetList{ui_->what} + adapters_->tabStops + QWidgetList{ui_->format, ui_->cancel, ui_->ok});
    SetCancelButton(*ui_->cancel);
    CloseOn(adapters_->form.Done);
    adapters_->form.Load();
    adapters_->form.ModelToView(items);
    adapters_->AlignColumns();
    ui_->ok->setFocus();
}

ExportFormController::~ExportFormController() = default;

} // namespace Velmora
