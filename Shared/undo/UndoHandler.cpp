#include "undo/UndoHandler.h"

#include "base/Contained.h"
#include "base/Turns.h"
#include "undo/UndoEntry.h"

namespace Velmora {

namespace {

constexpr size_t MostAtOnce = 1000;

/// Gives back what an edit has changed, as an edit of its own: taking that back makes the other again.
class GivenBack final : public UndoEntry {
public:
    explicit GivenBack(std::shared_ptr<UndoEntry> edit) : edit_(std::move(edit)) {
        description_ = edit_->Description();
    }

    Steps DoInSteps(std::optional<QUuid>) override { return Noting(edit_->UndoInSteps()); }

    Steps UndoInSteps() override { return Noting(edit_->DoInSteps({})); }

private:
    Steps Noting(Steps steps) {
        steps.end = [this, end = std::move(steps.end)] {
            const QString text = end();
            changedIDs_ = edit_->ChangedIDs();
            return text;
        };
        return steps;
    }

    const std::shared_ptr<UndoEntry> edit_;
};

} // namespace

struct UndoHandler::Work {
    std::shared_ptr<UndoEntry> entry;
    UndoEntry::Steps steps;
    /// It joins the history once it is known to have changed something.
    bool isNew = false;
    size_t taken = 0;
};

UndoHandler::UndoHandler() = default;
UndoHandler::~UndoHandler() = default;

bool UndoHandler::IsBeingEdited(const QUuid& assetID) const {
    bool isHeldBack = false;
    EditAskedFor(assetID, isHeldBack);
    return isHeldBack || IsBusy();
}

void UndoHandler::PushAndDo(std::unique_ptr<UndoEntry> entry, std::optional<QUuid> changeID) {
    Finish();
    if (Open() && open_->IsEqual(*entry)) {
        redo_.clear();
        open_->Update(*entry);
        Start({.entry = open_, .steps = open_->DoInSteps({}), .isNew = undo_.empty()});
        return;
    }
    open_ = std::move(entry);
    Start({.entry = open_, .steps = open_->DoInSteps(changeID), .isNew = true});
}

std::shared_ptr<const UndoEntry> UndoHandler::Open() const {
    // A sync may have ended the history in the midst of it. And one that is under way may have yet to join it.
    return undo_.empty() || undo_.back() == open_ || (work_ && work_->entry == open_) ? open_ : nullptr;
}

void UndoHandler::GiveBack() {
    Finish();
    const auto entry = std::make_shared<GivenBack>(std::exchange(open_, {}));
    Start({.entry = entry, .steps = entry->DoInSteps({}), .isNew = true});
}

void UndoHandler::LeaveField() {
    EditsDue();
    TextLeft();
    EndEntry();
}

void UndoHandler::Undo() {
    EditsDue();
    Finish();
    EndEntry();
    if (const auto entry = Move(undo_, redo_))
        Start({entry, entry->UndoInSteps()});
}

void UndoHandler::Redo() {
    EditsDue();
    Finish();
    EndEntry();
    if (const auto entry = Move(redo_, undo_))
        Start({entry, entry->DoInSteps({})});
}

void UndoHandler::Start(Work work) {
    work_ = std::make_shared<Work>(std::move(work));
    if (work_->steps.count <= MostAtOnce)
        Finish();
    else
        Forget(WorkInTurns(work_));
}

Task<> UndoHandler::WorkInTurns(std::weak_ptr<Work> mine) {
    for (Turns turns;;) {
        co_await turns.Next();
        const auto work = mine.lock();
        if (!work)
            co_return;
        while (work->taken < work->steps.count && !turns.IsOver())
            RunContained([&] { work->steps.take(work->taken++); });
        if (work == work_ && work->taken == work->steps.count)
            Finish();
    }
}

void UndoHandler::Finish() {
    const auto work = std::exchange(work_, {});
    if (!work)
        return;
    while (work->taken < work->steps.count)
        work->steps.take(work->taken++);
    const QString text = work->steps.end();
    if (work->isNew) {
        // There is nothing to tell or to take back.
        if (work->entry->ChangedIDs().isEmpty())
            return;
        redo_.clear();
        undo_.push_back(work->entry);
    }
    StatusChanged(text);
}

void UndoHandler::Clear() {
    // An edit that is under way is made to its end, but can't be taken back either.
    if (work_)
        work_->isNew = false;
    // A sync stores thousands of assets, each of which ends the history.
    if (undo_.empty() && redo_.empty())
        return;
    undo_.clear();
    redo_.clear();
    StatusChanged(QString());
}

QString UndoHandler::TopDescription(const Stack& stack) {
    return stack.empty() ? QString() : stack.back()->Description();
}

std::shared_ptr<UndoEntry> UndoHandler::Move(Stack& from, Stack& to) {
    if (from.empty())
        return {};
    to.push_back(std::move(from.back()));
    from.pop_back();
    return to.back();
}

} // namespace Velmora
