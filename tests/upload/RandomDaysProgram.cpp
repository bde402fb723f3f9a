// The program that the contributor uses, and the line that it is on.

#include "StandIn/MadeVocabulary.h"
#include "StandIn/portal/BatchKinds.h"
#include "base/HttpThread.h"
#include "base/Pool.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "catalogue/Terms.h"
#include "operations/Macros.h"
#include "runtime/Phrase.h"
#include "runtime/Singleton.h"
#include "settings/Options.h"
#include "submission/Batches.h"
#include "submission/History.h"
#include "submission/Releases.h"
#include "support/MadeUploads.h"
#include "support/SignedIn.h"
#include "sync/Macro_Sync.h"
#include "upload/Macro_UpdateBatches.h"
#include "upload/Macro_UploadAssets.h"
#include "upload/RandomDays.h"

#include <QAbstractEventDispatcher>
#include <QJsonDocument>
#include <QRandomGenerator>
#include <QRegularExpression>

namespace Velmora {

using namespace MadeUploads;

/// The first is after some requests of any kind.
const QStringList RandomDays::UploadStops{"",
                                          "POST batches",
                                          "POST contributions",
                                          "PUT storage/#/parts/1",
                                          "PUT contributions/#/complete",
                                          "PUT contributions/#/replace",
                                          "GET batches/#/releases",
                                          "POST contributions/#/releases/#",
                                          "GET batches/#",
                                          "GET batches/#/contributions/#",
                                          "PUT batches/#/contributions/#/submit",
                                          "PUT batches/#/contributions/#/submit",
                                          "GET keywords/lookup",
                                          "PUT batches/#/contributions/#"};

// Run puts these behind the 14 upload stops and picks by index, so a step whose "how" is 14 stops
// at the first of these. Inserting or moving an entry changes what a given plan does.
const QStringList RandomDays::SyncStops{"GET keywords/lookup", "PUT batches/#/contributions/#", "GET batches",
                                        "GET batches/#/contributions", ""};

namespace {

QJsonObject JsonOf(const QByteArray& message) {
    // The body starts after the blank line that ends the headers, hence the 4 characters to skip.
    // An empty message gives an empty object.
    return QJsonDocument::fromJson(message.mid(message.indexOf("\r\n\r\n") + 4)).object();
}

bool IsAboutMetadata(const HeldLine::Request& request) {
    // The anchors keep out longer paths such as those ending in "/submit", which have no metadata
    // to account for.
    static const QRegularExpression path(R"(^(GET|PUT) batches/\d+/contributions/\d+$)");
    return path.match(request.Name()).hasMatch();
}

} // namespace

RandomDays::RandomDays() {
    Open();
}

/// As if its vocabulary had been fetched.
void RandomDays::SpeakKeywords(const Language& language) {
    const auto& english = Refs::Languages().DefaultLanguage();
    const auto& german = Refs::Languages().GetForLocale("de");
    // Static, so that opening the program again after a crash doesn't build both vocabularies
    // anew.
    static const auto inEnglish = MadeVocabulary::In(english), inGerman = MadeVocabulary::In(german);
    Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = &language; });
    Dbs::Terms().SetDefaultTermData(inEnglish);
    Dbs::Terms().SetLocalTermData(german, inGerman);
    Await(Dbs::Terms().AdoptVocabulary());
}

void RandomDays::Begin() {
    SignIn(agency_, site_);
    line_.Deploy();
    // The stand-in would have to look for a picture in files that have none.
    agency_.Answer("portal/pictures", AgencyAnswer::Json("{}", 404));
    agency_.Answer("help", AgencyAnswer::Html("<html>Sign in!"));
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
    Dbs::Options().Set(Switch::Skip4000PlusLogEvents, true);
    using enum AdminFlag;
    // Of these flags only SyncToKRT ends up on; the others are switched off explicitly.
    for (const AdminFlag flag : {SyncToKRT, SyncPortfolio, ImportFullPortfolio, SyncBriefs, SyncBoards})
        Dbs::Admin().Change([flag](AdminFields& f) { f.Flags.Set(flag, flag == SyncToKRT); });
    const bool isQuarrin = site_ == AgencySite::Quarrin;
    // The order matters to whoever picks a batch by its index: only the fourth one depends on the
    // site.
    batches_ = {AddBatch("One")->ID(), AddBatch("Two")->ID(), AddBatch("Films", BatchType::Video)->ID(),
                AddBatch("More", isQuarrin ? BatchType::EditorialVideo : BatchType::Illustration)->ID()};
    releases_ = {AddRelease("Quay", "Quay")->ID(), AddRelease("Anna", "Anna")->ID()};
    Correct(0);
    // This is the first edit that each batch ledger sees, so it also becomes the state that both
    // sides agree on.
    for (const QUuid& id : batches_)
        batchLedgers_[id].EditHere(Shown(*Dbs::Batches()[id]), false);
    Await(Dbs::PersistIfDirtyAsync(true));
}

