#pragma once

#include "base/Task.h"
#include "catalogue/TermRefs.h"
#include "portal/KeywordMessages.h"

#include <QMap>
#include <QStringList>

namespace Velmora {

/// An asset's terms as the portal takes them, from its answer about GetTextsToLookUp. Main thread only.
struct KeywordCheck {
    /// `foreign` is what it has answered about GetTextsInOtherLanguages.
    KeywordCheck(const TermRefs& terms, const KRT_SubmissionTerms& answer, qsizetype maxCount,
                 const std::vector<KRT_SubmissionTerms>& otherLanguageAnswers = {});

    /// Empty for a term that nothing is known of.
    static QString GetTermText(qint32 id);
    /// What to ask the portal about.
    static QStringList GetTextsToLookUp(const TermRefs& terms);
    /// By locale, the texts of terms that are known in another language only, where the same text means something else.
    static QMap<QString, QStringList> GetTextsInOtherLanguages(const TermRefs& terms);

    std::vector<KRT_SubmissionTermUpdate> Keywords;

    /// Some terms have no text, or maybe only one in another language, as long as the vocabulary isn't loaded. They are
    /// missing in Keywords.
    bool IsComplete = true;
};

/// Asks the portal about the terms. Load the term data first. Throws as KRTCmd does.
Task<KeywordCheck> QueryValidKeywords(TermRefs terms, qsizetype maxCount, std::stop_token stop);

} // namespace Velmora
