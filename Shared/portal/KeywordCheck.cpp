#include "portal/KeywordCheck.h"

#include "backend/RuntimeItems.h"
#include "base/Json.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Refs.h"
#include "catalogue/Terms.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Singleton.h"
#include "runtime/VL.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

/// Returns the term's name in the vocabulary and the name that the portal used last. They differ if the portal has
/// renamed the term since the vocabulary was made.
QStringList GetTermNames(qint32 id) {
    const QString text = KeywordCheck::GetTermText(id);
    return text.isEmpty() ? QStringList() : QStringList{text, KeywordText::ToLower(Dbs::Terms()[id]->EnglishText())};
}

struct LocalizedName {
    QString locale, text;
};

/// If the vocabulary has no name for the term in the keyword language, returns its name in another language. Otherwise
/// returns none.
std::optional<LocalizedName> FindNameInOtherLanguage(qint32 id) {
    auto& terms = Dbs::Terms();
    if (id < 0 || terms.GetTermData(id))
        return {};
    const QString& currentLocale = KeywordText::Language().Locale;
    if (const QString& defaultLocale = Refs::Languages().DefaultLanguage().Locale; defaultLocale != currentLocale)
        if (const auto* data = terms.GetDefaultTermData(id))
            return LocalizedName{defaultLocale, data->Text};
    const auto term = terms[id];
    const QString& termLocale = term->Data().Locale;
    return termLocale.isEmpty() || termLocale == currentLocale
               ? std::nullopt
               : std::optional(LocalizedName{termLocale, term->EnglishText()});
}

void ReportDifference(const char* difference, qint32 id, const QString& text, const QByteArray& answer) {
    VL::ReportAppEvent(AppEvent::KeywordDiffersOnPortal, nullptr,
                       QStringLiteral("%1: %2 \"%3\" %4").arg(difference, QString::number(id), text, QString(answer)));
}

} // namespace

QString KeywordCheck::GetTermText(qint32 id) {
    const auto term = Dbs::Terms()[id];
    // The line above adds the term to the catalogue if the vocabulary has it. Otherwise its text is only a placeholder.
    return Dbs::Terms().ContainsKey(id) ? term->Text() : QString();
}

QStringList KeywordCheck::GetTextsToLookUp(const TermRefs& terms) {
    QStringList texts;
    for (const qint32 id : terms.IDs)
        for (const QString& text : GetTermNames(id)) {
            texts << text;
            if (const auto hyphen = text.indexOf('-'); hyphen >= 0)
                texts << text.left(hyphen).trimmed();
        }
    texts.removeDuplicates();
    return texts;
}

QMap<QString, QStringList> KeywordCheck::GetTextsInOtherLanguages(const TermRefs& terms) {
    QMap<QString, QStringList> texts;
    for (const qint32 id : terms.IDs)
        if (const auto name = FindNameInOtherLanguage(id))
            texts[name->locale] << name->text;
    return texts;
}

KeywordCheck::KeywordCheck(const TermRefs& terms, const KRT_SubmissionTerms& answer, qsizetype maxCount,
                           const std::vector<KRT_SubmissionTerms>& otherLanguageAnswers) {
    QHash<qint32, QString> textsByID;
    QHash<QString, qint32> idsByText;
    const auto indexAnswer = [&](const KRT_SubmissionTerms& answered, bool isOtherLanguage) {
        for (const auto& [keyword, found] : answered)
            for (const KRT_SubmissionTerm& term : found)
                if (const auto id = Term::IDFromString(term.term_id)) {
                    if (!textsByID.contains(*id))
                        textsByID.insert(*id, term.term);
                    if (const QString text = KeywordText::Normalize(term.term);
                        !isOtherLanguage && !idsByText.contains(text))
                        idsByText.insert(text, *id);
                }
    };
    indexAnswer(answer, false);
    for (const KRT_SubmissionTerms& answered : otherLanguageAnswers)
        indexAnswer(answered, true);

    const bool onlyVocabulary = Dbs::Options().Is(Switch::OnlySendCVTerms);
    // While the vocabulary of the keyword language is still to be downloaded, a term's text may be in another language.
    // The portal could take it for another keyword.
    const bool mayBeOtherLanguage =
        !Dbs::Terms().IsKeywordLanguageLoaded()
        && Singleton<RuntimeItems>::Instance().NeedsVocabularyDownload(KeywordText::Language().Index);
    const auto add = [&](const QString& text, std::optional<qint32> id) {
        if (qsizetype(Keywords.size()) < maxCount)
            Keywords.push_back({id ? std::optional(QString::number(*id)) : std::nullopt, text, id.has_value()});
    };
    QByteArray answerJson;
    const auto report = [&](const char* difference, qint32 id, const QString& text) {
        if (answerJson.isEmpty())
            answerJson = Json::Write(answer);
        ReportDifference(difference, id, text, answerJson);
    };

    for (const qint32 id : terms.IDs) {
        const QString text = GetTermText(id);
        const QString normalized = KeywordText::Normalize(text);
        if (id < 0 && onlyVocabulary)
            continue;
        if (const auto portalText = textsByID.constFind(id); id >= 0 && portalText != textsByID.cend()) {
            add(*portalText, id);
            if (!text.isEmpty() && KeywordText::Normalize(*portalText) != normalized)
                report("The portal has another text for", id, text);
        } else if (text.isEmpty() || (id >= 0 && (mayBeOtherLanguage || FindNameInOtherLanguage(id)))) {
            IsComplete = false;
        } else if (id < 0) {
            add(text, {});
        } else if (const auto portalID = idsByText.constFind(normalized); portalID != idsByText.cend()) {
            add(text, *portalID);
            report("The portal has another ID for", id, text);
        } else {
            add(text, {});
            report("The portal doesn't know", id, text);
        }
    }
}

Task<KeywordCheck> QueryValidKeywords(TermRefs terms, qsizetype maxCount, std::stop_token stop) {
    const auto answer = co_await KRTCmd::GetSubmissionKeywordsAsync(KeywordCheck::GetTextsToLookUp(terms), stop);
    std::vector<KRT_SubmissionTerms> otherLanguageAnswers;
    for (const auto& [locale, texts] : KeywordCheck::GetTextsInOtherLanguages(terms).asKeyValueRange())
        otherLanguageAnswers.push_back(*(co_await KRTCmd::GetSubmissionKeywordsAsync(texts, stop, locale)).keywords);
    co_return KeywordCheck(terms, answer.keywords.value(), maxCount, otherLanguageAnswers);
}

} // namespace Velmora