// Plays the steps in order and returns the first violation, or nothing. The plan is rewritten on
// the way: afterwards it has the steps that did something, up to and including the one that
// failed.
std::optional<Violation> RandomDays::Play(Plan& plan) {
    // Saving matters only to a plan that crashes, since only then is the saved state read again.
    saves_ = std::ranges::count(plan, Act::Crash, &Step::act) > 0;
    for (const Step& step : plan)
        if (step.act == Act::Quarrin) {
            // Has to be known before Begin, which signs in at this site and chooses a batch type
            // by it.
            site_ = AgencySite::Quarrin;
            story << "The account is one of the agency's own site";
        } else if (step.act == Act::Odd) {
            const Oddity& oddity = Oddity::All()[size_t(step.how)];
            oddity.Begin(agency_);
            story << QStringLiteral("The portal ") + oddity.told;
        }
    Begin();
    try {
        // The plan is emptied and refilled step by step. A step is put back before it is taken, so
        // that it is still in the plan if Take throws; one that Take turns down is removed again.
        for (const Step& step : std::exchange(plan, {})) {
            plan.push_back(step);
            if (step.act >= Act::Add && !Take(step))
                plan.pop_back();
        }
        // Winding up is inside the try block as well, so a violation found there is returned like
        // one from a step.
        story << "From here on nothing goes wrong:";
        WindUp();
        return {};
    } catch (const Violation& violation) {
        return violation;
    }
}

void RandomDays::Open() {
    Await(Env::Start());
    Await(Dbs::UnpersistFromFileAsync());
    SpeakKeywords(*Dbs::Options().Data().KeywordLanguage);
    // Its slow beat begins now, and the clock is a little off it ever after. So it can't be taken for a time-out.
    Macros::UpdateBatches();
    clock_.Advance(1);
    // The history is how the test learns what the user was told: a failed or cancelled job whose
    // action carries a work's tag marks that work as told, and nothing is owed for it any more.
    onHistory_ = Dbs::History().CollectionChanged.connect([this](const History::Item& job) {
        const bool isBad = job->Failed || job->Result == Env::rsc(Phrase::Canceled);
        if (isBad || job->Action.contains(QRegularExpression(R"(p\d-)")))
            story << "      history: " + job->Action + " = " + job->Result;
        for (auto& [number, work] : works_)
            if (isBad && job->Action.contains(Tag(number) + '-')) {
                work.isTold = true;
                work.owed.reset();
            }
    });
}

/// Nothing more is saved, and nothing reaches the portal.
void RandomDays::Close() {
    // Comes first, or the jobs cancelled below would be noted as failures that the user was told
    // about.
    onHistory_.disconnect();
    // The losses have to be noted while the databases are open, as finding the work behind a
    // request looks up its asset.
    std::ranges::for_each(line_.waiting, [this](const auto& request) { NoteLoss(request); });
    // One may have been about to be asked for.
    NoteLostCreation();
    for (auto& [number, work] : works_) {
        work.isCutOff = true;
        work.owed.reset();
        // A crash may come before that is saved.
        work.isShownAsSubmitted = false;
    }
    // Cancelling may let the program send something else or wait for a pause, so this goes on
    // until the line is empty and no pause is left to end. An empty answer stands for a broken
    // connection.
    do {
        Macros::CancelAll();
        for (const auto& request : std::exchange(line_.waiting, {}))
            HeldLine::Answer(request, {});
        Settle();
    } while (!line_.waiting.empty() || clock_.EndPause());
    // The macros are closed before the databases, and the singletons are dropped last, so that
    // Open starts from nothing but what was saved.
    Macros::Close();
    Dbs::Close();
    Singletons::DropAll();
}

