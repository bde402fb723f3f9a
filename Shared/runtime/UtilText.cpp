#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/InterfaceLanguages.h"
#include "runtime/Literals.h"
#include "runtime/Nouns.h"
#include "runtime/Phrases.h"
#include "runtime/Util.h"
#include "runtime/VL.h"

#include <QRegularExpression>

namespace Velmora {

namespace {

[[noreturn]] void ThrowInvalidFormat(QStringView format) {
    throw Exception(QStringLiteral("\"%1\" cannot be filled in.").arg(format));
}

/// Returns the text that replaces a placeholder. The placeholder comes without its braces, and consists of an index, a
/// width and a format: "1,-8:N2".
QString FormatPlaceholder(QStringView placeholder, const std::vector<FormatValue>& values) {
    const auto colon = placeholder.indexOf(u':');
    const auto format = colon < 0 ? QStringView() : placeholder.sliced(colon + 1);
    const auto head = colon < 0 ? placeholder : placeholder.first(colon);
    const auto comma = head.indexOf(u',');
    bool isIndex = false;
    bool isWidth = true;
    const uint valueIndex = (comma < 0 ? head : head.first(comma)).toUInt(&isIndex);
    const int width = comma < 0 ? 0 : head.sliced(comma + 1).toInt(&isWidth);
    if (!isIndex || !isWidth || valueIndex >= values.size() || std::abs(width) > 1000)
        ThrowInvalidFormat(placeholder);
    const QString text = values[valueIndex].ToText(format);
    return width < 0 ? text.leftJustified(-width) : text.rightJustified(width);
}

QString FillPlaceholders(QStringView format, const std::vector<FormatValue>& values) {
    QString text;
    for (qsizetype index = 0; index < format.size(); ++index) {
        const QChar c = format[index];
        if (c != u'{' && c != u'}') {
            text += c;
        } else if (format.sliced(index + 1).startsWith(c)) {
            text += c;
            ++index;
        } else {
            const auto end = format.indexOf(u'}', index + 1);
            if (c == u'}' || end < 0)
                ThrowInvalidFormat(format);
            text += FormatPlaceholder(format.sliced(index + 1, end - index - 1), values);
            index = end;
        }
    }
    return text;
}

bool IsWordCharacter(QChar c) {
    return c.isLetterOrNumber() || c == u'_';
}

/// True if a word begins or ends between this character and the one before it.
bool IsWordBoundary(const QString& text, qsizetype index) {
    const bool before = index > 0 && IsWordCharacter(text[index - 1]);
    const bool after = index < text.size() && IsWordCharacter(text[index]);
    return before != after;
}

/// True if the text may contain a character that NormalizeForComparison changes. Searches call this for every text in a
/// list, so the loop has no branches, which makes it faster.
bool NeedsNormalization(const QString& text) {
    quint16 found = 0;
    for (const QChar c : text) {
        const auto isIn = [code = c.unicode()](quint16 first, quint16 last) {
            return quint16(quint16(code - first) <= quint16(last - first));
        };
        // Turkish letters, accents, Japanese voicing marks, and parts of Korean syllables.
        found |= isIn(u'İ', u'ı') | isIn(0x300, 0x36F) | isIn(0x3099, 0x309A) | isIn(0x1100, 0x11FF);
    }
    return found;
}

} // namespace

QString Util::NormalizeForComparison(const QString& text) {
    if (!NeedsNormalization(text))
        return text;
    return text.normalized(QString::NormalizationForm_C).replace(u'İ', u'i').replace(u'ı', u'i');
}

bool Util::StringContainsWholeWord(const QString& text, const QString& word) {
    for (qsizetype index = 0; (index = text.indexOf(word, index, Qt::CaseInsensitive)) >= 0; ++index)
        if (IsWordBoundary(text, index) && IsWordBoundary(text, index + word.size()))
            return true;
    return false;
}

QStringList Util::ParseFindString(const QString& text) {
    static const QRegularExpression quote(QStringLiteral("[\"“”„]"));
    static const QRegularExpression blanks(QStringLiteral("\\s+"), QRegularExpression::UseUnicodePropertiesOption);
    QStringList words;
    bool isPhrase = false;
    for (const QString& part : text.split(quote)) {
        if (isPhrase)
            words += part;
        else
            words += part.split(blanks);
        isPhrase = !isPhrase;
    }
    words.removeIf([](const QString& word) { return word.trimmed().isEmpty(); });
    return words;
}

QString Util::SafeFormat(const QString& format, const std::vector<FormatValue>& values) {
    if (values.empty())
        return format;
    try {
        return FillPlaceholders(format, values);
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::TextNotFormatted, std::current_exception(),
                           QStringLiteral("%1 (%2 values)").arg(format).arg(values.size()));
        return format;
    }
}

