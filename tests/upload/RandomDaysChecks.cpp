// What must hold after every step, and at the end.

#include "catalogue/Assets.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "operations/Macros.h"
#include "portal/PortalWire.h"
#include "submission/Batches.h"
#include "submission/Reasons.h"
#include "submission/Releases.h"
#include "submission/Reviews.h"
#include "sync/Macro_Sync.h"
#include "upload/RandomDays.h"

namespace Velmora {

namespace {

// Sorted, because the catalogue and the portal may list the same releases in a different order,
// which must not count as a difference.
QString Listed(QStringList texts) {
    texts.sort();
    return texts.join(", ");
}

} // namespace

/// As the parts of a Content. A word of the vocabulary is the same keyword in every language.
QString RandomDays::PartOf(const QString& keyword) {
    // The first of the pair stands for both, so "Zwillinge" and "twins" become "keyword:twins".
    // Any other text stays as it was written, upper case included.
    const Word* word = KnownWord(keyword);
    return "keyword:" + (word ? word->first : keyword);
}

// Cuts at the last p, where a name made by Fresh begins: a file that ends in "p3-17" gives
// "p3-17". No p may follow the name in a file, or the cut comes too late. An empty file gives an
// empty text.
QString RandomDays::Ending(const QByteArray& file) {
    return QString(file.mid(file.lastIndexOf('p')));
}

// Both forms must be in lower case here, because KnownWord lowers only the text that it looks up.
auto RandomDays::Words() -> std::span<const Word> {
    static const Word words[] = {{"twins", "zwillinge"},     {"herd", "herde"},        {"crowd", "menschenmenge"},
                                 {"audience", "publikum"},   {"pattern", "muster"},    {"order", "ordnung"},
                                 {"abundance", "überfluss"}, {"disorder", "unordnung"}};
    return words;
}

// The pointer leads into the static table of Words, so it stays valid and nobody has to free it.
auto RandomDays::KnownWord(const QString& text) -> const Word* {
    const auto found = std::ranges::find_if(
        Words(), [lower = text.toLower()](const Word& word) { return word.first == lower || word.second == lower; });
    return found == Words().end() ? nullptr : &*found;
}

// Collects what the catalogue holds of a work under the keys that Held uses for the portal, so
// that the two can be compared part by part. The file and the raster come from the work itself,
// not from the asset. A part that is added here needs its counterpart in Held or Written, in the
// same format.
Content RandomDays::Shown(const Work& work) {
    const auto asset = Dbs::Assets()[work.id];
    if (!asset)
        throw Violation{"an asset vanishes", work.ledger.entered["title"]};
    // For each model release, the second list gets the birth date, with a plus sign if the release
    // is enhanced. A release without a birth date still adds an entry, either empty or a mere plus
    // sign.
    QStringList releases, models;
    for (const auto& release : asset->ReleaseRefs().Releases()) {
        releases << release->Name();
        if (const auto born = release->BirthDate(); release->Type() == ReleaseType::Model)
            models << (born ? born->Date().toString(Qt::ISODate) : "") + (release->EnhancedAsBool() ? "+" : "");
    }
    Content shown{{"title", asset->Title()},
                  {"description", asset->Description()},
                  {"file", Ending(work.file)},
                  {"raster", Ending(work.raster)},
                  {"releases", Listed(releases)},
                  {"release data", Listed(models)},
                  {"type", QString::number(int(asset->Type()))},
                  {"country", asset->ShootCountry() ? asset->ShootCountry()->KRTCode : QString()},
                  {"date", asset->ShootDate() ? asset->ShootDate()->Date().toString(Qt::ISODate) : QString()},
                  {"ID", asset->EventID()},
                  {"city", asset->City()},
                  {"copyright", asset->Copyright()}};
    // The place of a warning in the table is also the place of its bit: entry 2 belongs to the
    // flag 1 << 2, which is 4. So the table and the flags must keep the same order.
    for (size_t bit = 0; bit < PortalWire::ContentWarnings.size(); ++bit)
        if (asset->ContentWarnings().testFlag(AssetContentWarning(1 << bit)))
            shown["warning:" + PortalWire::ContentWarnings[bit].toString()] = "yes";
    // Terms go through PartOf as well, so that a term with a German text gets the same key as the
    // English keyword on the portal.
    for (const qint32 id : asset->TermRefs().IDs)
        shown[PartOf(Dbs::Terms()[id]->Text())] = "yes";
    // Some have yet to be looked up.
    for (const QString& text : asset->Keywords().Texts)
        if (KnownWord(text) && (asset->Keywords().AutoMatch.contains(text) || !Dbs::Tags().ContainsKey(text)))
            shown[PartOf(text)] = "yes";
    return shown;
}

// One accessor gives the brief or the event ID, whichever the batch has. Written has to pick the
// matching field on the portal's side.
Content RandomDays::Shown(const Batch& batch) {
    return {{"name", batch.Name()}, {"note", batch.Note()}, {"brief", batch.BriefOrEventID()}};
}

// Gives the portal's fields the keys that Shown uses for a batch. A field that is missing becomes
// an empty text.
Content RandomDays::Written(const PortalBatch& held) {
    const auto text = [&](const char* name) { return held.fields.value(name).toString(); };
    // Looks for a part of the type's name, so that "editorial_video" counts as editorial, too.
    const char* brief = held.Type().contains("editorial") ? "event_id" : "brief_id";
    return {{"name", text("submission_name")}, {"note", text("note")}, {"brief", text(brief)}};
}

// Translates the portal's fields into the keys and formats of Shown. Files, releases and the type
// are left to Held, which builds on this.
Content RandomDays::Written(const PortalContribution& held) {
    const auto text = [&](const char* name) { return held.fields.value(name).toString(); };
    // The portal's dates come in two formats, depending on the field. Whichever can be read is
    // turned into the ISO form that Shown uses. If neither can, the text is empty, as it is for an
    // asset without a date.
    const QDate date = QDate::fromString(
        text(held.fields.contains("created_date") ? "created_date" : "camera_shot_date"), u"M/d/yyyy");
    const QDate filmed = QDate::fromString(text("recorded_date"), u"yyyy-M-d");
    Content written{{"title", text("headline")},
                    {"description", text("caption")},
                    {"country", text("country_of_shoot")},
                    {"date", (date.isValid() ? date : filmed).toString(Qt::ISODate)},
                    {"ID", text("event_id")},
                    {"city", text("city")},
                    {"copyright", text("copyright")}};
    // Only warnings that are set get an entry, as in Shown. One that is absent on both sides is
    // therefore no difference.
    for (const QJsonValue warning : held.fields["content_warnings"].toArray())
        written["warning:" + warning.toString()] = "yes";
    // A word of the vocabulary without the valid flag gets a key that Shown doesn't produce, so it
    // can't pass for the right keyword.
    for (const QJsonValue keyword : held.fields["keywords"].toArray())
        // One of the vocabulary must not come as a mere text.
        if (const QString said = keyword["term"].toString(); KnownWord(said) && !keyword["valid"].toBool())
            written["unknown word:" + said] = "yes";
        else
            written[PartOf(said)] = "yes";
    return written;
}

// Adds to Written what can't be edited as a text: both files, the releases and the type. This
// makes the counterpart of Shown for a whole work.
Content RandomDays::Held(const PortalContribution& held) {
    const auto portal = agency_.The<Portal>();
    QStringList releases, models;
    // The numbers must be those of the asset's type, which Shown writes as an integer.
    // "lumbre_video" loses its prefix below and becomes 40. A type that isn't in the table becomes
    // 0.
    static const QHash<QString, int> types{
        {"photo", 10}, {"editorial", 20}, {"illustration", 30}, {"video", 40}, {"editorial_video", 50}};
    // The content of a release's file is taken as its name, to be compared with the release's name
    // in the catalogue. So a test release has to contain its own name. The birth date is used as
    // the portal has it, and must be in ISO form to match.
    for (const QString& id : held.releaseIDs) {
        releases << QString(portal->File(id));
        if (const QJsonObject said = portal->Release(id).fields; said["release_type"] == "model")
            models << said["model_date_of_birth"].toString() + (said["enhanced"].toBool() ? "+" : "");
    }
    Content all = Written(held);
    all.insert({{"file", Ending(portal->File(held.id))},
                {"raster", Ending(portal->File(held.id, true))},
                {"releases", Listed(releases)},
                {"release data", Listed(models)},
                {"type", QString::number(types[portal->BatchOf(held.id).Type().remove("lumbre_")])}});
    return all;
}

// Returns a copy, which doesn't follow later changes on the portal. Ask again after each step that
// may change something there.
std::optional<PortalContribution> RandomDays::OnPortal(const QString& id) {
    const auto all = agency_.The<Portal>()->Contributions();
    const auto found = std::ranges::find(all, id, &PortalContribution::id);
    return found == all.end() ? std::nullopt : std::optional(*found);
}

// Judges a submission when the portal takes it. One that nobody asked for is thrown at once. Wrong
// content is only noted as owed, because the history may still report it, and Check throws it
// later if nothing has settled it.
void RandomDays::CheckSubmission(const QString& id) {
    ++submissions;
    const auto asset = Dbs::Assets().GetForKRTID(id);
    // If the catalogue doesn't know the contribution, the search runs with a null ID instead of
    // using a null asset, and ends in the violation below.
    const auto found = std::ranges::find(works_, asset ? asset->ID() : QUuid(), [](auto& w) { return w.second.id; });
    if (found == works_.end())
        throw Violation{"an asset that was given up is submitted", id};
    Work& work = found->second;
    story << "      the portal takes the submission of " + Tag(found->first);
    // Each wish allows one submission: the exchange uses it up, so a second submission without a
    // new wish is caught. The count is raised only afterwards, so that the message can tell a
    // first submission from a repeated one.
    if (!std::exchange(work.isWanted, false))
        throw Violation{work.submissions ? "submitted again unasked" : "submitted unasked", Tag(found->first)};
    ++work.submissions;
    work.isTakenOver = false;
    // The portal must already hold the contribution when this is called, as the result is used
    // without a check.
    const Content held = Held(*OnPortal(id));
    // Comes before the comparison, so that the ledger knows which texts the portal has read from
    // the file when it is asked what to expect there.
    NoteReading(work, held);
    work.owed = Difference("submitted with other ", work.ledger.ExpectedThere(held), held);
    // Errors on the asset matter only if the content is right. Otherwise the difference is the
    // more telling violation, and is kept.
    if (!work.owed && asset->HasErrors())
        work.owed = {"submitted with errors", asset->ErrorStringHtml()};
}

// A local batch has no counterpart on the portal whose room could be used up, so it doesn't count
// as full.
bool RandomDays::IsFull(const Batch& batch) {
    const auto portal = agency_.The<Portal>();
    if (batch.IsLocal())
        return false;
    const PortalBatch& held = portal->Batch(batch.KRTID());
    // A type without a limit of its own gets 100: with 99 contributions there is still room, with
    // 100 there is none.
    return held.closed || int(held.contributions.size()) >= portal->habits.batchSizes.value(held.Type(), 100);
}

/// Both files of an illustration are replaced at once, and what waits on the portal can be submitted from elsewhere.
void RandomDays::CheckPair(Work& work) {
    const auto asset = Dbs::Assets()[work.id];
    const auto held = OnPortal(asset->KRTID());
    const auto portal = agency_.The<Portal>();
    // With one file missing there is no pair to compare, and during an upload one file may already
    // be new while the other is still old.
    if (!held || !held->hasFile || !held->hasRaster || asset->IsUploading())
        return;
    // The two files of a work carry the same name at their end. Once they match again, the excuse
    // of an earlier interruption is used up, and the next mismatch counts.
    if (Ending(portal->File(held->id)) == Ending(portal->File(held->id, true)))
        work.isCutOff = false;
    else if (!work.isCutOff)
        throw Violation{"the portal has files that don't belong together", Ending(work.file)};
}

/// Whenever the program has come to rest.
void RandomDays::Check() {
    using enum AssetStatus;
    // Has to come first: the checks compare both sides, and would report a difference that is
    // merely on its way.
    Settle();
    // Imitates the program's save of every second. If the last one was at 5000, this saves at
    // 6000, but not yet at 5999.
    if (clock_.Elapsed() >= savedAt_ + 1000)
        Save();
    CheckBatches();
    for (auto& [number, work] : works_) {
        // Runs before the rest because it takes the latest edits into the ledger, and the test of
        // what is owed below compares the portal with them.
        CheckLedger(work);
        CheckPair(work);
        const auto asset = Dbs::Assets()[work.id];
        const auto held = OnPortal(asset->KRTID());
        // There is nothing to tell of an edit that is undone.
        if (work.owed
            && (asset->IsDeleted()
                || (held && !asset->HasErrors() && !Difference({}, work.ledger.entered, Held(*held)))))
            work.owed.reset();
        // While the asset is still uploading, the debt is kept for a later check.
        if (work.owed && !asset->IsUploading())
            throw *work.owed;
        // In these states the asset shows the outcome of a submission, so the user counts as
        // having seen all of them up to now.
        if (IsOneOf(asset->StoredStatus(), {Submitted, Resubmitted, Revise, Active, Rejected}))
            work.seen = work.submissions;
        const bool awaitsReview = held && held->AwaitsReview();
        // Uses the flag of the previous check, so it must stay above the line that sets it anew. A
        // submission that the user hasn't been shown yet is thus no violation.
        if (awaitsReview && work.isShownAsSubmitted && asset->AllowEdit())
            throw Violation{"what awaits its review is shown as if it were not submitted", Tag(number)};
        // What is shown may still be the submission before that.
        work.isShownAsSubmitted =
            awaitsReview && !work.isTakenOver && IsOneOf(asset->StoredStatus(), {Submitted, Resubmitted});
        // Tells the story only of changes. The first entry for a work starts from the value 0, so
        // a first status of 0 isn't told.
        if (std::exchange(statuses_[number], asset->Status()) != asset->Status())
            story << "      " + Tag(number) + " is " + QString::number(int(asset->Status()));
    }
}

// Tells the ledger which texts the portal has taken from a file and not from the user. If the
// portal's description is "Recorded by the camera", for example, it is noted as read there. A part
// may have several such texts, and each is tried.
void RandomDays::NoteReading(Work& work, const Content& held) {
    for (auto said = work.said.begin(); said != work.said.end(); ++said)
        if (held[said.key()] == *said)
            work.ledger.ReadThere(said.key(), *said);
}

// Compares three things: what the user entered, what the catalogue shows, and what the portal
// holds. News are taken in first, so that whatever still differs from the entered values is a
// loss.
void RandomDays::CheckLedger(Work& work) {
    const auto asset = Dbs::Assets()[work.id];
    Ledger& ledger = work.ledger;
    // With a new contribution, what was agreed about the old one no longer holds, and neither does
    // the knowledge of which file has arrived.
    if (std::exchange(work.contribution, asset->KRTID()) != asset->KRTID()) {
        ledger.BeginAnew();
        work.settled.clear();
        work.isKnownAsRead = false;
    }
    const auto portals = OnPortal(asset->KRTID());
    const Content held = portals ? Written(*portals) : Content();
    NoteReading(work, held);
    const Content now = Shown(work);
    bool hasNews = ledger.TakeNews(now);
    // What was edited too late for the submission, as the history has said, gives way to what is on sale.
    if (asset->StoredStatus() == AssetStatus::Active)
        for (const QString& part : QStringList(now.keys() + ledger.entered.keys()))
            if (now[part] != ledger.entered[part] && now[part] == held[part]) {
                ledger.entered[part] = now[part];
                hasNews = true;
            }
    // A crash before the next save would bring back what was there before, until the next sync.
    if (hasNews)
        Save();
    if (const auto lost = Difference("the catalogue loses the ", ledger.entered, now))
        throw *lost;
    if (!portals)
        return;
    // Stands before the return below, so that the portal's content is checked even while edits or
    // files wait to be sent.
    ledger.CheckThere(held);
    // With anything still unsent, the two sides can't be said to agree, and the file can't be
    // called settled.
    if (asset->StockDirty() || asset->ReImported() || asset->PartlyUploaded())
        return;
    ledger.Agree(held);
    work.settled = work.file;
}

// Does for batches what CheckLedger does for works. Only at the end must an edit have reached the
// portal.
void RandomDays::CheckBatches(bool isTheEnd) {
    for (const QUuid& id : batches_) {
        const auto batch = Dbs::Batches()[id];
        // Until the answer comes, either side's edit may be shown.
        if (IsBeingWritten(*batch))
            continue;
        Ledger& ledger = batchLedgers_[id];
        const Content now = Shown(*batch);
        bool hasNews = ledger.TakeNews(now);
        const auto portals = batch->IsLocal() ? PortalBatch() : agency_.The<Portal>()->Batch(batch->KRTID());
        const Content held = Written(portals);
        // Nobody can edit a closed one any more.
        if (portals.closed && now == held)
            hasNews |= std::exchange(ledger.entered, now) != now;
        if (hasNews)
            Save();
        if (const auto lost = Difference("the catalogue loses a batch's ", ledger.entered, now))
            throw *lost;
        if (batch->IsLocal())
            continue;
        ledger.CheckThere(held);
        if (batch->StockDirty())
            continue;
        // Before the end, such a difference is let pass, and the ledger still gets the portal's
        // values.
        if (const auto lost = Difference("the portal never gets a batch's ", now, held); lost && isTheEnd)
            throw *lost;
        ledger.Agree(held);
    }
}

// Goes in two rounds. The first looks at works, batches, the portal and the catalogue as the days
// have left them. Then all reviews are accepted and synced, and each published work must be shown
// as on sale. The first round must come before that, because the verdicts change the states that
// CheckWork compares.
void RandomDays::CheckTheEnd() {
    for (const auto& [number, work] : works_)
        if (!Dbs::Assets()[work.id]->IsDeleted())
            CheckWork(number, work);
    CheckBatches(true);
    CheckThePortal();
    CheckTheCatalogue();
    // The last news arrive, whatever the portal has said before.
    agency_.The<Portal>()->ReviewAll(Verdict::Accept);
    // The steps that follow have no noise, so none of their requests is disturbed at random.
    clock_.Advance(20'000);
    // The first one may learn that an edit can't be sent any more.
    for (const Act act : {Act::Sync, Act::RunOut, Act::Sync, Act::RunOut})
        Take({act});
    for (const auto& [number, work] : works_) {
        const auto asset = Dbs::Assets()[work.id];
        const auto held = OnPortal(asset->KRTID());
        if (held && held->state == PortalContribution::State::Published && asset->Status() != AssetStatus::Active)
            throw Violation{"on sale, but still " + QString::number(int(asset->Status())), Tag(number)};
        if (held)
            CheckReasons(*asset);
    }
    if (const QString failure = Macros::Sync().FirstFailure(); !failure.isEmpty())
        throw Violation{"every sync fails", failure};
}

// Checks in turn that the file still exists somewhere, that the work has reached a state both
// sides agree on, and that the portal has what the user entered.
void RandomDays::CheckWork(int number, const Work& work) {
    using enum AssetStatus;
    using State = PortalContribution::State;
    // A contribution in a state that isn't listed here counts as stuck, unless it awaits its
    // review and the asset's status is Unknown.
    static const std::map<State, AssetStatus> Meanings{{State::AwaitingReview, Submitted},
                                                       {State::Resubmitted, Resubmitted},
                                                       {State::Revisable, Revise},
                                                       {State::Rejected, Rejected},
                                                       {State::Published, Active}};
    const auto asset = Dbs::Assets()[work.id];
    const auto held = OnPortal(asset->KRTID());
    QFile file(asset->FilePath());
    // Compares the bytes, because another file may lie under the same path.
    const bool isHere = file.exists() && file.open(QFile::ReadOnly) && file.readAll() == work.file;
    if (!isHere && !work.isOverwritten && !(held && agency_.The<Portal>()->File(held->id) == work.file))
        throw Violation{"a file is gone", Tag(number)};
    // No batch may have room, and the portal may speak of a state that nobody knows.
    const bool isStuck = !held || !Meanings.contains(held->state) || Meanings.at(held->state) != asset->Status();
    // Without room in either of the first two batches, the work may rightly have no contribution,
    // and there is nothing more to compare.
    if (!held
        && std::ranges::all_of(std::span(batches_).first(2), [&](auto& id) { return IsFull(*Dbs::Batches()[id]); }))
        return;
    // Without a contribution this always throws, since the exception needs one. The code below
    // relies on that when it uses the contribution unchecked.
    if (isStuck && !(held && held->AwaitsReview() && asset->Status() == Unknown))
        throw Violation{"stuck in " + QString::number(int(asset->Status())), Tag(number)};
    // A release may be corrected for another work's sake.
    Content sent = Held(*held);
    sent["release data"] = work.ledger.entered["release data"];
    // A difference is excused if the history has told of a failure, if somebody else has submitted
    // the work since, if the edit still waits to be sent, or if the portal still allows edits.
    if (const auto lost = Difference("the portal never gets the ", work.ledger.entered, sent))
        if (!work.isTold && !work.isTakenOver && !asset->StockDirty() && !held->IsEditable())
            throw *lost;
}

/// The asset's page tells what the reviewers said last.
void RandomDays::CheckReasons(const Asset& asset) {
    QString said, told;
    QDateTime at;
    const auto portal = agency_.The<Portal>();
    // Finds the latest closed review of this contribution. Of two with the same time, the later in
    // the list wins.
    for (const PortalReview& review : portal->BatchOf(asset.KRTID()).reviews)
        if (!review.isOpen && review.contributionIDs.contains(asset.KRTID()) && !(review.at < at)) {
            at = review.at;
            // A later review without reasons clears those of an earlier one, so the page must then
            // show none.
            said = review.reasons.empty() ? QString() : review.reasons[0].title;
        }
    // All titles shown are joined, but only the first reason is expected. Any additional one
    // therefore makes the texts differ. Without a review the text stays empty, which equals a
    // review without reasons.
    if (const auto review = Dbs::Reviews().GetForAsset(asset))
        for (const auto& reason : review->ReasonList())
            told += reason->Title();
    if (said != told)
        throw Violation{"shows other reasons", '"' + told + "\" in place of \"" + said + '"'};
}

/// All that it holds is known, or was given up by the user. An empty batch does no harm.
void RandomDays::CheckThePortal() {
    // Gathers every contribution that may exist: those given up, those begun on the other
    // computer, and below, those of the works.
    QSet<QString> known = givenUp_ + QSet(elsewhere_.begin(), elsewhere_.end());
    for (const auto& [number, work] : works_)
        known << Dbs::Assets()[work.id]->KRTID();
    for (const QString& id : elsewhere_)
        if (!OnPortal(id))
            throw Violation{"an upload that is under way elsewhere is deleted", id};
    const auto portal = agency_.The<Portal>();
    // Gathered from all batches, since only the ID of a release begun elsewhere is known here, not
    // its batch.
    QStringList releases;
    for (const auto& [id, batch] : portal->Batches())
        for (const PortalRelease& release : batch.releases)
            releases << release.id;
    for (const QString& id : releasesElsewhere_)
        if (!releases.contains(id))
            throw Violation{"a release that is under way elsewhere is deleted", id};
    for (const PortalContribution& held : portal->Contributions()) {
        // Blank means that no file has arrived and nothing was submitted. Only such a contribution
        // may stay without being known.
        const bool isBlank = !held.hasFile && !held.hasRaster && held.timesSubmitted == 0;
        const QString name = held.fields["file_name"].toString();
        // Where the answer to its creation was lost, its file's name is all that tells whose it is. In a closed batch
        // nothing can be deleted.
        const bool mayStay = isBlank && (givenUp_.contains(name) || portal->BatchOf(held.id).closed);
        if (!known.contains(held.id) && !mayStay)
            throw Violation{isBlank ? "a blank contribution is left behind" : "a contribution doubles",
                            held.id + ' ' + name};
    }
}

/// Each is there once, and nothing else but what the user gave up.
void RandomDays::CheckTheCatalogue() {
    QSet<QUuid> known;
    for (const auto& [number, work] : works_)
        known << work.id;
    for (const auto& asset : Dbs::Assets()) {
        if (asset->IsDeleted())
            continue;
        // The lookup gives one asset for each ID. If two share an ID, at least one of them isn't
        // the one found, and is reported.
        if (asset->IsOnKRT() && Dbs::Assets().GetForKRTID(asset->KRTID()) != asset)
            throw Violation{"an asset doubles", asset->KRTID()};
        if (known.contains(asset->ID()))
            continue;
        if (asset->Title().isEmpty())
            throw Violation{"an asset without a name appears", asset->KRTID()};
        // An asset that is no work of the user's can only have come back from the portal, so it
        // must exist there and be one that the user gave up.
        if (!OnPortal(asset->KRTID()) || !givenUp_.contains(asset->KRTID()))
            throw Violation{"an asset appears that is nowhere", asset->KRTID()};
    }
    // The same test as for assets: of two batches with one ID, the lookup can return only one.
    for (const auto& batch : Dbs::Batches())
        if (batch->IsOnKRT() && Dbs::Batches().GetForKRTID(batch->KRTID()) != batch)
            throw Violation{"a batch doubles", batch->Name()};
}

} // namespace Velmora
