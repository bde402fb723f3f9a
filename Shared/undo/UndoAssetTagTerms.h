#pragma once

#include "undo/UndoEntry.h"

namespace Velmora {

/// Takes tags and terms off some assets and puts others on them. Tags are free keywords, which no term of the
/// vocabulary stands for yet.
class UndoAssetTagTerms final : public UndoAssetsEntry {
public:
    struct Edit {
        QStringList tagsToRemove = {};
        QStringList tagsToAdd = {};
        std::vector<qint32> termsToRemove = {};
        std::vector<qint32> termsToAdd = {};
        /// Starts with an empty list.
        bool replaceAll = false;
        /// Off for what the user didn't do.
        bool updateStatus = true;
    };

    UndoAssetTagTerms(const AssetList& assets, Edit edit);

    struct Matches {
        /// Puts terms in place of the tags that leave no doubt.
        Edit edit;
        bool areAllKnown = true;
    };

    /// What the vocabulary has found by now for the tags that wait for it. These wait no longer.
    static Matches TakeMatches(Asset& asset);

    /// Gives an asset its matches.
    static void Match(Asset& asset);

protected:
    bool Apply(Asset& copy) override;
    bool Restore(Asset& copy, const Asset& before) override;
    QString TextOf(bool undone) const override;

    bool UpdatesStatus() const override { return edit_.updateStatus; }

private:
    const Edit edit_;
    /// The tags without a term of their own when the edit was made. For the others the edit says itself which terms
    /// there are to be, and one that was left out must not come by itself.
    QSet<QString> unmatched_;
    /// Of the keyword language then.
    const QString locale_;
    bool wasUndone_ = false;
};

/// Takes all tags off some assets.
class UndoAssetTagDeleteAll final : public UndoAssetsEntry {
public:
    using UndoAssetsEntry::UndoAssetsEntry;

protected:
    bool Apply(Asset& copy) override;
    bool Restore(Asset& copy, const Asset& before) override;
    QString TextOf(bool undone) const override;

    bool UpdatesStatus() const override { return false; }

    bool DescribesUndo() const override { return true; }
};

/// Takes all terms off some assets.
class UndoAssetTermDeleteAll final : public UndoAssetsEntry {
public:
    using UndoAssetsEntry::UndoAssetsEntry;

protected:
    bool Apply(Asset& copy) override;
    bool Restore(Asset& copy, const Asset& before) override;
    QString TextOf(bool undone) const override;

    bool DescribesUndo() const override { return true; }
};

} // namespace Velmora
