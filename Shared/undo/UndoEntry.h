#pragma once

#include "catalogue/Asset.h"

#include <QSet>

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

    /// Makes the edit on the assets as they are now, and says what it did. `changeID` tells those who follow the
    /// catalogue whose edit it is.
    virtual QString Do(std::optional<QUuid> changeID) = 0;

    /// Brings back what was there before the edit, and says so.
    virtual QString Undo() = 0;

    /// Whether `next`, which was not done yet, goes on with this edit: the user takes both back as one.
    virtual bool IsEqual(const UndoEntry&) const { return false; }

    /// Makes the edit that `next` would have made. Only after IsEqual.
    virtual QString UpdateAndDo(const UndoEntry&) { return {}; }

    /// What it did last, for menus.
    const QString& Description() const { return description_; }

    /// The assets that it changed last.
    const QSet<QUuid>& ChangedIDs() const { return changedIDs_; }

protected:
    QString description_;
    QSet<QUuid> changedIDs_;
};

/// An edit that does the same to each of some assets. It remembers how they were when it was made.
///
/// What may not be edited any more by the time that it is done, undone or redone stays as it is.
class UndoAssetsEntry : public UndoEntry {
public:
    explicit UndoAssetsEntry(const AssetList& assets);

    QString Do(std::optional<QUuid> changeID) final;
    QString Undo() final;

protected:
    /// Edits a copy of an asset. False when there was nothing to change.
    virtual bool Apply(Asset& copy) = 0;

    /// Gives a copy what the asset had before. False when it has that already.
    virtual bool Restore(Asset& copy, const Asset& before) = 0;

    /// For what follows an edit outside of the asset.
    virtual void PostDo(const Asset&) {}

    virtual void PostUndo(const Asset&) {}

    /// What the edit, or taking it back, did.
    virtual QString TextOf(bool undone) const = 0;

    /// Whether the releases are what it edits, which leads to a status of its own.
    virtual bool EditsReleases() const { return false; }

    virtual bool UpdatesStatus() const { return true; }

    /// Whether Description tells of the undo once it was undone, and no longer of the edit.
    virtual bool DescribesUndo() const { return false; }

    /// "Changed the title of 14 assets"
    QString FieldText(bool undone, QString label) const;

    /// "Removed all tags from 3 of 14 assets"
    QString ShareText(Phrase phrase) const;

    bool HasSameAssets(const UndoAssetsEntry& other) const;

private:
    std::shared_ptr<Asset> Store(Asset copy, std::optional<QUuid> changeID) const;
    void NoteIfSent(const Asset& asset) const;

    /// In the order of the selection. The values are shared with the catalogue until they change there.
    std::vector<Asset> before_;
    bool isDone_ = false;
};

} // namespace Velmora
