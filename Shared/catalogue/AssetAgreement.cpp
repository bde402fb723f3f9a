#include "catalogue/Asset.h"
#include "catalogue/KeywordText.h"
#include "catalogue/PortalFields.h"
#include "catalogue/Terms.h"
#include "runtime/Dbs.h"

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

bool IsEdited(const AssetFields& f, const PortalField& field) {
    return Differs(f.Agreement->Known, f, field) || Differs(f.Agreement->Sent, f, field);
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

/// Whether what the user has made of the field was sent, and the portal has changed the field since. Be it that only
/// the answer was lost or that it never came there: nothing is newer.
bool WasReplaced(const AssetFields& f, const PortalField& field, const AssetFields& theirs) {
    const AssetAgreement& agreement = *f.Agreement;
    return agreement.Known && agreement.Sent && field.IsSame(f, *agreement.Sent)
           && !field.IsSame(*agreement.Known, theirs);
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
    if (!isEdited)
        agreement.Known = agreement.Sent = {};
    std::erase_if(agreement.Unlisted, [&](qint32 id) { return !f.TermRefs.Exists(id); });
    f.Agreement = std::move(agreement);
    f.Set(AssetFlag::StockDirty, isEdited || f.Has(AssetFlag::WritesAll));
}

/// The agency may know a keyword by several IDs, and two by the same text.
class Texts {
public:
    explicit Texts(const TermRefs& terms) : terms_(terms) {
        for (const qint32 id : terms.IDs)
            ids_[Folded(id)] = id;
    }

    std::optional<qint32> Find(qint32 id) const {
        if (terms_.Exists(id))
            return id;
        const auto found = ids_.constFind(Folded(id));
        return found == ids_.cend() ? std::nullopt : std::optional(*found);
    }

private:
    static QString Folded(qint32 id) { return KeywordText::Fold(Dbs::Terms()[id]->Text()); }

    TermRefs terms_;
    QHash<QString, qint32> ids_;
};

/// The portal's terms with the user's edits: those that were added since it was known to have them, or since it was
/// sent others, and without those that were taken away.
TermRefs Merged(const AssetFields& mine, const TermRefs& theirs) {
    if (mine.TermRefs == theirs)
        return mine.TermRefs;
    const AssetAgreement& agreement = *mine.Agreement;
    const TermRefs& lastKnown = agreement.Known ? agreement.Known->TermRefs : mine.TermRefs;
    const Texts own(mine.TermRefs), told(theirs), known(lastKnown),
        sent(agreement.Sent ? agreement.Sent->TermRefs : lastKnown);
    TermRefs merged;
    for (const qint32 id : mine.TermRefs.IDs)
        if (const auto same = told.Find(id); same || !known.Find(id) || !sent.Find(id))
            merged.Add(same.value_or(id));
    for (const qint32 id : theirs.IDs)
        if (!own.Find(id) && !known.Find(id) && !sent.Find(id))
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
            const bool isUsers = IsUsers(*before, field)
                                 && (before->Has(AssetFlag::WritesAll) || !WasReplaced(*before, field, theirs.Data()));
            if (field.Def != FieldDef::Keywords || before->Has(AssetFlag::WritesAll)) {
                if (!isUsers)
                    field.Copy(theirs.Data(), f);
            } else if (theirs.TermCount() > 0) {
                // The portal loses all keywords now and then. Nobody takes the last one away there.
                f.TermRefs = Merged(*before, theirs.TermRefs());
            }
            hasAll = hasAll && field.IsSame(f, theirs.Data());
        }
        if (hasAll && isFileRead)
            f.Set(AssetFlag::WritesAll, false);
        AssetAgreement& agreement = f.Agreement.Edit();
        agreement.Known = Alone(theirs.Shared());
        agreement.Sent = {};
        agreement.Unlisted = theirs.Data().Agreement->Unlisted;
        Conclude(f);
    });
    return std::ranges::any_of(PortalField::All(),
                               [&](const PortalField& field) { return !field.IsSame(*before, Data()); });
}

bool Asset::AgreeOn(const Asset& written, const Asset& told) {
    Asset theirs(written);
    theirs.Change([&](AssetFields& f) {
        AssetAgreement agreement;
        agreement.Unlisted = told.Data().Agreement->Unlisted;
        for (const PortalField& field : PortalField::All())
            if (!IsUsers(written.Data(), field)) {
                field.Copy(told.Data(), f);
            } else if (field.Def == FieldDef::Keywords) {
                const Texts listed(told.TermRefs());
                std::ranges::copy_if(f.TermRefs.IDs, std::back_inserter(agreement.Unlisted),
                                     [&](qint32 id) { return !listed.Find(id); });
            }
        f.Agreement = std::move(agreement);
    });
    Change([&](AssetFields& f) {
        f.Set(AssetFlag::WritesAll, false);
        f.Agreement.Edit().Known = Alone(written.Shared());
        f.Agreement.Edit().Sent = {};
    });
    return TakeNews(theirs, true);
}

} // namespace Velmora
