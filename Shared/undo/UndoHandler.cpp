#include "undo/UndoHandler.h"

#include "undo/UndoEntry.h"

namespace Velmora {

UndoHandler::UndoHandler() = default;
UndoHandler::~UndoHandler() = default;

void UndoHandler::PushAndDo(std::unique_ptr<UndoEntry> entry, std::optional<QUuid> changeID) {
    if (!undo_.empty() && undo_.back()->IsEqual(*entry)) {
        const QString text = undo_.back()->UpdateAndDo(*entry);
        redo_.clear();
        StatusChanged(text);
        return;
    }
    const QString text = entry->Do(changeID);
    // There is nothing to tell or to take back.
    if (entry->ChangedIDs().isEmpty())
        return;
    redo_.clear();
    undo_.push_back(std::move(entry));
    StatusChanged(text);
}

void UndoHandler::Undo() {
    EditsDue();
    if (!undo_.empty())
        StatusChanged(Move(undo_, redo_).Undo());
}

void UndoHandler::Redo() {
    EditsDue();
    if (!redo_.empty())
        StatusChanged(Move(redo_, undo_).Do({}));
}

void UndoHandler::Clear() {
    // A sync stores thousands of assets, each of which ends the history.
    if (undo_.empty() && redo_.empty())
        return;
    undo_.clear();
    redo_.clear();
    sentAssets_.clear();
    StatusChanged(QString());
}

QString UndoHandler::TopDescription(const Stack& stack) {
    return stack.empty() ? QString() : stack.back()->Description();
}

UndoEntry& UndoHandler::Move(Stack& from, Stack& to) {
    to.push_back(std::move(from.back()));
    from.pop_back();
    return *to.back();
}

} // namespace Velmora
