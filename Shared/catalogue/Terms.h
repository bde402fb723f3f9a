#pragma once

#include "catalogue/Language.h"
#include "catalogue/TermIndex.h"

namespace Velmora {

/// All terms that anything in the catalogue refers to, and the vocabulary that they come from.
///
/// Terms appear by themselves as they are asked for, and announce nothing; the lists of terms are told to read anew by
/// NotifyReset.
class Terms final : public PersistableRootCollection<Term> {
public:
    using TermData = Velmora::TermData;
    using Vocabulary = TermVocabulary;

    QString NameForFile() const override { return QStringLiteral("Terms"); }

    PersistID FileFormat() const override { return PersistID::Make(4); }

    /// Takes over the vocabulary as loaded: that of the default language, and that of one more.
    void SetDefaultTermData(Vocabulary vocabulary);

    void SetLocalTermData(const Language& language, Vocabulary vocabulary);

    /// Has lists of terms read anew. Call it when the vocabulary or the keyword language is another one.
    Task<> ApplyVocabularyChange();

    const Vocabulary& DefaultTermData() const { return defaultTermData_; }

    /// The language of the further vocabulary, once there is one.
    const Language* LocalTermLanguage() const { return localTermLanguage_; }

    /// None for a term that the vocabulary lacks, or while it isn't loaded.
    const TermData* GetDefaultTermData(qint32 id) const { return Find(defaultTermData_, id); }

    /// The same in the keyword language, where only the default one has more than texts.
    const TermData* GetTermData(qint32 id) const {
        const Vocabulary* vocabulary = VocabularyInKeywordLanguage();
        return vocabulary ? Find(*vocabulary, id) : nullptr;
    }

    bool IsVocabularyLoaded() const { return !defaultTermData_.isEmpty(); }

    /// Whether that in the keyword language is there.
    bool IsKeywordLanguageLoaded() const {
        const Vocabulary* vocabulary = VocabularyInKeywordLanguage();
        return vocabulary && !vocabulary->isEmpty();
    }

    /// The term with this ID, never none. One that neither the catalogue nor the vocabulary has is a new object each
    /// time, with a placeholder for its text: tell such terms apart by their IDs.
    Item operator[](qint32 id);

    /// The term with this text, however it is written: the vocabulary's before a candidate, which `addIfMissing` makes.
    Item FindOrAddTerm(const QString& text, bool addIfMissing = true);

    /// Gives none of the IDs down to this one to a new candidate. Assets may still hold some that the terms' own file
    /// has lost.
    void ReserveCandidateIDs(qint32 lowestID) { lowestReservedID_ = std::min(lowestReservedID_, lowestID); }

    /// Stores a new term, or gives the stored one the values of this one. Returns the stored one.
    Item AddOrUpdate(const Item& term);

    /// Grows whenever a term's text may have become another one.
    quint64 Revision() const { return revision_; }

    void Clear() override;

protected:
    std::function<ApplyFunction(BinaryReader&)> MakeParser() override;
    Task<> OnLoaded() override;

private:
    static const TermData* Find(const Vocabulary& vocabulary, qint32 id);
    /// None as long as it isn't loaded.
    const Vocabulary* VocabularyInKeywordLanguage() const;

    Vocabulary defaultTermData_;
    Vocabulary localTermData_;
    const Language* localTermLanguage_ = nullptr;
    TermIndex index_;
    qint32 lowestReservedID_ = 0;
    quint64 revision_ = 0;
};

} // namespace Velmora
