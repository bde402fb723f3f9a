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
    const auto alone = std::make_shared<AssetFields>(*asset);
    alone->PortalState.Edit().PortalVersion = alone->PortalState.Edit().UnconfirmedVersion = {};
    return std::shared_ptr<const AssetFields>(alone);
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
bool WasOverwrittenOnPortal(const AssetFields& f, const PortalField& field, const Asset& theirs) {
    const AssetPortalState& agreement = *f.PortalState;
    if (f.Has(AssetFlag::NeedsFullWrite) || MustStayEmpty(f, field) || !agreement.PortalVersion
        || !agreement.UnconfirmedVersion)
        return false;
    // An edit that was taken back since is none, unless it has arrived. An emptied field may have got its default
    // there.
    if (!Differs(agreement.PortalVersion, f, field)) {
        const auto* rule = GetFieldRule(theirs, field);
        const bool getsDefault =
            field.IsEmpty(*agreement.UnconfirmedVersion) && rule && rule->Is(FieldRestriction::HasDefault);
        return !getsDefault && Differs(agreement.UnconfirmedVersion, theirs.Data(), field);
    }
    return !Differs(agreement.UnconfirmedVersion, f, field) && Differs(agreement.PortalVersion, theirs.Data(), field)
           && !(theirs.KRTUpdatedAt() < agreement.UnconfirmedVersion->KRTUpdatedAt);
}

/// What the portal was known to have before, with all that isn't the user's as it is there now. In the place of the
/// user's values it may show what it has read in the file, which tells nothing about them.
EarlierVersion<AssetFields> UpdatePortalVersion(const AssetFields& before, const AssetFields& theirs) {
    if (!before.PortalState->PortalVersion)
        return {};
    const auto known = std::make_shared<AssetFields>(*before.PortalState->PortalVersion);
    for (const PortalField& field : PortalField::All())
        if (!KeepsUserValue(before, field))
            field.Copy(theirs, *known);
    return std::shared_ptr<const AssetFields>(known);
}

/// Draws the conclusions from a new value, or from a new agreement.
void RefreshPortalState(AssetFields& f) {
    AssetPortalState agreement = *f.PortalState;
    agreement.EmptiedFields.clear();
    bool isEdited = agreement.PortalVersion && HasDifferentFilesOrReleases(*agreement.PortalVersion, f);
    for (const PortalField& field : PortalField::All()) {
        isEdited |= IsEdited(f, field);
        if (field.IsEmpty(f)
            && (f.PortalState->IsEmptied(field.Def) || HadValue(agreement.PortalVersion, field)
                || HadValue(agreement.UnconfirmedVersion, field)))
            agreement.EmptiedFields.push_back(field.Def);
    }
    // What the user has taken out may be brought back.
    std::erase_if(agreement.UnlistedTerms, [&](qint32 id) {
        return !f.TermRefs.Exists(id) && !(agreement.PortalVersion && agreement.PortalVersion->TermRefs.Exists(id));
    });
    if (!isEdited)
        agreement.PortalVersion = {};
    if (!isEdited && !f.Has(AssetFlag::NeedsFullWrite))
        agreement.UnconfirmedVersion = {};
    f.PortalState = std::move(agreement);
    f.Set(AssetFlag::StockDirty, isEdited || f.Has(AssetFlag::NeedsFullWrite));
}

/// The portal's terms with the user's edits: those that were added since it was known to have them, or since it was
/// sent others, and without those that were taken away.
TermRefs MergeTerms(const AssetFields& f, const TermRefs& theirs) {
    const TermRefs& mine = f.TermRefs;
    // The portal loses all keywords now and then. Nobody takes the last one away there.
    if (theirs.Count() == 0 || theirs == mine)
        return mine;
    const TermRefs& known = f.PortalState->PortalVersion ? f.PortalState->PortalVersion->TermRefs : mine;
    const TermRefs& sent = f.PortalState->UnconfirmedVersion ? f.PortalState->UnconfirmedVersion->TermRefs : known;
    TermRefs old = mine;
    for (const TermRefs* earlier : {&known, &sent})
        std::ranges::for_each(earlier->IDs, [&](qint32 id) { old.Add(id); });
    // Only an ID that is new there may stand for one that is gone. Else the user has chosen another meaning.
    TermRefs merged;
    for (const qint32 id : mine.IDs)
        if (const auto same = theirs.FindEquivalent(id, old); same || !known.Exists(id) || !sent.Exists(id))
            merged.Add(same.value_or(id));
    for (const qint32 id : theirs.IDs)
        if (!old.FindEquivalent(id, theirs))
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
    const auto& known = Data().PortalState->PortalVersion;
    return known ? known.SharedData() : SharedData();
}

