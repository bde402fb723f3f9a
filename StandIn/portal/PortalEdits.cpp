// What changes the fields of contributions and batches besides the program.

#include "StandIn/AgencyServer.h"
#include "StandIn/Wire.h"
#include "StandIn/keywords/Lexicon.h"
#include "StandIn/portal/BatchKinds.h"
#include "StandIn/portal/FileReading.h"
#include "StandIn/portal/ObjectStorage.h"
#include "StandIn/portal/Portal.h"
#include "portal/PortalWire.h"

namespace Velmora {

// Gives an ID from 500000000 to 599999999: a hash with the remainder 1234 becomes "500001234". The
// fixed seed keeps Qt's random seed out of it, so a text doesn't change its ID from run to run.
// The empty habit is tested by itself because every text contains the empty string.
QString Portal::OwnKeywordID(const QString& keyword) const {
    if (habits.renumberedText.isEmpty() || !keyword.contains(habits.renumberedText))
        return {};
    return QString::number(500'000'000 + qHash(keyword, 0) % 100'000'000);
}

QJsonArray Portal::Keywords(const QStringList& texts) const {
    const QJsonObject known = Lexicon::LookUpAll(texts, "en");
    QJsonArray keywords;
    for (const QString& text : texts) {
        const QString own = OwnKeywordID(text);
        // The portal's own ID goes before that of the lexicon. An unknown text yields no string
        // here, so the keyword is kept without an ID and marked as not valid.
        const QJsonValue id = own.isEmpty() ? known[text][0]["term_id"] : own;
        keywords << (id.isString() ? QJsonObject{{"term_id", id}, {"term", text}, {"valid", true}}
                                   : QJsonObject{{"term", text}, {"valid", false}});
    }
    return keywords;
}

QJsonObject Portal::BatchFields(AgencySite site, const QString& type, const QJsonObject& body,
                                const QString& ownID) const {
    // What isn't named stays.
    QJsonObject fields = ownID.isEmpty() ? QJsonObject{{"submission_type", type}} : batches_.at(ownID).fields;
    QJsonObject errors;
    // Three cases for each name: an empty value removes the field, a string replaces it, and a
    // missing name or a value of another type leaves it alone.
    for (const QString name : {"submission_name", "note", "brief_id", "event_id", "event_type"})
        if (body.contains(name) && IsEmptyValue(body[name]))
            fields.remove(name);
        else if (body[name].isString())
            fields[name] = body[name];
    const QString name = fields["submission_name"].toString();
    // A name may be used once per site and type. The batch being edited doesn't compete with
    // itself.
    const auto hasName = [&](const auto& other) {
        const PortalBatch& batch = other.second;
        return batch.id != ownID && batch.site == site && batch.Type() == type
               && batch.fields["submission_name"] == name;
    };
    // An unchanged name isn't tested again, so the other fields can still be edited if another
    // batch has the same name.
    const bool keepsName = !ownID.isEmpty() && batches_.at(ownID).fields.value("submission_name") == name;
    if (name.trimmed().isEmpty())
        errors["submission_name"] = QJsonArray{"is required"};
    else if (!keepsName && std::ranges::any_of(batches_, hasName))
        errors["submission_name"] = QJsonArray{PortalWire::Marker::BatchNameTaken.toString()};
    // This looks at the merged fields, so an event type kept from before is checked as well.
    if (fields.contains("event_type")
        && (type != PortalWire::SubmissionType::EditorialVideo
            || std::ranges::count(PortalWire::EventTypes, fields["event_type"].toString()) == 0))
        errors["event_type"] = QJsonArray{"is not valid"};
    if (!errors.isEmpty())
        throw Refusal(errors);
    return fields;
}

// The ID may name a batch or a contribution, and batches are tried first. For a batch the keywords
// play no part, and its fields are replaced only if BatchFields doesn't throw.
void Portal::Edit(const QString& id, const QJsonObject& fields, const PortalKeywordChange& keywords) {
    if (const auto found = batches_.find(id); found != batches_.end()) {
        PortalBatch& batch = found->second;
        batch.fields = BatchFields(batch.site, batch.Type(), fields, id);
        return Changed(batch);
    }
    PortalContribution& contribution = Contribution(id);
    PortalBatch& batch = BatchOf(id);
    if (!contribution.IsEditable() || batch.closed)
        throw Refusal(422, "The contribution can't be changed any more.");
    // Added texts are taken out of the old list too and then appended, so none is there twice.
    // With sea, sky and sun present, removing sky and adding sea gives sun, sea. A text both
    // removed and added stays.
    QJsonArray kept;
    for (const QJsonValue keyword : contribution.fields["keywords"].toArray())
        if (const QString text = keyword["term"].toString(); !(keywords.removed + keywords.added).contains(text))
            kept << keyword;
    for (const QJsonValue keyword : Keywords(keywords.added))
        kept << keyword;
    contribution.fields = BatchKind::Of(batch.Type()).Written(contribution.fields, fields);
    // Must follow Written, so that this list prevails over any keywords in the given fields.
    contribution.fields["keywords"] = kept;
    Changed(batch);
    // Read after Changed, so that the contribution carries the batch's new time.
    contribution.updatedAt = batch.updatedAt;
}

void Portal::ReadFile(const PortalBatch& batch, PortalContribution& contribution) {
    const BatchKind& kind = BatchKind::Of(batch.Type());
    // The second argument asks for the raster file, which is read only if the main file is absent.
    const QString key = StorageKey(contribution.id, !contribution.hasFile);
    const FileReading found = FileReading::Of(server_.The<ObjectStorage>()->PathOf(key));
    const bool isVideo = kind.medium == BatchKind::Video, replaces = isVideo && habits.takesTextsOfVideos;
    const bool describes = isVideo && habits.describesVideos;
    QJsonObject read;
    // These are fallbacks: what the file itself tells overwrites them in the next loop.
    if (replaces || describes)
        read = {{"headline", contribution.fields["file_name"]}, {"caption", "Recorded by the camera"}};
    for (const QString& name : found.fields.keys())
        read[name] = found.fields[name];
    if (!found.keywords.isEmpty() || describes)
        read["keywords"] = Keywords(found.keywords.isEmpty() ? QStringList("camera") : found.keywords);
    // The old keywords go even if the file brings none. Other fields are replaced only where
    // something was read.
    if (replaces)
        contribution.fields.remove("keywords");
    // Unless texts are replaced, a field that the contribution already has wins over the file.
    // Fields that the kind of batch doesn't have are skipped.
    for (const QString& name : read.keys())
        if (kind.Has(name) && (replaces || !contribution.fields.contains(name)))
            contribution.fields[name] = read[name];
}

} // namespace Velmora
