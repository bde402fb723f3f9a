#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "settings/Admin.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

/// The flags that an account gets if it was last used by a version from `first` to `last`.
struct AccountUpgrade {
    QVersionNumber first;
    QVersionNumber last;
    std::initializer_list<AdminFlag> flags;
};

// So far, these rows only apply if the program starts with new settings, which have the version 0.0.0.0: after its
// installation, or if the settings file is damaged. The next sync must then import everything that was ever published,
// because royalty statements contain sales of all these assets.
const AccountUpgrade AccountUpgrades[] = {
    {{0, 0, 0, 0}, {0, 0, 0, 1}, {AdminFlag::FullSyncRequested, AdminFlag::ImportFullPortfolio}},
    {{}, {0, 0, 0, 0}, {AdminFlag::FullSyncRequested, AdminFlag::ResetNominations, AdminFlag::RecalcStatements}},
};

const QVersionNumber LastVersionWithoutNewLanguages = {0, 0, 0, 0};
const QVersionNumber LastVersionWithOldRelay = {0, 0, 0, 0};

/// Languages into which the program was translated after LastVersionWithoutNewLanguages. After an update from that
/// version, the program changes from English to one of these languages if the computer uses it.
constexpr QStringView NewLanguages[] = {u"nl", u"ru"};

} // namespace

void Options::EvalSoftVersion() {
    const QVersionNumber previousVersion = Data().SoftVersion;
    const bool isDefaultLanguage = Data().UILanguage == "en";
    showLicenseOnStart_ = isDefaultLanguage && previousVersion.normalized() != Env::Current().SoftVersion.normalized();

    Dbs::Admin().Change([&](AdminFields& admin) {
        for (const auto& [first, last, flags] : AccountUpgrades)
            if (previousVersion >= first && previousVersion <= last)
                for (const AdminFlag flag : flags)
                    admin.Flags.Set(flag, true);
        if (previousVersion <= LastVersionWithOldRelay)
            admin.RelayCount2 = 0;
    });
    if (previousVersion <= LastVersionWithoutNewLanguages && isDefaultLanguage) {
        const QString systemLanguage = QLocale::system().uiLanguages().value(0);
        const auto newLanguage =
            std::ranges::find_if(NewLanguages, [&](auto code) { return systemLanguage.startsWith(code); });
        if (newLanguage != std::end(NewLanguages)) {
            Change([&](OptionsFields& f) { f.UILanguage = newLanguage->toString(); });
            Dbs::Refs().Phrases().Reset(Data().UILanguage);
        }
    }
}

void Options::UpdateSoftVersion() {
    Change([](OptionsFields& f) { f.SoftVersion = Env::Current().SoftVersion; });
}

} // namespace Velmora
