/*
 * Answers what the user may do with a batch, when it closes, whether the lists show it, and which
 * texts and media types belong to its type and status. Most answers combine the fields of the
 * batch with the current options, uploads and moves, so they can change although the batch
 * doesn't. The static functions at the end depend only on their argument and convert between the
 * types of batches, assets and media.
 */
#include "catalogue/AssetMoves.h"
#include "catalogue/Assets.h"
#include "catalogue/FilterData.h"
#include "catalogue/UploadingAssets.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "settings/Options.h"
#include "submission/Batch.h"

#include <QRegularExpression>

namespace Velmora {

namespace {

/// The text of a status, and the bit that stands for it in the filter of the batch list.
struct StatusDisplay {
    BatchStatus status;
    Phrase phrase;
    qint32 filterFlag;
};

// Each status needs a row with its own bit, because GetStatusDisplay relies on finding one.
constexpr StatusDisplay StatusDisplays[] = {
    {BatchStatus::New, Phrase::New, 0x1},
    {BatchStatus::Ready, Phrase::Ready, 0x2},
    {BatchStatus::Active, Phrase::Active, 0x4},
    {BatchStatus::Closed, Phrase::Closed, 0x8},
    {BatchStatus::ToRevise, Phrase::BatchToRevise, 0x10},
};

// These bits belong to a different flag bank than those of the statuses, so 0x1 means Photo here
// and New there. AllowShowInList relies on finding each type.
constexpr std::pair<BatchType, qint32> TypeFilterFlags[] = {
    {BatchType::Photo, 0x1},          {BatchType::Illustration, 0x2},    {BatchType::Video, 0x4},
    {BatchType::EditorialPhoto, 0x8}, {BatchType::EditorialVideo, 0x10},
};

const StatusDisplay& GetStatusDisplay(BatchStatus status) {
    return *std::ranges::find(StatusDisplays, status, &StatusDisplay::status);
}

/// The portal closes a batch after this number of days.
constexpr int DaysOpen = 90;

} // namespace

// For a closed batch, the portal's last update counts as the closing time. Other batches, and
// closed portfolio batches, get an estimate: if the portal created one on 1 March, the result is
// 30 May. Without any date from the portal, there is no result.
std::optional<DateTime> Batch::ClosesAt() const {
    const BatchFields& f = Data();
    if (Status() == BatchStatus::Closed && !IsPortfolio())
        return f.KRTUpdatedAt ? *f.KRTUpdatedAt : CreatedAt().AddDays(DaysOpen);
    const auto& openedAt = f.KRTCreatedAt ? f.KRTCreatedAt : f.KRTLastSubmittedAt;
    return openedAt ? std::optional(openedAt->AddDays(DaysOpen)) : std::nullopt;
}

bool Batch::BriefOrEventIDIsValid(const QString& id) {
    // The pattern must match the whole text: "123456" is valid, but "12345" and "ID 123456"
    // aren't. An empty ID is valid too, because a batch doesn't need one.
    static const QRegularExpression number(QRegularExpression::anchoredPattern(u"[0-9]{6,10}"));
    return id.isEmpty() || number.match(id).hasMatch();
}

bool Batch::AllowEdit() const {
    // The switch only blocks batches that aren't local. A closed batch can't be edited in either
    // case.
    return Status() != BatchStatus::Closed && (IsLocal() || !Dbs::Options().Is(Switch::DisableBatchKRTUpdates));
}

// Returns an empty string if the batch can get this type, or else the reason to show to the user.
// The current type is accepted first, even for a batch on the portal.
QString Batch::CanMoveToBatchTypeStr(BatchType type) const {
    if (type == Type())
        return {};
    if (IsOnKRT())
        return Env::rsc(Phrase::TypeFixedOnPortal);
    // Keep the assets in a variable, because the iterator `unsuitable` points into them.
    const auto assets = Assets();
    // An upload may be creating the batch on the portal right now, with its current type.
    if (Dbs::Assets().AreUploadsRunning() && std::ranges::any_of(assets, &Asset::IsInQueue))
        return Env::rsc(Phrase::TypeFixedDuringUpload);
    const auto unsuitable =
        std::ranges::find_if(assets, [&](const auto& asset) { return !asset->AllowMoveToBatchType(type); });
    if (unsuitable == assets.end())
        return {};
    if (BatchMediaType() == MediaType::Illustration && MediaTypeFromType(type) == MediaType::Photo
        && (*unsuitable)->IsEPSIllustration())
        return Env::rsc(Phrase::EpsCannotBecomePhoto);
    return Env::rsc(Phrase::BatchTypeFixed) + ' '
           + Env::rsc(Phrase::AssetTypeDoesNotFitBatch, TypeStr(), TypeAsStr(type));
}

// An empty batch passes, because an empty set intersects nothing. DeleteWithAssets checks this
// after deleting the assets, so those that remained can still block the batch.
bool Batch::AllowDelete() const {
    return !AssetIDs().intersects(UploadingAssets()) && !AssetIDs().intersects(MovingAssets());
}

bool Batch::AllowShowInList() const {
    const auto& options = Dbs::Options();
    // Both bits must be set: a closed video batch needs 0x8 in the status bank and 0x4 in the type
    // bank.
    return options.IsFlagSet(FlagBank::BatchListStatus, GetStatusDisplay(Status()).filterFlag)
           && options.IsFlagSet(FlagBank::BatchListType,
                                std::ranges::find(TypeFilterFlags, Type(), [](auto& f) { return f.first; })->second);
}

bool Batch::PassesFilter(const FilterData& filter) const {
    return AllowShowInList() && filter.FindsAllWords([&](const QString& word) {
        // Each word may be found in a different text, for example one in the name and another in
        // the note.
        return std::ranges::any_of(std::array{KRTID(), Name(), Note()},
                                   [&](const QString& text) { return filter.StringContains(text, word); });
    });
}

QString Batch::TypeAsStr(BatchType type) {
    return Asset::TypeAsStr(Asset::TypeForBatchType(type));
}

QString Batch::StatusAsStr(BatchStatus status) {
    return Env::rsc(GetStatusDisplay(status).phrase);
}

QString Batch::EventTypeAsStr(BatchEventType type) {
    // Without a default case, compilers can warn if a new event type is missing here.
    switch (type) {
    case BatchEventType::News:
        return Env::rsc(Phrase::News);
    case BatchEventType::Entertainment:
        return Env::rsc(Phrase::Entertainment);
    case BatchEventType::Sports:
        return Env::rsc(Phrase::Sports);
    case BatchEventType::None:
        break;
    }
    return {};
}

MediaType Batch::MediaTypeFromType(BatchType type) {
    return Asset::MediaTypeFromType(Asset::TypeForBatchType(type));
}

bool Batch::IsEditorialFromType(BatchType type) {
    return type == BatchType::EditorialPhoto || type == BatchType::EditorialVideo;
}

BatchType Batch::TypeForAssetType(AssetType type) {
    // This relies on equal numbers for matching values of AssetType and BatchType. A number
    // without a batch type becomes Photo.
    return Enum<BatchType>::CastOrDefault(qint64(type), BatchType::Photo);
}

// A media type doesn't tell whether a batch is editorial, so the result is never an editorial
// type.
BatchType Batch::TypeForMediaType(MediaType type) {
    switch (type) {
    case MediaType::Illustration:
        return BatchType::Illustration;
    case MediaType::Video:
        return BatchType::Video;
    default:
        return BatchType::Photo;
    }
}

} // namespace Velmora
