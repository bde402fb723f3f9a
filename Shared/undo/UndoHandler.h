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

/// The history of the user's edits of assets, for Undo and Redo. It isn't stored. Other changes of assets, such as a
/// sync or a move to another batch, delete it, since an undo could bring back outdated values. Main thread only.
///
/// An edit of more than a thousand assets runs in time slices. StatusChanged is raised when it is finished.
class UndoHandler {
public:
    UndoHandler();
    ~UndoHandler();
    Q_DISABLE_COPY_MOVE(UndoHandler)

    /// Raised after an edit, undo or redo, with a text that tells what was done. A new edit that changes nothing raises
    /// no event. Also raised with an empty text when the history is deleted.
    Event<const QString&> StatusChanged;

    /// Raised when form fields must store what the user has typed, which they otherwise do after a pause in typing.
    /// This happens before an undo or redo and before the program ends, for example.
    Event<> CommitRequested;

    /// Raised when the user has finished a text, for example by selecting other assets. The field may still have the
    /// keyboard focus.
    Event<> TextFinished;

    /// Asks whether the user is still editing this asset, because an upload wants to submit it, for example. A form
    /// that knows of an unfinished edit sets the bool to true. But if the user hasn't typed for a while, the form
    /// stores the text and leaves the bool as it is.
    Event<const QUuid&, bool&> EditQueried;

    /// Raised just before this asset becomes read-only, for example because it has been submitted. Forms must now store
    /// what the user has typed for it.
    Event<const QUuid&> FinalCommitRequested;

    /// True if the user is still editing this asset, or if an edit of many assets is still running.
    bool IsBeingEdited(const QUuid& assetID) const;

    /// Applies an edit and adds it to the history. If it continues the previous edit, because the user is still typing
    /// in the same field, both become one entry.
    void PushAndDo(std::unique_ptr<UndoEntry> entry, std::optional<QUuid> changeID = {});

    /// Returns the open edit: the latest one, as long as another edit can still become part of it. Otherwise null.
    std::shared_ptr<const UndoEntry> GetOpenEdit() const;

    /// Restores the values from before the open edit (see GetOpenEdit). This is an edit of its own, which the user can
    /// undo. Call it only if there is an open edit.
    void RevertOpenEdit();

    /// Gives the next edit its own entry in the history, even if the user edits the same field again. Form fields call
    /// this after a pause in typing, for example, so that the user can undo the next change separately.
    void StartNewEntryWithNextEdit() { openEdit_.reset(); }

    /// Call this function when the user leaves a field or starts an upload, for example. Stores what the user has
    /// typed, and gives the next edit its own entry in the history.
    void CommitTypedTextAndEndEdit();

    void Undo();
    void Redo();
    void Clear();

    bool IsBusy() const { return runningEdit_ != nullptr; }

    /// An edit of many assets runs in time slices, so that the main thread can handle user input in between. This
    /// function finishes it immediately.
    void FinishRunningEditNow();

    int UndoCount() const { return int(undoStack_.size()); }

    int RedoCount() const { return int(redoStack_.size()); }

    bool UndoIsPossible() const { return !undoStack_.empty(); }

    bool RedoIsPossible() const { return !redoStack_.empty(); }

    /// Returns the description of the latest edit. Empty if there is nothing to undo.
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
    /// The latest edit, which further typing may extend. It may be missing in the history, for example if it has
    /// changed nothing. GetOpenEdit checks this, so use that function to read the edit.
    std::shared_ptr<UndoEntry> openEdit_;
    std::shared_ptr<RunningEdit> runningEdit_;
};

} // namespace Velmora
