/*
 * Lets the user choose which fields to copy from one asset to others. A table assigns a place in
 * the grid to each flag, and MakeBoxes turns it into check boxes while the view-model is being
 * constructed. The view-model then finds each box by its flag. The constructor loads it, passes it
 * the source and the targets, and puts the focus on OK.
 */
#include "dialogs/PasteFormController.h"

#include "appkit/NSImage.h"
#include "controls/ButtonVM.h"
#include "controls/CheckBoxVM.h"
#include "controls/ContainerVMs.h"
#include "controls/LabelVM.h"
#include "interface/ui_PasteForm.h"
#include "viewmodels/PasteFormVM.h"

#include <deque>

namespace Velmora {

namespace {

// Links a flag to its check box and its cell in the grid. Each flag may occur only once in the
// table: with a duplicate, the view-model would get the later box, and the earlier one would stay
// in the grid without a connection.
struct CheckBoxCell {
    PasteFlag flag;
    const char* objectName;
    int row;
    int column;
};

/// The check boxes, in the order in which Tab visits them. The dialog hides some of them if the account belongs to
/// Lumbre, the agency's second brand. These are at the right and at the bottom, where they leave no gap.
constexpr CheckBoxCell CheckBoxCells[] = {
    {PasteFlag::Title, "pasteTitle", 0, 0},
    {PasteFlag::Description, "pasteDescription", 1, 0},
    {PasteFlag::ReplaceDescription, "clearDescription", 1, 1},
    {PasteFlag::Keywords, "pasteKeywords", 2, 0},
    {PasteFlag::ReplaceKeywords, "clearKeywords", 2, 1},
    {PasteFlag::Releases, "pasteReleases", 3, 0},
    {PasteFlag::ReplaceReleases, "clearReleases", 3, 1},
    {PasteFlag::ShootCountry, "pasteCountry", 5, 0},
    {PasteFlag::ShootDate, "pasteShootDate", 5, 1},
    {PasteFlag::EventID, "pasteBriefOrEventID", 5, 2},
    {PasteFlag::VisualColor, "pasteColor", 6, 0},
    {PasteFlag::ShotSpeed, "pasteShotSpeed", 6, 1},
    {PasteFlag::IptcCategory, "pasteCategory", 6, 2},
    {PasteFlag::ProvinceState, "pasteProvinceState", 7, 0},
    {PasteFlag::City, "pasteCity", 7, 1},
    {PasteFlag::Copyright, "pasteCopyright", 7, 2},
};

// No check box uses this row. It separates rows 0 to 3 from rows 5 to 7, and the constructor gives
// it a height, because an empty row would otherwise have none.
constexpr int GapRow = 4;

} // namespace

// `form` must come after `boxes`, because its initializer calls MakeBoxes, which fills that deque.
struct PasteFormController::Adapters {
    Ui::PasteForm& ui;
    WindowVM window;
    LabelVM sentBack{*ui.sentBack}, whatToCopy{*ui.whatToCopy};
    ProgressBarVM progress{*ui.progress};
    ButtonVM cancel{*ui.cancel}, ok{*ui.ok};
    // MakeBoxes hands out pointers to these elements, and appending to a deque doesn't move the
    // existing ones.
    std::deque<CheckBoxVM> boxes;
    PasteFormVM form{{.window = window,
                      .source = ui.source->ViewModel(),
                      .target = ui.target->ViewModel(),
                      .sentBack = sentBack,
                      .whatToCopy = whatToCopy,
                      .boxes = MakeBoxes(),
                      .progress = progress,
                      .cancel = cancel,
                      .ok = ok}};

    Adapters(Ui::PasteForm& widgets, QDialog& dialog) : ui(widgets), window(dialog) {}

    std::map<PasteFlag, ICheckBoxVM*> MakeBoxes() {
        std::map<PasteFlag, ICheckBoxVM*> byFlag;
        for (const CheckBoxCell& cell : CheckBoxCells) {
            auto* box = new QCheckBox;
            box->setObjectName(cell.objectName);
            ui.boxes->addWidget(box, cell.row, cell.column);
            // Several cells share a column, so this often sets the same value again. With equal
            // factors, the columns share the spare width evenly.
            ui.boxes->setColumnStretch(cell.column, 1);
            byFlag[cell.flag] = &boxes.emplace_back(*box);
        }
        return byFlag;
    }
};

PasteFormController::PasteFormController(const std::shared_ptr<Asset>& source, const AssetList& targets,
                                         QWidget* parent)
    : DialogController(parent), ui_(std::make_unique<Ui::PasteForm>()) {
    ui_->setupUi(&Window());
    FitToContent();
    ui_->arrow->SetImage(NSImage::Named(QStringLiteral("Next"), NSImage::Color::Secondary));
    ui_->boxes->setRowMinimumHeight(GapRow, Theme::Spacing);
    // This also creates the check boxes, so it must precede SetTabOrder, which looks up the
    // children of a group at the time of the call.
    adapters_ = std::make_unique<Adapters>(*ui_, Window());
    SetTabOrder({ui_->card, ui_->cancel, ui_->ok});
    SetCancelButton(*ui_->cancel);
    CloseOn(adapters_->form.Done);
    adapters_->form.Load();
    adapters_->form.ModelToView(source, targets);
    ui_->ok->setFocus();
}

PasteFormController::~PasteFormController() = default;

} // namespace Velmora
