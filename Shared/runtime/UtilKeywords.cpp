#include "runtime/Util.h"

#include <QRegularExpression>

namespace Velmora {

QStringList Util::ConditionKeywordString(const QString& text, bool smartSplit, const QLocale& keywordLanguage) {
    static const QRegularExpression lineEnd(QStringLiteral("\r\n|\n|\r"));
    // What web pages have around words: characters that nobody sees, and the marks of lists.
    static const QRegularExpression unseen(QStringLiteral("\\p{Cf}"));
    static const QRegularExpression bullets(QStringLiteral("(?<![^,])\\s*[•‣◦⁃∙·▪●■]\\s*"),
                                            QRegularExpression::UseUnicodePropertiesOption);
    static const QRegularExpression outerCommas(QStringLiteral("^,+|,+$"));
    // What spreadsheets and writers of Chinese and Japanese put between keywords. Where it stands, nothing else has to
    // be guessed.
    static const QRegularExpression clearSeparators(QStringLiteral("[\t，、]"));

    // A Mac keeps accents apart from their letters.
    const QString whole = text.normalized(QString::NormalizationForm_C);
    QString keywords = keywordLanguage.toLower(whole).remove(unseen).replace(lineEnd, ",");
    keywords.remove(bullets).remove(outerCommas);
    if (keywords.contains(clearSeparators))
        keywords.replace(clearSeparators, ",").replace(u';', u',');
    else if (smartSplit)
        keywords = SmartKeywordSplit(keywords);
    keywords.remove(u'"');

    QStringList list;
    for (const QString& keyword : keywords.split(u','))
        if (const QString trimmed = keyword.trimmed(); !trimmed.isEmpty())
            list += trimmed;
    list.removeDuplicates();
    return list;
}

QString Util::SmartKeywordSplit(const QString& text) {
    QString split = text;
    if (text.contains(u','))
        return split.remove(u';');
    if (text.contains(u';'))
        return split.replace(u';', u',');
    // Up to five words may be one keyword.
    return text.count(u' ') >= 5 ? split.replace(u' ', u',') : text;
}

bool Util::IsCJKText(const QString& text) {
    return std::ranges::any_of(text.toUcs4(),
                               [](uint codePoint) { return codePoint >= 0x30A0 && codePoint <= 0x2FA1F; });
}

} // namespace Velmora
