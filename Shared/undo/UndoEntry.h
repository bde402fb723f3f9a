#pragma once

#include "catalogue/Asset.h"

#include <QSet>

#include <functional>
#include <vector>

namespace Velmora {

enum class Phrase;

using AssetList = std::vector<std::shared_ptr<Asset>>;

/// An edit of assets that the user can undo and redo. UndoHandler stores these entries.
class UndoEntry {
public:
    UndoEntry() = default;
    Q_DISABLE_COPY_MOVE(UndoEntry)
    virtual ~UndoEntry() = default;

    /// The work of an edit or of its undo, divided into steps. Between two steps, the main thread can handle user
    /// input.
    struct Steps {
        size_t count;
        std::function<void(size_t)> runStep;
        /// Ends the work, and returns a text that tells the user what was done.
        std::function<QString()> finish;

        QString RunEditStepsAndGetSummary() const;
    };

    /// Prepares to apply the edit to the assets as they are now. The change events of the catalogue will contain
    /// `changeIDForEvents`, so that a form recognizes its own edits.
    virtual Steps PrepareStepsToDoOrRedoEdit(std::optional<QUuid> changeIDForEvents) = 0;

    /// Prepares to restore the values from before the edit.
    virtual Steps PrepareStepsToUndoEdit() = 0;

    QString Do(std::optional<QUuid> changeID) {
        return PrepareStepsToDoOrRedoEdit(changeID).RunEditStepsAndGetSummary();
    }

    QString Undo() { return PrepareStepsToUndoEdit().RunEditStepsAndGetSummary(); }

    /// True if the other edit, which hasn't been applied yet, continues this one: the user is still typing in the same
    /// field. Then both become one entry, and a single undo reverts both.
    virtual bool IsEqual(const UndoEntry&) const { return false; }

    /// Replaces the value of this edit by that of the other edit. Call it only if IsEqual returned true.
    virtual void Update(const UndoEntry&) {}

    /// Returns a description of the edit for the menu items Undo and Redo.
    const QString& Description() const { return description_; }

    /// Returns the assets that changed when this edit was last done or undone.
    const QSet<QUuid>& ChangedIDs() const { return changedIDs_; }

protected:
    QString description_;
    QSet<QUuid> changedIDs_;
};

/// An edit that changes several assets in the same way. It remembers the earlier values of each asset.
///
/// If an asset can't be edited any more when the edit is done, undone or redone, the asset stays as it is.
class UndoAssetsEntry : public UndoEntry {
public:
    explicit UndoAssetsEntry(const AssetList& assets);

    Steps PrepareStepsToDoOrRedoEdit(std::optional<QUuid> changeIDForEvents) final;
    Steps PrepareStepsToUndoEdit() final;

protected:
    /// Makes the edit in a copy of an asset. Returns false if there was nothing to change.
    virtual bool Apply(Asset& copy) = 0;

    /// Copies the edited fields from `before` to a copy of the asset. Returns false if they are equal already.
    virtual bool Restore(Asset& copy, const Asset& before) = 0;

    /// Called after the edit of an asset has been stored, for changes elsewhere: a new default country, for example.
    virtual void PostDo(const Asset&) {}

    virtual void PostUndo(const Asset&) {}

    /// Returns a text that tells the user what was done, or what was undone.
    virtual QString DescribeEdit(bool undone) const = 0;

    /// True if the edit changes the releases of the assets. CalcStatusAfterEdit must know this, because changed
    /// releases may have to be uploaded.
    virtual bool EditsReleases() const { return false; }

    virtual bool UpdatesStatus() const { return true; }

    /// True if an undo changes Description(), for example from "Removed all tags" to "Restored the tags". Most edits
    /// keep their description.
    virtual bool DescribesUndo() const { return false; }

    /// Returns a text such as "Changed the title of 14 assets".
    QString DescribeFieldEdit(bool undone, QString label) const;

    /// Returns a text such as "Removed all tags from 3 of 14 assets".
    QString FormatWithAssetCounts(Phrase phrase) const;

    /// True if `next` edits the same assets. Assets that can't be edited any more may be missing in `next`.
    bool HasSameAssets(const UndoAssetsEntry& next) const;

private:
    /// UndoAsset combines several entries, and calls their protected functions.
    friend class UndoAsset;

    struct StatusChange {
        AssetStatus from;
        AssetStatus to;
    };

    struct Target {
        QUuid id;
        /// The asset's values from before the edit. They are stored when the edit reaches the asset. Storing them for
        /// all assets beforehand would block the main thread if the user has selected many.
        std::shared_ptr<const AssetFields> before = {};
        /// The asset's values after the edit.
        std::shared_ptr<const AssetFields> after = {};
        /// How the edit has changed the asset's status. Empty if the edit was undone.
        std::optional<StatusChange> status = {};
    };

    void ApplyEditToAsset(Target& target, std::optional<QUuid> changeID);
    /// Returns false if the asset doesn't change.
    bool RevertAsset(Target& target);
    /// Returns the status that an undo gives to an asset. `restored` is the asset with its old values.
    AssetStatus GetStatusToRestore(Asset restored, const StatusChange& change) const;
    /// Returns a text that tells the user what was done or undone.
    QString GetResultText(bool undone) const;

    /// The assets of the edit, in the order in which they were selected.
    std::vector<Target> targets_;
    bool isDone_ = false;
};

} // namespace Velmora
