#pragma once

#include "base/Event.h"
#include "base/Task.h"

#include <QString>
#include <QUuid>

#include <memory>
#include <optional>
#include <vector>

namespace Velmora {

class UndoEntry;

/// The user's edits of assets, which can be taken back one by one and done again. It lives as long as the program runs;
/// whatever else changes assets (a sync, a move to another batch) ends its history. Main thread.
///
/// An edit of more than a thousand assets is made in turns, and StatusChanged tells when it is over.
class UndoHandler {
public:
    UndoHandler();
    ~UndoHandler();
    Q_DISABLE_COPY_MOVE(UndoHandler)

    /// Raised after each edit, undo and redo with what it did, and with an empty text when the history ends.
    Event<const QString&> StatusChanged;

    /// Whoever holds an edit back, since the user may go on typing, makes it now. Raised before an undo or a redo, and
    /// before the program ends.
    Event<> CommitRequested;

    /// The user is done with the text that was being typed, whether or not the keyboard is still there.
    Event<> TextFinished;

    /// Asks whether the user is in the midst of a text of this asset, or somebody else holds an edit of it back.
    /// Whoever knows of one sets the answer to true. But somebody waits: what the user has left half typed, or hasn't
    /// touched for a while, is entered, keywords without Return, too.
    Event<const QUuid&, bool&> EditQueried;

    /// The asset can't be edited any more in a moment. What is still being typed for it is entered now.
    Event<const QUuid&> FinalCommitRequested;

    /// Whether the user is in the midst of an edit of this asset.
    bool IsBeingEdited(const QUuid& assetID) const;

    /// Makes an edit. One that goes on with the latest becomes a part of it, until CloseOpenEdit.
    void PushAndDo(std::unique_ptr<UndoEntry> entry, std::optional<QUuid> changeID = {});

    /// The latest edit, as long as another may become a part of it.
    std::shared_ptr<const UndoEntry> GetOpenEdit() const;

    /// Takes back what the latest edit has done so far, while it is Open.
    void RevertOpenEdit();

    /// The user has turned from what the latest edit was made in. Whoever comes back there begins another edit, and
    /// taking that back leaves what stood there.
    void CloseOpenEdit() { openEdit_.reset(); }

    /// The keyboard has left a field, or the user has sent assets on their way with what stands there.
    void FinishField();

    void Undo();
    void Redo();
    void Clear();

    bool IsBusy() const { return runningEdit_ != nullptr; }

    /// Makes the rest of an edit that is under way, now.
    void FinishRunningEdit();

    int UndoCount() const { return int(undoStack_.size()); }

    int RedoCount() const { return int(redoStack_.size()); }

    bool UndoIsPossible() const { return !undoStack_.empty(); }

    bool RedoIsPossible() const { return !redoStack_.empty(); }

    /// Empty when there is nothing to take back.
    QString TopUndoDescription() const { return TopDescription(undoStack_); }

    QString TopRedoDescription() const { return TopDescription(redoStack_); }

private:
    using Stack = std::vector<std::shared_ptr<UndoEntry>>;
    struct RunningEdit;

    static QString TopDescription(const Stack& stack);
    static std::shared_ptr<UndoEntry> MoveTop(Stack& from, Stack& to);

    void StartEdit(RunningEdit edit);
    Task<> RunInTimeSlicesAsync(std::weak_ptr<RunningEdit> weakEdit);

    Stack undoStack_;
    Stack redoStack_;
    /// What the next edit may go on with, if it is still the latest.
    std::shared_ptr<UndoEntry> openEdit_;
    std::shared_ptr<RunningEdit> runningEdit_;
};

} // namespace Velmora
