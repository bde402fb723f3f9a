/*
 * Sets a field to a given value and puts the old value back on undo. Apply and Restore return
 * false and leave the copy alone if there is nothing to change or the settings don't allow the
 * field for the asset. The description edit works out its text for each asset before it takes the
 * same path, and the country edit also updates the default country after an asset is stored.
 */
#include "undo/UndoAssetField.h"

#include "catalogue/PortalFields.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/FieldRestrictions.h"

namespace Velmora {

bool UndoAssetField::IsEqual(const UndoEntry& next) const {
    const auto* other = dynamic_cast<const UndoAssetField*>(&next);
    // The exact classes must match, so a plain edit of the description never merges with an
    // UndoAssetDescription.
    return other && typeid(*other) == typeid(*this) && other->field_ == field_ && HasSameAssets(*other);
}

void UndoAssetField::Update(const UndoEntry& next) {
    // The cast throws if `next` has another type, so call this only after IsEqual has returned
    // true.
    value_ = dynamic_cast<const UndoAssetField&>(next).value_;
}

bool UndoAssetField::Apply(Asset& copy) {
    // Stays true once one asset is editorial, even if the field of that asset doesn't change.
    hasEditorialAsset_ |= copy.IsEditorial();
    return SetIfAllowed(copy, value_);
}

bool UndoAssetField::Restore(Asset& copy, const Asset& before) {
    // Don't use GetField and SetField here. An asset may be meant for several sites (FieldDef::SiteDestination), but
    // these functions handle only the first site.
    const auto& portalField = *std::ranges::find(PortalField::All(), field_, &PortalField::Def);
    if (portalField.IsSame(copy.Data(), before.Data()) || !IsFieldEditableForAssetType(copy))
        return false;
    copy.Change([&](AssetFields& f) { portalField.Copy(before.Data(), f); });
    return true;
}

bool UndoAssetField::IsFieldEditableForAssetType(const Asset& asset) const {
    return Dbs::Admin().Data().FieldRestrictions.FieldIsUIAllowed(asset, field_);
}

bool UndoAssetField::SetIfAllowed(Asset& copy, const FieldValue& value) const {
    if (copy.GetField(field_) == value || !IsFieldEditableForAssetType(copy))
        return false;
    copy.SetField(field_, value);
    return true;
}

QString UndoAssetField::DescribeEdit(bool undone) const {
    // The field is called event ID for editorial assets, and brief ID for others. The asset form does the same.
    const bool isEventID = field_ == FieldDef::EventID && hasEditorialAsset_;
    return DescribeFieldEdit(undone, isEventID ? Env::rsc(Phrase::EventID) : FieldRestriction::FieldLabel(field_));
}

bool UndoAssetDescription::Apply(Asset& copy) {
    const QString oldText = copy.Description();
    const auto& addedText = std::get<QString>(Value());
    // If the description equals the text already, SetIfAllowed finds no difference, so the text
    // isn't doubled.
    if (replaceText_ || oldText.isEmpty() || oldText == addedText)
        return SetIfAllowed(copy, addedText);
    // "Red barn" and "at dusk" give "Red barn at dusk". No space is added if the old text ends
    // with white space.
    return !addedText.isEmpty()
           && SetIfAllowed(copy, QString(oldText.back().isSpace() ? oldText + addedText : oldText + ' ' + addedText));
}

UndoAssetShootCountry::UndoAssetShootCountry(const AssetList& assets, const Country* country)
    : UndoAssetField(assets, FieldDef::ShootCountry, country), previousDefaultCountry_(Dbs::Admin().ShootCountry()) {}

void UndoAssetShootCountry::PostDo(const Asset&) {
    // A null country leaves the default as it is.
    if (const auto* country = std::get<const Country*>(Value()))
        Dbs::Admin().SetShootCountry(country);
}

void UndoAssetShootCountry::PostUndo(const Asset&) {
    Dbs::Admin().SetShootCountry(previousDefaultCountry_);
}

} // namespace Velmora
