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
        /// For tags of another asset: those that wait there, and in which language.
        std::optional<QHash<QString, QString>> autoMatch = {};
    };

    UndoAssetTagTerms(const AssetList& assets, Edit edit);

    struct TagMatches {
        /// Puts terms in place of the tags that leave no doubt.
        Edit edit;
        bool areAllTagsKnown = true;
    };

    /// What the vocabulary has found by now for the tags that wait for it. These wait no longer.
    static TagMatches ResolvePendingTags(Asset& asset);

protected:
    bool Apply(Asset& copy) override;
    bool Restore(Asset& copy, const Asset& before) override;
    QString DescribeEdit(bool undone) const override;

    bool UpdatesStatus() const override { return edit_.updateStatus; }

private:
    const Edit edit_;
    /// The tags to add that wait, as in Keywords: those without a term of their own when the edit was made. For the
    /// others the edit says itself which terms there are to be, and one that was left out must not come by itself.
    QHash<QString, QString> autoMatch_;
    bool wasUndone_ = false;
};

/// Takes all tags off some assets.
class UndoAssetTagDeleteAll final : public UndoAssetsEntry {
public:
    using UndoAssetsEntry::UndoAssetsEntry;

protected:
    bool Apply(Asset& copy) override;
    bool Restore(Asset& copy, const Asset& before) override;
    QString DescribeEdit(bool undone) const override;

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
    QString DescribeEdit(bool undone) const override;

    bool DescribesUndo() const override { return true; }
};

} // namespace Velmora
