/*
 * Builds the editors for the general fields that an account has, and fills them from a digest of
 * the selected assets. OnLoad picks rows from the table in Rows(), and MakeEditor turns each into
 * a UIField bound to its controls. ModelToView then passes the digest to these editors, after
 * creating them again if the account's rules have changed. For large selections it leaves the
 * error check to ShowFieldsAsync, which shares fields_ with it, so whatever replaces or unloads
 * the editors must first stop that task through showFieldsStop_.
 */
#include "editing/AssetsGeneralPaneVM.h"

#include "editing/UICheckBoxField.h"
#include "editing/UIChoiceField.h"
#include "editing/UIDateField.h"
#include "editing/UITextField.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"

namespace Velmora {

namespace {

std::unique_ptr<UIField> MakeEditor(const AssetsGeneralPaneVM::Row& row, const FieldControls& controls) {
    using enum AssetsGeneralPaneVM::Row::Editor;
    switch (row.editor) {
    case Text:
        return std::make_unique<UITextField>(row.field, controls);
    case Date:
        return std::make_unique<UIDateField>(row.field, controls);
    case Country:
        return std::make_unique<UICountryField>(row.field, controls);
    case EventID:
        return std::make_unique<UIEventIDField>(row.field, controls);
    case Choice:
        return std::make_unique<UIChoiceField>(row.field, controls);
    case CheckBox:
        return std::make_unique<UICheckBoxField>(row.field, controls);
    case Combo:
        break;
    }
    // Combo leaves the switch and ends here, so every path returns an editor and the caller never
    // stores a null pointer.
    return std::make_unique<UIComboField>(row.field, controls);
}

/// Returns a text that tells the user why the pane shows no fields. This happens if the portal's rules are missing for
/// all selected assets. Otherwise the text is empty.
QString GetNoFieldsReason(const AssetDigest& digest) {
    const AdminFields& account = Dbs::Admin().Data();
    const auto hasRules = [&](const Asset& asset) {
        return account.FieldRestrictions.ByType.contains(asset.APIType());
    };
    // One asset whose type has rules is enough to keep the text empty: with three selected assets
    // and rules for only one of them, no reason is shown.
    if (digest.TotalAssetCount() == 0 || digest.AnyAssetTypeMatches(hasRules))
        return {};
    if (!account.LoginData.AuthRefreshIsPossible())
        return Env::rsc(Phrase::SignInToCreateBatch);
    const auto mayUpload = [&](const Asset& asset) { return account.Roles.UserCanUpload(asset.APIType()); };
    // The roles count only while the user data are valid. Without this check, roles that haven't
    // been read would look like a refusal.
    const bool isRefused = Dbs::Admin().UserDataIsValid() && !digest.AnyAssetTypeMatches(mayUpload);
    return Env::rsc(isRefused ? Phrase::CannotUploadType : Phrase::AccountDetailsNotRead);
}

} // namespace

auto AssetsGeneralPaneVM::Rows() -> std::span<const Row> {
    using enum Row::Editor;
    using enum Row::Place;
    // Must stay static, because the returned span only points to this array. The order matters
    // too: a Beside row is placed relative to the row before it, so moving one row can also shift
    // its neighbour. Rows without a fifth value have isCore false.
    static constexpr Row rows[] = {
        {FieldDef::Title, "title", Combo, Below, true},
        {FieldDef::Description, "description", Text, Below, true},
        {FieldDef::CameraShotDate, "shootDate", Date, Below, true},
        {FieldDef::ShootCountry, "shootCountry", Country, Beside, true},
        {FieldDef::ProvinceState, "provinceState", Combo, Below},
        {FieldDef::City, "city", Combo, Beside},
        {FieldDef::EventID, "briefOrEventID", EventID, Below, true},
        {FieldDef::PreferredLicenseModel, "preferredLicense", Choice, Below},
        {FieldDef::Copyright, "copyright", Combo, Beside},
        {FieldDef::AlternateId, "alternateID", Combo, Below},
        {FieldDef::SiteDestination, "siteDestination", Choice, Beside},
        {FieldDef::VisualColor, "visualColor", Choice, Below},
        {FieldDef::ShotSpeed, "shotSpeed", Choice, Beside},
        {FieldDef::ContentProviderTitle, "providerTitle", Choice, Below},
        {FieldDef::ContentProviderName, "providerName", Combo, Beside},
        {FieldDef::ParentSource, "parentSource", Choice, Below},
        {FieldDef::CreditLine, "creditLine", Combo, Beside},
        {FieldDef::Rank, "rank", Choice, Below},
        {FieldDef::PulledReason, "pulledReason", Choice, Beside},
        {FieldDef::Collection, "collection", Choice, Below},
        {FieldDef::RiskCategory, "riskCategory", Choice, Beside},
        {FieldDef::Source, "source", Choice, Below},
        {FieldDef::IptcCategory, "iptcCategory", Choice, Beside},
        {FieldDef::EditorialUseOnly, "editorialUseOnly", CheckBox, Below},
        {FieldDef::ExclusiveToQuarrin, "exclusiveToQuarrin", CheckBox, Below},
        {FieldDef::ReadyForSale, "readyForSale", CheckBox, Below},
    };
    return rows;
}

AssetsGeneralPaneVM::AssetsGeneralPaneVM(std::map<FieldDef, FieldControls> controls, ILabelVM& noFieldsReason)
    : controls_(std::move(controls)), noFieldsReason_(noFieldsReason) {}

AssetsGeneralPaneVM::~AssetsGeneralPaneVM() {
    // ShowFieldsAsync uses this object after each Yield. The stop request makes it end at its next
    // check, before it reads fields_ again.
    showFieldsStop_.request_stop();
}

void AssetsGeneralPaneVM::OnLoad() {
    const AdminFields& account = Dbs::Admin().Data();
    // Keeps a copy, so that ModelToView can later compare it with the current rules.
    rules_ = account.FieldRestrictions;
    fields_.clear();
    // A row that isn't core needs both fetched rules and an entry in them. Until the rules are
    // fetched, only the core rows get editors, and the controls of the others are hidden. The
    // controls map must have an entry for each row, since at() throws otherwise.
    for (const Row& row : Rows())
        if (row.isCore || (account.FieldRestrictionsFetchedOn && rules_.FieldExists(row.field)))
            fields_.push_back(MakeEditor(row, controls_.at(row.field)));
        else
            controls_.at(row.field).SetVisible(false);
    for (const auto& field : fields_)
        field->OnLoad();
}

void AssetsGeneralPaneVM::OnUnload() {
    showFieldsStop_.request_stop();
    for (const auto& field : fields_)
        field->OnUnload();
}

void AssetsGeneralPaneVM::ModelToView(ThrottleReason reason, const std::shared_ptr<const AssetDigest>& digest) {
    if (rules_ != Dbs::Admin().Data().FieldRestrictions) {
        // Unload comes first, because OnLoad destroys the old editors when it clears fields_.
        OnUnload();
        OnLoad();
        // The new editors haven't received the current state yet, so pass it on again.
        EnableFields(enabled_);
        // The new editors show nothing so far. With DataChanged, a large selection would skip the
        // loop below and leave them without values until ShowFieldsAsync reaches them.
        reason = ThrottleReason::OtherItems;
    }
    const QString noFieldsReason = GetNoFieldsReason(*digest);
    noFieldsReason_.SetText(noFieldsReason);
    noFieldsReason_.SetVisible(!noFieldsReason.isEmpty());

    // Stops the previous ShowFieldsAsync, which would otherwise go on showing an older digest. The
    // source is replaced because a stopped one stays stopped and would end the next task at once.
    std::exchange(showFieldsStop_, {}).request_stop();
    // Checking all assets of a large selection for errors takes long, so ShowFieldsAsync does it later, one field at a
    // time. But if the user has just selected these assets, show their values now. Otherwise the user would edit those
    // of the previous assets.
    constexpr int MaxAssetsAtOnce = 2000;
    // With 2000 assets, the fields show values and errors now. With 2001, a DataChanged update
    // leaves everything to ShowFieldsAsync, while any other reason shows the values now and the
    // errors later.
    const bool showsErrorsAtOnce = digest->TotalAssetCount() <= MaxAssetsAtOnce;
    if (showsErrorsAtOnce || reason != ThrottleReason::DataChanged)
        for (const auto& field : fields_)
            field->ModelToView(reason, digest, showsErrorsAtOnce);
    if (!showsErrorsAtOnce)
        Forget(ShowFieldsAsync(digest, showFieldsStop_.get_token()));
}

Task<> AssetsGeneralPaneVM::ShowFieldsAsync(std::shared_ptr<const AssetDigest> digest, std::stop_token stop) {
    for (size_t next = 0; next < fields_.size(); ++next) {
        co_await Yield();
        // Must follow each Yield: meanwhile, the fields may have been unloaded or a newer digest
        // shown.
        ThrowIfStopped(stop);
        fields_[next]->ModelToView(ThrottleReason::DataChanged, digest);
    }
}

void AssetsGeneralPaneVM::EnableFields(bool enabled) {
    // Remembered for editors that ModelToView creates later.
    enabled_ = enabled;
    for (const auto& field : fields_)
        field->Enable(enabled);
}

} // namespace Velmora
