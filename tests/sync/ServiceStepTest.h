#pragma once

#include "operations/Macros.h"
#include "submission/History.h"
#include "support/ScriptedServiceTest.h"
#include "sync/SyncRun.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

namespace Velmora {

/// Runs single steps of the sync. The test itself writes the answers of the services.
class ServiceStepTest : public ScriptedServiceTest {
protected:
    ServiceStepTest() {
        WaitFor(Dbs::UnpersistFromFileAsync());
        Macros::Init();
        Dbs::Options().Change([](OptionsFields& f) { f.UILanguage = "en"; });
        Dbs::Admin().Change([](AdminFields& f) { f.UserDataReadOn = DateTime::Now(); });
        SetDomain(Literals::QuarrinDomain);
        // By default, the stand-in answers every request with the status 404. Each test sets the answers that it needs.
        agency_.SetAnswer("", AgencyAnswer::Json("{}", 404));
    }

    ~ServiceStepTest() override {
        Macros::CancelAll();
        WaitForPoolWork();
        Macros::Close();
    }

    SyncRun MakeSyncRun() { return {&operation_, stop_.get_token()}; }

    static AgencyAnswer MakeJsonAnswer(const QJsonObject& object) {
        return AgencyAnswer::Json(QJsonDocument(object).toJson(QJsonDocument::Compact));
    }

    struct BadAnswer {
        const char* label;
        AgencyAnswer answer;
    };

    /// Returns answers without usable data. The sync must not mistake them for an empty list.
    static std::vector<BadAnswer> MakeBadAnswers() {
        return {{"the service is unavailable", AgencyAnswer::Unavailable()},
                {"the connection is lost in the middle of the answer", AgencyAnswer::CutOff()},
                {"the answer is not JSON", AgencyAnswer::Nonsense()},
                {"the answer is an empty object", AgencyAnswer::Json("{}")},
                {"the answer is a sign-in page", AgencyAnswer::Html("<form action=sessions>Sign in</form>")}};
    }

    /// Returns "action | result" for each entry that was added to the history since the last call.
    static QStringList GetNewHistory() {
        QStringList lines;
        for (const auto& item : Dbs::History().AsList())
            lines << item->Action + " | " + item->Result;
        Dbs::History().Clear();
        return lines;
    }

    static bool HasNewErrorInHistory() { return !GetNewHistory().filter(" | Error").isEmpty(); }

    Macro operation_;
    std::stop_source stop_;
};

} // namespace Velmora
