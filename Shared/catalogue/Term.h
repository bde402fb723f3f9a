#pragma once

#include "runtime/Enum.h"
#include "store/PersistableRootCollection.h"

namespace Velmora {

class FilterData;
struct AssetsSaleAggregate;

/// The subject area of a term.
enum class TermCategory { None = 0, Subject = 1, People = 2, Place = 3, Concept = 4, Composition = 5 };

template <>
inline constexpr auto EnumMembers<TermCategory> = EnumTable<TermCategory>({
    {TermCategory::None, u"None"},
    {TermCategory::Subject, u"Subject"},
    {TermCategory::People, u"People"},
    {TermCategory::Place, u"Place"},
    {TermCategory::Concept, u"Concept"},
    {TermCategory::Composition, u"Composition"},
});

/// What the vocabulary says about a term in one language. Only the default language has categories and popularities.
struct TermData {
    QString Text;
    TermCategory Category = TermCategory::None;
    quint8 Popularity = 0;

    /// PopIdx returns the popularity as a number from 0 to 13, PopStr as a bar with that many characters.
    int PopIdx() const;
    QString PopStr() const;
};

/// The vocabulary in one language, by the terms' IDs.
using TermVocabulary = QHash<qint32, TermData>;

/// The stored values of a term.
struct TermFields : PersistableObject {
    /// The term's ID in the agency's vocabulary. Terms that the user proposes (candidates) have negative IDs.
    qint32 ID = 0;
    /// The text with which the term was last received. Despite the name, it can be in any keyword language.
    QString EnglishText;
    /// Part of the file format, but not used.
    QString LocalText;
    TermCategory Category = TermCategory::None;
    quint8 Popularity = 0;
    /// The keyword language of EnglishText. Empty if unknown.
    QString Locale;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const TermFields&) const = default;
};

/// A keyword of the agency's vocabulary, or a candidate: a text that the user proposes as a new term.
class Term : public Record<TermFields> {
public:
    using Record::Record;

    Term(qint32 id, const QString& text);

    qint32 ID() const { return Data().ID; }

    const QString& EnglishText() const { return Data().EnglishText; }

    /// Returns the text in lower case, as the program shows it and sends it to the portal. It comes from the vocabulary
    /// in the keyword language, or from EnglishText if that vocabulary lacks the term.
    QString Text() const;

    bool IsCandidate() const { return ID() < 0; }

    bool IsValid() const { return !EnglishText().isEmpty(); }

    /// True if the list of terms shows terms of this kind. The user chooses whether it shows terms of the agency's
    /// vocabulary, terms that the user has proposed, or both.
    bool AllowShowTypeInList() const;

    /// Compares two terms for sorting: by text, with terms that the user has proposed last. Returns a number below 0, 0
    /// or above 0.
    int CompareTo(const Term& other) const;

    /// Returns the sales of all assets with this term. If the user has limited the lists to one batch, only its assets
    /// count. All numbers are 0 until the sales have been added up.
    const AssetsSaleAggregate& Sales() const;

    /// Makes Sales return these totals instead. The export of terms uses this, because it always counts all batches.
    void SetSales(std::shared_ptr<const AssetsSaleAggregate> sales) { sales_ = std::move(sales); }

    /// True if the list of terms shows this term with this filter. The list never shows terms that no asset has.
    bool PassesFilter(const FilterData& filter) const;

    /// Converts the text of an ID to a number. If it isn't a number, reports that to the backend and returns nullopt.
    static std::optional<qint32> IDFromString(const QString& text);

private:
    std::shared_ptr<const AssetsSaleAggregate> sales_;
};

} // namespace Velmora