void Asset::TrackWrite(const Asset& written) {
    ChangeCore([&](AssetFields& f) {
        f.PortalState.Edit().UnconfirmedVersion = CopyWithoutEarlierVersions(written.SharedData());
    });
}

bool Asset::MergePortalChanges(const Asset& theirs, const std::vector<FieldDef>& refused) {
    // It was submitted from elsewhere, also with what was emptied here.
    if (!theirs.NeedsFullWrite()) {
        SetNeedsFullWrite(false);
        SetFileNotReadByPortal(false);
    }
    const auto before = SharedData();
    ChangeCore([&](AssetFields& f) {
        // Nothing but a write brings the defaults.
        bool hasAll = before->PortalState->UnconfirmedVersion && !theirs.FileNotReadByPortal();
        for (const PortalField& field : PortalField::All()) {
            if (!KeepsUserValue(*before, field) || WasOverwrittenOnPortal(*before, field, theirs)) {
                field.Copy(theirs.Data(), f);
                // Nor is it to come back from another file. But while the portal may read this one, it would look as if
                // the user held it empty.
                if (field.IsEmpty(f) && !field.IsEmpty(*before) && !theirs.FileNotReadByPortal())
                    f.PortalState.Edit().EmptiedFields.push_back(field.Def);
            }
            hasAll = hasAll
                     && (field.IsSame(f, theirs.Data()) || std::ranges::count(refused, field.Def) > 0
                         || !IsAcceptedByPortal(*this, field));
        }
        if (!before->Has(AssetFlag::NeedsFullWrite))
            f.TermRefs = MergeTerms(*before, theirs.TermRefs());
        else if (hasAll)
            f.Set(AssetFlag::NeedsFullWrite, false);
        if (!theirs.FileNotReadByPortal())
            f.Set(AssetFlag::FileNotReadByPortal, false);
        AssetPortalState& agreement = f.PortalState.Edit();
        agreement.UnlistedTerms = theirs.Data().PortalState->UnlistedTerms;
        if (f.Has(AssetFlag::NeedsFullWrite)) {
            agreement.PortalVersion = UpdatePortalVersion(*before, theirs.Data());
        } else {
            agreement.PortalVersion = CopyWithoutEarlierVersions(theirs.SharedData());
            agreement.UnconfirmedVersion = {};
        }
        RefreshPortalState(f);
    });
    return std::ranges::any_of(PortalField::All(),
                               [&](const PortalField& field) { return !field.IsSame(*before, Data()); });
}

bool Asset::ConfirmWrite(const Asset& written, const Asset& told) {
    // It has arrived, so what the portal lacks of it later was taken away there.
    Change(
        [&](AssetFields& f) { f.PortalState.Edit().PortalVersion = CopyWithoutEarlierVersions(written.SharedData()); });
    // What the portal reads in a video after a write takes the place of all texts.
    if (written.FileNotReadByPortal() && AssetMediaType() == MediaType::Video)
        return MergePortalChanges(told);
    Asset theirs(written);
    theirs.SetNeedsFullWrite(told.NeedsFullWrite());
    theirs.SetFileNotReadByPortal(told.FileNotReadByPortal());
    // In any other file it looks only for what is empty.
    const auto isTold = [&](const PortalField& field) {
        return !KeepsUserValue(written.Data(), field)
               || (!told.FileNotReadByPortal() && MustStayEmpty(written.Data(), field));
    };
    theirs.Change([&](AssetFields& f) {
        for (const PortalField& field : PortalField::All())
            if (isTold(field))
                field.Copy(told.Data(), f);
        AssetPortalState agreement;
        agreement.UnlistedTerms = told.Data().PortalState->UnlistedTerms;
        std::ranges::copy_if(f.TermRefs.IDs, std::back_inserter(agreement.UnlistedTerms),
                             [&](qint32 id) { return !told.TermRefs().FindEquivalent(id, f.TermRefs); });
        f.PortalState = std::move(agreement);
    });
    Change([&](AssetFields& f) {
        f.Set(AssetFlag::NeedsFullWrite, false);
        f.PortalState.Edit().UnconfirmedVersion = {};
    });
    return MergePortalChanges(theirs);
}

} // namespace Velmora
