// Starts and ends the program of the simulation, and passes its requests on to the stand-in or spoils them.

#include "StandIn/SampleVocabulary.h"
#include "StandIn/portal/BatchKinds.h"
#include "base/HttpThread.h"
#include "base/ThreadPool.h"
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

/// An empty name stops after a few requests of any kind.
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

/// Reads the JSON in the body of an HTTP message.
QJsonObject ParseJson(const QByteArray& message) {
    return QJsonDocument::fromJson(message.mid(message.indexOf("\r\n\r\n") + 4)).object();
}

bool IsMetadataRequest(const ManualProxy::Request& request) {
    static const QRegularExpression path(R"(^(GET|PUT) batches/\d+/contributions/\d+$)");
    return path.match(request.Name()).hasMatch();
}

} // namespace

UploadSimulation::UploadSimulation() {
    StartProgram();
}

/// Changes the keyword language, and loads its vocabulary without a download.
void UploadSimulation::SetKeywordLanguage(const Language& language) {
    const auto& english = Refs::Languages().DefaultLanguage();
    const auto& german = Refs::Languages().GetForLocale("de");
    static const auto englishTerms = SampleVocabulary::GetForLanguage(english),
                      germanTerms = SampleVocabulary::GetForLanguage(german);
    Dbs::Options().Change([&](OptionsFields& f) { f.KeywordLanguage = &language; });
    Dbs::Terms().SetDefaultTermData(englishTerms);
    Dbs::Terms().SetLocalTermData(german, germanTerms);
    WaitFor(Dbs::Terms().UpdateIndexAndNotifyAsync());
}

void UploadSimulation::CreateAccount() {
    SignIn(agency_, site_);
    proxy_.RedirectProgramHere();
    // The simulated files have no pictures, so the stand-in can't make thumbnails of them.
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
    CorrectRelease(Choices(0));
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
            const ServiceOption& option = ServiceOption::All()[size_t(step.variant)];
            option.Enable(agency_);
            stepLog << QStringLiteral("The portal ") + option.description;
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
    onHistory_ = Dbs::History().CollectionChanged.connect([this](const History::Item& job) {
        const bool isBad = job->Failed || job->Result == Env::rsc(Phrase::Canceled);
        if (isBad || job->Action.contains(QRegularExpression(R"(p\d-)")))
            stepLog << "      history: " + job->Action + " = " + job->Result;
        for (auto& [number, tracked] : trackedAssets_)
            if (isBad && job->Action.contains(GetAssetLabel(number) + '-')) {
                tracked.isFailureInHistory = true;
                tracked.unreportedViolation.reset();
                CheckRefusal(tracked, job->Result);
            }
    });
    uploadPage_.emplace([this](const auto& namedFiles) { RememberWarningsOfUploadPage(namedFiles); });
}

