#include "catalogue/Asset.h"
#include "catalogue/PortalFields.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"

namespace Velmora {

namespace {

/// Copies an asset to keep it as PortalVersion or UnconfirmedVersion. The copy itself has neither of the two. Otherwise
/// each version would contain the one before it.
RecordSnapshot<AssetFields> CopyWithoutSnapshots(const std::shared_ptr<const AssetFields>& asset) {
    if (!asset->PortalState->PortalVersion && !asset->PortalState->UnconfirmedVersion)
        return asset;
    const auto copy = std::make_shared<AssetFields>(*asset);
    copy->PortalState.Edit().PortalVersion = copy->PortalState.Edit().UnconfirmedVersion = {};
    return std::shared_ptr<const AssetFields>(copy);
}

const FieldRestriction* GetFieldRule(const Asset& asset, const PortalField& field) {
    return Dbs::Admin().Data().FieldRestrictions.GetForTypeAndDef(asset.APIType(), field.Def);
}

/// True if the program can change this field on the portal. If it can't, sending the field again wouldn't remove a
/// difference between the portal and the catalogue.
bool IsAcceptedByPortal(const Asset& asset, const PortalField& field) {
    using enum FieldDef;
    // The program always sends these fields, whatever the portal's rules say.
    if (IsOneOf(field.Def, {Title, Description, Keywords, EventID, ContentWarnings, PosterTimecode, ShootCountry}))
        return true;
    const auto* rule = GetFieldRule(asset, field);
    return field.IsSupportedByAgencySite() && rule && !rule->Is(FieldRestriction::ReadOnly);
}

/// True if the field has a value in the version `earlier`, or had one before that version and was then emptied.
bool HadValue(const RecordSnapshot<AssetFields>& earlier, const PortalField& field) {
    return earlier && (!field.IsEmpty(*earlier) || earlier->PortalState->IsEmptied(field.Def));
}

bool Differs(const RecordSnapshot<AssetFields>& earlier, const AssetFields& f, const PortalField& field) {
    return earlier && !field.IsSame(*earlier, f);
}

/// True if the program must tell the portal that this field was emptied. Otherwise, the portal could fill the field
/// again when it reads the metadata in the asset's file.
bool MustStayEmpty(const AssetFields& f, const PortalField& field) {
    return f.Has(AssetFlag::FileNotReadByPortal) && !field.IsFlag && field.IsEmpty(f)
           && f.PortalState->IsEmptied(field.Def);
}

bool IsEdited(const AssetFields& f, const PortalField& field) {
    return Differs(f.PortalState->PortalVersion, f, field) || Differs(f.PortalState->UnconfirmedVersion, f, field)
           || MustStayEmpty(f, field);
}

/// True if the asset keeps its value of this field when the portal has another one.
bool KeepsUserValue(const AssetFields& f, const PortalField& field) {
    // While NeedsFullWrite is set, the portal's values may be old metadata from the asset's file. So use them only for
    // fields that have never had a value in the catalogue. Fields that are only on or off (IsFlag) always have one.
    return f.Has(AssetFlag::NeedsFullWrite) ? field.IsFlag || !field.IsEmpty(f) || f.PortalState->IsEmptied(field.Def)
                                            : IsEdited(f, field);
}

/// True if the assets differ in their files or releases. PortalField::All doesn't contain these, because the program
/// sends them in separate requests.
bool HasDifferentFilesOrReleases(const AssetFields& a, const AssetFields& b) {
    return a.File.Digest != b.File.Digest || a.Raster->File.Digest != b.Raster->File.Digest
           || *a.ReleaseRefs != *b.ReleaseRefs;
}

/// True if the user's edit of this field was sent, and somebody has changed the field on the portal afterwards. Then
/// the portal's value wins.
bool WasOverwrittenOnPortal(const AssetFields& f, const PortalField& field, const Asset& portalAsset) {
    const AssetPortalState& portalState = *f.PortalState;
    if (f.Has(AssetFlag::NeedsFullWrite) || MustStayEmpty(f, field) || !portalState.PortalVersion
        || !portalState.UnconfirmedVersion)
        return false;
    // If the field has the value of PortalVersion again, the user has undone an edit that was already sent. For
    // example, the title was "Crane", was sent as "Bird", and is "Crane" again. If the portal has "Bird", the program
    // must send "Crane". But if it has a third title, somebody has changed it there since, and that title wins.
    if (!Differs(portalState.PortalVersion, f, field)) {
        const auto* rule = GetFieldRule(portalAsset, field);
        // If the field was sent as empty, the portal may have filled it with its default. That is nobody's edit.
        const bool getsDefault =
            field.IsEmpty(*portalState.UnconfirmedVersion) && rule && rule->Is(FieldRestriction::HasDefault);
        return !getsDefault && Differs(portalState.UnconfirmedVersion, portalAsset.Data(), field);
    }
    return !Differs(portalState.UnconfirmedVersion, f, field)
           && Differs(portalState.PortalVersion, portalAsset.Data(), field)
           && !(portalAsset.KRTUpdatedAt() < portalState.UnconfirmedVersion->KRTUpdatedAt);
}

/// Returns a copy of PortalVersion with the portal's current values. If the asset keeps its value of a field
/// (KeepsUserValue), the copy keeps the old one, too. Otherwise, the difference would count as an edit, although the
/// user may never have edited the field.
RecordSnapshot<AssetFields> UpdatePortalVersion(const AssetFields& before, const AssetFields& portalAsset) {
    if (!before.PortalState->PortalVersion)
        return {};
    const auto updated = std::make_shared<AssetFields>(*before.PortalState->PortalVersion);
    for (const PortalField& field : PortalField::All())
        if (!KeepsUserValue(before, field))
            field.Copy(portalAsset, *updated);
    return std::shared_ptr<const AssetFields>(updated);
}

/// Compares the asset with the copies that show what the portal has (PortalVersion and UnconfirmedVersion). Updates the
/// flag StockDirty, which says whether the portal lacks anything, and deletes copies that are no longer needed. Also
/// lists the fields that had a value and are now empty.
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
    // UnlistedTerms are terms that the portal has accepted, but leaves out of its answers. Forget those that the asset
    // no longer has. But keep those of the portal version, because the user may undo their removal.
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

/// Merges the user's keywords with those of the portal. The result has the terms of both sides, without those that
/// either side has removed.
TermRefs MergeTerms(const AssetFields& f, const TermRefs& portalTerms) {
    const TermRefs& mine = f.TermRefs;
    // The portal sometimes reports no keywords at all, although nobody has removed them. So an empty list changes
    // nothing.
    if (portalTerms.Count() == 0 || portalTerms == mine)
        return mine;
    const TermRefs& confirmed = f.PortalState->PortalVersion ? f.PortalState->PortalVersion->TermRefs : mine;
    const TermRefs& unconfirmed =
        f.PortalState->UnconfirmedVersion ? f.PortalState->UnconfirmedVersion->TermRefs : confirmed;
    TermRefs knownTerms = mine;
    for (const TermRefs* earlier : {&confirmed, &unconfirmed})
        std::ranges::for_each(earlier->IDs, [&](qint32 id) { knownTerms.Add(id); });
    // The agency may have given a term a new ID. Then the portal has a term with the same text, but with an ID that
    // `knownTerms` lacks. Use that ID. But if `knownTerms` has both IDs, they are two meanings of one word, such as
    // "crane" for the bird and for the machine.
    TermRefs merged;
    for (const qint32 id : mine.IDs)
        if (const auto portalID = portalTerms.FindTermWithSameIDOrText(id, knownTerms);
            portalID || !confirmed.Exists(id) || !unconfirmed.Exists(id))
            merged.Add(portalID.value_or(id));
    for (const qint32 id : portalTerms.IDs)
        if (!knownTerms.FindTermWithSameIDOrText(id, portalTerms))
            merged.Add(id);
    return merged;
}

} // namespace

void Asset::TrackEditForPortal(const Asset& before) {
    Change([&](AssetFields& f) {
        if (!f.PortalState->PortalVersion)
            f.PortalState.Edit().PortalVersion = CopyWithoutSnapshots(before.SharedData());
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

void Asset::StoreSnapshotBeforePortalWrite(const Asset& assetToSend) {
    ChangeAndNotify([&](AssetFields& f) {
        f.PortalState.Edit().UnconfirmedVersion = CopyWithoutSnapshots(assetToSend.SharedData());
    });
}

bool Asset::MergePortalChanges(const Asset& portalAsset, const std::vector<FieldDef>& refused) {
    // If somebody has submitted the asset on the portal, KRT_Contribution::CopyWithPortalValues has cleared
    // NeedsFullWrite in `portalAsset`. Clear it here, too, so that the submitted texts replace all texts that the user
    // hasn't edited.
    if (!portalAsset.NeedsFullWrite()) {
        SetNeedsFullWrite(false);
        SetFileNotReadByPortal(false);
    }
    const auto before = SharedData();
    ChangeAndNotify([&](AssetFields& f) {
        // Without an UnconfirmedVersion, the program hasn't sent the fields yet. It must send them even if none
        // differs: for fields that are empty here, it sends the default values from the portal's rules.
        bool portalHasAll = before->PortalState->UnconfirmedVersion && !portalAsset.FileNotReadByPortal();
        for (const PortalField& field : PortalField::All()) {
            if (!KeepsUserValue(*before, field) || WasOverwrittenOnPortal(*before, field, portalAsset)) {
                field.Copy(portalAsset.Data(), f);
                // If somebody has emptied this field on the portal, remember that. When the asset gets a new file, the
                // program then tells the portal to leave the field empty. But don't remember it while the portal still
                // has to read the current file: the empty field would count as the user's edit.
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
            portalState.PortalVersion = CopyWithoutSnapshots(portalAsset.SharedData());
            portalState.UnconfirmedVersion = {};
        }
        RefreshPortalState(f);
    });
    return std::ranges::any_of(PortalField::All(),
                               [&](const PortalField& field) { return !field.IsSame(*before, Data()); });
}

bool Asset::RecordWriteAcceptedByPortal(const Asset& written, const Asset& answer) {
    // The portal has received all of `written`, so store that as the portal version. If the portal lacks a part of it
    // later, somebody has removed that part there.
    Change([&](AssetFields& f) { f.PortalState.Edit().PortalVersion = CopyWithoutSnapshots(written.SharedData()); });
    // When the portal reads a new video, it may replace all texts, even those that it has just confirmed. So don't
    // treat this answer as a confirmation.
    if (written.FileNotReadByPortal() && AssetMediaType() == MediaType::Video)
        return MergePortalChanges(answer);
    Asset portalAsset(written);
    portalAsset.SetNeedsFullWrite(answer.NeedsFullWrite());
    portalAsset.SetFileNotReadByPortal(answer.FileNotReadByPortal());
    // A field that was sent keeps the sent value, because the portal may return it in another form. All other fields
    // get the value of the answer. So does a field that was sent as empty, if the portal has read the asset's file
    // since and may have filled the field from there.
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
                             [&](qint32 id) { return !answer.TermRefs().FindTermWithSameIDOrText(id, f.TermRefs); });
        f.PortalState = std::move(portalState);
    });
    Change([&](AssetFields& f) {
        f.Set(AssetFlag::NeedsFullWrite, false);
        f.PortalState.Edit().UnconfirmedVersion = {};
    });
    return MergePortalChanges(portalAsset);
}

} // namespace Velmora
