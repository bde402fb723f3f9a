#include "catalogue/Asset.h"
#include "catalogue/PortalFields.h"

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

/// Whether there is a value that the portal may have, or that it once had.
bool HadValue(const Earlier<AssetFields>& earlier, const PortalField& field) {
    return earlier && (!field.IsEmpty(*earlier) || earlier->Agreement->HasEmptied(field.Def));
}

bool Differs(const Earlier<AssetFields>& earlier, const AssetFields& f, const PortalField& field) {
    return earlier && !field.IsSame(*earlier, f);
}

/// Whether the user has emptied what the portal may yet find in the file.
bool IsHeldEmpty(const AssetFields& f, const PortalField& field) {
    return f.Has(AssetFlag::FileUnread) && field.IsEmpty(f) && f.Agreement->HasEmptied(field.Def);
}

bool IsEdited(const AssetFields& f, const PortalField& field) {
    return Differs(f.Agreement->Known, f, field) || Differs(f.Agreement->Sent, f, field) || IsHeldEmpty(f, field);
}

/// Whether the user's value holds, and the portal is to get it.
bool IsUsers(const AssetFields& f, const PortalField& field) {
    // While the portal may read the file, its values look like somebody's edits.
    return f.Has(AssetFlag::WritesAll) ? !field.IsEmpty(f) || f.Agreement->HasEmptied(field.Def) : IsEdited(f, field);
}

/// What isn't written with the fields: links to releases are made one by one, and a file has its own way.
bool HasOtherFiles(const AssetFields& a, const AssetFields& b) {
    return a.FileHash != b.FileHash || a.Raster->RasterHash != b.Raster->RasterHash || *a.ReleaseRefs != *b.ReleaseRefs;
}

/// Whether what the user has made of the field was sent, and somebody has changed the field there since.
bool WasReplaced(const AssetFields& f, const PortalField& field, const AssetFields& theirs) {
    const AssetAgreement& agreement = *f.Agreement;
    return !f.Has(AssetFlag::WritesAll) && agreement.Sent && !Differs(agreement.Sent, f, field)
           && Differs(agreement.Known, theirs, field) && !(theirs.KRTUpdatedAt < agreement.Sent->KRTUpdatedAt);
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
        agreement.Known = agreement.Sent = {};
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

bool Asset::TakeNews(const Asset& theirs, bool isFileRead) {
    const auto before = Shared();
    ChangeCore([&](AssetFields& f) {
        bool hasAll = true;
        for (const PortalField& field : PortalField::All()) {
            if (!IsUsers(*before, field) || WasReplaced(*before, field, theirs.Data()))
                field.Copy(theirs.Data(), f);
            hasAll = hasAll && field.IsSame(f, theirs.Data());
        }
        if (!before->Has(AssetFlag::WritesAll))
            f.TermRefs = Merged(*before, theirs.TermRefs());
        else if (hasAll && isFileRead)
            f.Set(AssetFlag::WritesAll, false);
        if (isFileRead)
            f.Set(AssetFlag::FileUnread, false);
        AssetAgreement& agreement = f.Agreement.Edit();
        agreement.Known = Alone(theirs.Shared());
        agreement.Sent = {};
        agreement.Unlisted = theirs.Data().Agreement->Unlisted;
        Conclude(f);
    });
    return std::ranges::any_of(PortalField::All(),
                               [&](const PortalField& field) { return !field.IsSame(*before, Data()); });
}

bool Asset::AgreeOn(const Asset& written, const Asset& told, bool isFileRead) {
    // All texts of a video are replaced by what the portal finds in it, and what is empty of any other file.
    if (written.WritesAll() && !isFileRead
        && (AssetMediaType() == MediaType::Video || !written.Data().Agreement->Emptied.empty()))
        return false;
    Asset theirs(written);
    theirs.Change([&](AssetFields& f) {
        for (const PortalField& field : PortalField::All())
            if (!IsUsers(written.Data(), field))
                field.Copy(told.Data(), f);
        AssetAgreement agreement;
        agreement.Unlisted = told.Data().Agreement->Unlisted;
        std::ranges::copy_if(f.TermRefs.IDs, std::back_inserter(agreement.Unlisted),
                             [&](qint32 id) { return !told.TermRefs().Find(id, f.TermRefs); });
        f.Agreement = std::move(agreement);
    });
    Change([&](AssetFields& f) {
        f.Set(AssetFlag::WritesAll, false);
        f.Agreement.Edit().Known = Alone(written.Shared());
        f.Agreement.Edit().Sent = {};
    });
    return TakeNews(theirs, isFileRead);
}

} // namespace Velmora
