/*
 * Plays the portal's reviewers and produces sample batches that have been through them.
 * SubmitForReview makes a contribution wait, and the other public entry points end that wait with
 * a given verdict or one from ChooseVerdict. Whole batches pass through
 * ReviewWaitingContributions, and in the end the overload of Review that takes a list sets the
 * states, while CompleteReview writes the reviewers' answer. Verdicts serve as indexes into tables
 * here, so the order of those tables must follow the enumeration.
 */
#include "StandIn/SampleVocabulary.h"
#include "StandIn/ServiceTools.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "portal/PortalProtocol.h"

#include <span>

namespace Velmora {

namespace {

using State = PortalContribution::State;

struct Finding {
    const char* title;
    const char* description;
};

// CompleteReview picks an entry by a remainder of the table's length, so adding one also changes
// which reason existing batches get.
constexpr Finding RevisionReasons[] = {
    {"Keywords", "Some keywords name what can't be seen. Please remove them, and resubmit."},
    {"Title", "The title should say what is shown, in plain words. Please reword it, and resubmit."},
    {"Sensor spots", "There are spots in the even areas at 100%. Please retouch them, and replace the file."},
    {"Logo or trademark", "A trademark can be recognized. Please remove it, and replace the file."},
    {"Release needed", "A person or a property can be recognized. Please add a signed release, and resubmit."},
};

constexpr Finding RejectionReasons[] = {
    {"Focus", "The main subject is not sharp at 100%."},
    {"Noise and artifacts", "There is too much noise in the shadows, or the file was compressed too much."},
    {"Too similar", "We have taken others of this series that show the same. Please send only your best."},
};

/// The reviewers' note, by verdict.
constexpr const char* Notes[] = {
    "Thank you. These are on sale now.",
    "Nearly there. We will gladly look again.",
    "We can't take this one. Please keep them coming.",
};

/// Out of ten contributions, one must be revised and one is rejected. Resubmitted ones are always accepted.
Verdict ChooseVerdict(const PortalContribution& contribution, size_t index) {
    // This lets a test carry a contribution from revision to publication without choosing a
    // verdict.
    if (contribution.state == State::Resubmitted)
        return Verdict::Accept;
    // The third and seventh of each ten are affected: the indexes 2, 12 and 22 must be revised,
    // and 6, 16 and 26 are rejected. The result depends only on the place, so it can be repeated.
    return index % 10 == 2 ? Verdict::Revise : index % 10 == 6 ? Verdict::Reject : Verdict::Accept;
}

} // namespace

// Reviews a single contribution at once, regardless of any delay for automatic reviews. One that
// isn't waiting is an error of the caller, hence an Exception and not an HttpError.
void SimulatedPortal::Review(const QString& contributionID, Verdict verdict) {
    PortalContribution& contribution = Contribution(contributionID);
    if (!contribution.AwaitsReview())
        throw Exception(QStringLiteral("Contribution %1 doesn't wait for a review").arg(contributionID));
    PortalBatch& batch = GetBatchOfContributionOrRelease(contributionID);
    Review(batch, {&contribution}, verdict, GetCurrentUtcTime());
    MarkChanged(batch);
}

// Without a verdict, ChooseVerdict decides for each contribution. The empty time means that it
// doesn't matter how long they have waited.
void SimulatedPortal::ReviewAll(std::optional<Verdict> verdict) {
    for (auto& [id, batch] : batches_)
        ReviewWaitingContributions(batch, verdict, {}, GetCurrentUtcTime());
}

// The time is a parameter because AddSampleBatches reviews batches as of a past day.
void SimulatedPortal::ReviewBatch(PortalBatch& batch, std::optional<Verdict> verdict, const QDateTime& at) {
    ReviewWaitingContributions(batch, verdict, {}, at);
}

void SimulatedPortal::ReviewDueContributions() {
    if (!options.autoReviewDelaySeconds)
        return;
    const QDateTime now = GetCurrentUtcTime();
    // With a delay of 60 seconds, a call at 12:01:00 reviews what was submitted up to and
    // including 12:00:00.
    for (auto& [id, batch] : batches_)
        ReviewWaitingContributions(batch, {}, now.addSecs(-*options.autoReviewDelaySeconds), now);
}

void SimulatedPortal::ReviewWaitingContributions(PortalBatch& batch, std::optional<Verdict> verdict,
                                                 const QDateTime& submittedUntil, const QDateTime& at) {
    // Accepted contributions are gathered so that they can share one review, while the others are
    // reviewed one by one. The pointers lead into `batch.contributions`, so nothing may add or
    // remove contributions before the last use of this list.
    std::vector<PortalContribution*> accepted;
    bool isAnyReviewed = false;
    // The index also counts contributions that are skipped, so a verdict doesn't depend on how
    // many others are waiting.
    for (size_t index = 0; index < batch.contributions.size(); ++index) {
        PortalContribution& contribution = batch.contributions[index];
        if (!contribution.AwaitsReview() || (submittedUntil.isValid() && contribution.submittedAt > submittedUntil))
            continue;
        isAnyReviewed = true;
        if (const Verdict chosenVerdict = verdict.value_or(ChooseVerdict(contribution, index));
            chosenVerdict == Verdict::Accept)
            accepted.push_back(&contribution);
        else
            Review(batch, {&contribution}, chosenVerdict, at);
    }
    if (!accepted.empty())
        Review(batch, accepted, Verdict::Accept, at);
    if (isAnyReviewed) {
        // The time of the last change has to grow even if `at` lies in the past. If the batch was
        // changed at 12:00:05.000 and `at` is 12:00:00, the new time is 12:00:05.001.
        batch.updatedAt = std::max(at, batch.updatedAt.addMSecs(1));
        Save(batch);
    }
}

// Applies one verdict to all given contributions. Those that already have a review to continue get
// it completed, and the rest share a single new one. Saving or marking the batch is left to the
// callers.
void SimulatedPortal::Review(PortalBatch& batch, const std::vector<PortalContribution*>& contributions, Verdict verdict,
                             const QDateTime& at) {
    // The verdict is the index, in the order accept, revise, reject.
    constexpr State States[] = {State::Published, State::Revisable, State::Rejected};
    PortalReview review;
    for (PortalContribution* contribution : contributions) {
        if (PortalReview* continuedReview = FindOpenOrReopenableReview(batch, contribution->id))
            CompleteReview(batch, *continuedReview, verdict, at);
        else
            review.contributionIDs << contribution->id;
        // Has to run while the contribution still has its old state, which is replaced just below.
        // Only acceptance is delayed.
        if (verdict == Verdict::Accept)
            DelayNewState(*contribution, options.publicationDelaySeconds);
        contribution->state = States[size_t(verdict)];
        contribution->updatedAt = at;
        // The owner can nominate a contribution for the premium collection. After the review, the same field tells
        // whether it was accepted there. So the field of a rejected contribution becomes false.
        if (constexpr QStringView nominated = u"nominate_for_tallisk_plus";
            verdict == Verdict::Reject && contribution->fields.contains(nominated))
            contribution->fields[nominated] = false;
        if (verdict == Verdict::Accept) {
            contribution->publishedAt = at;
            // The callback is optional. It runs when the contribution already has its new state
            // and its time of publication.
            if (onPublished)
                onPublished(batch, *contribution);
        }
    }
    // If every contribution continued an existing review, there is nothing to add.
    if (review.contributionIDs.isEmpty())
        return;
    // Completed before it is added, so the number of reviews that CompleteReview uses to pick a
    // reason doesn't include this one.
    CompleteReview(batch, review, verdict, at);
    batch.reviews.push_back(std::move(review));
}

// Overwrites whatever an earlier round left, because a reopened review may still hold an old note
// and old reasons.
void SimulatedPortal::CompleteReview(const PortalBatch& batch, PortalReview& review, Verdict verdict,
                                     const QDateTime& at) {
    review.verdict = verdict;
    review.note = Notes[size_t(verdict)];
    review.isOpen = false;
    review.updatedAt = at;
    review.reasons.clear();
    if (verdict != Verdict::Accept) {
        // The tables differ in length, so a span gives them a common type.
        const auto findings = verdict == Verdict::Revise ? std::span<const Finding>(RevisionReasons) : RejectionReasons;
        // Varies the reason without chance. For batch 103 with one review, a revision gives 104 %
        // 5 = 4, "Release needed", and a rejection gives 104 % 3 = 2, "Too similar".
        const Finding& finding = findings[(batch.id.toUInt() + batch.reviews.size()) % findings.size()];
        review.reasons.push_back({finding.title, finding.description});
    }
    FillInMissingIDsAndTimes(review, at);
}

// Finds a review that concerns this contribution alone, so one shared by several accepted
// contributions is never continued. Closed reviews count only with the option `reopensReviews`.
// The pointer leads into `batch.reviews` and must not be used after a review is added there.
PortalReview* SimulatedPortal::FindOpenOrReopenableReview(PortalBatch& batch, const QString& contributionID) const {
    const auto found = std::ranges::find_if(batch.reviews, [&](const PortalReview& review) {
        return (review.isOpen || options.reopensReviews) && review.contributionIDs == QStringList(contributionID);
    });
    return found == batch.reviews.end() ? nullptr : &*found;
}

void SimulatedPortal::SubmitForReview(PortalContribution& contribution) {
    // Called first, while the contribution still has the state from before the submission.
    DelayNewState(contribution, options.submissionDelaySeconds);
    // The distinction matters later, because ChooseVerdict accepts whatever was resubmitted.
    contribution.state = contribution.state == State::Revisable ? State::Resubmitted : State::AwaitingReview;
    contribution.submittedAt = GetCurrentUtcTime();
    ++contribution.timesSubmitted;
    // Without the option, a review first appears with its verdict, made by Review.
    if (!options.listsOpenReviews)
        return;
    PortalBatch& batch = GetBatchOfContributionOrRelease(contribution.id);
    PortalReview* review = FindOpenOrReopenableReview(batch, contribution.id);
    if (!review)
        review = &batch.reviews.emplace_back(PortalReview{.contributionIDs = {contribution.id}});
    // A reopened review still has its last note and reasons, which would look like the answer to
    // the new submission.
    review->isOpen = true;
    review->note.clear();
    review->reasons.clear();
    review->updatedAt = contribution.submittedAt;
    FillInMissingIDsAndTimes(*review, review->updatedAt);
}

// Creates batches of waiting contributions, dated one day apart, and has them reviewed at once.
// Without a verdict, ChooseVerdict mixes the results.
void SimulatedPortal::AddSampleBatches(AgencySite site, int batches, int contributionsEach,
                                       std::optional<Verdict> verdict) {
    const auto& terms = SampleVocabulary::Entries();
    const auto type = site == AgencySite::Lumbre ? PortalProtocol::SubmissionType::LumbrePhoto
                                                 : PortalProtocol::SubmissionType::Photo;
    // All sample contributions share the metadata of these 97 subjects. That saves time and memory when tests need
    // thousands of them.
    std::vector<QJsonObject> subjects;
    // The caption below reads a term without wrapping the index, so the vocabulary needs at least
    // 97 entries.
    for (size_t first = 0; first < 97; ++first) {
        QJsonArray keywords;
        for (size_t i = 0; i < 8; ++i) {
            // Steps of 97 keep the subjects apart: subject 0 takes the terms 0, 97, 194 and so on
            // up to 679, and subject 1 starts at 1. The remainder wraps around in a shorter
            // vocabulary.
            const auto& term = terms[(first + i * 97) % terms.size()];
            keywords << QJsonObject{{"term_id", QString::number(term.id)}, {"term", term.english}, {"valid", true}};
        }
        subjects.push_back({{"keywords", keywords},
                            {"caption", "A study of " + terms[first].english + '.'},
                            {"country_of_shoot", "Norway"},
                            {"camera_shot_date", "6/21/2020"},
                            {"mime_type", "image/jpeg"}});
        if (site == AgencySite::Quarrin) {
            subjects.back()["credit_line"] = Account(site).Name();
            subjects.back()["content_provider_title"] = "Contributor";
            subjects.back()["collection_code"] = "ATL";
            subjects.back()["preferred_license_model"] = "Royalty-free";
        }
    }
    // Counts down so that the oldest batch is added first. Three batches are dated three, two and
    // one days ago.
    for (int daysAgo = batches; daysAgo > 0; --daysAgo) {
        const QString name = QStringLiteral("Shoot %1").arg(batches_.size() + 1);
        PortalBatch batch{.site = site,
                          .fields = {{"submission_name", name}, {"submission_type", type.toString()}, {"note", ""}},
                          .createdAt = GetCurrentUtcTime().addDays(-daysAgo)};
        for (int i = 1; i <= contributionsEach; ++i) {
            // `lastID_` isn't changed in this loop, so the numbers run on within a batch. Number
            // 200 gets subject 200 % 97 = 6, 22 views and 4 interactions.
            const int number = lastID_ + i;
            QJsonObject fields = subjects[size_t(number) % subjects.size()];
            fields["headline"] = QStringLiteral("%1, picture %2").arg(name).arg(i);
            fields["file_name"] = QStringLiteral("IMG_%1.jpg").arg(number);
            // The state is set directly, without SubmitForReview. The time of submission can stay
            // unset, because ReviewBatch passes no time limit.
            batch.contributions.push_back({.state = State::AwaitingReview,
                                           .fields = fields,
                                           .timesSubmitted = 1,
                                           .views = number % 89,
                                           .interactions = number % 7});
        }
        // The batch must be added before its review, since reasons are chosen by its ID and the
        // review has to change the stored batch, not the local one that was moved from.
        PortalBatch& added = Add(std::move(batch));
        ReviewBatch(added, verdict, added.createdAt.addSecs(3600));
    }
}

} // namespace Velmora
