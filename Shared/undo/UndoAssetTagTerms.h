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
        /// Only for tags that are copied from another asset: those that must still be looked up in the vocabulary, each
        /// with the locale of its language.
        std::optional<QHash<QString, QString>> autoMatch = {};
    };

    UndoAssetTagTerms(const AssetList& assets, Edit edit);

    struct TagMatches {
        /// Adds terms that have the same text as a tag, and removes tags whose terms the asset then has.
        Edit edit;
        bool areAllTagsKnown = true;
    };

    /// Returns the edit that replaces tags of the asset by terms, as far as the tags have been looked up by now. Also
    /// notes in the asset that these tags need no further lookup.
    static TagMatches MatchTagsWithVocabularyTerms(Asset& asset);

protected:
    bool Apply(Asset& copy) override;
    bool Restore(Asset& copy, const Asset& before) override;
    QString DescribeEdit(bool undone) const override;

    bool UpdatesStatus() const override { return edit_.updateStatus; }

private:
    const Edit edit_;
    /// The added tags that must still be looked up, each with the locale of its language. Tags whose term is already
    /// known are left out: `edit_` contains the terms that the user wants, and a lookup must not add others.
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