QString Util::TruncateString(const QString& text, int maximum) {
    return text.size() <= maximum ? text : text.first(maximum).append(Literals::Ellipsis);
}

QString Util::JoinNamesUpToLimit(QStringList names) {
    constexpr qsizetype MaxNames = 20;
    names.sort();
    if (const qsizetype remainingCount = names.size() - MaxNames; remainingCount > 0)
        names = names.first(MaxNames) << QStringLiteral("+%1").arg(remainingCount);
    return names.join(QStringLiteral(", "));
}

QString Util::AppendStringSuffix(const QString& name) {
    // Don't count up a number of four or more digits: it is a year or comes from a camera.
    static const QRegularExpression copyNumber(QStringLiteral("(?<= )[0-9]{1,3}$"));
    static const QRegularExpression trailingBlanks(QStringLiteral("\\s+$"));
    const auto match = copyNumber.match(name);
    return match.hasMatch() ? name.first(match.capturedStart()) + QString::number(match.captured().toInt() + 1)
                            : QString(name).remove(trailingBlanks) + " 2";
}

Phrase Util::PlurifyRscIndex(int count, Phrase singularPhrase, Phrase pluralPhrase) {
    const bool isZeroSingular = GetInterfaceLanguage(Phrases::Current().Language()).isZeroSingular;
    return count == 1 || (count == 0 && isZeroSingular) ? singularPhrase : pluralPhrase;
}

QString Util::PlurifyLabel(int count, Phrase singularPhrase, Phrase pluralPhrase, bool lowerCase) {
    QString label = Env::rsc(PlurifyRscIndex(count, singularPhrase, pluralPhrase));
    // Except in Turkish, toLower turns İ into an i with a second dot, so replace this letter before.
    return lowerCase && !AreNounsCapitalized() ? QLocale().toLower(label.replace(u'İ', u'i')) : label;
}

QString Util::ReplaceTokens(const QString& page) {
    static const QRegularExpression token(QStringLiteral("\\{\\{(\\w+)\\}\\}"));
    QString filled;
    qsizetype copiedEnd = 0;
    for (const auto& match : token.globalMatch(page)) {
        bool isNumber = false;
        const auto phrase = Phrase(match.capturedView(1).toInt(&isNumber));
        filled += QStringView(page).sliced(copiedEnd, match.capturedStart() - copiedEnd);
        filled += isNumber ? Env::rsc(phrase).toHtmlEscaped() : Literals::UnknownCode.toString();
        copiedEnd = match.capturedEnd();
    }
    return filled.append(QStringView(page).sliced(copiedEnd));
}

QString Util::MaskLettersAndDigits(QString text) {
    // Some scripts write vowels as marks on letters, so replace these marks, too.
    static const QRegularExpression letter(QStringLiteral("[\\p{L}\\p{M}]")), digit(QStringLiteral("\\p{N}"));
    return text.replace(letter, QStringLiteral("x")).replace(digit, QStringLiteral("0"));
}

QString Util::StringDictToString(const QMap<QString, QString>& entries) {
    QStringList texts;
    for (const auto& [key, value] : entries.asKeyValueRange())
        texts += key + '=' + value;
    return '{' + texts.join(u',') + '}';
}

QString Util::VersionAsVerboseString(const QVersionNumber& version) {
    return QVersionNumber(version.majorVersion(), version.minorVersion(), version.microVersion()).toString();
}

} // namespace Velmora
