/*
 * Keeps an asset's list of release IDs, and looks up the releases themselves in the catalogue when
 * they are needed. Loading and adding both refuse null IDs and duplicates, so Remove can stop at
 * the first match. The error count and the texts are built on Releases, and therefore leave out
 * releases that the catalogue no longer has.
 */
#include "submission/ReleaseRefs.h"

#include "runtime/Dbs.h"
#include "runtime/Literals.h"
#include "runtime/Util.h"
#include "submission/Releases.h"

namespace Velmora {

namespace {

auto FindRef(const ReleaseRefs& refs, const QUuid& releaseID) {
    // The iterator points into the caller's list, and is valid only until that list changes.
    return std::ranges::find(refs.Refs, releaseID, &ReleaseRef::ReleaseID);
}

} // namespace

void ReleaseRefs::PersistData(BinaryWriter& to) const {
    PersistCollection(to, Refs);
}

bool ReleaseRefs::UnpersistData(BinaryReader& from) {
    UnpersistCollection<ReleaseRef>(from, [this](ReleaseRef&& ref) {
        // Apply the same rule as Add, whatever the stored data contains.
        if (!ref.ReleaseID.isNull() && !Contains(ref.ReleaseID))
            Refs.push_back(std::move(ref));
    });
    return true;
}

bool ReleaseRefs::Contains(const QUuid& releaseID) const {
    return FindRef(*this, releaseID) != Refs.end();
}

void ReleaseRefs::Add(const QUuid& releaseID) {
    if (releaseID.isNull() || Contains(releaseID))
        return;
    Refs.emplace_back();
    Refs.back().ReleaseID = releaseID;
}

bool ReleaseRefs::Remove(const QUuid& releaseID) {
    const auto found = FindRef(*this, releaseID);
    if (found == Refs.end())
        return false;
    Refs.erase(found);
    return true;
}

std::vector<QUuid> ReleaseRefs::IDs() const {
    std::vector<QUuid> ids;
    ids.reserve(Refs.size());
    for (const ReleaseRef& ref : Refs)
        ids.push_back(ref.ReleaseID);
    return ids;
}

std::vector<std::shared_ptr<Release>> ReleaseRefs::Releases() const {
    const auto& all = Dbs::Releases();
    std::vector<std::shared_ptr<Release>> releases;
    releases.reserve(Refs.size());
    // A missing release is skipped but its reference stays in Refs, so the result can be shorter
    // than Count.
    for (const ReleaseRef& ref : Refs)
        if (auto release = all[ref.ReleaseID])
            releases.push_back(std::move(release));
    return releases;
}

int ReleaseRefs::ErrorCount() const {
    int count = 0;
    for (const auto& release : Releases())
        count += release->ErrorCount();
    return count;
}

QString ReleaseRefs::AsCSV() const {
    QStringList tokens;
    for (const auto& release : Releases()) {
        // Name returns a copy, so the stored name isn't changed. Double quotes become single ones,
        // and the first character of the separator becomes a space, so that a name can't look like
        // two entries: with a comma, "Lee,Jo" becomes "Lee Jo".
        const QString name = release->Name().replace(u'"', u'\'').replace(Literals::ListSeparator.front(), u' ');
        tokens << QStringLiteral("%1|%2|%3|%4|%5")
                      .arg(name, release->FilePath(), release->TypeStr(),
                           Util::GetSmartDateString(release->BirthDate()), release->GenderStr());
    }
    return tokens.join(Literals::ListSeparator);
}

QString ReleaseRefs::AsCompactCSV() const {
    QStringList names;
    // Here the names are joined as they are, so a name that contains the separator can't be told
    // from two names.
    for (const auto& release : Releases())
        names << release->Name();
    return names.join(Literals::ListSeparator);
}

} // namespace Velmora
