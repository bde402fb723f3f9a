/*
 * Reads and writes tags in the current and older file formats, and decides which vocabulary terms
 * can take the place of a keyword. EvaluateAutoTerm builds on AutoMatchTerm, which finds the term
 * with the same text as the tag. The result tells whether the asset would then have all terms that
 * the keyword may mean.
 */
#include "catalogue/Tag.h"

#include "catalogue/KeywordText.h"
#include "catalogue/Terms.h"
#include "runtime/Dbs.h"

namespace Velmora {

namespace {

/// The ID of a term, as files before format 10 store it: as a text in a record of its own, not as a number.
struct V36TermRef : PersistableObject {
    QString ID;

    void PersistData(BinaryWriter& to) const { to.WriteString(ID); }

    bool UnpersistData(BinaryReader& from) {
        ID = from.ReadString();
        return true;
    }
};

void ReadV36TermRefs(BinaryReader& from, TermRefs& terms) {
    auto refsReader = from.MakeSubReader(from.ReadCount(1));
    // Texts that aren't valid term IDs are skipped, and the rest of the list is still used.
    for (const V36TermRef& ref : UnpersistList<V36TermRef>(refsReader))
        if (const auto id = Term::IDFromString(ref.ID))
            terms.Add(*id);
}

} // namespace

void TagFields::PersistData(BinaryWriter& to) const {
    to.WriteString(Text);
    Persist(to, EnglishTermRefs);
    Persist(to, LocalTermRefs);
    to.WriteString(Locale);
}

// The order of the reads must match PersistData. Values that are read but not stored only move the
// reader on to the next one.
bool TagFields::UnpersistData(BinaryReader& from) {
    if (from.MinorVersion() >= 10) {
        Text = from.ReadString();
        if (!Unpersist(from, EnglishTermRefs) || !Unpersist(from, LocalTermRefs))
            return false;
        // In formats 10 to 41 the locale stays empty. Tags::operator[] then doesn't return the
        // tag, as its locale differs from that of the keyword language.
        if (from.MinorVersion() >= 42)
            Locale = from.ReadSharedString();
        return true;
    }
    V36ID = from.ReadGuid();
    from.ReadInt32();
    Text = from.ReadString();
    ReadV36TermRefs(from, EnglishTermRefs);
    if (from.MinorVersion() >= 1)
        from.ReadDateTime();
    return true;
}

Tag::Tag(const QString& text, Velmora::TermRefs terms) {
    Change([&](TagFields& f) {
        f.Text = text;
        f.EnglishTermRefs = std::move(terms);
        f.Locale = KeywordText::Language().Locale;
    });
}

std::shared_ptr<Term> Tag::AutoMatchTerm() const {
    // Both texts are normalized, so neither capitals nor the way accents are encoded prevent a
    // match.
    const QString text = KeywordText::Normalize(Text());
    for (const qint32 id : TermRefs().IDs)
        if (const auto term = Dbs::Terms()[id]; KeywordText::Normalize(term->Text()) == text)
            return term;
    return {};
}

AutoTermInfo Tag::EvaluateAutoTerm(const Velmora::TermRefs& assetTerms) const {
    const auto autoTerm = AutoMatchTerm();
    const auto isPresent = [&](qint32 id) { return (autoTerm && autoTerm->ID() == id) || assetTerms.Exists(id); };
    // Without the check of the count, a tag without terms would count as complete, since all_of is
    // true for an empty list. Example: the tag has the terms 5 and 9, and 5 is the automatic term.
    // The result is true if the asset has 9, and false if it has neither.
    return {autoTerm, TermRefs().Count() > 0 && std::ranges::all_of(TermRefs().IDs, isPresent)};
}

} // namespace Velmora
