/*
 * Holds the parts of Asset that match it against a search filter, list its content warnings as
 * text, and convert the poster timecode of a video between text and milliseconds.
 */
#include "catalogue/Asset.h"
#include "catalogue/FilterData.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "submission/Batch.h"

namespace Velmora {

namespace {

/// Used for videos with an unknown frame rate.
constexpr double DefaultFrameRate = 24;

// The result is always positive, so callers can divide by it.
double GetFrameRate(const Asset& asset) {
    return asset.VideoFramerate() > 0 ? asset.VideoFramerate() : DefaultFrameRate;
}

} // namespace

bool Asset::PassesFilter(const FilterData& filter) const {
    if (!AllowShowInList())
        return false;
    const auto batch = Batch();
    // An asset without a batch never passes, and the search below relies on this when it reads the
    // batch's name.
    if (!batch || (filter.ActiveBatch && filter.ActiveBatch != batch))
        return false;
    return filter.FindsAllWords([&](const QString& word) {
        const auto has = [&](const QString& text) { return filter.StringContains(text, word); };
        return has(Title()) || has(Description()) || has(MasterID()) || has(LumbreIDStr()) || has(batch->Name())
               || has(FileOrigName()) || has(RasterOrigName()) || has(ArtistName()) || has(LumbreCollectionStr())
               || has(QuarrinCollectionName()) || filter.AnyTermContains(TermRefs().IDs, word);
    });
}

QString Asset::ContentWarningStr() const {
    constexpr std::pair<AssetContentWarning, Phrase> Phrases[] = {
        {AssetContentWarning::Violence, Phrase::Violence},
        {AssetContentWarning::Blood, Phrase::BloodOrInjury},
        {AssetContentWarning::Nudity, Phrase::Nudity},
        {AssetContentWarning::DrugUse, Phrase::DrugUse},
        {AssetContentWarning::Disturbing, Phrase::DisturbingContent},
    };
    QStringList texts;
    // The texts follow the order of Phrases, and no warnings give an empty string.
    for (const auto& [warning, phrase] : Phrases)
        if (ContentWarnings().testFlag(warning))
            texts << Env::rsc(phrase);
    return texts.join(Literals::ListSeparator);
}

// Returns milliseconds, or nothing if there are fewer than three parts or one isn't a number. For
// example, 01:02:03:12 at 24 frames per second gives 3,723,000 ms plus 12 * 1000 / 24 = 500 ms, so
// 3,723,500.
std::optional<qint64> Asset::PosterTimecodeAsSpan() const {
    const QStringList parts = PosterTimecode().split(':');
    if (parts.size() < 3)
        return {};
    qint64 numbers[4] = {};
    for (int i = 0; i < std::min(int(parts.size()), 4); ++i) {
        bool isNumber = false;
        numbers[i] = parts[i].toInt(&isNumber);
        if (!isNumber)
            return {};
    }
    const qint64 frameMilliseconds = parts.size() == 4 ? qRound64(double(numbers[3]) * 1000 / GetFrameRate(*this)) : 0;
    return ((numbers[0] * 60 + numbers[1]) * 60 + numbers[2]) * 1000 + frameMilliseconds;
}

// Uses the same frame rate as PosterTimecodeAsSpan, so that frame numbers keep their meaning. No
// value stores an empty text, which reads back as no value.
void Asset::SetPosterTimecodeAsSpan(std::optional<qint64> millisecondsFromStart) {
    SetPosterTimecode(millisecondsFromStart ? Util::TimeSpanWithFrames(*millisecondsFromStart, GetFrameRate(*this))
                                            : QString());
}

void Asset::SetDefaultPosterTimecode() {
    // Multiplies before it divides, because 3 / 4 alone would be 0 in integers. A clip of 10,000
    // ms gives 7,500.
    SetPosterTimecodeAsSpan(ClipLength() / DateTime::TicksPerMillisecond * 3 / 4);
}

} // namespace Velmora
