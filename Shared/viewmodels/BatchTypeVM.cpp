/*
 * Translates between segment positions and batch types, and shows what the account may do with the
 * selected type. A user's choice goes through ReadChosenTypeFromControl, which stores the type and
 * refreshes the labels before SelectionChanged is raised, so listeners already see the new value.
 * ModelToView works in the other direction and sets the control silently, so no event comes back.
 */
#include "viewmodels/BatchTypeVM.h"

#include "catalogue/Refs.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

/// The user can choose between four types of batches. These are the first three. The fourth type depends on which of
/// the agency's two sites the account belongs to.
constexpr BatchType CommonTypes[] = {BatchType::Photo, BatchType::EditorialPhoto, BatchType::Video};
constexpr int SiteSpecificIndex = 3;

BatchType BatchTypeForIndex(int index) {
    if (index == SiteSpecificIndex)
        return Dbs::Admin().DomainIsQUARRIN() ? BatchType::EditorialVideo : BatchType::Illustration;
    // With no selection the index is -1, which becomes 0 and so gives Photo. Callers must not pass
    // an index above 3.
    return CommonTypes[std::max(0, index)];
}

int IndexForBatchType(BatchType type) {
    if (type == BatchType::Illustration || type == BatchType::EditorialVideo)
        return SiteSpecificIndex;
    const auto* found = std::ranges::find(CommonTypes, type);
    // A type that has no segment falls back to index 0, Photo.
    return found == std::end(CommonTypes) ? 0 : int(found - CommonTypes);
}

const Roles& AccountRoles() {
    return Dbs::Admin().Data().Roles;
}

QString GetUploadRightsText(BatchType type) {
    if (AccountRoles().UserIsExclusive(type))
        return Env::rsc(Phrase::ExclusiveForType);
    return Env::rsc(AccountRoles().UserCanUpload(type) ? Phrase::CanUploadType : Phrase::CannotUploadType);
}

} // namespace

bool BatchTypeVM::UserCanUpload() const {
    return AccountRoles().UserCanUpload(selected_);
}

bool BatchTypeVM::UserIsExclusive() const {
    return AccountRoles().UserIsExclusive(selected_);
}

QString BatchTypeVM::UploadRightsStr() const {
    return GetUploadRightsText(selected_);
}

void BatchTypeVM::ModelToView(BatchType type) {
    const int index = IndexForBatchType(type);
    // Both site-specific types share index 3, so the type itself is kept here. For example, an
    // Illustration batch stays Illustration even if BatchTypeForIndex(3) would return
    // EditorialVideo for this account. Other types go through the index, so that selected_ matches
    // the segment shown.
    selected_ = index == SiteSpecificIndex ? type : BatchTypeForIndex(index);
    controls_.typeSelect.SetSilentSelectedIndex(index);
    UpdateSelectedLabels();
}

void BatchTypeVM::ReadChosenTypeFromControl() {
    selected_ = BatchTypeForIndex(controls_.typeSelect.SelectedIndex());
    UpdateSelectedLabels();
}

void BatchTypeVM::Localize() {
    UpdateSelectedLabels();
    // Includes index 3, whose tooltip depends on the account's site.
    for (int index = 0; index <= SiteSpecificIndex; ++index) {
        const BatchType type = BatchTypeForIndex(index);
        controls_.typeSelect.SetTooltip(index,
                                        Batch::TypeAsStr(type) % Literals::LabelSeparator % GetUploadRightsText(type));
    }
}

void BatchTypeVM::UpdateSelectedLabels() {
    controls_.selectedType.SetText(Batch::TypeAsStr(selected_));
    controls_.selectedRights.SetText(UploadRightsStr());
    controls_.selectedRights.SetColor(UserCanUpload() ? QString() : ColorName::Error.toString());
    controls_.exclusive.SetVisible(UserIsExclusive());
}

void BatchTypeVM::OnLoad() {
    listeners_.push_back(controls_.typeSelect.SelectionChanged.connect([this] {
        ReadChosenTypeFromControl();
        SelectionChanged();
    }));
    listeners_.push_back(Refs::Phrases().LanguageChanged.connect([this] { Localize(); }));
    Localize();
}

} // namespace Velmora
