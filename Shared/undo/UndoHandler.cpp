#include "undo/UndoHandler.h"

#include "base/FailureHandler.h"
#include "base/TimeSlice.h"
#include "undo/UndoEntry.h"

namespace Velmora {

namespace {

constexpr size_t MaxStepsAtOnce = 1000;

/// An edit that takes back another one. Undoing it makes the other edit again.
class RevertEntry final : public UndoEntry {
public:
    explicit RevertEntry(std::shared_ptr<UndoEntry> edit) : edit_(std::move(edit)) {
        description_ = edit_->Description();
    }

    Steps PrepareStepsToDoOrRedoEdit(std::optional<QUuid>) override {
        return TrackChangedIDs(edit_->PrepareStepsToUndoEdit());
    }

    Steps PrepareStepsToUndoEdit() override { return TrackChangedIDs(edit_->PrepareStepsToDoOrRedoEdit({})); }

private:
    Steps TrackChangedIDs(Steps steps) {
        steps.finish = [this, finish = std::move(steps.finish)] {
            const QString resultText = finish();
            changedIDs_ = edit_->ChangedIDs();
            return resultText;
        };
        return steps;
    }

    const std::shared_ptr<UndoEntry> edit_;
};

} // namespace

struct UndoHandler::RunningEdit {
    std::shared_ptr<UndoEntry> entry;
    UndoEntry::Steps steps;
    /// True for a new edit. It is added to the history when it is finished, if it has changed something.
    bool addsToHistory = false;
    size_t stepsDone = 0;
};

UndoHandler::UndoHandler() = default;
UndoHandler::~UndoHandler() = default;

bool UndoHandler::IsBeingEdited(const QUuid& assetID) const {
    bool isBeingEdited = false;
    EditQueried(assetID, isBeingEdited);
    return isBeingEdited || IsBusy();
}

void UndoHandler::PushAndDo(std::unique_ptr<UndoEntry> entry, std::optional<QUuid> changeID) {
    FinishRunningEditNow();
    if (GetOpenEdit() && openEdit_->IsEqual(*entry)) {
        redoStack_.clear();
        openEdit_->Update(*entry);
        StartEdit({.entry = openEdit_,
                   .steps = openEdit_->PrepareStepsToDoOrRedoEdit({}),
                   .addsToHistory = undoStack_.empty()});
        return;
    }
    openEdit_ = std::move(entry);
    StartEdit({.entry = openEdit_, .steps = openEdit_->PrepareStepsToDoOrRedoEdit(changeID), .addsToHistory = true});
}

std::shared_ptr<const UndoEntry> UndoHandler::GetOpenEdit() const {
    // Further typing can extend an edit only if it is the latest one in the history. There are two exceptions: a sync
    // may have deleted the history, or the edit is still running and will be added to the history later.
    return undoStack_.empty() || undoStack_.back() == openEdit_ || (runningEdit_ && runningEdit_->entry == openEdit_)
               ? openEdit_
               : nullptr;
}

void UndoHandler::RevertOpenEdit() {
    FinishRunningEditNow();
    const auto entry = std::make_shared<RevertEntry>(std::exchange(openEdit_, {}));
    StartEdit({.entry = entry, .steps = entry->PrepareStepsToDoOrRedoEdit({}), .addsToHistory = true});
}

void UndoHandler::CommitTypedTextAndEndEdit() {
    CommitRequested();
    TextFinished();
    StartNewEntryWithNextEdit();
}

void UndoHandler::Undo() {
    CommitRequested();
    FinishRunningEditNow();
    StartNewEntryWithNextEdit();
    if (const auto entry = MoveTop(undoStack_, redoStack_))
        StartEdit({entry, entry->PrepareStepsToUndoEdit()});
}

void UndoHandler::Redo() {
    CommitRequested();
    FinishRunningEditNow();
    StartNewEntryWithNextEdit();
    if (const auto entry = MoveTop(redoStack_, undoStack_))
        StartEdit({entry, entry->PrepareStepsToDoOrRedoEdit({})});
}

void UndoHandler::StartEdit(RunningEdit edit) {
    runningEdit_ = std::make_shared<RunningEdit>(std::move(edit));
    if (runningEdit_->steps.count <= MaxStepsAtOnce)
        FinishRunningEditNow();
    else
        Forget(RunInTimeSlicesAsync(runningEdit_));
}

Task<> UndoHandler::RunInTimeSlicesAsync(std::weak_ptr<RunningEdit> weakEdit) {
    for (TimeSlice timeSlice;;) {
        co_await timeSlice.YieldAsync();
        const auto edit = weakEdit.lock();
        if (!edit)
            co_return;
        while (edit->stepsDone < edit->steps.count && !timeSlice.IsOver())
            RunAndReportFailure([&] { edit->steps.runStep(edit->stepsDone++); });
        if (edit == runningEdit_ && edit->stepsDone == edit->steps.count)
            FinishRunningEditNow();
    }
}

void UndoHandler::FinishRunningEditNow() {
    const auto edit = std::exchange(runningEdit_, {});
    if (!edit)
        return;
    while (edit->stepsDone < edit->steps.count)
        edit->steps.runStep(edit->stepsDone++);
    const QString resultText = edit->steps.finish();
    if (edit->addsToHistory) {
        // If the edit has changed nothing, there is nothing to undo.
        if (edit->entry->ChangedIDs().isEmpty())
            return;
        redoStack_.clear();
        undoStack_.push_back(edit->entry);
    }
    StatusChanged(resultText);
}

void UndoHandler::Clear() {
    // Let a running edit finish, but don't add it to the history.
    if (runningEdit_)
        runningEdit_->addsToHistory = false;
    // A sync calls this for each of thousands of assets, so don't raise the event each time.
    if (undoStack_.empty() && redoStack_.empty())
        return;
    undoStack_.clear();
    redoStack_.clear();
    StatusChanged(QString());
}

QString UndoHandler::TopDescription(const Stack& stack) {
    return stack.empty() ? QString() : stack.back()->Description();
}

std::shared_ptr<UndoEntry> UndoHandler::MoveTop(Stack& from, Stack& to) {
    if (from.empty())
        return {};
    to.push_back(std::move(from.back()));
    from.pop_back();
    return to.back();
}

} // namespace Velmora
