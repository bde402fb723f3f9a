#include "StandIn/keywords/Dictionary.h"

#include <QFile>

#include <charconv>
#include <string_view>

namespace Velmora::Dictionary {

namespace {

using Line = std::string_view;

/// A file whose lines are sorted by their first word.
class DictionaryFile {
public:
    explicit DictionaryFile(const QString& name) : file_("/usr/share/wordnet/" + name) {
        if (const uchar* bytes = file_.open(QIODevice::ReadOnly) ? file_.map(0, file_.size()) : nullptr)
            text_ = {reinterpret_cast<const char*>(bytes), size_t(file_.size())};
    }

    Line GetLine(size_t offset) const {
        return offset < text_.size() ? text_.substr(offset, text_.find('\n', offset) - offset) : Line();
    }

    size_t GetOffset(Line line) const { return size_t(line.data() - text_.data()); }

    Line FindLine(Line word) const {
        size_t low = 0, high = word.empty() ? 0 : text_.size();
        while (low < high) {
            const size_t middle = (low + high) / 2;
            const size_t start = middle == 0 ? 0 : text_.rfind('\n', middle - 1) + 1;
            const Line line = GetLine(start), first = line.substr(0, line.find(' '));
            if (first == word)
                return line;
            if (first < word)
                low = start + line.size() + 1;
            else
                high = start;
        }
        return {};
    }

private:
    QFile file_;
    std::string_view text_;
};

struct WordClass {
    DictionaryFile index, data, irregular;
    qint32 firstID;

    WordClass(const QString& name, qint32 id)
        : index("index." + name), data("data." + name), irregular(name + ".exc"), firstID(id) {}
};

const std::array<WordClass, 3>& GetWordClasses() {
    static const std::array<WordClass, 3> classes{{{"noun", 100'000'000}, {"adj", 110'000'000}, {"verb", 120'000'000}}};
    return classes;
}

/// Reads the words of a line one after the other.
struct WordReader {
    Line rest;

    Line ReadWord() {
        const Line word = rest.substr(0, rest.find(' '));
        rest.remove_prefix(std::min(word.size() + 1, rest.size()));
        return word;
    }

    int ReadNumber(int base = 10) {
        const Line word = ReadWord();
        int number = 0;
        std::from_chars(word.data(), word.data() + word.size(), number, base);
        return number;
    }

    void Skip(int count) {
        while (count-- > 0)
            ReadWord();
    }
};

QString DecodeWord(Line word) {
    // Some adjectives end with a marker for their position in a sentence, such as "afloat(p)". Remove it.
    word = word.substr(0, word.find('('));
    return QString::fromLatin1(word.data(), qsizetype(word.size())).replace('_', ' ');
}

QByteArray EncodeWord(const QString& word) {
    return word.toUtf8().replace(' ', '_');
}

/// The subject areas, with the numbers that the dictionary gives them.
enum Area {
    Tops = 3,
    Animal = 5,
    Artifact = 6,
    Body = 8,
    Food = 13,
    Location = 15,
    Object = 17,
    Person = 18,
    Plant = 20,
    Substance = 27
};

/// A meaning, with all words that have it.
struct SynonymSet {
    int area = 0;
    QStringList words;
    int broaderTermOffset = 0;
    /// True for the name of a single person, place or thing, such as "Paris".
    bool isName = false;

    SynonymSet(const WordClass& wordClass, int offset) {
        WordReader line{wordClass.data.GetLine(size_t(offset))};
        line.Skip(1);
        area = line.ReadNumber();
        line.Skip(1);
        for (int count = line.ReadNumber(16); count > 0; --count, line.Skip(1))
            words << DecodeWord(line.ReadWord());
        for (int count = line.ReadNumber(); count > 0 && !broaderTermOffset; --count, line.Skip(2)) {
            const Line pointer = line.ReadWord();
            if (const int target = line.ReadNumber(); pointer.starts_with('@')) {
                broaderTermOffset = target;
                isName = pointer == "@i";
            }
        }
    }

    bool IsVisibleThing() const {
        return area == Animal || area == Artifact || area == Food || area == Object || area == Plant;
    }

    TermCategory Category() const {
        if (area == Person)
            return TermCategory::People;
        if (area == Location || (area == Object && isName))
            return TermCategory::Place;
        return IsVisibleThing() || area == Body || area == Substance ? TermCategory::Subject : TermCategory::Concept;
    }
};

/// The line of a word in the index. It lists the word's meanings.
struct IndexEntry {
    const WordClass* wordClass = nullptr;
    Line line;
    int senseCount = 0;
    /// How many of the meanings occur in everyday texts. The line lists these first.
    int commonSenseCount = 0;
    WordReader offsets;

    IndexEntry() = default;

