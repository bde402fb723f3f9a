#include "editing/AssetGeneralPane.h"

#include "appkit/NSComboBox.h"
#include "appkit/NSLabel.h"
#include "appkit/NSPopUpButton.h"
#include "appkit/NSVLImageView.h"
#include "appkit/Theme.h"
#include "catalogue/Country.h"
#include "controls/CheckBoxVM.h"
#include "controls/ComboBoxVM.h"
#include "controls/DateVMs.h"
#include "controls/DropDownVM.h"
#include "controls/FieldStatusVM.h"
#include "controls/LabelVM.h"
#include "controls/TextViewVM.h"
#include "interface/ui_AssetGeneralPane.h"
#include "shell/WindowShortcuts.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QScrollBar>

namespace Velmora {

namespace {

/// If the pane is at least this wide, it shows two fields side by side.
constexpr int MinTwoColumnWidth = 400;

} // namespace

/// Creates the controls of all fields, and the adapters that connect them with the view-model.
struct AssetGeneralPane::Adapters {
    using Row = AssetsGeneralPaneVM::Row;

    explicit Adapters(Ui::AssetGeneralPane& ui) : parent_(*ui.fields) {
        auto* notice = new NSLabel(&parent_);
        notice->setObjectName(QStringLiteral("whyNoFields"));
        notice->setAlignment(Qt::AlignCenter);
        notice->setWordWrap(true);
        notice->setMargin(Theme::Margin);
        notice->SetSecondary(true);
        notice->hide();
        ui.rows->addWidget(notice);
        noFieldsReason = &MakeAdapter<LabelVM>(*notice);

        QHBoxLayout* rowLayout = nullptr;
        for (const Row& row : AssetsGeneralPaneVM::Rows()) {
            if (row.place == Row::Place::Below) {
                ui.rows->addLayout(rowLayout = new QHBoxLayout);
                rowLayout->setSpacing(0);
            }
            auto* grid = new QGridLayout;
            rowLayout->addLayout(grid, 1);
            fields.insert(
                {row.field, row.editor == Row::Editor::CheckBox ? AddCheckBox(row, *grid) : AddField(row, *grid)});
        }
        ui.rows->addStretch();
    }

    std::map<FieldDef, FieldControls> fields;
    ILabelVM* noFieldsReason = nullptr;

private:
    FieldControls AddCheckBox(const Row& row, QGridLayout& grid) {
        auto& box = MakeWidget<QCheckBox>(row);
        auto& remark = MakeRemarkLabel(row, "Label");
        grid.setHorizontalSpacing(Theme::Spacing);
        grid.addWidget(&box, 0, 0);
        grid.addWidget(&remark, 0, 1);
        grid.setColumnStretch(1, 1);
        return {MakeAdapter<CheckBoxVM>(box, true), nullptr, nullptr, &MakeAdapter<LabelVM>(remark)};
    }

    /// Adds a field with its name above it and a status icon beside it.
    FieldControls AddField(const Row& row, QGridLayout& grid) {
        grid.setContentsMargins(0, 0, 2, 0);
        grid.setHorizontalSpacing(3);
        grid.setVerticalSpacing(Theme::GridUnit);
        auto& label = MakeWidget<NSLabel>(row, "Label");
        grid.addWidget(&label, 0, 0);
        auto& status = MakeWidget<NSVLImageView>(row, "Status");
        // This size is larger than the icon, because the focus ring needs space around it.
        status.setFixedSize(22, Theme::ControlHeight);
        grid.addWidget(&status, 1, 2, Qt::AlignTop);
        const auto addControl = [&]<typename Widget>(Widget& control) -> Widget& {
            // Ignore the width that the control asks for. Otherwise the longest country name would decide how narrow
            // the pane can be.
            control.setSizePolicy(QSizePolicy::Ignored, control.sizePolicy().verticalPolicy());
            grid.addWidget(&control, 1, 0, 1, 2);
            label.setBuddy(&control);
            return control;
        };
        const auto addRemark = [&](const char* suffix) -> NSLabel& {
            auto& remarkLabel = MakeRemarkLabel(row, suffix);
            remarkLabel.setAlignment(Qt::AlignRight | Qt::AlignVCenter);
            // Ignore the width of this text, which changes while the user types. Otherwise other fields would move.
            remarkLabel.setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
            // If there isn't enough space for this text and the name of the field, cut off the name, which users know
            // anyway.
            label.setMinimumWidth(1);
            grid.addWidget(&remarkLabel, 0, 1);
            grid.setColumnStretch(1, 1);
            return remarkLabel;
        };
        const auto makeControls = [&](IControlVM& control, ILabelVM* info = nullptr) {
            return FieldControls{control, &MakeAdapter<LabelVM>(label),
                                 &MakeAdapter<FieldStatusVM>(status, *label.buddy()), info};
        };
        switch (row.editor) {
        case Row::Editor::Text:
            return makeControls(MakeAdapter<TextViewVM>(addControl(MakeTextArea(row))),
                                &MakeAdapter<LabelVM>(addRemark("Info")));
        case Row::Editor::Date:
            return makeControls(
                MakeAdapter<DateComboVM>(addControl(MakeWidget<NSComboBox>(row)), addRemark("Reflect")));
        case Row::Editor::Country:
        case Row::Editor::Choice: {
            auto& button = MakeWidget<NSPopUpButton>(row);
            if (row.editor == Row::Editor::Country)
                button.ResolveAlias = Country::FindListedName;
            return makeControls(MakeAdapter<DropDownVM>(addControl(button)));
        }
        default:
            return makeControls(MakeAdapter<ComboBoxVM>(addControl(MakeWidget<NSComboBox>(row))));
        }
    }

