/*
 * Answers requests about contributions. One is created with the names of its files, each file is
 * sent in parts that are authorized and then joined in the ObjectStorage, its metadata is written,
 * and at last it is submitted. Handlers get a reference into the portal's data from
 * OwnContribution or EditableContribution, alter it in place and report that through Changed,
 * while Told builds the JSON that goes back. A request that can't be met ends in a thrown Refusal.
 * The portal's habits bring in awkward behaviour, and some of them are counters that the requests
 * themselves use up.
 */
#include "StandIn/AgencyServer.h"
#include "StandIn/portal/BatchKinds.h"
#include "StandIn/portal/ObjectStorage.h"
#include "StandIn/portal/Portal.h"
#include "StandIn/portal/PortalAPI.h"
#include "StandIn/portal/PortalJson.h"
#include "portal/PortalWire.h"

#include <QFileInfo>
#include <QImageReader>
#include <QJsonDocument>

namespace Velmora {

namespace {

using State = PortalContribution::State;

constexpr int ThumbnailSize = 800;

// A bucket that wasn't sent arrives as an empty string, matches no name and is refused like an
// unknown one. The comparison is exact, so "Tokyo" fails where "tokyo" passes.
void CheckBucket(const QString& bucket) {
    constexpr QStringView Buckets[] = {u"sydney", u"tokyo",    u"ireland", u"frankfurt",
                                       u"oregon", u"virginia", u"saopaulo"};
    if (std::ranges::count(Buckets, bucket) == 0)
        throw Refusal({{"upload_bucket", QJsonArray{"is not known"}}});
}

// A contribution has two places for files, and the raster flag picks one. The name member, the
// storage key and the choice between hasFile and hasRaster must all follow the same flag, or a
// file would be stored in one place and reported in the other.
QString NameMember(bool raster) {
    return raster ? "raster_file_name" : "file_name";
}

void CheckNamed(const PortalContribution& contribution, bool raster) {
    if (!contribution.fields.contains(NameMember(raster)))
        throw Refusal(400, "The contribution was created without such a file.");
}

} // namespace

// The batch that OwnBatch returns isn't needed here. The call is made for its check, which has to
// come before the contribution is handed out.
PortalContribution& PortalAPI::OwnContribution(const QString& id) {
    OwnBatch(portal_.BatchOf(id).id);
    return portal_.Contribution(id);
}

// Handlers that alter a contribution start here. IsEditable is asked before OpenBatch, so the
// answer with the AlreadySubmitted marker wins over whatever OpenBatch would refuse.
PortalContribution& PortalAPI::EditableContribution(const QString& id) {
    PortalContribution& contribution = OwnContribution(id);
    if (!contribution.IsEditable())
        throw Refusal(422, PortalWire::Marker::AlreadySubmitted.toString()
                               + ": The contribution can't be changed any more.");
    OpenBatch(portal_.BatchOf(id).id);
    return contribution;
}

// Writing through the reference informs nobody, so a handler that alters fields or state must call
// this afterwards. It stamps the contribution and then passes its batch on to the portal.
void PortalAPI::Changed(PortalContribution& contribution) {
    contribution.updatedAt = AgencyNow();
    portal_.Changed(portal_.BatchOf(contribution.id));
}

// Takes the contribution by value, because a former state is laid over it for the answer alone.
// The stored contribution keeps its real state and dates.
QJsonObject PortalAPI::Told(PortalContribution contribution, const PortalBatch& batch) {
    if (const auto former = contribution.former) {
        contribution.state = former->state;
        contribution.submittedAt = former->submittedAt;
        contribution.publishedAt = former->publishedAt;
    }
    QJsonObject json = PortalJson::Of(contribution, batch);
    const auto& habits = portal_.habits;
    // A state without an entry in stateNames keeps its usual name, as the name is also the default
    // of the lookup.
    json["status"] = habits.stateNames.value(json["status"].toString(), json["status"].toString());
    // Both IDs are sent as null rather than left out. The state tested here is the one told, so a
    // former state counts if there is one.
    if (habits.lateMasterIDs && contribution.state != State::Published)
        json["master_id"] = json["lumbre_master_id"] = QJsonValue();
    if (!contribution.HasAllFiles() || !contribution.isConfirmed)
        return json;
    json["thumbnail_url"] = portal_.PictureAddress(contribution.id, ThumbnailSize);
    // The raster file comes second. If both files can be measured, the width and height that
    // remain are those of the raster file.
    for (const bool raster : {false, true}) {
        if (!(raster ? contribution.hasRaster : contribution.hasFile))
            continue;
        const QString member = raster ? "raster_storage_url" : "storage_url";
        // Without an upload the address is that of a picture at size 2048, and the continue skips
        // the storage and the measuring.
        if (!contribution.WasUploaded()) {
            json[member] = portal_.PictureAddress(contribution.id, 2048);
            continue;
        }
        const auto storage = server_.The<ObjectStorage>();
        const QString key = StorageKey(contribution.id, raster);
        json[member] = storage->AddressOf(key, contribution.fields[NameMember(raster)].toString());
        // If the reader can't read the file or finds no valid size, the answer simply has no
        // dimensions.
        QImageReader reader(storage->PathOf(key), "jpeg");
        if (const QSize size = reader.canRead() ? reader.size() : QSize(); size.isValid()) {
            // The reader gives the size before any rotation. The bit of TransformationRotate90 is
            // also set in the 270 degree and the mirrored quarter turns, so one test finds them
            // all. A file stored as 6000 x 4000 with such a turn is told as 4000 wide and 6000
            // high.
            const bool isTurned = reader.transformation() & QImageIOHandler::TransformationRotate90;
            json["image_width"] = isTurned ? size.height() : size.width();
            json["image_height"] = isTurned ? size.width() : size.height();
        }
    }
    return json;
}

QJsonValue PortalAPI::ListContributions() {
    const PortalBatch& batch = OwnBatch(ids_[0]);
    QJsonArray contributions;
    for (const PortalContribution& contribution : batch.contributions)
        contributions << Told(contribution, batch);
    return contributions;
}

// The count goes down after the answer is built, so this read still shows the contribution as it
// was before. It stops at 0, and ListContributions doesn't lower it.
QJsonValue PortalAPI::GetContribution() {
    PortalContribution& contribution = OwnContribution(IDInBatch());
    const QJsonObject json = Told(contribution, OwnBatch(ids_[0]));
    contribution.extractionLooks = std::max(0, contribution.extractionLooks - 1);
    return json;
}

// The batch ID is taken out of the body, so it doesn't end up among the contribution's fields.
QJsonValue PortalAPI::CreateContribution() {
    QJsonObject fields = BodyOf(request_);
    PortalBatch& batch = OpenBatch(fields.take("submission_batch_id").toString());
    const BatchKind& kind = BatchKind::Of(batch.Type());
    if (int(batch.contributions.size()) >= LargestBatchOf(kind))
        throw Refusal(422, "The batch is full.");
    // With busyCreations at 2, the next two requests that get this far fail and the third goes on.
    // A full batch is refused earlier and uses up none of them, but a request with faulty fields
    // does.
    if (portal_.habits.busyCreations > 0) {
        --portal_.habits.busyCreations;
        throw Refusal(400, PortalWire::Marker::CreationBusy.toString() + ": The portal is busy.");
    }
    CheckBucket(fields.value("upload_bucket").toString());
    // Indexed by kind.medium, so the order here must follow that of the media.
    constexpr QStringView Types[] = {u"image/jpeg", u"video/quicktime", u"application/postscript"};
    const bool hasFile = fields.contains("file_name"), hasRaster = fields.contains("raster_file_name");
    if (!hasFile && !hasRaster)
        throw Refusal({{"file_name", QJsonArray{"is required"}}});
    if (hasFile && fields.value("mime_type").toString() != Types[kind.medium])
        throw Refusal({{"mime_type", QJsonArray{"doesn't suit the batch"}}});
    // A raster file goes only with an illustration and must be a JPEG, whatever the type of the
    // main file.
    if (hasRaster && (kind.medium != BatchKind::Illustration || fields.value("raster_mime_type") != "image/jpeg"))
        throw Refusal({{"raster_mime_type", QJsonArray{"doesn't suit the batch"}}});
    // lateFor is copied from the habit for this contribution alone. AuthorizePart counts it down.
    const PortalContribution created{.fields = kind.Written({}, fields), .lateFor = portal_.habits.lateContributions};
    return QJsonObject{{"contribution_id", portal_.Add(batch, created).id}};
}

QJsonValue PortalAPI::DeleteContribution() {
    portal_.Remove(EditableContribution(IDInBatch()).id);
    return {};
}

// Takes no file itself. It empties the place, so that AuthorizePart, which refuses a file that is
// whole, lets the upload begin again.
QJsonValue PortalAPI::ReplaceFile() {
    PortalContribution& contribution = EditableContribution(ids_[0]);
    CheckBucket(Query(u"upload_bucket"));
    const bool raster = Query(u"raster_file") == "true";
    // An illustration may get its second file only now. The next write of its metadata names it.
    if (!contribution.fields.contains(NameMember(raster))) {
        // The name is known to be absent here, so for anything but an illustration CheckNamed is
        // certain to throw.
        if (BatchKind::Of(portal_.BatchOf(ids_[0]).Type()).medium != BatchKind::Illustration)
            CheckNamed(contribution, raster);
        // Some name has to be present, or CheckNamed would refuse the upload that follows.
        contribution.fields[NameMember(raster)] = "file";
    }
    contribution.fields["upload_bucket"] = Query(u"upload_bucket");
    contribution.picture.clear();
    (raster ? contribution.hasRaster : contribution.hasFile) = false;
    contribution.isRead = true;
    contribution.isUnreadable = false;
    // An invalid contribution becomes usable again: Open if it was never submitted, Revisable if
    // timesSubmitted is 1 or more. Other states stay.
    if (contribution.state == State::Invalid)
        contribution.state = contribution.timesSubmitted > 0 ? State::Revisable : State::Open;
    // The new file will have the same key, so the old one has to go first.
    server_.The<ObjectStorage>()->Remove(StorageKey(contribution.id, raster));
    Changed(contribution);
    return {};
}

// The try block spans the whole method, so refusals by EditableContribution and by the storage get
// the list of errors as well.
QJsonValue PortalAPI::AuthorizePart() {
    try {
        PortalContribution& contribution = EditableContribution(ids_[0]);
        // With lateFor at 2, the first two requests are told that the ID is unknown, and the third
        // goes on.
        if (contribution.lateFor > 0) {
            --contribution.lateFor;
            throw Refusal(404, "There is nothing with the ID " + contribution.id);
        }
        const bool raster = Query(u"raster_file") == "true";
        CheckNamed(contribution, raster);
        if (raster ? contribution.hasRaster : contribution.hasFile)
            throw Refusal(409, "The file is whole already.");
        return server_.The<ObjectStorage>()->Authorize(StorageKey(contribution.id, raster),
                                                       Query(u"part_number").toInt(), Query(u"sha256"));
    } catch (const Refusal& refusal) {
        // This answer alone tells its faults as a list.
        throw refusal.With("errors", QJsonArray{refusal.Message()});
    }
}

QJsonValue PortalAPI::CompleteFile() {
    PortalContribution& contribution = EditableContribution(ids_[0]);
    const QJsonObject body = BodyOf(request_);
    // The flag must be a real JSON boolean here, unlike in the queries of the other upload
    // requests, where it is the text "true".
    if (body["id"] != contribution.id || !body["raster_file"].isBool() || !body["etags"].isArray())
        throw Refusal(400, "The completion needs id, etags and raster_file.");
    const bool raster = body["raster_file"].toBool();
    CheckNamed(contribution, raster);
    // The file counts as present only once Join has returned. If Join throws, the flag stays false
    // and the upload can go on.
    server_.The<ObjectStorage>()->Join(StorageKey(contribution.id, raster), body["etags"].toArray());
    (raster ? contribution.hasRaster : contribution.hasFile) = true;
    portal_.TakeFile(contribution);
    // A file completed without parts makes the contribution invalid. This comes after TakeFile so
    // that it has the last word on the state. Submit then refuses, until ReplaceFile leads out of
    // it.
    if (body["etags"].toArray().isEmpty())
        contribution.state = State::Invalid;
    Changed(contribution);
    // What it still lacks is no refusal of the file.
    const PortalBatch& batch = portal_.BatchOf(contribution.id);
    QJsonObject json = Told(contribution, batch);
    // Set after Told, so the missing fields replace any errors it put there.
    json["errors"] = BatchKind::Of(batch.Type()).Missing(contribution.fields);
    return json;
}

/// Takes away what it dislikes, and tells why.
QJsonObject PortalAPI::TakeRefused(QJsonObject& sent) const {
    QJsonObject errors;
    const QString& refused = portal_.habits.refusedText;
    // The keys are a copy, so members can be removed during the loop. Each value is searched as
    // JSON text, which also finds the refused text deep inside lists such as the keywords. An
    // empty refusedText has to be ruled out, since every text contains it.
    for (const QString& name : sent.keys())
        if (!refused.isEmpty() && QJsonDocument(QJsonArray{sent[name]}).toJson().contains(refused.toUtf8())) {
            sent.remove(name);
            errors[name] = QJsonArray{QStringLiteral("must not contain \"%1\"").arg(refused)};
        }
    return errors;
}

// A keyword for which the portal has its own ID is rebuilt with that ID and marked valid, whatever
// was sent. The others pass through unchanged and in order.
QJsonObject PortalAPI::WithOwnKeywordIDs(QJsonObject fields) const {
    QJsonArray keywords;
    for (const QJsonValue keyword : fields["keywords"].toArray())
        if (const QString text = keyword["term"].toString(), id = portal_.OwnKeywordID(text); !id.isEmpty())
            keywords << QJsonObject{{"term_id", id}, {"term", text}, {"valid", true}};
        else
            keywords << keyword;
    if (!keywords.isEmpty())
        fields["keywords"] = keywords;
    return fields;
}

QJsonValue PortalAPI::WriteMetadata() {
    PortalContribution& contribution = EditableContribution(IDInBatch());
    QJsonObject sent = BodyOf(request_).value("contribution").toObject();
    if (sent["id"] != contribution.id)
        throw Refusal(400, "The body must hold this contribution.");
    const PortalBatch& batch = OwnBatch(ids_[0]);
    // The mark is set even if the write is then turned down, so the habits about first writes
    // strike once per contribution.
    const bool isFirst = !std::exchange(contribution.wasWritten, true);
    if (isFirst && portal_.habits.refusesFirstWrites) {
        // This is a normal answer that carries errors, not a Refusal. None of the sent fields is
        // kept, and sending the same again gets past this point.
        contribution.errors = {{"headline", QJsonArray{"can't be taken yet"}}};
        return Told(contribution, batch);
    }
    const QJsonObject refused = TakeRefused(sent);
    // The keywords vanish without an error being added. Only the fields in the answer show it.
    if (isFirst && portal_.habits.dropsFirstKeywords)
        sent.remove("keywords");
    // The IDs are set after merging, so keywords that were there before get them too.
    contribution.fields = WithOwnKeywordIDs(BatchKind::Of(batch.Type()).Written(contribution.fields, sent));
    // Replaces the errors as a whole, so those of an earlier write are gone once a write has none.
    contribution.errors = refused;
    Changed(contribution);
    portal_.TakeWrite(contribution);
    return Told(contribution, batch);
}

// WriteMetadata accepts incomplete fields, so completeness is enforced here. The state of the file
// is checked first, and missing fields are told only when the file is ready.
QJsonValue PortalAPI::Submit() {
    PortalContribution& contribution = EditableContribution(IDInBatch());
    if (contribution.state == State::Invalid || !contribution.IsExtracted())
        throw Refusal(422, "The file is not ready.");
    if (const auto missing = BatchKind::Of(OwnBatch(ids_[0]).Type()).Missing(contribution.fields); !missing.isEmpty())
        throw Refusal(missing);
    portal_.TakeSubmission(contribution);
    Changed(contribution);
    return {};
}

} // namespace Velmora
