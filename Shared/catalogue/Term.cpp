/*
 * Derives how a term reads, sorts and is stored. Text() prefers the vocabulary's wording to the
 * stored one, and CompareTo() sorts by that result. Reading handles two layouts: files with a
 * minor version below 10 hold the ID as text, which IDFromString() converts.
 */
#include "catalogue/Term.h"

#include "catalogue/KeywordText.h"
#include "catalogue/Terms.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Options.h"

namespace Velmora {

int TermData::PopIdx() const {
    // The sum is an int, so a Popularity of 255 doesn't overflow: 267 / 20 gives 13. Values up to
    // 7 give 0, and 8 gives 1.
    return (Popularity + 12) / 20;
}

QString TermData::PopStr() const {
    return QString(PopIdx(), u'▮');
}

void TermFields::PersistData(BinaryWriter& to) const {
    to.WriteInt32(ID);
    to.WriteString(EnglishText);
    to.WriteString(LocalText);
    to.WriteByte(quint8(Category));
    to.WriteByte(Popularity);
    to.WriteString(Locale);
}

bool TermFields::UnpersistData(BinaryReader& from) {
    if (from.MinorVersion() < 10) {
        const auto id = Term::IDFromString(from.ReadString());
        ID = id.value_or(0);
        // Read the text even if the ID was unreadable, so that the reader moves past both values.
        EnglishText = from.ReadString();
        return id.has_value();
    }
    ID = from.ReadInt32();
    EnglishText = from.ReadString();
    LocalText = from.ReadString();
    Category = Enum<TermCategory>::CastOrDefault(from.ReadByte(), TermCategory::None);
    Popularity = from.ReadByte();
    // Files before this version have no language here, so Locale stays empty.
    if (from.MinorVersion() >= 42)
        Locale = from.ReadSharedString();
    return true;
}

Term::Term(qint32 id, const QString& text) {
    Change([&](TermFields& f) {
        f.ID = id;
        f.EnglishText = text;
    });
}

QString Term::Text() const {
    const TermData* data = Dbs::Terms().GetTermData(ID());
    return KeywordText::ToLower(data ? data->Text : EnglishText());
}

bool Term::AllowShowTypeInList() const {
    constexpr qint32 VocabularyTerms = 1;
    constexpr qint32 Candidates = 2;
    return Dbs::Options().IsFlagSet(FlagBank::TermListType, IsCandidate() ? Candidates : VocabularyTerms);
}

int Term::CompareTo(const Term& other) const {
    if (IsCandidate() != other.IsCandidate())
        return IsCandidate() ? 1 : -1;
    return KeywordText::Compare(Text(), other.Text());
}

std::optional<qint32> Term::IDFromString(const QString& text) {
    bool isNumber = false;
    // A number that doesn't fit into 32 bits counts as unreadable, too.
    const qint32 id = text.trimmed().toInt(&isNumber);
    if (isNumber)
        return id;
    VL::ReportAppEvent(AppEvent::TermIDUnreadable, nullptr, "Term ID " + text);
    return {};
}

} // namespace Velmora
