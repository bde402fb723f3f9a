#pragma once

#include "operations/Macros.h"
#include "submission/History.h"
#include "support/ScriptedServices.h"
#include "sync/SyncRun.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

namespace Velmora {

/// One step of the sync against answers that the test writes.
class ServiceStepTest : public ScriptedServices {
protected:
    ServiceStepTest() {
        Await(Dbs::UnpersistFromFileAsync());
        Macros::Init();
        Dbs::Options().Change([](OptionsFields& f) { f.UILanguage = "en"; });
        Dbs::Admin().Change([](AdminFields& f) { f.UserDataReadOn = DateTime::Now(); });
        SetDomain(Literals::QuarrinDomain);
        // Pictures are not the subject here.
        agency_.Answer("", AgencyAnswer::Json("{}", 404));
    }

    ~ServiceStepTest() override {
        Macros::CancelAll();
        EndWork();
        Macros::Close();
    }

    SyncRun Run() { return {&operation_, stop_.get_token()}; }

    static AgencyAnswer JsonAnswer(const QJsonObject& object) {
        return AgencyAnswer::Json(QJsonDocument(object).toJson(QJsonDocument::Compact));
    }

    /// None of them says anything about what there is.
    static std::vector<AgencyAnswer> BadAnswers() {
        return {AgencyAnswer::Fail(), AgencyAnswer::CutOff(), AgencyAnswer::Nonsense(), AgencyAnswer::Json("{}"),
                AgencyAnswer::Html("<form action=sessions>Sign in</form>")};
    }

    /// "action | result" of each entry since the last call.
    static QStringList TakeHistory() {
        QStringList lines;
        for (const auto& item : Dbs::History().AsList())
            lines << item->Action + " | " + item->Result;
        Dbs::History().Clear();
        return lines;
    }

    static bool TakeHistoryHasError() { return !TakeHistory().filter(" | Error").isEmpty(); }

    Macro operation_;
    std::stop_source stop_;
};

} // namespace Velmora
