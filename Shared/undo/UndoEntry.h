#pragma once

#include "catalogue/Asset.h"

#include <QSet>

#include <functional>
#include <vector>

namespace Velmora {

enum class Phrase;

using AssetList = std::vector<std::shared_ptr<Asset>>;

/// An edit of assets that can be taken back and done again, as the UndoHandler keeps it.
class UndoEntry {
public:
    UndoEntry() = default;
    Q_DISABLE_COPY_MOVE(UndoEntry)
    virtual ~UndoEntry() = default;

    /// The work of an edit, or of taking it back, in pieces between which the window may answer.
    struct Steps {
        size_t count;
        std::function<void(size_t)> runStep;
        /// Says what was done.
        std::function<QString()> finish;

        QString RunAll() const;
    };

    /// Makes the edit on the assets as they are now. `changeID` tells those who follow the catalogue whose edit it is.
    virtual Steps PrepareDoSteps(std::optional<QUuid> changeID) = 0;

    /// Brings back what was there before the edit.
    virtual Steps PrepareUndoSteps() = 0;

    QString Do(std::optional<QUuid> changeID) { return PrepareDoSteps(changeID).RunAll(); }

    QString Undo() { return PrepareUndoSteps().RunAll(); }

    /// Whether `next`, which was not done yet, goes on with this edit: the user takes both back as one.
    virtual bool IsEqual(const UndoEntry&) const { return false; }

    /// From now on it makes the edit that `next` would have made. Only after IsEqual.
    virtual void Update(const UndoEntry&) {}

    /// What it did last, for menus.
    const QString& Description() const { return description_; }

    /// The assets that it changed last.
    const QSet<QUuid>& ChangedIDs() const { return changedIDs_; }

protected:
    QString description_;
    QSet<QUuid> changedIDs_;
};

/// An edit that does the same to each of some assets. It remembers how each was before.
///
/// What may not be edited any more by the time that it is done, undone or redone stays as it is.
class UndoAssetsEntry : public UndoEntry {
public:
    explicit UndoAssetsEntry(const AssetList& assets);

    Steps PrepareDoSteps(std::optional<QUuid> changeID) final;
    Steps PrepareUndoSteps() final;

protected:
    /// Edits a copy of an asset. False when there was nothing to change.
    virtual bool Apply(Asset& copy) = 0;

    /// Gives a copy what the asset had before. False when it has that already.
    virtual bool Restore(Asset& copy, const Asset& before) = 0;

    /// For what follows an edit outside of the asset.
    virtual void PostDo(const Asset&) {}

    virtual void PostUndo(const Asset&) {}

    /// What the edit, or taking it back, did.
    virtual QString DescribeEdit(bool undone) const = 0;

    /// Whether the releases are what it edits, which leads to a status of its own.
    virtual bool EditsReleases() const { return false; }

    virtual bool UpdatesStatus() const { return true; }

    /// Whether Description tells of the undo once it was undone, and no longer of the edit.
    virtual bool DescribesUndo() const { return false; }

    /// "Changed the title of 14 assets"
    QString DescribeFieldEdit(bool undone, QString label) const;

    /// "Removed all tags from 3 of 14 assets"
    QString FormatWithAssetCounts(Phrase phrase) const;

    /// Whether `next` is for these assets. Those that can't be edited any more may be missing there.
    bool HasSameAssets(const UndoAssetsEntry& next) const;

private:
    /// UndoAsset makes the edits of several entries in one go.
    friend class UndoAsset;

    struct StatusChange {
        AssetStatus from;
        AssetStatus to;
    };

    struct Target {
        QUuid id;
        /// The asset's value until it was first edited. None is taken earlier: for all of a large selection that would
        /// hold the window.
        std::shared_ptr<const AssetFields> before = {};
        /// As the edit has left it so far.
        std::shared_ptr<const AssetFields> after = {};
        /// Only while the edit is in force.
        std::optional<StatusChange> status = {};
    };

    void EditAsset(Target& target, std::optional<QUuid> changeID);
    /// False when the asset stays as it is.
    bool RevertAsset(Target& target);
    /// The one to give back, for an asset that has its old values again.
    AssetStatus GetStatusToRestore(Asset restored, const StatusChange& change) const;
    /// What an undo or a redo did.
    QString GetResultText(bool undone) const;

    /// In the order of the selection.
    std::vector<Target> targets_;
    bool isDone_ = false;
};

} // namespace Velmora
