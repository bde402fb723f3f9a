#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "settings/Admin.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

/// What an account needs when an earlier version ran with it before. A new installation has version 0.0.0.0: its first
/// sync brings all that was ever published, which statements sell.
constexpr AdminFlag AccountSteps[] = {AdminFlag::FullSyncRequested, AdminFlag::ImportFullPortfolio,
                                      AdminFlag::ResetNominations, AdminFlag::RecalcStatements};

const QVersionNumber FirstWithoutSteps = {1};

/// Languages that the program learned later: whoever uses the machine in one of them gets it now.
constexpr QStringView NewLanguages[] = {u"nl", u"ru"};

} // namespace

void Options::EvalSoftVersion() {
    const QVersionNumber before = Data().SoftVersion;
    const bool isDefaultLanguage = Data().UILanguage == "en";
    showLicenseOnStart_ = isDefaultLanguage && before.normalized() != Env::Current().SoftVersion.normalized();

    if (before >= FirstWithoutSteps)
        return;
    Dbs::Admin().Change([](AdminFields& admin) {
        for (const AdminFlag flag : AccountSteps)
            admin.Flags.Set(flag, true);
        admin.RelayCount2 = 0;
    });
    if (isDefaultLanguage) {
        const QString culture = QLocale::system().uiLanguages().value(0);
        const auto learned = std::ranges::find_if(NewLanguages, [&](auto code) { return culture.startsWith(code); });
        if (learned != std::end(NewLanguages)) {
            Change([&](OptionsFields& f) { f.UILanguage = learned->toString(); });
            Dbs::Refs().Phrases().Reset(Data().UILanguage);
        }
    }
}

void Options::UpdateSoftVersion() {
    Change([](OptionsFields& f) { f.SoftVersion = Env::Current().SoftVersion; });
}

} // namespace Velmora
