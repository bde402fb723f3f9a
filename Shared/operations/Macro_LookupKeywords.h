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

/// Asks the portal which terms free keywords may mean, and stores the answers as tags. The assets that wait for them
/// get the terms that leave no doubt. What fails is tried again every minute, or after the next sign-in.
class Macro_LookupKeywords final : public Macro {
public:
    Macro_LookupKeywords();

    /// These texts were answered, have failed or are being tried again.
    Event<const QStringList&> KeywordStatusChanged;

    /// Keywords that the user has just typed count as an edit of these assets when the terms come.
    void Request(const QStringList& keywords, const std::vector<std::shared_ptr<Asset>>& assets = {},
                 bool areTyped = false);
    void RequestRetry();

    /// Gives assets the terms of their keywords that still wait, each looked up in the keyword language in which it
    /// came: with one question for each language, however many assets there are. All others that wait get theirs soon
    /// after. Throws as KRTCmd does, and at the end if the portal has refused a word.
    static Task<> MatchPendingKeywordsAsync(std::vector<std::shared_ptr<Asset>> assets, std::stop_token stop);

    /// Of the latest question.
    RequestError LastError() const { return lastError_; }

    /// Why a text that has no tag yet has none. One that failed says so even when others were answered since.
    RequestError ErrorFor(const QString& text) const;

private:
    Task<> ProcessKeywordsAsync();
    Task<> LookUpTextsAsync(QStringList texts);
    Task<> ProcessAssets();
    void OnRetryTimer();

    QStringList queue_;
    QSet<QString> queuedTexts_;
    /// Those whose keywords may have got an answer.
    QSet<QUuid> pendingAssets_;
    /// Those for which the user has typed keywords in this run, until all are known.
    QSet<QUuid> assetsWithTypedKeywords_;
    QSet<QString> textsToRetry_;
    RequestError lastError_ = RequestError::None;
    int retriesLeft_ = 0;
    Timer retryTimer_;
    Connection onCredentialsChanged_, onSignedIn_;
};

} // namespace Velmora
