// The program that the contributor uses, and the line that it is on.

#include "StandIn/SampleVocabulary.h"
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
#include "support/SampleUploads.h"
#include "support/SignedIn.h"
#include "sync/Macro_Sync.h"
#include "upload/Macro_UpdateBatches.h"
#include "upload/Macro_UploadAssets.h"
#include "upload/UploadSimulation.h"

#include <QAbstractEventDispatcher>
#include <QJsonDocument>
#include <QRandomGenerator>
#include <QRegularExpression>

namespace Velmora {

using namespace SampleUploads;

/// The first is after some requests of any kind.
const QStringList UploadSimulation::UploadStopRequests{"",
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

const QStringList UploadSimulation::SyncStopRequests{"GET keywords/lookup", "PUT batches/#/contributions/#",
                                                     "GET batches", "GET batches/#/contributions", ""};

namespace {

QJsonObject JsonOf(const QByteArray& message) {
    return QJsonDocument::fromJson(message.mid(message.indexOf("\r\n\r\n") + 4)).object();
}

bool IsAboutMetadata(const ManualProxy::Request& request) {
    static const QRegularExpression path(R"(^(GET|PUT) batches/\d+/contributions/\d+$)");
    return path.match(request.Name()).hasMatch();
}

} // namespace

UploadSimulation::UploadSimulation() {
    StartProgram();
}

/// As if its vocabulary had been fetched.
void UploadSimulation::SetKeywordLanguage(const Language& language) {
    const auto& english = Refs::Languages().DefaultLanguage();
    const auto& german = Refs::Languages().GetForLocale("de");
    static const auto inEnglish = SampleVocabulary::GetForLanguage(english),
                      inGerman = SampleVocabulary::GetForLanguage(german);
    Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = &language; });
    Dbs::Terms().SetDefaultTermData(inEnglish);
    Dbs::Terms().SetLocalTermData(german, inGerman);
    WaitFor(Dbs::Terms().ApplyVocabularyChange());
}

void UploadSimulation::CreateAccount() {
    SignIn(agency_, site_);
    proxy_.RedirectClients();
    // The stand-in would have to look for a picture in files that have none.
    agency_.SetAnswer("portal/pictures", AgencyAnswer::Json("{}", 404));
    agency_.SetAnswer("help", AgencyAnswer::Html("<html>Sign in!"));
    Dbs::Options().Set(MiscFlag::SubmitAfterUpload, true);
    Dbs::Options().Set(Switch::Skip4000PlusLogEvents, true);
    using enum AdminFlag;
    for (const AdminFlag flag : {SyncToKRT, SyncPortfolio, ImportFullPortfolio, SyncBriefs, SyncBoards})
        Dbs::Admin().Change([flag](AdminFields& f) { f.Flags.Set(flag, flag == SyncToKRT); });
    const bool isQuarrin = site_ == AgencySite::Quarrin;
    batches_ = {AddBatch("One")->ID(), AddBatch("Two")->ID(), AddBatch("Films", BatchType::Video)->ID(),
                AddBatch("More", isQuarrin ? BatchType::EditorialVideo : BatchType::Illustration)->ID()};
    releases_ = {AddRelease("Quay", "Quay")->ID(), AddRelease("Anna", "Anna")->ID()};
    CorrectRelease(0);
    for (const QUuid& id : batches_)
        batchEdits_[id].TrackLocalEdit(GetShownContent(*Dbs::Batches()[id]), false);
    WaitFor(Dbs::PersistIfDirtyAsync(true));
}

std::optional<Violation> UploadSimulation::Play(Plan& plan) {
    savesRegularly_ = std::ranges::count(plan, StepKind::Crash, &Step::kind) > 0;
    for (const Step& step : plan)
        if (step.kind == StepKind::UseQuarrin) {
            site_ = AgencySite::Quarrin;
            stepLog << "The account is one of the agency's own site";
        } else if (step.kind == StepKind::EnableOption) {
            const ServiceOption& oddity = ServiceOption::All()[size_t(step.variant)];
            oddity.Enable(agency_);
            stepLog << QStringLiteral("The portal ") + oddity.description;
        }
    CreateAccount();
    try {
        for (const Step& step : std::exchange(plan, {})) {
            plan.push_back(step);
            if (step.kind >= StepKind::Add && !TryStep(step))
                plan.pop_back();
        }
        stepLog << "From here on nothing goes wrong:";
        FinishAndCheck();
        return {};
    } catch (const Violation& violation) {
        return violation;
    }
}

