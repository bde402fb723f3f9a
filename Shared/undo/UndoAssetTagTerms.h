#pragma once

#include "undo/UndoEntry.h"

namespace Velmora {

/// Adds tags and terms to assets, and removes others. A tag is a keyword as the user typed it. A term is a keyword of
/// the agency's vocabulary.
class UndoAssetTagTerms final : public UndoAssetsEntry {
public:
    struct Edit {
        QStringList tagsToRemove = {};
        QStringList tagsToAdd = {};
        std::vector<qint32> termsToRemove = {};
        std::vector<qint32> termsToAdd = {};
        /// Removes all other tags and terms first.
        bool replaceAll = false;
        /// False if this edit must not change the status of the assets, for example because it isn't the user's own.
        bool updateStatus = true;
        /// Says which tags must still be looked up in the vocabulary, each with the locale of its language. Needed only
        /// if the tags are copied from another asset. Otherwise, the constructor finds these tags itself.
        std::optional<QHash<QString, QString>> autoMatch = {};
    };

    UndoAssetTagTerms(const AssetList& assets, Edit edit);

    struct TagMatches {
        /// Adds the terms that have the same text as a tag, except those that the user has removed before. Then removes
        /// each tag if the asset has all terms that the tag may mean.
        Edit edit;
        bool areAllTagsKnown = true;
    };

    /// Returns an edit that replaces the asset's tags (typed keywords) by terms (entries of the vocabulary). Only tags
    /// that have already been looked up are replaced. Also notes in the asset that these tags need no further lookup.
    static TagMatches MatchTagsWithVocabularyTerms(Asset& asset);

protected:
    bool Apply(Asset& copy) override;
    bool Restore(Asset& copy, const Asset& before) override;
    QString DescribeEdit(bool undone) const override;

    bool UpdatesStatus() const override { return edit_.updateStatus; }

private:
    const Edit edit_;
    /// The added tags that must still be looked up, each with the locale of its language. A tag whose term is already
    /// known is left out: `edit_` adds this term, and a lookup must not add it again if the user removes it.
    QHash<QString, QString> autoMatch_;
    bool wasUndone_ = false;
};

/// Removes all tags from assets.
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

/// Removes all terms from assets.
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
