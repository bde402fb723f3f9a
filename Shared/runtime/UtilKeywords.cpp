#include "runtime/Util.h"

#include <QRegularExpression>

namespace Velmora {

QStringList Util::ConditionKeywordString(const QString& text, bool smartSplit, const QLocale& keywordLanguage) {
    static const QRegularExpression lineEnd(QStringLiteral("\r\n|\r"));
    // Text from web pages contains invisible characters, and bullets before the items of a list. Remove both.
    static const QRegularExpression invisible(QStringLiteral("\\p{Cf}"));
    static const QRegularExpression bullets(QStringLiteral("(?<![^,\n])\\h*(?:[•‣◦⁃∙·▪●■]|[-–—*](?=\\h))\\h*"),
                                            QRegularExpression::UseUnicodePropertiesOption);
    // Only remove numbers if there is a "2." after the "1.": "1. FC Köln" is a keyword, not a list.
    static const QRegularExpression numbering(QStringLiteral("^\\h*1[.)]\\h.*\n\\s*2[.)]\\h"),
                                              QRegularExpression::MultilineOption);
    static const QRegularExpression numbers(QStringLiteral("^\\h*\\d+[.)]\\h+"), QRegularExpression::MultilineOption);
    // Chat assistants and e-mails put asterisks or quotes around words.
    static const QRegularExpression emphasis(QStringLiteral("(?<![\\w*])(\\*+)([^\\s*][^*\n]*)\\1(?!\\w)"),
                                             QRegularExpression::UseUnicodePropertiesOption);
    static const QRegularExpression quotes(QStringLiteral("[\"“”„«»]"));
    static const QRegularExpression outerCommas(QStringLiteral("^[,\n]+|[,\n]+$"));
    // These characters clearly separate keywords: tabs from spreadsheets, Chinese and Japanese commas, and single signs
    // such as | between words. If the text contains one, there is no need to guess.
    static const QRegularExpression clearSeparators(QStringLiteral("[\t，、]|(?<!\\S)[|·•/](?!\\S)"),
                                                    QRegularExpression::UseUnicodePropertiesOption);
    static const QRegularExpression hashtags(QStringLiteral("(?<![^\\s,])#(?=\\d*\\p{L})"),
                                             QRegularExpression::UseUnicodePropertiesOption);

    // macOS stores accents as separate characters, so combine them with their letters.
    const QString composed = text.normalized(QString::NormalizationForm_C);
    QString keywords = keywordLanguage.toLower(composed).remove(invisible).replace(lineEnd, "\n");
    keywords.replace(emphasis, "\\2").remove(quotes).replace(u'‘', u'\'').replace(u'’', u'\'').remove(bullets);
    if (keywords.contains(numbering))
        keywords.remove(numbers);
    // Only treat # as a separator if a line begins with it. In the middle of a phrase, it belongs to the keyword.
    if (keywords.startsWith(u'#') || keywords.contains(QStringLiteral("\n#")))
        keywords.replace(hashtags, "\t");
    keywords.remove(outerCommas);
    if (keywords.contains(clearSeparators))
        keywords.replace(clearSeparators, ",").replace(u';', u',');
    else if (smartSplit)
        keywords = SmartKeywordSplit(keywords);
    keywords.replace(u'\n', u',');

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
    // Up to five words without a separator may be a single keyword.
    return text.count(u' ') >= 5 && !text.contains(u'\n') ? split.replace(u' ', u',') : text;
}

bool Util::IsCJKText(const QString& text) {
    return std::ranges::any_of(text.toUcs4(),
                               [](uint codePoint) { return codePoint >= 0x30A0 && codePoint <= 0x2FA1F; });
}

} // namespace Velmora