void RandomDays::Save() {
    // The time is noted even if the plan has no crash and nothing is written.
    savedAt_ = clock_.Elapsed();
    if (saves_)
        Await(Dbs::PersistIfDirtyAsync(true));
}

bool RandomDays::IsBusy() {
    return Macros::UploadAssets().Running() || Macros::Sync().Running() || Macros::UpdateBatches().Running();
}

/// Until the program waits for nothing but the line and the clock.
void RandomDays::Settle() {
    // Asking this also processes events, so a false result means that there was nothing to do just
    // now, neither in the pool nor in the event loop.
    const auto hasWorked = [] {
        return Pool::IsBusy() || QAbstractEventDispatcher::instance()->processEvents(QEventLoop::AllEvents);
    };
    // Twenty seconds of real time, not of the test's clock. When they are over, the test is marked
    // as failed but goes on.
    for (const QDeadlineTimer patience(20'000); !patience.hasExpired();) {
        if (QAbstractEventDispatcher::instance()->processEvents(QEventLoop::AllEvents))
            continue;
        // A request that is under way but not yet counted on the line is still travelling between
        // threads, so wait a little and look again.
        if (hasWorked() || line_.Count() != HttpThread::UnderWay()) {
            QThread::usleep(200);
            continue;
        }
        // One of them may be cancelled, and stand for another that has yet to come.
        std::promise<void> dropped;
        // A round trip through the HTTP thread: once this runs, what was posted there earlier has
        // been dealt with. Only if that brought no new work is the program at rest.
        HttpThread::Post([&dropped] { dropped.set_value(); });
        dropped.get_future().wait();
        if (!hasWorked())
            return line_.TakeIn();
    }
    ADD_FAILURE() << "The program doesn't come to rest: " << HttpThread::UnderWay() << " requests, on the line "
                  << line_.Count();
}

std::list<HeldLine::Request>::iterator RandomDays::Next() {
    // A request that already has an answer was dealt with by the portal before, and its answer is
    // held back as a slow one.
    return std::ranges::find_if(line_.waiting, [](const auto& request) { return request.answer.isEmpty(); });
}

/// Lets requests pass up to a stop, or else as long as there are any. Only RunOut lets slow answers through.
QString RandomDays::Run(const Step& step) {
    // Replaces the numbers in a request's name, so that "GET batches/12345678" matches the stop
    // "GET batches/#".
    static const QRegularExpression id(R"(\d{8})");
    static const QStringList stops = UploadStops + SyncStops;
    const bool runsOut = step.act == Act::RunOut;
    const QString stop = stops[step.how % stops.size()];
    // Seeded by the step, so that the same plan meets the same mishaps each time. A seed of 0
    // means no mishaps at all.
    QRandomGenerator noise(step.noise);
    for (int passed = 0; passed < 3000 && IsBusy(); ++passed) {
        const auto next = runsOut ? line_.waiting.begin() : Next();
        // With no request to pass, only the end of a pause can get the program going. If there is
        // none, the run is over, though slow answers may still be held back.
        if (next == line_.waiting.end()) {
            if (!clock_.EndPause())
                break;
        } else if (!runsOut && passed > 0
                   && (stop.isEmpty() ? passed > step.work * 3 : next->Name().replace(id, "#") == stop)) {
            return "run until " + next->Name() + " is on its way";
        } else {
            // About one request in ten is struck, by one of six mishaps.
            const bool strikes = step.noise && noise.bounded(10) == 0;
            Pass(next, strikes ? Mishap(1 + noise.bounded(6)) : Mishap::None);
        }
        Check();
    }
    // A run that lets slow answers through as well has nothing left to wait for, so being busy
    // still means that it hangs.
    if (runsOut && IsBusy())
        throw Violation{"a run never ends", {}};
    return IsBusy() ? "run all else to its end" : "run to the end";
}

void RandomDays::Pass(std::list<HeldLine::Request>::iterator place, Mishap mishap) {
    // This request uses up the first of the five, so the next four are lost too, whatever was
    // meant to happen to them.
    if (mishap == Mishap::Outage)
        downFor_ = 5;
    if (downFor_ > 0) {
        --downFor_;
        mishap = Mishap::Outage;
    }
    // Dropping needs a connection that is kept for further requests. Without one, cutting off is
    // the nearest thing.
    if (mishap == Mishap::Dropped && agency_.requestsPerConnection == 0)
        mishap = Mishap::CutOff;
    // In these cases the portal does what it is asked, even if the program doesn't hear of it. In
    // the others the request never gets there.
    const bool arrives = IsOneOf(mishap, {Mishap::None, Mishap::AnswerLost, Mishap::CutOff, Mishap::Dropped});
    // A slow request was asked earlier; asking again would make the portal do it twice.
    if (place->answer.isEmpty() && arrives)
        place->answer = Ask(*place);
    // Copied before it is erased, since the rest of the method still needs it.
    HeldLine::Request request = *place;
    line_.waiting.erase(place);
    ++requests;
    if (mishap != Mishap::None) {
        story << "      " + request.Name() + ": " + MishapNames[int(mishap)];
        ++disturbed;
        request.answer = AnswerOf(mishap);
        NoteLoss(request);
    }
    // Only an answer that the program really receives tells it anything, so a mishap leaves the
    // work's knowledge as it was.
    if (Work* work = WorkOf(request); work && mishap == Mishap::None && IsAboutMetadata(request))
        NoteAnswer(*work, request);
    if (mishap == Mishap::Dropped)
        HeldLine::Drop(request);
    else
        HeldLine::Answer(request, request.answer);
    clock_.Advance(200);
}

/// Whether edits are on their way, be it again after a pause.
bool RandomDays::IsBeingWritten(const Asset& asset) {
    return Macros::Sync().Running() && asset.Data().Agreement->Sent;
}

bool RandomDays::IsBeingWritten(const Batch& batch) const {
    // Compared as a whole, so that writing a contribution inside the batch doesn't count as
    // writing the batch.
    const QString name = "PUT batches/" + batch.KRTID();
    return std::ranges::any_of(line_.waiting, [&](const auto& request) { return request.Name() == name; });
}

/// Whose contribution a request is about, or null.
RandomDays::Work* RandomDays::WorkOf(const HeldLine::Request& request) {
    for (auto& [number, work] : works_)
        if (const QString id = Dbs::Assets()[work.id]->KRTID(); !id.isEmpty() && request.Name().contains(id))
            return &work;
    return nullptr;
}

/// The portal has taken it.
void RandomDays::NoteWrite(Work& work, const PortalContribution& before, const HeldLine::Request& request) {
    // Of a first one it may have left out more than anybody here knows.
    const auto& habits = agency_.The<Portal>()->habits;
    // Returning here leaves the ledger without the write, so it doesn't count as shared what the
    // portal may have dropped.
    if (!before.wasWritten && (habits.refusesFirstWrites || habits.dropsFirstKeywords))
        return;
    // Fields named among the errors weren't taken. If a headline and a caption are sent and the
    // headline is refused, only the caption counts as written.
    QJsonObject sent = JsonOf(request.bytes)["contribution"].toObject();
    for (const QString& refused : JsonOf(request.answer)["errors"].toObject().keys())
        sent.remove(refused);
    // What can be written depends on the type of the batch. The fields from before the request are
    // the base that the accepted ones are laid over.
    const BatchKind& kind = BatchKind::Of(agency_.The<Portal>()->BatchOf(before.id).Type());
    work.ledger.NoteWrite(Written(PortalContribution{.fields = kind.Written(before.fields, sent)}));
}

/// Once the program knows that the portal has read the file, and has written all since, each side's edits last: also
/// while the portal refuses a text.
void RandomDays::NoteAnswer(Work& work, const HeldLine::Request& request) {
    const QJsonObject told = JsonOf(request.answer);
    // The contribution may be gone from the portal by the time that a slow answer is let through.
    const auto held = OnPortal(told["id"].toString());
    if (!held)
        return;
    QStringList refused;
    // The portal's names for the fields on the left, the ledger's names for the parts on the
    // right.
    for (const auto& [member, part] : {std::pair{"headline", "title"}, {"caption", "description"}})
        if (told["errors"][member].isArray())
            refused << part;
    // Only a write with refused texts is handled here. If all other parts match, the work is
    // settled for the portal's current file; in any case the parts that match are agreed, while
    // the refused ones stay open.
    if (request.Name().startsWith("PUT") && work.isKnownAsRead && !refused.isEmpty()) {
        if (work.ledger.IsLike(Written(*held), refused))
            work.settled = agency_.The<Portal>()->File(held->id);
        work.ledger.Agree(Written(*held));
    }
    // Set last, because the check above is about what the program knew before this answer.
    work.isKnownAsRead = told["extracted_metadata_present"].toBool();
}

void RandomDays::NoteLoss(const HeldLine::Request& request) {
    if (Work* work = WorkOf(request))
        work->isCutOff = true;
    // A release of ours whose upload breaks off looks like one that the other computer has begun.
    if (request.Name().contains("releases") || request.Name().contains("storage")) {
        // From now on nobody can tell whose a release is, so none is counted as the other
        // computer's.
        isReleaseInDoubt_ = true;
        releasesElsewhere_.clear();
    }
    if (request.Name() == "POST contributions")
        NoteLostCreation();
}

void RandomDays::NoteLostCreation() {
    creationLostAt_ = AgencyNow();
    // What came after the program's last look at the batch may as well be its own.
    const auto isInDoubt = [this](const QString& id) {
        const auto theirs = OnPortal(id);
        return theirs && std::ranges::any_of(Dbs::Assets(), [&](const auto& asset) {
                   // The asset is under suspicion if its upload has begun but it has no
                   // contribution yet. With a last look at 10:00, a contribution created at 10:05
                   // may be its own, one from 9:55 can't be. Without a known look, any may be.
                   const auto known = asset->AskedForAfter();
                   return asset->PartlyUploaded() && !asset->IsOnKRT()
                          && (!known || theirs->createdAt > known->ToQDateTime());
               });
    };
    // Goes through a copy, as entries are removed from the list on the way.
    for (const QString& id : QStringList(elsewhere_))
        if (isInDoubt(id)) {
            elsewhere_.removeAll(id);
            givenUp_ << id;
        }
}

QByteArray RandomDays::AnswerOf(Mishap mishap) const {
    switch (mishap) {
    // Status 200 with a page in place of JSON, so the status alone doesn't show that something is
    // wrong. The length is that of the 14 characters in the body.
    case Mishap::WebPage:
        return "HTTP/1.1 200 Fine\r\nContent-Length: 14\r\n\r\n<html>Sign in!";
    case Mishap::Redirected:
        // Leads to the help page that Begin set up, but under another host name, so that the
        // redirect crosses from one host to another.
        return "HTTP/1.1 302 Elsewhere\r\nContent-Length: 0\r\nLocation: "
               + agency_.Address("help").replace("127.0.0.1", "localhost").toLatin1() + "\r\n\r\n";
    case Mishap::CutOff:
    case Mishap::Outage:
        return {};
    // A lost answer ends up here too: the portal has done its part, yet the program sees an error
    // and may try again.
    default:
        return "HTTP/1.1 503 Trouble\r\nContent-Length: 0\r\n\r\n";
    }
}

QByteArray RandomDays::Ask(const HeldLine::Request& request) {
    Work* work = WorkOf(request);
    // Has to be fetched before asking, since the request may change the contribution, and
    // NoteWrite needs its earlier state.
    const auto before = work ? OnPortal(Dbs::Assets()[work->id]->KRTID()) : std::nullopt;
    const QByteArray answer = line_.Ask(request);
    if (!answer.startsWith("HTTP/1.1 200"))
        return answer;
    // The ID is the part before the last: "PUT batches/11/contributions/22/submit" gives "22".
    if (request.Name().endsWith("/submit"))
        CheckSubmission(request.Name().section('/', -2, -2));
    // The answer goes along in a new request, because NoteWrite looks in it for the refused
    // fields.
    if (before && request.Name().startsWith("PUT") && IsAboutMetadata(request))
        NoteWrite(*work, *before, {request.socket, request.bytes, answer});
    // A completed upload brings a new file, which the portal has yet to read. Until an answer says
    // that it has, refusals don't settle anything.
    if (work && request.Name().endsWith("/complete"))
        work->isKnownAsRead = false;
    return answer;
}

} // namespace Velmora