void UploadSimulation::StartProgram() {
    WaitFor(Env::Start());
    WaitFor(Dbs::UnpersistFromFileAsync());
    SetKeywordLanguage(*Dbs::Options().Data().KeywordLanguage);
    // Its slow beat begins now, and the clock is a little off it ever after. So it can't be taken for a time-out.
    Macros::UpdateBatches();
    clock_.Advance(1);
    onHistory_ = Dbs::History().CollectionChanged.connect([this](const History::Item& job) {
        const bool isBad = job->Failed || job->Result == Env::rsc(Phrase::Canceled);
        if (isBad || job->Action.contains(QRegularExpression(R"(p\d-)")))
            stepLog << "      history: " + job->Action + " = " + job->Result;
        for (auto& [number, work] : trackedAssets_)
            if (isBad && job->Action.contains(GetAssetLabel(number) + '-')) {
                work.isFailureInHistory = true;
                work.unreportedViolation.reset();
            }
    });
}

/// Nothing more is saved, and nothing reaches the portal.
void UploadSimulation::EndProgram() {
    onHistory_.disconnect();
    std::ranges::for_each(proxy_.waitingRequests, [this](const auto& request) { TrackLostRequest(request); });
    // One may have been about to be asked for.
    TrackLostCreation();
    for (auto& [number, work] : trackedAssets_) {
        work.mayLackOneFile = true;
        work.unreportedViolation.reset();
        // A crash may come before that is saved.
        work.isShownAsSubmitted = false;
    }
    do {
        Macros::CancelAll();
        for (const auto& request : std::exchange(proxy_.waitingRequests, {}))
            ManualProxy::Answer(request, {});
        WaitUntilIdle();
    } while (!proxy_.waitingRequests.empty() || clock_.SkipToNextAlarm());
    Macros::Close();
    Dbs::Close();
    Singletons::DestroyAll();
}

void UploadSimulation::Save() {
    savedAt_ = clock_.MonotonicMs();
    if (savesRegularly_)
        WaitFor(Dbs::PersistIfDirtyAsync(true));
}

bool UploadSimulation::IsBusy() {
    return Macros::UploadAssets().Running() || Macros::Sync().Running() || Macros::UpdateBatches().Running();
}

