#pragma once

#include "catalogue/Language.h"
#include "catalogue/TermIndex.h"

namespace Velmora {

/// All terms that the catalogue uses, and the agency's vocabulary, from which most of them come.
///
/// The vocabulary exists in several languages (see Languages). The keyword language is the one that the user has chosen
/// for keywords. If it isn't the default language, this class has the vocabulary in both.
///
/// Looking up a term by its ID may add it to this collection. That raises no event, so the lists of terms don't show
/// the new term before the next call of UpdateIndexAndNotifyAsync.
class Terms final : public PersistableRootCollection<Term> {
public:
    using TermData = Velmora::TermData;
    using Vocabulary = TermVocabulary;

    QString NameForFile() const override { return QStringLiteral("Terms"); }

    PersistID FileFormat() const override { return PersistID::Make(4); }

    /// Replaces the vocabulary in the default language. Call UpdateIndexAndNotifyAsync afterwards.
    void SetDefaultTermData(Vocabulary vocabularyInDefaultLanguage);

    /// Replaces the vocabulary in the keyword language. Call UpdateIndexAndNotifyAsync afterwards.
    void SetLocalTermData(const Language& keywordLanguage, Vocabulary translatedVocabulary);

    /// Updates the index that finds terms by their text, and then everything on the screen that shows terms. Call it
    /// when the vocabulary or the keyword language has changed.
    Task<> UpdateIndexAndNotifyAsync();

    const Vocabulary& DefaultTermData() const { return defaultTermData_; }

    /// Returns the language that was last passed to SetLocalTermData, or null.
    const Language* LocalTermLanguage() const { return localTermLanguage_; }

    /// Returns what the vocabulary in the default language says about a term. Null if the vocabulary lacks the term or
    /// isn't loaded yet.
    const TermData* GetDefaultTermData(qint32 id) const { return Find(defaultTermData_, id); }

    /// Returns what the vocabulary in the keyword language says about a term, or null. Only the vocabulary in the
    /// default language has categories and popularities. In any other language, the result contains only the text.
    const TermData* GetTermData(qint32 id) const {
        const Vocabulary* vocabulary = VocabularyInKeywordLanguage();
        return vocabulary ? Find(*vocabulary, id) : nullptr;
    }

    bool IsVocabularyLoaded() const { return !defaultTermData_.isEmpty(); }

    /// True if the vocabulary in the keyword language is loaded.
    bool IsKeywordLanguageLoaded() const {
        const Vocabulary* vocabulary = VocabularyInKeywordLanguage();
        return vocabulary && !vocabulary->isEmpty();
    }

    /// Returns the term with this ID, never null. If neither the catalogue nor the vocabulary has the ID, each call
    /// returns a new object with a placeholder as its text. So compare such terms by their IDs, not by their addresses.
    Item operator[](qint32 id);

    /// Finds the term with this text, whatever its case, among those that the catalogue uses. Prefers a term of the
    /// agency's vocabulary to one that the user proposes (a candidate). If there is neither, adds a new candidate, or
    /// returns null if `addIfMissing` is false.
    Item FindOrAddTerm(const QString& text, bool addIfMissing = true);

    /// Makes sure that new candidates, which are terms that the user proposes, get IDs below this one. Candidates have
    /// the IDs -1, -2 and so on. Pass the lowest ID that any asset refers to. If the file with the terms was damaged,
    /// some candidates are lost, but assets still refer to them. Without this call, a new candidate could get the ID of
    /// a lost one, and these assets would have a wrong keyword.
    void KeepNewTermIDsBelow(qint32 lowestID) { lowestReservedID_ = std::min(lowestReservedID_, lowestID); }

    /// Stores a new term, or copies its values to the stored term with the same ID. Returns the stored term.
    Item AddOrUpdate(const Item& term);

    /// Returns a number that grows whenever the text of a term may have changed, so that caches of texts know when they
    /// are outdated.
    quint64 Revision() const { return revision_; }

    void Clear() override;

protected:
    std::function<ApplyFunction(BinaryReader&)> MakeParser() override;
    Task<> OnLoaded() override;

private:
    static const TermData* Find(const Vocabulary& vocabulary, qint32 id);
    /// Returns null or an empty vocabulary if the vocabulary in the keyword language isn't loaded yet.
    const Vocabulary* VocabularyInKeywordLanguage() const;

    Vocabulary defaultTermData_;
    Vocabulary localTermData_;
    const Language* localTermLanguage_ = nullptr;
    TermIndex index_;
    qint32 lowestReservedID_ = 0;
    quint64 revision_ = 0;
};

} // namespace Velmora
