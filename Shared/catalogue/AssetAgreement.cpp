#include "catalogue/Asset.h"
#include "catalogue/PortalFields.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"

namespace Velmora {

namespace {

/// The asset without what it remembers itself of earlier values.
Earlier<AssetFields> Alone(const std::shared_ptr<const AssetFields>& asset) {
    if (!asset->Agreement->Known && !asset->Agreement->Sent)
        return asset;
    const auto alone = std::make_shared<AssetFields>(*asset);
    alone->Agreement.Edit().Known = alone->Agreement.Edit().Sent = {};
    return std::shared_ptr<const AssetFields>(alone);
}

const FieldRestriction* RuleOf(const Asset& asset, const PortalField& field) {
    return Dbs::Admin().Data().FieldRestrictions.GetForTypeAndDef(asset.APIType(), field.Def);
}

/// Whether the portal takes the field's value from here for such an asset. Else it may have another one for good.
bool IsTakenThere(const Asset& asset, const PortalField& field) {
    using enum FieldDef;
    // They are written whatever the portal's rules say.
    if (IsOneOf(field.Def, {Title, Description, Keywords, EventID, ContentWarnings, PosterTimecode, ShootCountry}))
        return true;
    const auto* rule = RuleOf(asset, field);
    return field.IsOnSite() && rule && !rule->Is(FieldRestriction::ReadOnly);
}

/// Whether there is a value that the portal may have, or that it once had.
bool HadValue(const Earlier<AssetFields>& earlier, const PortalField& field) {
    return earlier && (!field.IsEmpty(*earlier) || earlier->Agreement->HasEmptied(field.Def));
}

bool Differs(const Earlier<AssetFields>& earlier, const AssetFields& f, const PortalField& field) {
    return earlier && !field.IsSame(*earlier, f);
}

/// Whether the user has emptied what the portal may yet find in the file.
bool IsHeldEmpty(const AssetFields& f, const PortalField& field) {
    return f.Has(AssetFlag::FileUnread) && !field.IsFlag && field.IsEmpty(f) && f.Agreement->HasEmptied(field.Def);
}

bool IsEdited(const AssetFields& f, const PortalField& field) {
    return Differs(f.Agreement->Known, f, field) || Differs(f.Agreement->Sent, f, field) || IsHeldEmpty(f, field);
}

/// Whether the user's value holds, and the portal is to get it.
bool IsUsers(const AssetFields& f, const PortalField& field) {
    // While the portal may read the file, its values look like somebody's edits. But a switch that is off is not
    // empty.
    return f.Has(AssetFlag::WritesAll) ? field.IsFlag || !field.IsEmpty(f) || f.Agreement->HasEmptied(field.Def)
                                       : IsEdited(f, field);
}

/// What isn't written with the fields: links to releases are made one by one, and a file has its own way.
bool HasOtherFiles(const AssetFields& a, const AssetFields& b) {
    return a.FileHash != b.FileHash || a.Raster->RasterHash != b.Raster->RasterHash || *a.ReleaseRefs != *b.ReleaseRefs;
}

/// Whether what the user has made of the field was sent, and somebody has changed the field there since.
bool WasReplaced(const AssetFields& f, const PortalField& field, const Asset& theirs) {
    const AssetAgreement& agreement = *f.Agreement;
    if (f.Has(AssetFlag::WritesAll) || IsHeldEmpty(f, field) || !agreement.Known || !agreement.Sent)
        return false;
    // An edit that was taken back since is none, unless it has arrived. An emptied field may have got its default
    // there.
    if (!Differs(agreement.Known, f, field)) {
        const auto* rule = RuleOf(theirs, field);
        const bool getsDefault = field.IsEmpty(*agreement.Sent) && rule && rule->Is(FieldRestriction::HasDefault);
        return !getsDefault && Differs(agreement.Sent, theirs.Data(), field);
    }
    return !Differs(agreement.Sent, f, field) && Differs(agreement.Known, theirs.Data(), field)
           && !(theirs.KRTUpdatedAt() < agreement.Sent->KRTUpdatedAt);
}

/// What the portal was known to have before, with all that isn't the user's as it is there now. In the place of the
/// user's values it may show what it has read in the file, which tells nothing about them.
Earlier<AssetFields> KnownBesides(const AssetFields& before, const AssetFields& theirs) {
    if (!before.Agreement->Known)
        return {};
    const auto known = std::make_shared<AssetFields>(*before.Agreement->Known);
    for (const PortalField& field : PortalField::All())
        if (!IsUsers(before, field))
            field.Copy(theirs, *known);
    return std::shared_ptr<const AssetFields>(known);
}

/// Draws the conclusions from a new value, or from a new agreement.
void Conclude(AssetFields& f) {
    AssetAgreement agreement = *f.Agreement;
    agreement.Emptied.clear();
    bool isEdited = agreement.Known && HasOtherFiles(*agreement.Known, f);
    for (const PortalField& field : PortalField::All()) {
        isEdited |= IsEdited(f, field);
        if (field.IsEmpty(f)
            && (f.Agreement->HasEmptied(field.Def) || HadValue(agreement.Known, field)
                || HadValue(agreement.Sent, field)))
            agreement.Emptied.push_back(field.Def);
    }
    // What the user has taken out may be brought back.
    std::erase_if(agreement.Unlisted, [&](qint32 id) {
        return !f.TermRefs.Exists(id) && !(agreement.Known && agreement.Known->TermRefs.Exists(id));
    });
    if (!isEdited)
        agreement.Known = {};
    if (!isEdited && !f.Has(AssetFlag::WritesAll))
        agreement.Sent = {};
    f.Agreement = std::move(agreement);
    f.Set(AssetFlag::StockDirty, isEdited || f.Has(AssetFlag::WritesAll));
}

/// The portal's terms with the user's edits: those that were added since it was known to have them, or since it was
/// sent others, and without those that were taken away.
TermRefs Merged(const AssetFields& f, const TermRefs& theirs) {
    const TermRefs& mine = f.TermRefs;
    // The portal loses all keywords now and then. Nobody takes the last one away there.
    if (theirs.Count() == 0 || theirs == mine)
        return mine;
    const TermRefs& known = f.Agreement->Known ? f.Agreement->Known->TermRefs : mine;
    const TermRefs& sent = f.Agreement->Sent ? f.Agreement->Sent->TermRefs : known;
    TermRefs old = mine;
    for (const TermRefs* earlier : {&known, &sent})
        std::ranges::for_each(earlier->IDs, [&](qint32 id) { old.Add(id); });
    // Only an ID that is new there may stand for one that is gone. Else the user has chosen another meaning.
    TermRefs merged;
    for (const qint32 id : mine.IDs)
        if (const auto same = theirs.Find(id, old); same || !known.Exists(id) || !sent.Exists(id))
            merged.Add(same.value_or(id));
    for (const qint32 id : theirs.IDs)
        if (!old.Find(id, theirs))
            merged.Add(id);
    return merged;
}

} // namespace

void Asset::NoteEdit(const Asset& before) {
    Change([&](AssetFields& f) {
        if (!f.Agreement->Known)
            f.Agreement.Edit().Known = Alone(before.Shared());
        Conclude(f);
    });
}

std::optional<std::vector<FieldDef>> Asset::FieldsToWrite() const {
    if (WritesAll())
        return {};
    std::vector<FieldDef> fields;
    for (const PortalField& field : PortalField::All())
        if (IsEdited(Data(), field))
            fields.push_back(field.Def);
    return fields;
}

const std::shared_ptr<const AssetFields>& Asset::LastKnown() const {
    const auto& known = Data().Agreement->Known;
    return known ? known.Shared() : Shared();
}

void Asset::NoteWrite(const Asset& written) {
    ChangeCore([&](AssetFields& f) { f.Agreement.Edit().Sent = Alone(written.Shared()); });
}

bool Asset::TakeNews(const Asset& theirs, const std::vector<FieldDef>& refused) {
    // It was submitted from elsewhere, also with what was emptied here.
    if (!theirs.WritesAll()) {
        SetWritesAll(false);
        SetFileUnread(false);
    }
    const auto before = Shared();
    ChangeCore([&](AssetFields& f) {
        // Nothing but a write brings the defaults.
        bool hasAll = before->Agreement->Sent && !theirs.FileUnread();
        for (const PortalField& field : PortalField::All()) {
            if (!IsUsers(*before, field) || WasReplaced(*before, field, theirs)) {
                field.Copy(theirs.Data(), f);
                // Nor is it to come back from another file. But while the portal may read this one, it would look as if
                // the user held it empty.
                if (field.IsEmpty(f) && !field.IsEmpty(*before) && !theirs.FileUnread())
                    f.Agreement.Edit().Emptied.push_back(field.Def);
            }
            hasAll = hasAll
                     && (field.IsSame(f, theirs.Data()) || std::ranges::count(refused, field.Def) > 0
                         || !IsTakenThere(*this, field));
        }
        if (!before->Has(AssetFlag::WritesAll))
            f.TermRefs = Merged(*before, theirs.TermRefs());
        else if (hasAll)
            f.Set(AssetFlag::WritesAll, false);
        if (!theirs.FileUnread())
            f.Set(AssetFlag::FileUnread, false);
        AssetAgreement& agreement = f.Agreement.Edit();
        agreement.Unlisted = theirs.Data().Agreement->Unlisted;
        if (f.Has(AssetFlag::WritesAll)) {
            agreement.Known = KnownBesides(*before, theirs.Data());
        } else {
            agreement.Known = Alone(theirs.Shared());
            agreement.Sent = {};
        }
        Conclude(f);
    });
    return std::ranges::any_of(PortalField::All(),
                               [&](const PortalField& field) { return !field.IsSame(*before, Data()); });
}

bool Asset::AgreeOn(const Asset& written, const Asset& told) {
    // It has arrived, so what the portal lacks of it later was taken away there.
    Change([&](AssetFields& f) { f.Agreement.Edit().Known = Alone(written.Shared()); });
    // What the portal reads in a video after a write takes the place of all texts.
    if (written.FileUnread() && AssetMediaType() == MediaType::Video)
        return TakeNews(told);
    Asset theirs(written);
    theirs.SetWritesAll(told.WritesAll());
    theirs.SetFileUnread(told.FileUnread());
    // In any other file it looks only for what is empty.
    const auto isTold = [&](const PortalField& field) {
        return !IsUsers(written.Data(), field) || (!told.FileUnread() && IsHeldEmpty(written.Data(), field));
    };
    theirs.Change([&](AssetFields& f) {
        for (const PortalField& field : PortalField::All())
            if (isTold(field))
                field.Copy(told.Data(), f);
        AssetAgreement agreement;
        agreement.Unlisted = told.Data().Agreement->Unlisted;
        std::ranges::copy_if(f.TermRefs.IDs, std::back_inserter(agreement.Unlisted),
                             [&](qint32 id) { return !told.TermRefs().Find(id, f.TermRefs); });
        f.Agreement = std::move(agreement);
    });
    Change([&](AssetFields& f) {
        f.Set(AssetFlag::WritesAll, false);
        f.Agreement.Edit().Sent = {};
    });
    return TakeNews(theirs);
}

} // namespace Velmora
