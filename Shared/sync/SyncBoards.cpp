#include "sync/SyncBoards.h"

#include "agency/Boards.h"
#include "backend/ServiceClient.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "services/QRNCmd.h"
#include "services/QRN_Boards.h"
#include "services/ServiceWire.h"
#include "settings/Admin.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

constexpr qint64 PauseBetweenBoards = 100;

QRNKey KeyOf(BoardSource source) {
    return source == BoardSource::Lumbre ? QRNKey::SecondBrand : QRNKey::Agency;
}

/// Stores a board of the list if it is to be fetched in full, and tells whether it has changed.
bool TakeListed(const SyncRun& run, const QRN_Board& listed, BoardSource source, bool forceAll,
                std::vector<QUuid>& toDetail) {
    // Local boards have no ID either.
    if (listed.id.isEmpty())
        throw APIParseException(nullptr);
    const auto stored = Dbs::Boards().GetForAPIID(listed.id);
    const auto board = stored ? std::make_shared<Board>(*stored) : std::make_shared<Board>();
    const auto detailedAt = board->Data().APIDateLastUpdated;
    board->Change([&](BoardFields& f) {
        f.Source = source;
        ReadFromAPI(f, listed, true);
    });
    const bool hasChanged =
        BoardChanges(stored.get()).SetNewAndHasChanged(*board) || board->LocalAssetCount() != listed.asset_count;
    if (!hasChanged && !forceAll)
        return false;

    const QString aside = listed.description.isEmpty() ? QString() : '(' + listed.description + ')';
    run.Doing(Env::rsc(Phrase::GettingBoard, listed.name, aside));
    // The new date comes with the assets. Should they not come, the next sync sees the change again.
    board->Change([&](BoardFields& f) { f.APIDateLastUpdated = detailedAt; });
    toDetail.push_back(Dbs::Boards().AddOrUpdate(board)->ID());
    LogSynced(Env::rsc(forceAll ? Phrase::FullyUpdatedBoard : Phrase::UpdatedBoard, listed.name, aside),
              forceAll ? Env::rsc(Phrase::OK) : BoardChanges::WhatHasChanged());
    return hasChanged;
}

bool ChangedSinceLastSync(const std::optional<DateTime>& changed) {
    const auto synced = API::DateAsUnspecifiedKind(Dbs::Admin().Data().BoardsSyncedOn);
    return !synced || API::DateAsUnspecifiedKind(changed) > synced;
}

qsizetype CountFetchedBoards() {
    return std::count_if(Dbs::Boards().begin(), Dbs::Boards().end(), [](const auto& b) { return !b->IsLocal(); });
}

/// The list begins with the latest change, so it is read only as far as there may be news.
Task<bool> GetBoardsAsync(SyncRun run, BoardSource source, bool forceAll, std::vector<QUuid>* toDetail) {
    StepEntry entry(Env::rsc(Phrase::GettingBoardsFrom, Board::SourceAsStr(source)));
    try {
        run.Doing(Env::rsc(Phrase::GettingBoards));
        std::optional<DateTime> lastDate;
        for (int page = 1;; ++page) {
            const auto list = co_await DeserializeAsync<QRN_Boards>(co_await QRNCmd::GetBoardsAsync(
                KeyOf(source), page, Dbs::Options().KeywordLanguage(), run.Token, QRNAuthenticate::User));
            if (!list.boards)
                throw APIParseException(nullptr);
            bool lastHasChanged = false;
            for (const QRN_Board& listed : *list.boards) {
                if (listed.Type() != BoardType::Own) {
                    LogSynced(Env::rsc(Phrase::SkippedBoard, listed.name), Env::rsc(Phrase::BoardTypeNotImported));
                    continue;
                }
                lastDate = listed.date_last_updated;
                lastHasChanged = TakeListed(run, listed, source, forceAll, *toDetail);
            }
            const bool isLast = list.boards->empty() || list.board_count <= page * ServiceWire::Images::PageSize;
            if (isLast
                || !(lastHasChanged || ChangedSinceLastSync(lastDate) || list.board_count > CountFetchedBoards()))
                co_return entry.Succeeded(Env::rsc(Phrase::UpdatedDetail, qsizetype(toDetail->size())));
        }
    } catch (...) {
        run.ShowFailure();
        co_return entry.Failed(AppEvent::SyncBoardsFailed);
    }
}

Task<> GetBoardAsync(SyncRun run, BoardSource source, QUuid id) {
    const auto listed = Dbs::Boards()[id];
    if (!listed)
        co_return;
    const QString apiID = listed->Data().APIID;
    const QString action = Env::rsc(Phrase::GettingAssetsOfBoard, listed->Data().Name);
    run.Operation->ReportAction(action);
    const auto whole = co_await DeserializeAsync<QRN_Board>(co_await QRNCmd::GetBoardAsync(
        KeyOf(source), apiID, Dbs::Options().KeywordLanguage(), run.Token, QRNAuthenticate::User));
    if (whole.id != apiID)
        throw APIParseException(nullptr);
    if (const auto stored = Dbs::Boards()[id]) {
        const auto board = std::make_shared<Board>(*stored);
        board->Change([&](BoardFields& f) { ReadFromAPI(f, whole, false); });
        Dbs::Boards().AddOrUpdate(board);
        LogSynced(action, Env::rsc(Phrase::OK) + ", " + Env::rsc(Phrase::AssetsWithCount, board->LocalAssetCount()));
    }
    co_await Delay(PauseBetweenBoards, run.Token);
}

Task<bool> GetBoardDetailsAsync(SyncRun run, BoardSource source, std::vector<QUuid> boardIDs) {
    StepEntry entry(Env::rsc(Phrase::GettingBoardDetailsFrom, Board::SourceAsStr(source)));
    try {
        for (const QUuid& id : boardIDs)
            co_await GetBoardAsync(run, source, id);
        co_return entry.Succeeded();
    } catch (...) {
        co_return entry.Failed(AppEvent::SyncBoardDetailsFailed);
    }
}

} // namespace

Task<bool> SyncBoardsAsync(SyncRun run, BoardSource source, bool forceAll) {
    const bool ofQuarrin = source == BoardSource::Quarrin;
    if (!(ofQuarrin ? Dbs::Admin().Data().QUARRIN : Dbs::Admin().Data().LUMBRE).ArePresent()) {
        const QString site = Board::SourceAsStr(source);
        if (ofQuarrin == Dbs::Admin().DomainIsQUARRIN())
            LogSynced(QString(site).append(Literals::LabelSeparator) + Env::rsc(Phrase::SigningIn),
                      Env::rsc(Phrase::NoSignInDetailsFor, site));
        co_return true;
    }
    std::vector<QUuid> toDetail;
    bool isLevel = co_await GetBoardsAsync(run, source, forceAll, &toDetail);
    if (run.Cancelled())
        co_return false;
    if (!toDetail.empty())
        isLevel &= co_await GetBoardDetailsAsync(run, source, toDetail);
    if (isLevel)
        Dbs::Admin().Change([&run](AdminFields& f) { f.BoardsSyncedOn = run.StartedAt.ToLocal(); });
    co_return isLevel;
}

} // namespace Velmora
