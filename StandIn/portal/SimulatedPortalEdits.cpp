// This part of SimulatedPortal simulates edits on the portal's web site, and copies metadata from uploaded files.

#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/keywords/Lexicon.h"
#include "StandIn/portal/BatchKinds.h"
#include "StandIn/portal/FileMetadata.h"
#include "StandIn/portal/SimulatedObjectStorage.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "portal/PortalProtocol.h"

namespace Velmora {

// An empty result means that the keyword keeps its usual ID. The option is tested for emptiness
// first because every text contains the empty string, and all keywords would be renumbered.
QString SimulatedPortal::GetNewIDOfRenumberedKeyword(const QString& keyword) const {
    if (options.renumberedKeywordText.isEmpty() || !keyword.contains(options.renumberedKeywordText))
        return {};
    // The fixed seed gives the same keyword the same ID in every call. The IDs lie between
    // 500000000 and 599999999.
    return QString::number(500'000'000 + qHash(keyword, 0) % 100'000'000);
}

// Looks up all texts at once and keeps their order. A text that the lexicon doesn't know stays in
// the list, but without an ID and marked as not valid.
QJsonArray SimulatedPortal::MakeKeywords(const QStringList& texts) const {
    const QJsonObject known = Lexicon::LookUpAsJson(texts, "en");
    QJsonArray keywords;
    for (const QString& text : texts) {
        const QString renumberedID = GetNewIDOfRenumberedKeyword(text);
        // A renumbered ID takes precedence over the lexicon's. If the lexicon has no entry, the
        // lookup yields an undefined value, which the test for a string below catches.
        const QJsonValue id = renumberedID.isEmpty() ? known[text][0]["term_id"] : renumberedID;
        keywords << (id.isString() ? QJsonObject{{"term_id", id}, {"term", text}, {"valid", true}}
                                   : QJsonObject{{"term", text}, {"valid", false}});
    }
    return keywords;
}

// Returns the merged fields and changes nothing itself, so a batch keeps its old fields when this
// throws. An empty `existingBatchID` stands for a new batch.
QJsonObject SimulatedPortal::ValidateAndMergeBatchFields(AgencySite site, const QString& batchType,
                                                         const QJsonObject& editedFields,
                                                         const QString& existingBatchID) const {
    // Fields that `editedFields` doesn't contain keep their values.
    QJsonObject fields =
        existingBatchID.isEmpty() ? QJsonObject{{"submission_type", batchType}} : batches_.at(existingBatchID).fields;
    QJsonObject errors;
    // Only these names are taken over, so an edit can't change `submission_type`. An empty value
    // removes the field, and a value that isn't a string is ignored.
    for (const QString name : {"submission_name", "note", "brief_id", "event_id", "event_type"})
        if (editedFields.contains(name) && IsEmptyValue(editedFields[name]))
            fields.remove(name);
        else if (editedFields[name].isString())
            fields[name] = editedFields[name];
    const QString name = fields["submission_name"].toString();
    // Names must differ only among batches of the same site and type. The edited batch itself is
    // left out of the comparison.
    const auto hasSameName = [&](const auto& other) {
        const PortalBatch& batch = other.second;
        return batch.id != existingBatchID && batch.site == site && batch.Type() == batchType
               && batch.fields["submission_name"] == name;
    };
    // A batch may keep its name even if another one has the same, so that editing its note, for
    // example, doesn't fail.
    const bool keepsName =
        !existingBatchID.isEmpty() && batches_.at(existingBatchID).fields.value("submission_name") == name;
    if (name.trimmed().isEmpty())
        errors["submission_name"] = QJsonArray{"is required"};
    else if (!keepsName && std::ranges::any_of(batches_, hasSameName))
        errors["submission_name"] = QJsonArray{PortalProtocol::Marker::BatchNameTaken.toString()};
    if (fields.contains("event_type")
        && (batchType != PortalProtocol::SubmissionType::EditorialVideo
            || std::ranges::count(PortalProtocol::EventTypes, fields["event_type"].toString()) == 0))
        errors["event_type"] = QJsonArray{"is not valid"};
    if (!errors.isEmpty())
        throw HttpError(errors);
    return fields;
}

// The ID may belong to a batch or a contribution, and batches are tried first. For a batch,
// `keywords` has no effect.
void SimulatedPortal::Edit(const QString& id, const QJsonObject& fields, const PortalKeywordChange& keywords) {
    if (const auto found = batches_.find(id); found != batches_.end()) {
        PortalBatch& batch = found->second;
        batch.fields = ValidateAndMergeBatchFields(batch.site, batch.Type(), fields, id);
        return MarkChanged(batch);
    }
    PortalContribution& contribution = Contribution(id);
    PortalBatch& batch = GetBatchOfContributionOrRelease(id);
    if (!contribution.IsEditable() || batch.closed)
        throw HttpError(422, "The contribution can't be changed any more.");
    // Added keywords are also taken out of the old list, so they appear once, at the end and with
    // a fresh ID. From "cat, dog", removing "cat" and adding "dog, sea" gives "dog, sea".
    QJsonArray kept;
    for (const QJsonValue keyword : contribution.fields["keywords"].toArray())
        if (const QString text = keyword["term"].toString(); !(keywords.removed + keywords.added).contains(text))
            kept << keyword;
    for (const QJsonValue keyword : MakeKeywords(keywords.added))
        kept << keyword;
    contribution.fields = BatchKind::GetForType(batch.Type()).ValidateAndMergeFields(contribution.fields, fields);
    // Assigned after the merge, so this list wins over any keywords in `fields`.
    contribution.fields["keywords"] = kept;
    MarkChanged(batch);
    // Copied from the batch, so that both carry exactly the same time.
    contribution.updatedAt = batch.updatedAt;
}

void SimulatedPortal::FillInFieldsFromUploadedFile(const PortalBatch& batch, PortalContribution& contribution) {
    const BatchKind& kind = BatchKind::GetForType(batch.Type());
    // The second argument asks for the raster file, which is read only if there is no main file.
    const QString key = GetStorageKeyOfFile(contribution.id, !contribution.hasFile);
    const FileMetadata fileMetadata =
        FileMetadata::ReadFromFile(server_.GetService<SimulatedObjectStorage>()->GetPath(key));
    const bool isVideo = kind.medium == BatchKind::Video, replacesTexts = isVideo && options.overwritesVideoTexts;
    const bool fillsEmptyTexts = isVideo && options.fillsEmptyVideoTexts;
    QJsonObject newFields;
    if (replacesTexts || fillsEmptyTexts)
        newFields = {{"headline", contribution.fields["file_name"]}, {"caption", "Recorded by the camera"}};
    // Values from the file replace the placeholder texts set above.
    for (const QString& name : fileMetadata.fields.keys())
        newFields[name] = fileMetadata.fields[name];
    if (!fileMetadata.keywords.isEmpty() || fillsEmptyTexts)
        newFields["keywords"] =
            MakeKeywords(fileMetadata.keywords.isEmpty() ? QStringList("camera") : fileMetadata.keywords);
    // The old keywords go even if the file brings no new ones.
    if (replacesTexts)
        contribution.fields.remove("keywords");
    // Unless texts are replaced, a field that the contribution already has is kept, whatever its
    // value.
    for (const QString& name : newFields.keys())
        if (kind.HasEditableField(name) && (replacesTexts || !contribution.fields.contains(name)))
            contribution.fields[name] = newFields[name];
}

} // namespace Velmora
