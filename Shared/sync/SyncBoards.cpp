#include "sync/SyncBoards.h"

#include "agency/Boards.h"
#include "backend/ServiceClient.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "services/QRNCmd.h"
#include "services/QRN_Boards.h"
#include "services/ServiceProtocol.h"
#include "settings/Admin.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

constexpr qint64 PauseBetweenBoardsMs = 100;

QRNKey GetQRNKey(BoardSource source) {
    return source == BoardSource::Lumbre ? QRNKey::SecondBrand : QRNKey::Agency;
}

/// Stores a board of the site's list if it is new or has changed, and adds it to `boardsToFetch`. The list doesn't
/// contain the assets of a board, so they need a request of their own.
void StoreListedBoard(const SyncRun& run, const QRN_Board& listed, BoardSource source, bool forceAll,
                      std::vector<QRN_Board>& boardsToFetch) {
    // Refuse a board without an ID. Otherwise GetForAPIID would return one of the user's local boards, which have no ID
    // either.
    if (listed.id.isEmpty())
        throw APIParseException(nullptr);
    const auto stored = Dbs::Boards().GetForAPIID(listed.id);
    const auto board = stored ? std::make_shared<Board>(*stored) : std::make_shared<Board>();
    const BoardFields before = board->Data();
    board->Change([&](BoardFields& f) {
        f.Source = source;
        ReadFromAPI(f, listed, true);
    });
    if (!forceAll && !BoardChanges(stored.get()).SetNewAndHasChanged(*board))
        return;

    const QString description = listed.description.isEmpty() ? QString() : '(' + listed.description + ')';
    run.ShowAction(Env::rsc(Phrase::GettingBoard, listed.name, description));
    // Keep the old number of assets and the old date until the assets have arrived. If they never arrive, the next sync
    // still sees a difference and requests them again.
    board->Change([&](BoardFields& f) {
        f.AssetCount = before.AssetCount;
        f.APIDateLastUpdated = before.APIDateLastUpdated;
    });
    Dbs::Boards().AddOrUpdate(board);
    boardsToFetch.push_back(listed);
    LogSyncResult(Env::rsc(forceAll ? Phrase::FullyUpdatedBoard : Phrase::UpdatedBoard, listed.name, description),
                  forceAll ? Env::rsc(Phrase::OK) : BoardChanges::WhatHasChanged());
}

Task<bool> GetBoardsAsync(SyncRun run, BoardSource source, bool forceAll, std::vector<QRN_Board>* boardsToFetch) {
    StepEntry entry(Env::rsc(Phrase::GettingBoardsFrom, Board::SourceAsStr(source)));
    try {
        run.ShowAction(Env::rsc(Phrase::GettingBoards));
        // Read all pages: the boards have no particular order, so a changed one may be on any page.
        for (int page = 1;; ++page) {
            const auto list = co_await DeserializeAsync<QRN_Boards>(co_await QRNCmd::GetBoardsAsync(
                GetQRNKey(source), page, Dbs::Options().KeywordLanguage(), run.Token, QRNAuthenticate::User));
            if (!list.boards)
                throw APIParseException(nullptr);
            for (const QRN_Board& listed : *list.boards) {
                if (listed.Type() == BoardType::Own)
                    StoreListedBoard(run, listed, source, forceAll, *boardsToFetch);
                else
                    LogSyncResult(Env::rsc(Phrase::SkippedBoard, listed.name), Env::rsc(Phrase::BoardTypeNotImported));
            }
            if (list.boards->empty() || list.board_count <= page * ServiceProtocol::Images::PageSize)
                co_return entry.LogSuccess(Env::rsc(Phrase::UpdatedDetail, qsizetype(boardsToFetch->size())));
        }
    } catch (...) {
        run.ShowFailure();
        co_return entry.LogFailure(AppEvent::SyncBoardsFailed);
    }
}

Task<> GetBoardAsync(SyncRun run, BoardSource source, QRN_Board listed) {
    if (!Dbs::Boards().GetForAPIID(listed.id))
        co_return;
    const QString action = Env::rsc(Phrase::GettingAssetsOfBoard, listed.name);
    run.Operation->ReportAction(action);
    const auto details = co_await DeserializeAsync<QRN_Board>(co_await QRNCmd::GetBoardAsync(
        GetQRNKey(source), listed.id, Dbs::Options().KeywordLanguage(), run.Token, QRNAuthenticate::User));
    if (details.id != listed.id)
        throw APIParseException(nullptr);
    if (const auto stored = Dbs::Boards().GetForAPIID(listed.id)) {
        const auto board = std::make_shared<Board>(*stored);
        board->Change([&](BoardFields& f) {
            ReadFromAPI(f, details, false);
            // Use the number of assets and the date from the list of boards, since the next sync compares them with the
            // list again. The board itself may contain fewer assets than the list says.
            ReadFromAPI(f, listed, true);
        });
        Dbs::Boards().AddOrUpdate(board);
        LogSyncResult(action,
                      Env::rsc(Phrase::OK) + ", " + Env::rsc(Phrase::AssetsWithCount, board->LocalAssetCount()));
    }
    co_await Delay(PauseBetweenBoardsMs, run.Token);
}

Task<bool> GetBoardDetailsAsync(SyncRun run, BoardSource source, std::vector<QRN_Board> boards) {
    StepEntry entry(Env::rsc(Phrase::GettingBoardDetailsFrom, Board::SourceAsStr(source)));
    try {
        for (const QRN_Board& listed : boards)
            co_await GetBoardAsync(run, source, listed);
        co_return entry.LogSuccess();
    } catch (...) {
        co_return entry.LogFailure(AppEvent::SyncBoardDetailsFailed);
    }
}

} // namespace

Task<bool> SyncBoardsAsync(SyncRun run, BoardSource source, bool forceAll) {
    const bool isQuarrin = source == BoardSource::Quarrin;
    if (!(isQuarrin ? Dbs::Admin().Data().QUARRIN : Dbs::Admin().Data().LUMBRE).ArePresent()) {
        const QString site = Board::SourceAsStr(source);
        if (isQuarrin == Dbs::Admin().DomainIsQUARRIN())
            LogSyncResult(QString(site).append(Literals::LabelSeparator) + Env::rsc(Phrase::SigningIn),
                          Env::rsc(Phrase::NoSignInDetailsFor, site));
        co_return true;
    }
    std::vector<QRN_Board> boardsToFetch;
    bool isComplete = co_await GetBoardsAsync(run, source, forceAll, &boardsToFetch);
    if (run.Cancelled())
        co_return false;
    if (!boardsToFetch.empty())
        isComplete &= co_await GetBoardDetailsAsync(run, source, boardsToFetch);
    if (isComplete)
        Dbs::Admin().Change([&run](AdminFields& f) { f.BoardsSyncedOn = run.StartedAt.ToLocal(); });
    co_return isComplete;
}

} // namespace Velmora
