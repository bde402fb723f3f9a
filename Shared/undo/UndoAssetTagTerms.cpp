/*
 * Edits the typed keywords (tags) of an asset together with its vocabulary terms, and reverts such
 * edits. Changes are built on copies of both lists and written back only if something differs.
 * After an undo, a redo or a paste, tags whose terms are known by now are replaced by these terms.
 * The two classes that delete all tags or all terms share the restore path, which brings back both
 * lists.
 */
#include "undo/UndoAssetTagTerms.h"

#include "catalogue/KeywordText.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"

namespace Velmora {

namespace {

bool HasAutoMatchTerm(const QString& text) {
    const auto tag = Dbs::Tags()[text];
    return tag && tag->AutoMatchTerm();
}

// Removes before it adds, so a tag or term that is in both lists ends up in the asset.
bool ApplyEdit(const UndoAssetTagTerms::Edit& edit, Asset& copy, const QHash<QString, QString>& autoMatch = {}) {
    TermRefs terms = edit.replaceAll ? TermRefs() : copy.TermRefs();
    Keywords tags = copy.Keywords();
    if (edit.replaceAll)
        tags.Clear();
    for (const qint32 id : edit.termsToRemove)
        terms.Remove(id);
    for (const qint32 id : edit.termsToAdd)
        terms.Add(id);
    for (const QString& text : edit.tagsToRemove)
        tags.Remove(text);
    // A tag that isn't in `autoMatch` is added without a lookup, with an empty locale.
    for (const QString& text : edit.tagsToAdd)
        tags.Add(text, autoMatch.contains(text), autoMatch.value(text));
    // `AutoMatch` is compared too, so that a change in which tags need a lookup is also stored.
    if (terms == copy.TermRefs() && tags == copy.Keywords() && tags.AutoMatch == copy.Keywords().AutoMatch)
        return false;
    copy.SetTermRefs(terms);
    copy.SetKeywords(tags);
    return true;
}

void ReplaceMatchedTags(Asset& asset) {
    ApplyEdit(UndoAssetTagTerms::MatchTagsWithVocabularyTerms(asset).edit, asset);
}

/// Restores the typed keywords (tags) and the vocabulary terms that the asset had before. If a lookup has found the
/// terms of some tags since then, replaces these tags by their terms.
bool RestoreTagTerms(Asset& copy, const Asset& before) {
    // The comparison at the end needs the state from before the restore. If a lookup has only
    // replaced a tag by its term, the restored tag is replaced again, and the result is false.
    const TermRefs terms = copy.TermRefs();
    const Keywords tags = copy.Keywords();
    copy.SetTermRefs(before.TermRefs());
    copy.SetKeywords(before.Keywords());
    ReplaceMatchedTags(copy);
    return terms != copy.TermRefs() || tags != copy.Keywords();
}

} // namespace

UndoAssetTagTerms::UndoAssetTagTerms(const AssetList& assets, Edit edit)
    : UndoAssetsEntry(assets), edit_(std::move(edit)) {
    // Tests whether a map was given, not whether it has entries. An empty map means that no tag
    // needs a lookup.
    if (edit_.autoMatch)
        autoMatch_ = *edit_.autoMatch;
    else
        for (const QString& text : edit_.tagsToAdd)
            if (!HasAutoMatchTerm(text))
                autoMatch_[text] = KeywordText::Language().Locale;
}

auto UndoAssetTagTerms::MatchTagsWithVocabularyTerms(Asset& asset) -> TagMatches {
    QSet<QString> coveredTexts;
    QSet<qint32> matchedTermIDs;
    TagMatches matches;
    matches.areAllTagsKnown = asset.ProcessKeywords(coveredTexts, matchedTermIDs);
    matches.edit.tagsToRemove = coveredTexts.values();
    // Add the terms in the order of the tags, since photographers put the most important keywords first.
    for (const QString& text : asset.Keywords().Texts) {
        const auto tag = Dbs::Tags()[text];
        // `remove` succeeds only once per ID. If two tags lead to term 7, the first adds it and
        // the second adds nothing.
        if (const auto term = tag ? tag->AutoMatchTerm() : nullptr; term && matchedTermIDs.remove(term->ID()))
            matches.edit.termsToAdd.push_back(term->ID());
    }
    return matches;
}

bool UndoAssetTagTerms::Apply(Asset& copy) {
    if (!ApplyEdit(edit_, copy, autoMatch_))
        return false;
    // A redo (`wasUndone_`) or a paste (`autoMatch`) doesn't look up the tags in the vocabulary. So replace those tags
    // here whose terms are already known.
    if (wasUndone_ || edit_.autoMatch)
        ReplaceMatchedTags(copy);
    return true;
}

bool UndoAssetTagTerms::Restore(Asset& copy, const Asset& before) {
    // Stays set from the first undo on, so that each later Apply that changes something also
    // matches the tags.
    wasUndone_ = true;
    return RestoreTagTerms(copy, before);
}

QString UndoAssetTagTerms::DescribeEdit(bool undone) const {
    return DescribeFieldEdit(undone, Env::rsc(Phrase::Keywords));
}

bool UndoAssetTagDeleteAll::Apply(Asset& copy) {
    if (copy.Keywords().Count() == 0)
        return false;
    copy.SetKeywords({});
    return true;
}

bool UndoAssetTagDeleteAll::Restore(Asset& copy, const Asset& before) {
    return RestoreTagTerms(copy, before);
}

QString UndoAssetTagDeleteAll::DescribeEdit(bool undone) const {
    return FormatWithAssetCounts(undone ? Phrase::RestoredTags : Phrase::RemovedAllTags);
}

bool UndoAssetTermDeleteAll::Apply(Asset& copy) {
    if (copy.TermRefs().Count() == 0)
        return false;
    copy.SetTermRefs({});
    return true;
}

bool UndoAssetTermDeleteAll::Restore(Asset& copy, const Asset& before) {
    return RestoreTagTerms(copy, before);
}

QString UndoAssetTermDeleteAll::DescribeEdit(bool undone) const {
    return FormatWithAssetCounts(undone ? Phrase::RestoredKeywords : Phrase::RemovedAllKeywords);
}

} // namespace Velmora
