#include "runtime/Util.h"

#include <QRegularExpression>

namespace Velmora {

QStringList Util::ConditionKeywordString(const QString& text, bool smartSplit, const QLocale& keywordLanguage) {
    static const QRegularExpression lineEnd(QStringLiteral("\r\n|\r"));
    // What web pages have around words: characters that nobody sees, and the marks of lists.
    static const QRegularExpression invisible(QStringLiteral("\\p{Cf}"));
    static const QRegularExpression bullets(QStringLiteral("(?<![^,\n])\\h*(?:[•‣◦⁃∙·▪●■]|[-–—*](?=\\h))\\h*"),
                                            QRegularExpression::UseUnicodePropertiesOption);
    // "1. FC Köln" is no list.
    static const QRegularExpression numbering(QStringLiteral("^\\h*1[.)]\\h.*\n\\s*2[.)]\\h"),
                                              QRegularExpression::MultilineOption);
    static const QRegularExpression numbers(QStringLiteral("^\\h*\\d+[.)]\\h+"), QRegularExpression::MultilineOption);
    // What assistants and mails have around them.
    static const QRegularExpression emphasis(QStringLiteral("(?<![\\w*])(\\*+)([^\\s*][^*\n]*)\\1(?!\\w)"),
                                             QRegularExpression::UseUnicodePropertiesOption);
    static const QRegularExpression quotes(QStringLiteral("[\"“”„«»]"));
    static const QRegularExpression outerCommas(QStringLiteral("^[,\n]+|[,\n]+$"));
    // What spreadsheets, writers of Chinese and Japanese, and lists in one line have between keywords. Where it stands,
    // nothing else has to be guessed.
    static const QRegularExpression clearSeparators(QStringLiteral("[\t，、]|(?<!\\S)[|·•/](?!\\S)"),
                                                    QRegularExpression::UseUnicodePropertiesOption);
    static const QRegularExpression hashtags(QStringLiteral("(?<![^\\s,])#(?=\\d*\\p{L})"),
                                             QRegularExpression::UseUnicodePropertiesOption);

    // A Mac keeps accents apart from their letters.
    const QString composed = text.normalized(QString::NormalizationForm_C);
    QString keywords = keywordLanguage.toLower(composed).remove(invisible).replace(lineEnd, "\n");
    keywords.replace(emphasis, "\\2").remove(quotes).replace(u'‘', u'\'').replace(u'’', u'\'').remove(bullets);
    if (keywords.contains(numbering))
        keywords.remove(numbers);
    // One in the midst of a phrase belongs to it.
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
    // Up to five words may be one keyword.
    return text.count(u' ') >= 5 && !text.contains(u'\n') ? split.replace(u' ', u',') : text;
}

bool Util::IsCJKText(const QString& text) {
    return std::ranges::any_of(text.toUcs4(),
                               [](uint codePoint) { return codePoint >= 0x30A0 && codePoint <= 0x2FA1F; });
}

} // namespace Velmora
