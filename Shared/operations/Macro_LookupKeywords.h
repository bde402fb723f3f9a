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

/// Asks the portal which terms a keyword can mean, and stores the answer as a Tag. Assets that have the keyword then
/// get the term whose name is the same, if there is one. Failed requests are repeated every minute, or after the next
/// sign-in.
class Macro_LookupKeywords final : public Macro {
public:
    Macro_LookupKeywords();

    /// Raised for keywords that were answered, have failed, or are being looked up again.
    Event<const QStringList&> KeywordStatusChanged;

    /// Looks up the keywords, and then adds the terms that were found to the assets. If the user has just typed the
    /// keywords, this counts as an edit and can change the status of the assets.
    void Request(const QStringList& keywords, const std::vector<std::shared_ptr<Asset>>& assets = {},
                 bool areTyped = false);
    void RequestRetry();

    /// Looks up all keywords of these assets that have no answer yet, and adds the terms that were found. Each keyword
    /// is looked up in the keyword language in which it was added. There is one request for each language, or more if
    /// it has many keywords. After an answer, Macro_MatchKeywords does the same for all other assets.
    ///
    /// Throws the exceptions of KRTCmd. Throws Exception at the end if the portal has refused a keyword.
    static Task<> MatchPendingKeywordsAsync(std::vector<std::shared_ptr<Asset>> assets, std::stop_token stop);

    /// Why the latest request failed.
    RequestError LastError() const { return lastError_; }

    /// Why a keyword has no answer yet. If its own request failed, this returns an error even if later requests were
    /// successful.
    RequestError ErrorFor(const QString& text) const;

private:
    Task<> ProcessKeywordsAsync();
    Task<> LookUpTextsAsync(QStringList texts);
    Task<> ProcessAssets();
    void OnRetryTimer();

    QStringList queue_;
    QSet<QString> queuedTexts_;
    /// The assets whose keywords may have been answered.
    QSet<QUuid> pendingAssets_;
    /// The assets for which the user has typed keywords since the program started, until all their keywords are
    /// answered.
    QSet<QUuid> assetsWithTypedKeywords_;
    QSet<QString> textsToRetry_;
    RequestError lastError_ = RequestError::None;
    int retriesLeft_ = 0;
    Timer retryTimer_;
    Connection onCredentialsChanged_, onSignedIn_;
};

} // namespace Velmora
