#include "submission/History.h"

#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"

namespace Velmora {

void History::Add(HistoryItem item) {
    item.SequenceNr = items_.empty() ? 0 : items_.back()->SequenceNr + 1;
    item.EndedAt = DateTime::Now();
    // Most operations report a failure only by a result that begins with "Error".
    item.Failed |= item.Result.startsWith(Env::rsc(Phrase::Error) + Literals::LabelSeparator.toString());
    items_.push_back(std::make_shared<const HistoryItem>(std::move(item)));
    CollectionChanged(items_.back());
}

void History::Add(HistoryItem item, const QString& result) {
    item.Result = result;
    Add(std::move(item));
}

void History::Clear() {
    items_.clear();
    CollectionChanged(nullptr);
}

} // namespace Velmora