    IndexEntry(const WordClass& entryClass, Line indexLine)
        : wordClass(&entryClass), line(indexLine), offsets{indexLine} {
        offsets.Skip(2);
        senseCount = offsets.ReadNumber();
        offsets.Skip(offsets.ReadNumber() + 1);
        commonSenseCount = offsets.ReadNumber();
    }
};

/// Finds the index entry of a word. Most keywords are nouns, so this function prefers the noun. It returns the
/// adjective only if the word is no noun or more common as an adjective, and the verb only if the word is neither.
IndexEntry FindEntry(Line key) {
    const auto& [nouns, adjectives, verbs] = GetWordClasses();
    const IndexEntry noun(nouns, nouns.index.FindLine(key)), adjective(adjectives, adjectives.index.FindLine(key));
    if (adjective.senseCount > 0 && (noun.senseCount == 0 || adjective.commonSenseCount > noun.commonSenseCount))
        return adjective;
    return noun.senseCount > 0 ? noun : IndexEntry(verbs, verbs.index.FindLine(key));
}

std::vector<Sense> SelectSenses(IndexEntry entry) {
    constexpr size_t MaxSenses = 4;
    const bool isNoun = entry.wordClass == &GetWordClasses()[0];
    std::vector<SynonymSet> selected;
    size_t commonCount = 0;
    for (int rank = 0;
         rank < (isNoun ? entry.senseCount : std::min(entry.senseCount, 1)) && selected.size() < MaxSenses; ++rank) {
        const SynonymSet meaning(*entry.wordClass, entry.offsets.ReadNumber());
        const bool isCommon = rank < std::min(entry.commonSenseCount, 2);
        // Keywords rarely mean a name, such as that of a person. So use a name only as the first meaning, and only if
        // it is a place, a common meaning, or the last meaning of the word.
        if (meaning.isName
            && (!selected.empty() || (meaning.area != Location && !isCommon && rank + 1 < entry.senseCount)))
            continue;
        const bool isNewArea = std::ranges::count(selected, meaning.area, &SynonymSet::area) == 0;
        if (selected.empty() || (isNewArea && !selected[0].isName && (isCommon || meaning.IsVisibleThing()))) {
            selected.push_back(meaning);
            commonCount += isCommon;
        }
    }
    const QString word = DecodeWord(WordReader{entry.line}.ReadWord());
    std::vector<Sense> senses;
    for (SynonymSet& meaning : selected) {
        const auto ownWord = std::ranges::find_if(
            meaning.words, [&](const QString& w) { return w.compare(word, Qt::CaseInsensitive) == 0; });
        QString text = ownWord == meaning.words.end() ? word : meaning.words.takeAt(ownWord - meaning.words.begin());
        // If there are several meanings, add the broader word to their texts, as in "crane - wading bird". If only the
        // first meaning is common, its text stays "crane".
        if (selected.size() > 1 && !(senses.empty() && commonCount == 1) && meaning.broaderTermOffset)
            text +=
                QualifierSeparator.toString() + SynonymSet(*entry.wordClass, meaning.broaderTermOffset).words.value(0);
        if (std::ranges::count(senses, text, &Sense::text) > 0)
            continue;
        // The ID is the position of the word's line plus the number of the meaning. A line has more characters than a
        // word has meanings, so all IDs are different.
        const auto id = entry.wordClass->firstID + qint32(entry.wordClass->index.GetOffset(entry.line) + senses.size());
        const int popularity =
            std::clamp(15 + 40 * entry.commonSenseCount + 5 * entry.senseCount - 30 * int(senses.size()), 5, 220);
        senses.push_back(
            {id, text, meaning.words, meaning.Category(), quint8(popularity), isNoun ? meaning.broaderTermOffset : 0});
    }
    return senses;
}

} // namespace

std::vector<Sense> FindSenses(const QString& word) {
    return SelectSenses(FindEntry(EncodeWord(word).toStdString()));
}

QStringList GetBaseForms(const QString& word) {
    constexpr std::pair<QStringView, QStringView> Endings[] = {{u"ies", u"y"},   {u"s", u""},    {u"es", u""},
                                                               {u"men", u"man"}, {u"ing", u"e"}, {u"ing", u""},
                                                               {u"ed", u"e"},    {u"ed", u""}};
    QStringList forms{word};
    for (const WordClass& wordClass : GetWordClasses())
        if (WordReader line{wordClass.irregular.FindLine(EncodeWord(word).toStdString())}; !line.ReadWord().empty())
            forms << DecodeWord(line.ReadWord());
    for (const auto& [ending, base] : Endings)
        if (word.size() > ending.size() + 2 && word.endsWith(ending))
            forms << word.chopped(ending.size()) + base.toString();
    forms << QString(word).replace('-', ' ') << QString(word).replace(' ', '-');
    return forms;
}

QStringList GetBroaderWords(const Sense& sense) {
    QStringList words;
    for (int offset = sense.category == TermCategory::Concept ? 0 : sense.broaderTermOffset;
         offset && words.size() < 3;) {
        const SynonymSet broader(GetWordClasses()[0], offset);
        if (broader.area == Tops)
            break;
        words << broader.words.value(0);
        offset = broader.broaderTermOffset;
    }
    return words;
}

void ForEachSense(const std::function<void(const QString&, const Sense&)>& visit) {
    for (const WordClass& wordClass : GetWordClasses())
        for (Line line = wordClass.index.GetLine(0); !line.empty();
             line = wordClass.index.GetLine(wordClass.index.GetOffset(line) + line.size() + 1)) {
            // The file begins with the text of its licence. These lines begin with a space, so their first word is
            // empty and FindEntry finds nothing.
            const Line key = WordReader{line}.ReadWord();
            if (const IndexEntry entry = FindEntry(key); entry.senseCount > 0 && entry.wordClass == &wordClass)
                for (const Sense& sense : SelectSenses(entry))
                    visit(DecodeWord(key), sense);
        }
}

} // namespace Velmora::Dictionary
