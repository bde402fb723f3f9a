#include "undo/UndoAssetTagTerms.h"

#include "runtime/Env.h"
#include "runtime/Phrase.h"

namespace Velmora {

namespace {

/// Gives a copy the asset's former texts, which wait to be looked up again.
bool RestoreTags(Asset& copy, const Asset& before) {
    if (copy.Keywords() == before.Keywords())
        return false;
    Keywords tags;
    for (const QString& text : before.Keywords().Texts)
        tags.Add(text, true);
    copy.SetKeywords(tags);
    return true;
}

bool RestoreTerms(Asset& copy, const Asset& before) {
    if (copy.TermRefs() == before.TermRefs())
        return false;
    copy.SetTermRefs(before.TermRefs());
    return true;
}

} // namespace

bool UndoAssetTagTerms::Apply(Asset& copy) {
    TermRefs terms = edit_.replaceAll ? TermRefs() : copy.TermRefs();
    Keywords tags = copy.Keywords();
    if (edit_.replaceAll)
        tags.Clear();
    for (const qint32 id : edit_.termsToRemove)
        terms.Remove(id);
    for (const qint32 id : edit_.termsToAdd)
        terms.Add(id);
    for (const QString& text : edit_.tagsToRemove)
        tags.Remove(text);
    for (const QString& text : edit_.tagsToAdd)
        tags.Add(text, true);
    if (terms == copy.TermRefs() && tags == copy.Keywords())
        return false;
    copy.SetTermRefs(terms);
    copy.SetKeywords(tags);
    return true;
}

bool UndoAssetTagTerms::Restore(Asset& copy, const Asset& before) {
    const bool hadOtherTerms = RestoreTerms(copy, before);
    return RestoreTags(copy, before) || hadOtherTerms;
}

QString UndoAssetTagTerms::TextOf(bool undone) const {
    return FieldText(undone, Env::rsc(Phrase::Keywords));
}

bool UndoAssetTagDeleteAll::Apply(Asset& copy) {
    if (copy.Keywords().Count() == 0)
        return false;
    copy.SetKeywords({});
    return true;
}

bool UndoAssetTagDeleteAll::Restore(Asset& copy, const Asset& before) {
    return RestoreTags(copy, before);
}

QString UndoAssetTagDeleteAll::TextOf(bool undone) const {
    return ShareText(undone ? Phrase::RestoredTags : Phrase::RemovedAllTags);
}

bool UndoAssetTermDeleteAll::Apply(Asset& copy) {
    if (copy.TermRefs().Count() == 0)
        return false;
    copy.SetTermRefs({});
    return true;
}

bool UndoAssetTermDeleteAll::Restore(Asset& copy, const Asset& before) {
    return RestoreTerms(copy, before);
}

QString UndoAssetTermDeleteAll::TextOf(bool undone) const {
    return ShareText(undone ? Phrase::RestoredKeywords : Phrase::RemovedAllKeywords);
}

} // namespace Velmora