/// Ends the program as if it were killed: it saves nothing more, and none of its requests reaches the portal.
void UploadSimulation::EndProgram() {
    onHistory_.disconnect();
    uploadPage_.reset();
    std::ranges::for_each(proxy_.waitingRequests, [this](const auto& request) { TrackLostRequest(request); });
    // The program may just have saved that it asks for a contribution, but not have sent the request yet.
    TrackLostCreation();
    for (auto& [number, tracked] : trackedAssets_) {
        tracked.mayLackOneFile = true;
        tracked.unreportedViolation.reset();
        // The catalogue may not have been saved since the submission, so the next start may not show it.
        tracked.isShownAsSubmitted = false;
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

/// Cancels the upload or the sync. The program then doesn't learn whether its latest requests have arrived.
void UploadSimulation::Cancel() {
    std::ranges::for_each(proxy_.waitingRequests, [this](const auto& request) { TrackLostRequest(request); });
    TrackLostCreation();
    for (TrackedAsset& tracked : std::views::values(trackedAssets_))
        tracked.mayLackOneFile = true;
    if (Macros::UploadAssets().Running())
        Macros::UploadAssets().Cancel();
    else
        Macros::Sync().Cancel();
}

void UploadSimulation::Save() {
    savedAt_ = clock_.MonotonicMs();
    if (savesRegularly_)
        WaitFor(Dbs::PersistIfDirtyAsync(true));
}

bool UploadSimulation::IsBusy() {
    return Macros::UploadAssets().Running() || Macros::Sync().Running() || Macros::UpdateBatches().Running();
}

/// Waits until the program can only go on when a request is answered or the clock advances.
void UploadSimulation::WaitUntilIdle() {
    const auto isWorking = [] {
        return ThreadPool::HasUnfinishedWork()
               || QAbstractEventDispatcher::instance()->processEvents(QEventLoop::AllEvents);
    };
    for (const QDeadlineTimer deadline(20'000); !deadline.hasExpired();) {
        if (QAbstractEventDispatcher::instance()->processEvents(QEventLoop::AllEvents))
            continue;
        if (isWorking() || proxy_.CountWaitingRequests() != HttpThread::GetRunningCount()) {
            QThread::usleep(200);
            continue;
        }
        // The program may have cancelled a request and sent another. The counts are equal by chance then, until the
        // HTTP thread has handled the cancellation.
        std::promise<void> cancellationsHandled;
        HttpThread::PostAction([&cancellationsHandled] { cancellationsHandled.set_value(); });
        cancellationsHandled.get_future().wait();
        if (!isWorking())
            return proxy_.CollectArrived();
    }
    ADD_FAILURE() << "The program doesn't become idle: it has sent " << HttpThread::GetRunningCount()
                  << " requests, and the proxy has " << proxy_.CountWaitingRequests();
}

std::list<ManualProxy::Request>::iterator UploadSimulation::FindNextRequest() {
    return std::ranges::find_if(proxy_.waitingRequests, [](const auto& request) { return request.answer.isEmpty(); });
}

/// Lets the portal carry out the next request, but holds back its answer.
QString UploadSimulation::DelayAnswer() {
    const auto request = FindNextRequest();
    if (request == proxy_.waitingRequests.end())
        return {};
    request->answer = ForwardRequest(*request);
    return request->Name() + " is carried out, but its answer is delayed";
}

QString UploadSimulation::DisturbRequest(Choices choices) {
    const auto request = FindNextRequest();
    if (request == proxy_.waitingRequests.end())
        return {};
    const QString name = request->Name();
    PassRequest(request, RequestFault(1 + choices.Next(7)));
    return name + " gets a fault";
}

/// Passes on requests until the one at which the step stops, or until the program sends no more. Only RunToEnd also
/// delivers the answers that were delayed.
QString UploadSimulation::PassRequests(const Step& step) {
    static const QRegularExpression id(R"(\d{8})");
    static const QStringList stops = UploadStopRequests + SyncStopRequests;
    const bool runsToEnd = step.kind == StepKind::RunToEnd;
    Choices choices(step.variant);
    const QString stop = stops[choices.Next(int(stops.size()))];
    // If the step stops at any request, it passes on so many before.
    const int requestsBeforeStop = choices.Next(18);
    QRandomGenerator faults(step.faultSeed);
    // The clock may have advanced since the last step, and the program may be sending its next request just now.
    WaitUntilIdle();
    for (int passedCount = 0; passedCount < 3000 && IsBusy(); ++passedCount) {
        const auto next = runsToEnd ? proxy_.waitingRequests.begin() : FindNextRequest();
        if (next == proxy_.waitingRequests.end()) {
            if (!clock_.SkipToNextAlarm())
                break;
        } else if (!runsToEnd && passedCount > 0
                   && (stop.isEmpty() ? passedCount > requestsBeforeStop : next->Name().replace(id, "#") == stop)) {
            return "run until the program sends " + next->Name();
        } else {
            const bool hasFault = step.faultSeed && faults.bounded(10) == 0;
            PassRequest(next, hasFault ? RequestFault(1 + faults.bounded(6)) : RequestFault::None);
        }
        CheckAll();
    }
    if (runsToEnd && IsBusy())
        throw Violation{"an upload or a sync never ends", {}};
    return IsBusy() ? "run until only delayed answers are missing" : "run to the end";
}

void UploadSimulation::PassRequest(std::list<ManualProxy::Request>::iterator position, RequestFault fault) {
    if (fault == RequestFault::Outage)
        outageRequestsLeft_ = std::max(outageRequestsLeft_, 5);
    if (outageRequestsLeft_ > 0) {
        --outageRequestsLeft_;
        fault = RequestFault::Outage;
    }
    if (fault == RequestFault::Dropped && agency_.maxAnswersPerConnection == 0)
        fault = RequestFault::CutOff;
    const bool arrives =
        IsOneOf(fault, {RequestFault::None, RequestFault::AnswerLost, RequestFault::CutOff, RequestFault::Dropped});
    if (position->answer.isEmpty() && arrives)
        position->answer = ForwardRequest(*position);
    ManualProxy::Request request = *position;
    proxy_.waitingRequests.erase(position);
    ++requestCount;
    if (fault != RequestFault::None) {
        stepLog << "      " + request.Name() + ": " + RequestFaultNames[int(fault)];
        ++faultCount;
        request.answer = MakeFaultAnswer(fault);
        TrackLostRequest(request);
    }
    if (TrackedAsset* tracked = FindAssetOf(request);
        tracked && fault == RequestFault::None && IsMetadataRequest(request))
        TrackAnswer(*tracked, request);
    if (fault == RequestFault::Dropped)
        ManualProxy::DropConnection(request);
    else
        ManualProxy::Answer(request, request.answer);
    clock_.Advance(200);
}

/// True while a sync sends edits of the asset, also if it pauses before another attempt.
bool UploadSimulation::IsBeingWrittenToPortal(const Asset& asset) {
    return Macros::Sync().Running() && asset.Data().PortalState->UnconfirmedVersion;
}

bool UploadSimulation::IsBeingWrittenToPortal(const Batch& batch) const {
    const QString name = "PUT batches/" + batch.KRTID();
    return std::ranges::any_of(proxy_.waitingRequests, [&](const auto& request) { return request.Name() == name; });
}

/// Returns the asset whose contribution a request is about, or null.
UploadSimulation::TrackedAsset* UploadSimulation::FindAssetOf(const ManualProxy::Request& request) {
    for (auto& [number, tracked] : trackedAssets_)
        if (const QString id = Dbs::Assets()[tracked.id]->KRTID(); !id.isEmpty() && request.Name().contains(id))
            return &tracked;
    return nullptr;
}

/// Notes which values the portal has accepted from a write.
void UploadSimulation::TrackWrite(TrackedAsset& tracked, const PortalContribution& before,
                                  const ManualProxy::Request& request) {
    // With these options, the portal ignores parts of a first write without naming them in its answer.
    const auto& options = agency_.GetService<SimulatedPortal>()->options;
    if (!before.wasWritten && (options.refusesFirstWrites || options.dropsKeywordsOfFirstWrite))
        return;
    QJsonObject writtenFields = ParseJson(request.bytes)["contribution"].toObject();
    for (const QString& refusedField : ParseJson(request.answer)["errors"].toObject().keys())
        writtenFields.remove(refusedField);
    const BatchKind& kind =
        BatchKind::GetForType(agency_.GetService<SimulatedPortal>()->GetBatchOfContributionOrRelease(before.id).Type());
    tracked.edits.TrackWrite(
        GetEditableContent(PortalContribution{.fields = kind.ValidateAndMergeFields(before.fields, writtenFields)}));
}

/// Notes what an answer tells the program about the contribution. Once the portal has read the file, its equal fields
/// count as confirmed although it refuses a text: from then on, edits on either side must last.
void UploadSimulation::TrackAnswer(TrackedAsset& tracked, const ManualProxy::Request& request) {
    const QJsonObject answer = ParseJson(request.answer);
    const auto contribution = FindContribution(answer["id"].toString());
    if (!contribution)
        return;
    QStringList refusedParts;
    for (const auto& [field, part] : {std::pair{"headline", "title"}, {"caption", "description"}})
        if (answer["errors"][field].isArray())
            refusedParts << part;
    if (request.Name().startsWith("PUT") && tracked.knowsFileIsRead && !refusedParts.isEmpty()) {
        if (tracked.edits.IsEqualExcept(GetEditableContent(*contribution), refusedParts))
            tracked.confirmedFile = SimulatedMedia::GetPictureLabel(
                agency_.GetService<SimulatedPortal>()->GetUploadedFile(contribution->id));
        tracked.edits.ConfirmEqualParts(GetEditableContent(*contribution));
    }
    tracked.knowsFileIsRead = answer["extracted_metadata_present"].toBool();
}

void UploadSimulation::TrackLostRequest(const ManualProxy::Request& request) {
    if (TrackedAsset* tracked = FindAssetOf(request))
        tracked->mayLackOneFile = true;
    // An interrupted upload of a release leaves an empty one on the portal, which looks like one of the other computer.
    if (request.Name().contains("releases") || request.Name().contains("storage")) {
        isReleaseInDoubt_ = true;
        releasesOfOtherComputer_.clear();
    }
    if (request.Name() == "POST contributions")
        TrackLostCreation();
}

void UploadSimulation::TrackLostCreation() {
    creationLostAt_ = GetCurrentUtcTime();
    // If the other computer began a contribution after the program had asked for one, it looks like the lost one. The
    // program may delete it, so the simulation no longer requires that it stays.
    const auto isInDoubt = [this](const QString& id) {
        const auto contribution = FindContribution(id);
        return contribution && std::ranges::any_of(Dbs::Assets(), [&](const auto& asset) {
                   const auto requestedAt = asset->AskedForAfter();
                   return asset->PartlyUploaded() && !asset->IsOnKRT()
                          && (!requestedAt || contribution->createdAt > requestedAt->ToQDateTime());
               });
    };
    for (const QString& id : QStringList(contributionsOfOtherComputer_))
        if (isInDoubt(id)) {
            contributionsOfOtherComputer_.removeAll(id);
            abandonedUploads_ << id;
        }
}

QByteArray UploadSimulation::MakeFaultAnswer(RequestFault fault) const {
    switch (fault) {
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
    TrackedAsset* tracked = FindAssetOf(request);
    const auto before = tracked ? FindContribution(Dbs::Assets()[tracked->id]->KRTID()) : std::nullopt;
    const QByteArray answer = proxy_.ForwardToStandIn(request);
    if (!answer.startsWith("HTTP/1.1 200"))
        return answer;
    if (request.Name().endsWith("/submit"))
        CheckSubmission(request.Name().section('/', -2, -2));
    if (before && request.Name().startsWith("PUT") && IsMetadataRequest(request))
        TrackWrite(*tracked, *before, {request.socket, request.bytes, answer});
    if (tracked && request.Name().endsWith("/complete"))
        tracked->knowsFileIsRead = false;
    return answer;
}

} // namespace Velmora
