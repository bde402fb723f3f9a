/*
 * Turns the times, size and texts of a finished operation into strings for display, and decides
 * whether the entry matches a filter.
 */
#include "submission/HistoryItem.h"

#include "catalogue/FilterData.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"

namespace Velmora {

bool HistoryItem::PassesFilter(const FilterData& filter) const {
    // An unset predicate lets the entry through. Each word may be found in either text, so two
    // words can match in different ones.
    return (!filter.HistoryPredicate || filter.HistoryPredicate(*this))
           && filter.FindsAllWords([&](const QString& word) {
                  return filter.StringContains(Action, word) || filter.StringContains(Result, word);
              });
}

QString HistoryItem::DurationStr() const {
    // The division drops the rest: 1999 ms count as 1 s.
    const int seconds = int(EndedAt.MillisecondsSince(StartedAt) / 1000);
    if (seconds < 1)
        return Env::rsc(Phrase::LessThanASecond);
    if (seconds < 60)
        return Env::rsc(Phrase::Seconds, seconds);
    if (seconds < 3600)
        return Env::rsc(Phrase::MinutesSeconds, seconds / 60, seconds % 60);
    // For example, 3725 s give 1, 2 and 5.
    return Env::rsc(Phrase::HoursMinutesSeconds, seconds / 3600, seconds / 60 % 60, seconds % 60);
}

QString HistoryItem::StartedAtStr() const {
    return Util::GetSmartDateTimeString(StartedAt);
}

QString HistoryItem::EndedAtStr() const {
    return Util::GetSmartDateTimeString(EndedAt);
}

QString HistoryItem::FileSizeStr() const {
    return QLocale().toString(double(FileSize) / 1'000'000, 'f', 1) + QStringLiteral(" MB");
}

} // namespace Velmora
