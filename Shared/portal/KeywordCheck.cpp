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

/// The portal may have renamed a term since the vocabulary was made.
QStringList GetTermNames(qint32 id) {
    const QString text = KeywordCheck::GetTermText(id);
    return text.isEmpty() ? QStringList() : QStringList{text, KeywordText::ToLower(Dbs::Terms()[id]->EnglishText())};
}

struct LocalizedName {
    QString locale, text;
};

/// How another language calls a term that has no name in the keyword language here.
std::optional<LocalizedName> FindNameInOtherLanguage(qint32 id) {
    auto& terms = Dbs::Terms();
    if (id < 0 || terms.GetTermData(id))
        return {};
    const QString& today = KeywordText::Language().Locale;
    if (const QString& usual = Refs::Languages().DefaultLanguage().Locale; usual != today)
        if (const auto* data = terms.GetDefaultTermData(id))
            return LocalizedName{usual, data->Text};
    const auto term = terms[id];
    const QString& own = term->Data().Locale;
    return own.isEmpty() || own == today ? std::nullopt : std::optional(LocalizedName{own, term->EnglishText()});
}

void ReportDifference(const char* what, qint32 id, const QString& text, const QByteArray& answer) {
    VL::ReportAppEvent(AppEvent::KeywordDiffersOnPortal, nullptr,
                       QStringLiteral("%1: %2 \"%3\" %4").arg(what, QString::number(id), text, QString(answer)));
}

} // namespace

QString KeywordCheck::GetTermText(qint32 id) {
    const auto term = Dbs::Terms()[id];
    // Which has just taken it in if the vocabulary has it.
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
                           const std::vector<KRT_SubmissionTerms>& foreign) {
    QHash<qint32, QString> textsByID;
    QHash<QString, qint32> idsByText;
    const auto take = [&](const KRT_SubmissionTerms& answered, bool isForeign) {
        for (const auto& [asked, found] : answered)
            for (const KRT_SubmissionTerm& term : found)
                if (const auto id = Term::IDFromString(term.term_id)) {
                    if (!textsByID.contains(*id))
                        textsByID.insert(*id, term.term);
                    if (const QString text = KeywordText::Normalize(term.term); !isForeign && !idsByText.contains(text))
                        idsByText.insert(text, *id);
                }
    };
    take(answer, false);
    for (const KRT_SubmissionTerms& answered : foreign)
        take(answered, true);

    const bool onlyVocabulary = Dbs::Options().Is(Switch::OnlySendCVTerms);
    // In another language, the same text can be another keyword.
    const bool mayAllBeForeign =
        !Dbs::Terms().IsKeywordLanguageLoaded()
        && Singleton<RuntimeItems>::Instance().NeedsTermDataDownload(KeywordText::Language().Index);
    const auto add = [&](const QString& text, std::optional<qint32> id) {
        if (qsizetype(Keywords.size()) < maxCount)
            Keywords.push_back({id ? std::optional(QString::number(*id)) : std::nullopt, text, id.has_value()});
    };
    QByteArray log;
    const auto report = [&](const char* what, qint32 id, const QString& text) {
        if (log.isEmpty())
            log = Json::Write(answer);
        ReportDifference(what, id, text, log);
    };

    for (const qint32 id : terms.IDs) {
        const QString text = GetTermText(id);
        const QString folded = KeywordText::Normalize(text);
        if (id < 0 && onlyVocabulary)
            continue;
        if (const auto known = textsByID.constFind(id); id >= 0 && known != textsByID.cend()) {
            add(*known, id);
            if (!text.isEmpty() && KeywordText::Normalize(*known) != folded)
                report("The portal has another text for", id, text);
        } else if (text.isEmpty() || (id >= 0 && (mayAllBeForeign || FindNameInOtherLanguage(id)))) {
            IsComplete = false;
        } else if (id < 0) {
            add(text, {});
        } else if (const auto other = idsByText.constFind(folded); other != idsByText.cend()) {
            add(text, *other);
            report("The portal has another ID for", id, text);
        } else {
            add(text, {});
            report("The portal doesn't know", id, text);
        }
    }
}

Task<KeywordCheck> QueryValidKeywords(TermRefs terms, qsizetype maxCount, std::stop_token stop) {
    const auto answer = co_await KRTCmd::GetSubmissionKeywordsAsync(KeywordCheck::GetTextsToLookUp(terms), stop);
    std::vector<KRT_SubmissionTerms> foreign;
    for (const auto& [locale, texts] : KeywordCheck::GetTextsInOtherLanguages(terms).asKeyValueRange())
        foreign.push_back(*(co_await KRTCmd::GetSubmissionKeywordsAsync(texts, stop, locale)).keywords);
    co_return KeywordCheck(terms, answer.keywords.value(), maxCount, foreign);
}

} // namespace Velmora
