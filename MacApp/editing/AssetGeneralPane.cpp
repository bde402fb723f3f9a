#include "editing/AssetGeneralPane.h"

#include "controls/CheckBoxVM.h"
#include "controls/ComboBoxVM.h"
#include "controls/DateVMs.h"
#include "controls/DropDownVM.h"
#include "controls/FieldStatusVM.h"
#include "controls/LabelVM.h"
#include "controls/TextViewVM.h"
#include "shell/WindowKeys.h"
#include "ui_AssetGeneralPane.h"

namespace Velmora {

namespace {

/// From here on there is room for two fields side by side.
constexpr int WidthOfTwoColumns = 400;

} // namespace

struct AssetGeneralPane::Adapters {
    explicit Adapters(Ui::AssetGeneralPane& ui);

    std::map<FieldDef, FieldControls> fields;

private:
    void Add(FieldDef field, IControlVM& control, NSLabel* label, NSVLImageView* status, ILabelVM* info = nullptr) {
        fields.insert({field, {control, &Make<LabelVM>(*label), &Make<FieldStatusVM>(*status), info}});
    }

    void Add(FieldDef field, NSComboBox* combo, NSLabel* label, NSVLImageView* status) {
        Add(field, Make<ComboBoxVM>(*combo), label, status);
    }

    void Add(FieldDef field, NSPopUpButton* button, NSLabel* label, NSVLImageView* status) {
        Add(field, Make<DropDownVM>(*button), label, status);
    }

    void Add(FieldDef field, QCheckBox* box, NSLabel* remark) {
        fields.insert({field, {Make<CheckBoxVM>(*box, true), nullptr, nullptr, &Make<LabelVM>(*remark)}});
    }

    template <typename Adapter, typename... Args>
    Adapter& Make(Args&&... args) {
        auto adapter = std::make_unique<Adapter>(std::forward<Args>(args)...);
        Adapter& made = *adapter;
        all_.push_back(std::move(adapter));
        return made;
    }

    std::vector<std::unique_ptr<VM>> all_;
};

AssetGeneralPane::Adapters::Adapters(Ui::AssetGeneralPane& ui) {
    Add(FieldDef::Title, ui.title, ui.titleLabel, ui.titleStatus);
    Add(FieldDef::Description, Make<TextViewVM>(*ui.description), ui.descriptionLabel, ui.descriptionStatus,
        &Make<LabelVM>(*ui.descriptionInfo));
    Add(FieldDef::CameraShotDate, Make<DateComboVM>(*ui.shootDate, *ui.shootDateReflect), ui.shootDateLabel,
        ui.shootDateStatus);
    Add(FieldDef::ShootCountry, ui.shootCountry, ui.shootCountryLabel, ui.shootCountryStatus);
    Add(FieldDef::EventID, ui.briefOrEventID, ui.briefOrEventIDLabel, ui.briefOrEventIDStatus);
    Add(FieldDef::ProvinceState, ui.provinceState, ui.provinceStateLabel, ui.provinceStateStatus);
    Add(FieldDef::City, ui.city, ui.cityLabel, ui.cityStatus);
    Add(FieldDef::PreferredLicenseModel, ui.preferredLicense, ui.preferredLicenseLabel, ui.preferredLicenseStatus);
    Add(FieldDef::Copyright, ui.copyright, ui.copyrightLabel, ui.copyrightStatus);
    Add(FieldDef::VisualColor, ui.visualColor, ui.visualColorLabel, ui.visualColorStatus);
    Add(FieldDef::AlternateId, ui.alternateID, ui.alternateIDLabel, ui.alternateIDStatus);
    Add(FieldDef::ShotSpeed, ui.shotSpeed, ui.shotSpeedLabel, ui.shotSpeedStatus);
    Add(FieldDef::SiteDestination, ui.siteDestination, ui.siteDestinationLabel, ui.siteDestinationStatus);
    Add(FieldDef::ContentProviderTitle, ui.providerTitle, ui.providerTitleLabel, ui.providerTitleStatus);
    Add(FieldDef::ContentProviderName, ui.providerName, ui.providerNameLabel, ui.providerNameStatus);
    Add(FieldDef::ParentSource, ui.parentSource, ui.parentSourceLabel, ui.parentSourceStatus);
    Add(FieldDef::CreditLine, ui.creditLine, ui.creditLineLabel, ui.creditLineStatus);
    Add(FieldDef::Rank, ui.rank, ui.rankLabel, ui.rankStatus);
    Add(FieldDef::PulledReason, ui.pulledReason, ui.pulledReasonLabel, ui.pulledReasonStatus);
    Add(FieldDef::Collection, ui.collection, ui.collectionLabel, ui.collectionStatus);
    Add(FieldDef::RiskCategory, ui.riskCategory, ui.riskCategoryLabel, ui.riskCategoryStatus);
    Add(FieldDef::IptcCategory, ui.iptcCategory, ui.iptcCategoryLabel, ui.iptcCategoryStatus);
    Add(FieldDef::Source, ui.source, ui.sourceLabel, ui.sourceStatus);
    Add(FieldDef::EditorialUseOnly, ui.editorialUseOnly, ui.editorialUseOnlyLabel);
    Add(FieldDef::ExclusiveToQuarrin, ui.exclusiveToQuarrin, ui.exclusiveToQuarrinLabel);
    Add(FieldDef::ReadyForSale, ui.readyForSale, ui.readyForSaleLabel);
}

AssetGeneralPane::AssetGeneralPane(QWidget* parent) : QWidget(parent), ui_(std::make_unique<Ui::AssetGeneralPane>()) {
    ui_->setupUi(this);
    setProperty(WindowKeys::EditsAssets, true);
    setFocusProxy(ui_->title);
    // Its text begins where those of the other fields do.
    ui_->description->document()->setDocumentMargin(6);
    adapters_ = std::make_unique<Adapters>(*ui_);
    // The view-model shows those that the account and the selected assets have.
    for (const auto& [field, controls] : adapters_->fields)
        controls.SetVisible(false);
    viewModel_ = std::make_unique<AssetsGeneralPaneVM>(adapters_->fields);
}

AssetGeneralPane::~AssetGeneralPane() {
    viewModel_->Unload();
}

void AssetGeneralPane::SetDescriptionSize(int size) {
    QFont font = Theme::Font();
    font.setPixelSize(size);
    ui_->description->setFont(font);
}

void AssetGeneralPane::resizeEvent(QResizeEvent*) {
    const auto direction = width() < WidthOfTwoColumns ? QBoxLayout::TopToBottom : QBoxLayout::LeftToRight;
    for (auto* row : findChildren<QHBoxLayout*>()) {
        row->setDirection(direction);
        row->setSpacing(direction == QBoxLayout::LeftToRight ? 0 : ui_->rows->spacing());
    }
}

} // namespace Velmora