    template <typename Widget>
    Widget& MakeWidget(const Row& row, const char* suffix = "") {
        auto* widget = new Widget(&parent_);
        widget->setObjectName(QString(row.name) + suffix);
        return *widget;
    }

    NSLabel& MakeRemarkLabel(const Row& row, const char* suffix) {
        auto& remark = MakeWidget<NSLabel>(row, suffix);
        remark.SetTextStyle(Theme::TextStyle::Caption);
        remark.SetSecondary(true);
        return remark;
    }

    QPlainTextEdit& MakeTextArea(const Row& row) {
        auto& area = MakeWidget<QPlainTextEdit>(row);
        area.setTabChangesFocus(true);
        area.setMinimumHeight(76);
        area.setMaximumHeight(160);
        // Don't stretch the text area in a tall pane. The extra space stays below all fields.
        area.setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
        // Align the text with the texts of the other fields.
        area.document()->setDocumentMargin(6);
        return area;
    }

    template <typename Adapter, typename... Args>
    Adapter& MakeAdapter(Args&&... args) {
        auto adapter = std::make_unique<Adapter>(std::forward<Args>(args)...);
        Adapter& result = *adapter;
        adapters_.push_back(std::move(adapter));
        return result;
    }

    QWidget& parent_;
    std::vector<std::unique_ptr<VM>> adapters_;
};

AssetGeneralPane::AssetGeneralPane(QWidget* parent) : QWidget(parent), ui_(std::make_unique<Ui::AssetGeneralPane>()) {
    ui_->setupUi(this);
    setProperty(WindowShortcuts::EditsAssets, true);
    // Ignore the width that the fields ask for, so that they are never wider than the pane.
    ui_->fields->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    adapters_ = std::make_unique<Adapters>(*ui_);
    for (auto* field : ui_->fields->findChildren<QWidget*>())
        field->installEventFilter(this);
    // Hide all fields. The view-model shows the ones that exist for this account and the selected assets.
    for (const auto& [field, controls] : adapters_->fields)
        controls.SetVisible(false);
    viewModel_ = std::make_unique<AssetsGeneralPaneVM>(adapters_->fields, *adapters_->noFieldsReason);
}

AssetGeneralPane::~AssetGeneralPane() {
    viewModel_->Unload();
}

void AssetGeneralPane::ShowTitleFieldWithCursorAtEnd() {
    auto& title = *findChild<QComboBox*>(QStringLiteral("title"));
    ui_->scroll->ensureWidgetVisible(&title);
    title.lineEdit()->end(false);
}

/// Scrolls to a field that gets the focus through Tab or a command. After a click, nothing scrolls, because the field
/// would move away from under the mouse.
bool AssetGeneralPane::eventFilter(QObject* field, QEvent* event) {
    if (event->type() != QEvent::FocusIn)
        return false;
    // While a field is locked, its status icon is a button that copies the value. All these buttons have the same name,
    // so screen readers need the name of the field, too.
    if (auto* copyButton = qobject_cast<NSVLImageView*>(field))
        copyButton->setAccessibleDescription(
            findChild<QLabel*>(copyButton->objectName().replace(QStringLiteral("Status"), QStringLiteral("Label")))
                ->text());
    if (IsOneOf(static_cast<QFocusEvent*>(event)->reason(),
                {Qt::TabFocusReason, Qt::BacktabFocusReason, Qt::ShortcutFocusReason, Qt::OtherFocusReason}))
        ui_->scroll->ensureWidgetVisible(static_cast<QWidget*>(field));
    return false;
}

void AssetGeneralPane::SetDescriptionFontSize(int size) {
    QFont font = Theme::Font();
    font.setPixelSize(size);
    findChild<QPlainTextEdit*>()->setFont(font);
}

void AssetGeneralPane::resizeEvent(QResizeEvent*) {
    const auto direction = width() < MinTwoColumnWidth ? QBoxLayout::TopToBottom : QBoxLayout::LeftToRight;
    for (auto* row : findChildren<QHBoxLayout*>()) {
        row->setDirection(direction);
        row->setSpacing(direction == QBoxLayout::LeftToRight ? 0 : ui_->rows->spacing());
    }
}

} // namespace Velmora
