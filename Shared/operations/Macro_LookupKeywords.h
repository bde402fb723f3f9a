#pragma once

#include "base/Clock.h"
#include "base/Task.h"
#include "operations/Macro.h"
#include "operations/RequestError.h"

#include <QHash>
#include <QSet>
#include <QStringList>
#include <QUuid>

namespace Velmora {

class Asset;

/// Asks the portal which terms of the agency's vocabulary a keyword can mean, and stores the result as a Tag. For
/// example, "crane" can mean the bird or the machine. Each asset with this keyword then gets the term that has the same
/// name, if there is one. While the portal isn't available, the requests are repeated every minute. If the user isn't
/// signed in, they are repeated after the next sign-in.
class Macro_LookupKeywords final : public Macro {
public:
    Macro_LookupKeywords();

    /// Raised with keywords whose lookup has succeeded, has failed or starts again.
    Event<const QStringList&> KeywordStatusChanged;

    /// Looks up the keywords, and then adds the terms that were found to the assets. `areTyped` means that the user has
    /// just typed the keywords. The new terms then count as an edit, and can change the status of the assets.
    void Request(const QStringList& keywords, const std::vector<std::shared_ptr<Asset>>& assets = {},
                 bool areTyped = false);

    /// Looks up again all keywords whose lookup has failed.
    void RequestRetry();

    /// Looks up all keywords of these assets that were not looked up yet, and adds the terms that were found. Asks for
    /// each keyword in the language in which the user has added it. Afterwards, Macro_MatchKeywords adds the new terms
    /// to other assets that have the same keywords.
    ///
    /// Throws the exceptions of KRTCmd. Throws Exception at the end if the portal has refused a keyword.
    static Task<> MatchPendingKeywordsAsync(std::vector<std::shared_ptr<Asset>> assets, std::stop_token stop);

    /// Why the latest request failed.
    RequestError LastError() const { return lastError_; }

    /// Returns why a keyword hasn't been looked up yet, or None if its lookup is still running. A later successful
    /// request for other keywords doesn't clear this error.
    RequestError GetReasonKeywordLookupFailed(const QString& keyword) const;

private:
    Task<> ProcessKeywordsAsync();
    Task<> LookUpTextsAsync(QStringList texts);
    Task<> ProcessAssets();
    void OnRetryTimer();

    QStringList queue_;
    QSet<QString> queuedTexts_;
    /// The assets to which ProcessAssets adds terms as soon as their keywords have been looked up.
    QSet<QUuid> pendingAssets_;
    /// The assets for which the user has typed keywords in this run of the program. An asset is removed when all its
    /// keywords have been looked up.
    QSet<QUuid> assetsWithTypedKeywords_;
    QSet<QString> textsToRetry_;
    RequestError lastError_ = RequestError::None;
    int retriesLeft_ = 0;
    Timer retryTimer_;
    Connection onCredentialsChanged_, onSignedIn_;
};

} // namespace Velmora
