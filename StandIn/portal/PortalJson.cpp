/*
 * Turns the portal's data into JSON for two purposes. The ToJson functions build what a client
 * gets to see: those for batches, contributions and releases start from the stored fields and lay
 * computed members over them, so a computed member wins over a field of the same name.
 * ToStoredJson and FromStoredJson write a batch with all it holds and read it back. There the
 * entries are arrays without names, so both functions must agree on every position.
 */
#include "StandIn/portal/PortalJson.h"

#include "StandIn/ServiceTools.h"
#include "StandIn/portal/BatchKinds.h"
#include "portal/PortalProtocol.h"

namespace Velmora::PortalJson {

namespace {

using State = PortalContribution::State;

// Serves the answers as well as the stored form. A reason has no times of its own and shows those
// of its review, which is why FromStoredJson reads back only id, title and description.
QJsonArray ReasonsToJson(const PortalReview& review) {
    QJsonArray reasons;
    for (const auto& reason : review.reasons)
        reasons << QJsonObject{{"id", reason.id},
                               {"contribution_review_id", review.id.toInt()},
                               {"title", reason.title},
                               {"description", reason.description},
                               {"created_at", TimeAsJson(review.updatedAt)},
                               {"updated_at", TimeAsJson(review.updatedAt)}};
    return reasons;
}

QStringList ToStringList(const QJsonValue& list) {
    return list.toVariant().toStringList();
}

} // namespace

QString GetStateName(State state) {
    using namespace PortalProtocol::ContributionState;
    // Indexed by the number of the state, so the order must follow the enum. A new state needs its
    // name at the same position, or the index would run past the end.
    constexpr QStringView Names[] = {Open, Invalid, AwaitingReview, Resubmitted, Revisable, Rejected, Published};
    return Names[size_t(state)].toString();
}

// Without a nomination the ID decides, so the answer is the same each time: 1002 is divisible by 3
// and gets Tallisk, 1003 gets Brisel. An ID that can't be read as an int becomes 0 and counts as
// divisible.
QString GetStockCollectionName(const PortalContribution& contribution) {
    const bool isChosen = contribution.fields["nominate_for_tallisk_plus"].toBool() || contribution.id.toInt() % 3 == 0;
    return (isChosen ? PortalProtocol::Collection::Tallisk : PortalProtocol::Collection::Brisel).toString();
}

// Some members are derived from the account's ID: 1234 gives the signatory S1234 and the vendor
// 5000001234. That sum doesn't fit into 32 bits, hence the LL. An account without a keyword locale
// prefers "en".
QJsonObject ToJson(const PortalAccount& account) {
    QJsonObject json{
        {"id", account.id},
        {"email", account.username + "@mail.example"},
        {"first_name", account.firstName},
        {"last_name", account.lastName},
        {"name", account.Name()},
        {"domain", account.domain},
        {"integration_id", account.integrationID},
        {"signatory_id", "S" + account.id},
        {"username", account.username},
        {"vendor_id", 5'000'000'000LL + account.id.toInt()},
        {"roles", QJsonArray::fromStringList(account.roles)},
        {"locale", "en"},
        {"needs_enrollment", false},
        {"terminated", account.terminated},
        {"tier", "Standard"},
        {"preferences", QJsonObject{{"locale", account.keywordLocale.isEmpty() ? "en" : account.keywordLocale}}}};
    // Both members are there for accounts of any site, but are null outside Lumbre.
    const bool isLumbre = account.site == AgencySite::Lumbre;
    json["lumbre_user_id"] = isLumbre ? account.lumbreUserID : QJsonValue();
    json["lumbre_username"] = isLumbre ? account.username : QJsonValue();
    return json;
}

QJsonObject ToJson(const PortalBatch& batch, const PortalAccount& owner) {
    // The counts are worked out anew from the contributions on each call, so they can't drift from
    // the states.
    int waiting = 0, revisable = 0, reviewed = 0;
    QDateTime lastSubmitted;
    for (const PortalContribution& contribution : batch.contributions) {
        waiting += contribution.AwaitsReview();
        revisable += contribution.state == State::Revisable;
        reviewed += contribution.state == State::Published || contribution.state == State::Rejected;
        // As long as no valid time was found, the next one is taken whatever it is. A batch
        // without any submission therefore ends with an invalid time.
        if (!lastSubmitted.isValid() || contribution.submittedAt > lastSubmitted)
            lastSubmitted = contribution.submittedAt;
    }
    // The fields come first, so that the members set below can't be overwritten by them.
    QJsonObject json = batch.fields;
    json["id"] = batch.id;
    json["status"] = (batch.closed ? PortalProtocol::BatchState::Closed : PortalProtocol::BatchState::Open).toString();
    json["created_by"] = owner.id;
    json["user_id"] = owner.id;
    json["creator_name"] = owner.Name();
    json["is_lumbre"] = batch.site == AgencySite::Lumbre;
    json["is_quarrin"] = batch.site == AgencySite::Quarrin;
    json["contributions_count"] = int(batch.contributions.size());
    json["contributions_awaiting_review_count"] = waiting;
    json["revisable_contributions_count"] = revisable;
    json["reviewed_contributions_count"] = reviewed;
    // With 2 waiting, 1 revisable and 3 reviewed this is 6. A contribution that falls into none of
    // these groups doesn't count as submitted.
    json["submitted_contributions_count"] = waiting + revisable + reviewed;
    json["created_at"] = TimeAsJson(batch.createdAt);
    json["updated_at"] = TimeAsJson(batch.updatedAt);
    json["last_submitted_at"] = TimeAsJson(lastSubmitted);
    json["last_contribution_submitted_at"] = TimeAsJson(lastSubmitted);
    return json;
}

// Besides the computed members, some dates are rewritten. A camera_shot_date or created_date of
// 3/7/2024 leaves as "03/07/2024 00:00:00", with the order of its parts unchanged. A text that
// contains a space or doesn't have three parts stays as it is.
QJsonObject ToJson(const PortalContribution& contribution, const PortalBatch& batch) {
    const BatchKind& kind = BatchKind::GetForType(batch.Type());
    const bool isExtracted = contribution.IsMetadataExtracted();
    QJsonObject json = contribution.fields;
    json["id"] = contribution.id;
    json["submission_batch_id"] = batch.id;
    json["status"] = GetStateName(contribution.state);
    // Null until the metadata is extracted, but always present.
    json["master_id"] = isExtracted ? contribution.masterID : QJsonValue();
    json["file_uploaded"] = contribution.HasAllFiles() && contribution.isFileConfirmed;
    json["extracted_metadata_present"] = isExtracted;
    // All the conditions must hold at once, so a closed batch or a single missing field is enough
    // to make this false.
    json["submittable"] = isExtracted && contribution.IsEditable() && contribution.state != State::Invalid
                          && !batch.closed && kind.FindMissingFields(contribution.fields).isEmpty();
    json["is_for_sale"] = contribution.state == State::Published;
    json["created_at"] = TimeAsJson(contribution.createdAt);
    json["updated_at"] = TimeAsJson(contribution.updatedAt);
    json["submitted_at"] = TimeAsJson(contribution.submittedAt);
    json["published_at"] = TimeAsJson(contribution.publishedAt);
    if (!contribution.errors.isEmpty())
        json["errors"] = contribution.errors;
    // Ensures that the member is there, as an empty list if no keywords were written.
    if (!json.contains("keywords"))
        json["keywords"] = QJsonArray();
    // The portal sends dates in other formats than it accepts.
    for (const QString name : {"camera_shot_date", "created_date"})
        if (const QString text = json.value(name).toString(); !text.isEmpty())
            if (const auto date = text.split('/'); date.size() == 3 && !text.contains(' '))
                json[name] = QStringLiteral("%1/%2/%3 00:00:00")
                                 .arg(date[0].rightJustified(2, '0'), date[1].rightJustified(2, '0'), date[2]);
    // Accepts months and days with one digit: 2024-3-7 becomes 2024-03-07T00:00:00Z. A text that
    // is no such date stays unchanged.
    if (const auto date = QDate::fromString(json.value("recorded_date").toString(), u"yyyy-M-d"); date.isValid())
        json["recorded_date"] = date.toString(Qt::ISODate) + "T00:00:00Z";
    // Only batches of Lumbre get these members. Unlike master_id, lumbre_master_id isn't set to
    // null before the extraction but not set at all.
    if (batch.site == AgencySite::Lumbre) {
        json["collection_cfw_name"] = GetStockCollectionName(contribution);
        if (isExtracted)
            json["lumbre_master_id"] = contribution.lumbreID;
    }
    if (contribution.state == State::Published) {
        using namespace PortalProtocol::Views;
        // 19 views are Low, 20 to 59 are Medium, and 60 or more are High.
        json["asset_views"] = (contribution.views < 20 ? Low : contribution.views < 60 ? Medium : High).toString();
    }
    return json;
}

QJsonObject ToJson(const PortalRelease& release) {
    QJsonObject json = release.fields;
    json["id"] = release.id;
    json["release_id"] = release.id;
    return json;
}

QJsonObject ToJson(const PortalReview& review) {
    using namespace PortalProtocol::ReviewState;
    // Indexed by the verdict, so the order must follow that enum. While a review is open its
    // verdict isn't shown, and the status is AwaitingReview. The reasons go into the list that
    // suits the verdict, and both lists are empty if it is neither Revise nor Reject.
    constexpr QStringView States[] = {Approved, ToRevise, Rejected};
    return {{"id", review.id},
            {"status", (review.isOpen ? AwaitingReview : States[size_t(review.verdict)]).toString()},
            {"note", review.note},
            {"contribution_ids", QJsonArray::fromStringList(review.contributionIDs)},
            {"review_revision_reasons", review.verdict == Verdict::Revise ? ReasonsToJson(review) : QJsonArray()},
            {"review_rejection_reasons", review.verdict == Verdict::Reject ? ReasonsToJson(review) : QJsonArray()},
            {"updated_at", TimeAsJson(review.updatedAt)}};
}

// The position is all that tells one value from another: in a contribution the state is at 3 and
// the fields at 4. A new value belongs at the end, with its counterpart in FromStoredJson, or data
// already stored would be read wrongly. Members not listed here, such as a contribution's errors,
// don't survive storing.
QJsonObject ToStoredJson(const PortalBatch& batch) {
    QJsonArray contributions, releases, reviews;
    for (const PortalContribution& c : batch.contributions)
        contributions << QJsonArray{c.id,
                                    c.masterID,
                                    c.lumbreID,
                                    int(c.state),
                                    c.fields,
                                    c.hasFile,
                                    c.hasRaster,
                                    c.picturePath,
                                    c.timesSubmitted,
                                    QJsonArray::fromStringList(c.releaseIDs),
                                    c.views,
                                    c.interactions,
                                    TimeAsJson(c.createdAt),
                                    TimeAsJson(c.updatedAt),
                                    TimeAsJson(c.submittedAt),
                                    TimeAsJson(c.publishedAt)};
    for (const PortalRelease& r : batch.releases)
        releases << QJsonArray{r.id, r.fields, r.hasFile};
    for (const PortalReview& r : batch.reviews)
        reviews << QJsonArray{r.id,
                              int(r.verdict),
                              r.note,
                              QJsonArray::fromStringList(r.contributionIDs),
                              ReasonsToJson(r),
                              TimeAsJson(r.updatedAt),
                              r.isOpen};
    return {{"id", batch.id},
            {"site", int(batch.site)},
            {"fields", batch.fields},
            {"closed", batch.closed},
            {"created", TimeAsJson(batch.createdAt)},
            {"updated", TimeAsJson(batch.updatedAt)},
            {"contributions", contributions},
            {"releases", releases},
            {"reviews", reviews}};
}

// The braces fill the members in the order of their declaration, so rearranging a struct affects
// this function too. A value that isn't in the stored data reads as an empty text, 0 or false.
PortalBatch FromStoredJson(const QJsonObject& stored) {
    PortalBatch batch{stored["id"].toString(),   AgencySite(stored["site"].toInt()), stored["fields"].toObject(),
                      stored["closed"].toBool(), TimeFromJson(stored["created"]),    TimeFromJson(stored["updated"])};
    // States are stored as numbers and cast back without a check, so the numbers of existing
    // states must not change.
    for (const QJsonValue c : stored["contributions"].toArray())
        batch.contributions.push_back({c[0].toString(), c[1].toString(), c[2].toString(), State(c[3].toInt()),
                                       c[4].toObject(), c[5].toBool(), c[6].toBool(), c[7].toString(), c[8].toInt(),
                                       ToStringList(c[9]), c[10].toInt(), c[11].toInt(), TimeFromJson(c[12]),
                                       TimeFromJson(c[13]), TimeFromJson(c[14]), TimeFromJson(c[15])});
    for (const QJsonValue r : stored["releases"].toArray())
        batch.releases.push_back({r[0].toString(), r[1].toObject(), r[2].toBool()});
    for (const QJsonValue r : stored["reviews"].toArray()) {
        // The reasons start out empty, since they are stored as objects at position 4 and have to
        // be converted one by one below.
        PortalReview review{r[0].toString(),    Verdict(r[1].toInt()), r[2].toString(), ToStringList(r[3]), {},
                            TimeFromJson(r[5]), r[6].toBool()};
        for (const QJsonValue reason : r[4].toArray())
            review.reasons.push_back(
                {reason["title"].toString(), reason["description"].toString(), reason["id"].toInt()});
        batch.reviews.push_back(std::move(review));
    }
    return batch;
}

} // namespace Velmora::PortalJson
