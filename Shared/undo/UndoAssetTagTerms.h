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
        /// If true, removes all tags and terms that the asset has, before adding the new ones.
        bool replaceAll = false;
        /// False if this edit must not change the status of the assets, for example because it isn't the user's own.
        bool updateStatus = true;
        /// Says which tags must still be looked up in the vocabulary, each with the locale of its language. Needed only
        /// if the tags are copied from another asset. Otherwise, the constructor finds these tags itself.
        std::optional<QHash<QString, QString>> autoMatch = {};
    };

    UndoAssetTagTerms(const AssetList& assets, Edit edit);

    struct TagMatches {
        /// Adds the terms that were found for the tags, and removes these tags. But a tag stays if the user can still
        /// choose another term for it.
        Edit edit;
        bool areAllTagsKnown = true;
    };

    /// Prepares an edit that replaces the asset's tags (typed keywords) by terms of the agency's vocabulary, as far as
    /// the program already knows these. Immediately marks the tags in the asset as matched, so that no later call adds
    /// the same terms again.
    static TagMatches MatchTagsWithVocabularyTerms(Asset& asset);

protected:
    bool Apply(Asset& copy) override;
    bool Restore(Asset& copy, const Asset& before) override;
    QString DescribeEdit(bool undone) const override;

    bool UpdatesStatus() const override { return edit_.updateStatus; }

private:
    const Edit edit_;
    /// The tags in `edit_` that must still be looked up in the vocabulary, each with the locale of its language. A tag
    /// whose term is already known is left out. Otherwise, a lookup could add this term again after the user has
    /// removed it.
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
