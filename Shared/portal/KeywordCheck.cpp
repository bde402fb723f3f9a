#include "portal/KeywordCheck.h"

#include "backend/RuntimeItems.h"
#include "base/Json.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Terms.h"
#include "portal/KRTCmd.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Singleton.h"
#include "runtime/VL.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

/// All that the portal may call a term. It may have renamed it since the vocabulary was made. And without a vocabulary
/// in the keyword language, the term's own text may be in any other.
QStringList NamesOf(qint32 id) {
    auto& terms = Dbs::Terms();
    const QString text = KeywordCheck::TextOf(id);
    if (text.isEmpty())
        return {};
    QStringList names{text, KeywordText::Lower(terms[id]->EnglishText())};
    if (const auto* inEnglish = terms.GetTermData(id) ? nullptr : terms.GetDefaultTermData(id))
        names << KeywordText::Lower(inEnglish->Text);
    return names;
}

void ReportDifference(const char* what, qint32 id, const QString& text, const QByteArray& answer) {
    VL::ReportAppEvent(AppEvent::KeywordDiffersOnPortal, nullptr,
                       QStringLiteral("%1: %2 \"%3\" %4").arg(what, QString::number(id), text, QString(answer)));
}

} // namespace

QString KeywordCheck::TextOf(qint32 id) {
    const auto term = Dbs::Terms()[id];
    // Which has just taken it in if the vocabulary has it.
    return Dbs::Terms().ContainsKey(id) ? term->Text() : QString();
}

QStringList KeywordCheck::TextsToLookUp(const TermRefs& terms) {
    QStringList texts;
    for (const qint32 id : terms.IDs)
        for (const QString& text : NamesOf(id)) {
            texts << text;
            if (const auto hyphen = text.indexOf('-'); hyphen >= 0)
                texts << text.left(hyphen).trimmed();
        }
    texts.removeDuplicates();
    return texts;
}

KeywordCheck::KeywordCheck(const TermRefs& terms, const KRT_SubmissionTerms& answer, qsizetype maxCount) {
    QHash<qint32, QString> textsByID;
    QHash<QString, qint32> idsByText;
    for (const auto& [asked, found] : answer)
        for (const KRT_SubmissionTerm& term : found)
            if (const auto id = Term::IDFromString(term.term_id)) {
                if (!textsByID.contains(*id))
                    textsByID.insert(*id, term.term);
                if (const QString text = KeywordText::Fold(term.term); !idsByText.contains(text))
                    idsByText.insert(text, *id);
            }

    const bool onlyVocabulary = Dbs::Options().Is(Switch::OnlySendCVTerms);
    // In another language, the same text can be another keyword.
    const bool mayBeForeign = !Dbs::Terms().KnowsKeywordLanguage()
                              && Singleton<RuntimeItems>::Instance().LacksTermData(KeywordText::Language().Index);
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
        const QString text = TextOf(id);
        const QString folded = KeywordText::Fold(text);
        if (id < 0 && onlyVocabulary)
            continue;
        if (const auto known = textsByID.constFind(id); id >= 0 && known != textsByID.cend()) {
            add(*known, id);
            if (!text.isEmpty() && KeywordText::Fold(*known) != folded)
                report("The portal has another text for", id, text);
        } else if (text.isEmpty() || (id >= 0 && mayBeForeign)) {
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
    const auto answer = co_await KRTCmd::GetSubmissionKeywordsAsync(KeywordCheck::TextsToLookUp(terms), stop);
    co_return KeywordCheck(terms, answer.keywords.value(), maxCount);
}

} // namespace Velmora
