#pragma once

#include "catalogue/TermRefs.h"
#include "portal/KeywordMessages.h"

#include <QStringList>

namespace Velmora {

/// An asset's terms as the portal takes them. Ask it about TextsToLookUp first, then make this from its answer.
/// Main thread only.
struct KeywordCheck {
    KeywordCheck(const TermRefs& terms, const KRT_SubmissionTerms& answer, qsizetype maxCount);

    static QStringList TextsToLookUp(const TermRefs& terms);

    std::vector<KRT_SubmissionTermUpdate> Keywords;

    /// Some terms have no text as long as the vocabulary isn't loaded. They are missing in Keywords, which must not
    /// replace those that the portal has.
    bool IsComplete = true;
};

} // namespace Velmora
