#pragma once

#include "base/Task.h"
#include "catalogue/TermRefs.h"
#include "portal/KeywordMessages.h"

#include <QMap>
#include <QStringList>

namespace Velmora {

/// Converts an asset's terms to the keywords that the portal accepts. Needs the portal's answers about these terms,
/// since the portal may have changed their IDs or names. Main thread only.
struct KeywordCheck {
    /// `answer` is the portal's answer to a lookup of the texts from GetTextsToLookUp. `otherLanguageAnswers` are those
    /// for the texts from GetTextsInOtherLanguages. The member Keywords gets at most `maxCount` entries.
    KeywordCheck(const TermRefs& terms, const KRT_SubmissionTerms& answer, qsizetype maxCount,
                 const std::vector<KRT_SubmissionTerms>& otherLanguageAnswers = {});

    /// Returns the term's text, or an empty text if neither the catalogue nor the vocabulary has the term.
    static QString GetTermText(qint32 id);
    /// Returns the texts that the portal must look up to find these terms. A term may need several: its name in the
    /// vocabulary, the name that the portal used last, and the short form of both. For example, "crane" is the short
    /// form of "crane - lifting device".
    static QStringList GetTextsToLookUp(const TermRefs& terms);
    /// Returns the texts of terms that have no name in the keyword language. The keys are the locales of these texts.
    /// The portal must look up each text in its own language: in the keyword language, the same text may have another
    /// meaning.
    static QMap<QString, QStringList> GetTextsInOtherLanguages(const TermRefs& terms);

    std::vector<KRT_SubmissionTermUpdate> Keywords;

    /// False if Keywords lacks terms because their text is unknown or may not be in the keyword language. Terms that
    /// are left out for other reasons, such as `maxCount`, don't matter.
    bool IsComplete = true;
};

/// Asks the portal for its current IDs and names of these terms, and returns the terms in the form in which they can be
/// sent to the portal. The vocabulary must be loaded before. Throws the exceptions of KRTCmd.
Task<KeywordCheck> QueryValidKeywords(TermRefs terms, qsizetype maxCount, std::stop_token stop);

} // namespace Velmora
