#include "catalogue/Asset.h"
#include "catalogue/PortalFields.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"

namespace Velmora {

namespace {

/// The asset without what it remembers itself of earlier values.
EarlierVersion<AssetFields> CopyWithoutEarlierVersions(const std::shared_ptr<const AssetFields>& asset) {
    if (!asset->PortalState->PortalVersion && !asset->PortalState->UnconfirmedVersion)
        return asset;
    const auto copy = std::make_shared<AssetFields>(*asset);
    copy->PortalState.Edit().PortalVersion = copy->PortalState.Edit().UnconfirmedVersion = {};
    return std::shared_ptr<const AssetFields>(copy);
}

const FieldRestriction* GetFieldRule(const Asset& asset, const PortalField& field) {
    return Dbs::Admin().Data().FieldRestrictions.GetForTypeAndDef(asset.APIType(), field.Def);
}

/// Whether the portal takes the field's value from here for such an asset. Else it may have another one for good.
bool IsAcceptedByPortal(const Asset& asset, const PortalField& field) {
    using enum FieldDef;
    // They are written whatever the portal's rules say.
    if (IsOneOf(field.Def, {Title, Description, Keywords, EventID, ContentWarnings, PosterTimecode, ShootCountry}))
        return true;
    const auto* rule = GetFieldRule(asset, field);
    return field.IsOnAccountSite() && rule && !rule->Is(FieldRestriction::ReadOnly);
}

/// Whether there is a value that the portal may have, or that it once had.
bool HadValue(const EarlierVersion<AssetFields>& earlier, const PortalField& field) {
    return earlier && (!field.IsEmpty(*earlier) || earlier->PortalState->IsEmptied(field.Def));
}

bool Differs(const EarlierVersion<AssetFields>& earlier, const AssetFields& f, const PortalField& field) {
    return earlier && !field.IsSame(*earlier, f);
}

/// Whether the user has emptied what the portal may yet find in the file.
bool MustStayEmpty(const AssetFields& f, const PortalField& field) {
    return f.Has(AssetFlag::FileNotReadByPortal) && !field.IsFlag && field.IsEmpty(f)
           && f.PortalState->IsEmptied(field.Def);
}

bool IsEdited(const AssetFields& f, const PortalField& field) {
    return Differs(f.PortalState->PortalVersion, f, field) || Differs(f.PortalState->UnconfirmedVersion, f, field)
           || MustStayEmpty(f, field);
}

/// Whether the user's value holds, and the portal is to get it.
bool KeepsUserValue(const AssetFields& f, const PortalField& field) {
    // While the portal may read the file, its values look like somebody's edits. But a switch that is off is not
    // empty.
    return f.Has(AssetFlag::NeedsFullWrite) ? field.IsFlag || !field.IsEmpty(f) || f.PortalState->IsEmptied(field.Def)
                                            : IsEdited(f, field);
}

/// What isn't written with the fields: links to releases are made one by one, and a file has its own way.
bool HasDifferentFilesOrReleases(const AssetFields& a, const AssetFields& b) {
    return a.FileHash != b.FileHash || a.Raster->RasterHash != b.Raster->RasterHash || *a.ReleaseRefs != *b.ReleaseRefs;
}

/// Whether what the user has made of the field was sent, and somebody has changed the field there since.
bool WasOverwrittenOnPortal(const AssetFields& f, const PortalField& field, const Asset& portalAsset) {
    const AssetPortalState& portalState = *f.PortalState;
    if (f.Has(AssetFlag::NeedsFullWrite) || MustStayEmpty(f, field) || !portalState.PortalVersion
        || !portalState.UnconfirmedVersion)
        return false;
    // An edit that was taken back since is none, unless it has arrived. An emptied field may have got its default
    // there.
    if (!Differs(portalState.PortalVersion, f, field)) {
        const auto* rule = GetFieldRule(portalAsset, field);
        const bool getsDefault =
            field.IsEmpty(*portalState.UnconfirmedVersion) && rule && rule->Is(FieldRestriction::HasDefault);
        return !getsDefault && Differs(portalState.UnconfirmedVersion, portalAsset.Data(), field);
    }
    return !Differs(portalState.UnconfirmedVersion, f, field)
           && Differs(portalState.PortalVersion, portalAsset.Data(), field)
           && !(portalAsset.KRTUpdatedAt() < portalState.UnconfirmedVersion->KRTUpdatedAt);
}

/// What the portal was known to have before, with all that isn't the user's as it is there now. In the place of the
/// user's values it may show what it has read in the file, which tells nothing about them.
EarlierVersion<AssetFields> UpdatePortalVersion(const AssetFields& before, const AssetFields& portalAsset) {
    if (!before.PortalState->PortalVersion)
        return {};
    const auto updated = std::make_shared<AssetFields>(*before.PortalState->PortalVersion);
    for (const PortalField& field : PortalField::All())
        if (!KeepsUserValue(before, field))
            field.Copy(portalAsset, *updated);
    return std::shared_ptr<const AssetFields>(updated);
}

/// Draws the conclusions from a new value, or from a new agreement.
void RefreshPortalState(AssetFields& f) {
    AssetPortalState portalState = *f.PortalState;
    portalState.EmptiedFields.clear();
    bool isEdited = portalState.PortalVersion && HasDifferentFilesOrReleases(*portalState.PortalVersion, f);
    for (const PortalField& field : PortalField::All()) {
        isEdited |= IsEdited(f, field);
        if (field.IsEmpty(f)
            && (f.PortalState->IsEmptied(field.Def) || HadValue(portalState.PortalVersion, field)
                || HadValue(portalState.UnconfirmedVersion, field)))
            portalState.EmptiedFields.push_back(field.Def);
    }
    // What the user has taken out may be brought back.
    std::erase_if(portalState.UnlistedTerms, [&](qint32 id) {
        return !f.TermRefs.Exists(id) && !(portalState.PortalVersion && portalState.PortalVersion->TermRefs.Exists(id));
    });
    if (!isEdited)
        portalState.PortalVersion = {};
    if (!isEdited && !f.Has(AssetFlag::NeedsFullWrite))
        portalState.UnconfirmedVersion = {};
    f.PortalState = std::move(portalState);
    f.Set(AssetFlag::StockDirty, isEdited || f.Has(AssetFlag::NeedsFullWrite));
}

/// The portal's terms with the user's edits: those that were added since it was known to have them, or since it was
/// sent others, and without those that were taken away.
TermRefs MergeTerms(const AssetFields& f, const TermRefs& portalTerms) {
    const TermRefs& mine = f.TermRefs;
    // The portal loses all keywords now and then. Nobody takes the last one away there.
    if (portalTerms.Count() == 0 || portalTerms == mine)
        return mine;
    const TermRefs& confirmed = f.PortalState->PortalVersion ? f.PortalState->PortalVersion->TermRefs : mine;
    const TermRefs& unconfirmed =
        f.PortalState->UnconfirmedVersion ? f.PortalState->UnconfirmedVersion->TermRefs : confirmed;
    TermRefs knownTerms = mine;
    for (const TermRefs* earlier : {&confirmed, &unconfirmed})
        std::ranges::for_each(earlier->IDs, [&](qint32 id) { knownTerms.Add(id); });
    // Only an ID that is new there may stand for one that is gone. Else the user has chosen another meaning.
    TermRefs merged;
    for (const qint32 id : mine.IDs)
        if (const auto portalID = portalTerms.FindEquivalent(id, knownTerms);
            portalID || !confirmed.Exists(id) || !unconfirmed.Exists(id))
            merged.Add(portalID.value_or(id));
    for (const qint32 id : portalTerms.IDs)
        if (!knownTerms.FindEquivalent(id, portalTerms))
            merged.Add(id);
    return merged;
}

} // namespace

void Asset::TrackEdit(const Asset& before) {
    Change([&](AssetFields& f) {
        if (!f.PortalState->PortalVersion)
            f.PortalState.Edit().PortalVersion = CopyWithoutEarlierVersions(before.SharedData());
        RefreshPortalState(f);
    });
}

std::optional<std::vector<FieldDef>> Asset::GetUnsentFields() const {
    if (NeedsFullWrite())
        return {};
    std::vector<FieldDef> fields;
    for (const PortalField& field : PortalField::All())
        if (IsEdited(Data(), field))
            fields.push_back(field.Def);
    return fields;
}

const std::shared_ptr<const AssetFields>& Asset::GetPortalVersion() const {
    const auto& portalVersion = Data().PortalState->PortalVersion;
    return portalVersion ? portalVersion.SharedData() : SharedData();
}

void Asset::TrackWrite(const Asset& written) {
    ChangeCore([&](AssetFields& f) {
        f.PortalState.Edit().UnconfirmedVersion = CopyWithoutEarlierVersions(written.SharedData());
    });
}

bool Asset::MergePortalChanges(const Asset& portalAsset, const std::vector<FieldDef>& refused) {
    // It was submitted from elsewhere, also with what was emptied here.
    if (!portalAsset.NeedsFullWrite()) {
        SetNeedsFullWrite(false);
        SetFileNotReadByPortal(false);
    }
    const auto before = SharedData();
    ChangeCore([&](AssetFields& f) {
        // Nothing but a write brings the defaults.
        bool portalHasAll = before->PortalState->UnconfirmedVersion && !portalAsset.FileNotReadByPortal();
        for (const PortalField& field : PortalField::All()) {
            if (!KeepsUserValue(*before, field) || WasOverwrittenOnPortal(*before, field, portalAsset)) {
                field.Copy(portalAsset.Data(), f);
                // Nor is it to come back from another file. But while the portal may read this one, it would look as if
                // the user held it empty.
                if (field.IsEmpty(f) && !field.IsEmpty(*before) && !portalAsset.FileNotReadByPortal())
                    f.PortalState.Edit().EmptiedFields.push_back(field.Def);
            }
            portalHasAll = portalHasAll
                           && (field.IsSame(f, portalAsset.Data()) || std::ranges::count(refused, field.Def) > 0
                               || !IsAcceptedByPortal(*this, field));
        }
        if (!before->Has(AssetFlag::NeedsFullWrite))
            f.TermRefs = MergeTerms(*before, portalAsset.TermRefs());
        else if (portalHasAll)
            f.Set(AssetFlag::NeedsFullWrite, false);
        if (!portalAsset.FileNotReadByPortal())
            f.Set(AssetFlag::FileNotReadByPortal, false);
        AssetPortalState& portalState = f.PortalState.Edit();
        portalState.UnlistedTerms = portalAsset.Data().PortalState->UnlistedTerms;
        if (f.Has(AssetFlag::NeedsFullWrite)) {
            portalState.PortalVersion = UpdatePortalVersion(*before, portalAsset.Data());
        } else {
            portalState.PortalVersion = CopyWithoutEarlierVersions(portalAsset.SharedData());
            portalState.UnconfirmedVersion = {};
        }
        RefreshPortalState(f);
    });
    return std::ranges::any_of(PortalField::All(),
                               [&](const PortalField& field) { return !field.IsSame(*before, Data()); });
}

bool Asset::ConfirmWrite(const Asset& written, const Asset& answer) {
    // It has arrived, so what the portal lacks of it later was taken away there.
    Change(
        [&](AssetFields& f) { f.PortalState.Edit().PortalVersion = CopyWithoutEarlierVersions(written.SharedData()); });
    // What the portal reads in a video after a write takes the place of all texts.
    if (written.FileNotReadByPortal() && AssetMediaType() == MediaType::Video)
        return MergePortalChanges(answer);
    Asset portalAsset(written);
    portalAsset.SetNeedsFullWrite(answer.NeedsFullWrite());
    portalAsset.SetFileNotReadByPortal(answer.FileNotReadByPortal());
    // In any other file it looks only for what is empty.
    const auto usesAnswer = [&](const PortalField& field) {
        return !KeepsUserValue(written.Data(), field)
               || (!answer.FileNotReadByPortal() && MustStayEmpty(written.Data(), field));
    };
    portalAsset.Change([&](AssetFields& f) {
        for (const PortalField& field : PortalField::All())
            if (usesAnswer(field))
                field.Copy(answer.Data(), f);
        AssetPortalState portalState;
        portalState.UnlistedTerms = answer.Data().PortalState->UnlistedTerms;
        std::ranges::copy_if(f.TermRefs.IDs, std::back_inserter(portalState.UnlistedTerms),
                             [&](qint32 id) { return !answer.TermRefs().FindEquivalent(id, f.TermRefs); });
        f.PortalState = std::move(portalState);
    });
    Change([&](AssetFields& f) {
        f.Set(AssetFlag::NeedsFullWrite, false);
        f.PortalState.Edit().UnconfirmedVersion = {};
    });
    return MergePortalChanges(portalAsset);
}

} // namespace Velmora