/// Until the program waits for nothing but the line and the clock.
void UploadSimulation::WaitUntilIdle() {
    const auto hasWorked = [] {
        return Pool::IsBusy() || QAbstractEventDispatcher::instance()->processEvents(QEventLoop::AllEvents);
    };
    for (const QDeadlineTimer patience(20'000); !patience.hasExpired();) {
        if (QAbstractEventDispatcher::instance()->processEvents(QEventLoop::AllEvents))
            continue;
        if (hasWorked() || proxy_.CountWaitingRequests() != HttpThread::GetRunningCount()) {
            QThread::usleep(200);
            continue;
        }
        // One of them may be cancelled, and stand for another that has yet to come.
        std::promise<void> dropped;
        HttpThread::PostAction([&dropped] { dropped.set_value(); });
        dropped.get_future().wait();
        if (!hasWorked())
            return proxy_.CollectArrived();
    }
    ADD_FAILURE() << "The program doesn't come to rest: " << HttpThread::GetRunningCount() << " requests, on the line "
                  << proxy_.CountWaitingRequests();
}

std::list<ManualProxy::Request>::iterator UploadSimulation::FindNextRequest() {
    return std::ranges::find_if(proxy_.waitingRequests, [](const auto& request) { return request.answer.isEmpty(); });
}

/// Lets requests pass up to a stop, or else as long as there are any. Only RunToEnd lets slow answers through.
QString UploadSimulation::PassRequests(const Step& step) {
    static const QRegularExpression id(R"(\d{8})");
    static const QStringList stops = UploadStopRequests + SyncStopRequests;
    const bool runsOut = step.kind == StepKind::RunToEnd;
    const QString stop = stops[step.variant % stops.size()];
    QRandomGenerator noise(step.faultSeed);
    for (int passed = 0; passed < 3000 && IsBusy(); ++passed) {
        const auto next = runsOut ? proxy_.waitingRequests.begin() : FindNextRequest();
        if (next == proxy_.waitingRequests.end()) {
            if (!clock_.SkipToNextAlarm())
                break;
        } else if (!runsOut && passed > 0
                   && (stop.isEmpty() ? passed > step.assetNumber * 3 : next->Name().replace(id, "#") == stop)) {
            return "run until " + next->Name() + " is on its way";
        } else {
            const bool strikes = step.faultSeed && noise.bounded(10) == 0;
            PassRequest(next, strikes ? RequestFault(1 + noise.bounded(6)) : RequestFault::None);
        }
        CheckAll();
    }
    if (runsOut && IsBusy())
        throw Violation{"a run never ends", {}};
    return IsBusy() ? "run all else to its end" : "run to the end";
}

void UploadSimulation::PassRequest(std::list<ManualProxy::Request>::iterator place, RequestFault mishap) {
    if (mishap == RequestFault::Outage)
        outageRequestsLeft_ = 5;
    if (outageRequestsLeft_ > 0) {
        --outageRequestsLeft_;
        mishap = RequestFault::Outage;
    }
    if (mishap == RequestFault::Dropped && agency_.maxAnswersPerConnection == 0)
        mishap = RequestFault::CutOff;
    const bool arrives =
        IsOneOf(mishap, {RequestFault::None, RequestFault::AnswerLost, RequestFault::CutOff, RequestFault::Dropped});
    if (place->answer.isEmpty() && arrives)
        place->answer = ForwardRequest(*place);
    ManualProxy::Request request = *place;
    proxy_.waitingRequests.erase(place);
    ++requests;
    if (mishap != RequestFault::None) {
        stepLog << "      " + request.Name() + ": " + RequestFaultNames[int(mishap)];
        ++disturbed;
        request.answer = MakeFaultAnswer(mishap);
        TrackLostRequest(request);
    }
    if (TrackedAsset* work = FindAssetOf(request); work && mishap == RequestFault::None && IsAboutMetadata(request))
        TrackAnswer(*work, request);
    if (mishap == RequestFault::Dropped)
        ManualProxy::DropConnection(request);
    else
        ManualProxy::Answer(request, request.answer);
    clock_.Advance(200);
}

/// Whether edits are on their way, be it again after a pause.
bool UploadSimulation::IsBeingWritten(const Asset& asset) {
    return Macros::Sync().Running() && asset.Data().PortalState->UnconfirmedVersion;
}

bool UploadSimulation::IsBeingWritten(const Batch& batch) const {
    const QString name = "PUT batches/" + batch.KRTID();
    return std::ranges::any_of(proxy_.waitingRequests, [&](const auto& request) { return request.Name() == name; });
}

/// Whose contribution a request is about, or null.
UploadSimulation::TrackedAsset* UploadSimulation::FindAssetOf(const ManualProxy::Request& request) {
    for (auto& [number, work] : trackedAssets_)
        if (const QString id = Dbs::Assets()[work.id]->KRTID(); !id.isEmpty() && request.Name().contains(id))
            return &work;
    return nullptr;
}

/// The portal has taken it.
void UploadSimulation::TrackWrite(TrackedAsset& work, const PortalContribution& before,
                                  const ManualProxy::Request& request) {
    // Of a first one it may have left out more than anybody here knows.
    const auto& habits = agency_.GetService<Portal>()->options;
    if (!before.wasWritten && (habits.refusesFirstWrites || habits.dropsKeywordsOfFirstWrite))
        return;
    QJsonObject sent = JsonOf(request.bytes)["contribution"].toObject();
    for (const QString& refused : JsonOf(request.answer)["errors"].toObject().keys())
        sent.remove(refused);
    const BatchKind& kind = BatchKind::GetForType(agency_.GetService<Portal>()->GetBatchContaining(before.id).Type());
    work.edits.TrackWrite(GetEditableContent(PortalContribution{.fields = kind.ApplyWrite(before.fields, sent)}));
}

/// Once the program knows that the portal has read the file, and has written all since, each side's edits last: also
/// while the portal refuses a text.
void UploadSimulation::TrackAnswer(TrackedAsset& work, const ManualProxy::Request& request) {
    const QJsonObject told = JsonOf(request.answer);
    const auto held = FindContribution(told["id"].toString());
    if (!held)
        return;
    QStringList refused;
    for (const auto& [member, part] : {std::pair{"headline", "title"}, {"caption", "description"}})
        if (told["errors"][member].isArray())
            refused << part;
    if (request.Name().startsWith("PUT") && work.knowsFileIsRead && !refused.isEmpty()) {
        if (work.edits.IsEqualExcept(GetEditableContent(*held), refused))
            work.confirmedFile = agency_.GetService<Portal>()->File(held->id);
        work.edits.ConfirmEqualParts(GetEditableContent(*held));
    }
    work.knowsFileIsRead = told["extracted_metadata_present"].toBool();
}

void UploadSimulation::TrackLostRequest(const ManualProxy::Request& request) {
    if (TrackedAsset* work = FindAssetOf(request))
        work->mayLackOneFile = true;
    // A release of ours whose upload breaks off looks like one that the other computer has begun.
    if (request.Name().contains("releases") || request.Name().contains("storage")) {
        isReleaseInDoubt_ = true;
        releasesElsewhere_.clear();
    }
    if (request.Name() == "POST contributions")
        TrackLostCreation();
}

void UploadSimulation::TrackLostCreation() {
    creationLostAt_ = AgencyNow();
    // What came after the program's last look at the batch may as well be its own.
    const auto isInDoubt = [this](const QString& id) {
        const auto theirs = FindContribution(id);
        return theirs && std::ranges::any_of(Dbs::Assets(), [&](const auto& asset) {
                   const auto known = asset->AskedForAfter();
                   return asset->PartlyUploaded() && !asset->IsOnKRT()
                          && (!known || theirs->createdAt > known->ToQDateTime());
               });
    };
    for (const QString& id : QStringList(contributionsElsewhere_))
        if (isInDoubt(id)) {
            contributionsElsewhere_.removeAll(id);
            abandonedUploads_ << id;
        }
}

QByteArray UploadSimulation::MakeFaultAnswer(RequestFault mishap) const {
    switch (mishap) {
    case RequestFault::WebPage:
        return "HTTP/1.1 200 Fine\r\nContent-Length: 14\r\n\r\n<html>Sign in!";
    case RequestFault::Redirected:
        return "HTTP/1.1 302 Elsewhere\r\nContent-Length: 0\r\nLocation: "
               + agency_.Address("help").replace("127.0.0.1", "localhost").toLatin1() + "\r\n\r\n";
    case RequestFault::CutOff:
    case RequestFault::Outage:
        return {};
    default:
        return "HTTP/1.1 503 Trouble\r\nContent-Length: 0\r\n\r\n";
    }
}

QByteArray UploadSimulation::ForwardRequest(const ManualProxy::Request& request) {
    TrackedAsset* work = FindAssetOf(request);
    const auto before = work ? FindContribution(Dbs::Assets()[work->id]->KRTID()) : std::nullopt;
    const QByteArray answer = proxy_.ForwardToStandIn(request);
    if (!answer.startsWith("HTTP/1.1 200"))
        return answer;
    if (request.Name().endsWith("/submit"))
        CheckSubmission(request.Name().section('/', -2, -2));
    if (before && request.Name().startsWith("PUT") && IsAboutMetadata(request))
        TrackWrite(*work, *before, {request.socket, request.bytes, answer});
    if (work && request.Name().endsWith("/complete"))
        work->knowsFileIsRead = false;
    return answer;
}

} // namespace Velmora
