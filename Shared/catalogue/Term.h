#pragma once

#include "runtime/Enum.h"
#include "store/PersistableRootCollection.h"

namespace Velmora {

class FilterData;
struct AssetsSaleAggregate;

/// What a term is about.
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

/// What the vocabulary says about a term, in one language.
struct TermData {
    QString Text;
    TermCategory Category = TermCategory::None;
    quint8 Popularity = 0;

    /// The popularity as a bar of 0 to 13 characters.
    int PopIdx() const;
    QString PopStr() const;
};

/// By the terms' IDs.
using TermVocabulary = QHash<qint32, TermData>;

/// What is stored of a term.
struct TermFields : PersistableObject {
    /// The vocabulary's number. Negative for a candidate.
    qint32 ID = 0;
    QString EnglishText;
    QString LocalText;
    TermCategory Category = TermCategory::None;
    quint8 Popularity = 0;
    /// Of the keyword language in which it was last heard of. Empty as long as nobody knows.
    QString Locale;

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const TermFields&) const = default;
};

/// A keyword of the agency's vocabulary, or a candidate: a text of the user's that the vocabulary doesn't have yet.
class Term : public Record<TermFields> {
public:
    using Record::Record;

    Term(qint32 id, const QString& text);

    qint32 ID() const { return Data().ID; }

    const QString& EnglishText() const { return Data().EnglishText; }

    /// As it is shown and sent, in lower case: as the vocabulary writes it in the keyword language. Its own text is
    /// that of the language in which it was last heard of, and counts only where the vocabulary lacks it.
    QString Text() const;

    bool IsCandidate() const { return ID() < 0; }

    bool IsValid() const { return !EnglishText().isEmpty(); }

    /// Whether the user wants to see its kind in the list of terms.
    bool AllowShowTypeInList() const;

    /// The order of lists: candidates come last.
    int CompareTo(const Term& other) const;

    /// What the assets with this term sold: those that the list of terms counts, unless it was told others. All zero as
    /// long as it wasn't added up.
    const AssetsSaleAggregate& Sales() const;

    void SetSales(std::shared_ptr<const AssetsSaleAggregate> sales) { sales_ = std::move(sales); }

    /// Whether it is in the list that this filter leaves. Terms that no asset has never are.
    bool PassesFilter(const FilterData& filter) const;

    /// None, and a report, for what is no number.
    static std::optional<qint32> IDFromString(const QString& text);

private:
    std::shared_ptr<const AssetsSaleAggregate> sales_;
};

} // namespace Velmora
