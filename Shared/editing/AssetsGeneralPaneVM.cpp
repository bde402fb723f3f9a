#include "editing/AssetsGeneralPaneVM.h"

#include "editing/UICheckBoxField.h"
#include "editing/UIChoiceField.h"
#include "editing/UIDateField.h"
#include "editing/UITextField.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"

namespace Velmora {

namespace {

struct Row {
    FieldDef field;
    std::unique_ptr<UIField> (*make)(FieldDef, const FieldControls&);
    /// Every account has it.
    bool isCore = false;
};

template <typename Editor>
std::unique_ptr<UIField> Make(FieldDef field, const FieldControls& controls) {
    return std::make_unique<Editor>(field, controls);
}

constexpr Row Rows[] = {
    {FieldDef::Title, Make<UIComboField>, true},
    {FieldDef::Description, Make<UITextField>, true},
    {FieldDef::CameraShotDate, Make<UIDateField>, true},
    {FieldDef::ShootCountry, Make<UICountryField>, true},
    {FieldDef::EventID, Make<UIEventIDField>, true},
    {FieldDef::ProvinceState, Make<UIComboField>},
    {FieldDef::City, Make<UIComboField>},
    {FieldDef::PreferredLicenseModel, Make<UIChoiceField>},
    {FieldDef::Copyright, Make<UIComboField>},
    {FieldDef::VisualColor, Make<UIChoiceField>},
    {FieldDef::AlternateId, Make<UIComboField>},
    {FieldDef::ShotSpeed, Make<UIChoiceField>},
    {FieldDef::SiteDestination, Make<UIChoiceField>},
    {FieldDef::ContentProviderTitle, Make<UIChoiceField>},
    {FieldDef::ContentProviderName, Make<UIComboField>},
    {FieldDef::ParentSource, Make<UIChoiceField>},
    {FieldDef::CreditLine, Make<UIComboField>},
    {FieldDef::Rank, Make<UIChoiceField>},
    {FieldDef::PulledReason, Make<UIChoiceField>},
    {FieldDef::Collection, Make<UIChoiceField>},
    {FieldDef::RiskCategory, Make<UIChoiceField>},
    {FieldDef::IptcCategory, Make<UIChoiceField>},
    {FieldDef::Source, Make<UIChoiceField>},
    {FieldDef::EditorialUseOnly, Make<UICheckBoxField>},
    {FieldDef::ExclusiveToQuarrin, Make<UICheckBoxField>},
    {FieldDef::ReadyForSale, Make<UICheckBoxField>},
};

} // namespace

AssetsGeneralPaneVM::AssetsGeneralPaneVM(std::map<FieldDef, FieldControls> controls) : controls_(std::move(controls)) {}

AssetsGeneralPaneVM::~AssetsGeneralPaneVM() = default;

void AssetsGeneralPaneVM::OnLoad() {
    const AdminFields& account = Dbs::Admin().Data();
    fields_.clear();
    for (const Row& row : Rows)
        if (row.isCore || (account.FieldRestrictionsFetchedOn && account.FieldRestrictions.FieldExists(row.field)))
            fields_.push_back(row.make(row.field, controls_.at(row.field)));
    for (const auto& field : fields_)
        field->OnLoad();
}

void AssetsGeneralPaneVM::OnUnload() {
    for (const auto& field : fields_)
        field->OnUnload();
}

void AssetsGeneralPaneVM::ModelToView(ThrottleReason reason, const std::shared_ptr<const AssetDigest>& digest) {
    for (const auto& field : fields_)
        field->ModelToView(reason, digest);
}

void AssetsGeneralPaneVM::EnableFields(bool enabled) {
    for (const auto& field : fields_)
        field->Enable(enabled);
}

} // namespace Velmora
