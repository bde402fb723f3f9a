/*
 * Derives the program's folders from the shared state at each call, and formats its texts.
 * RootPath, ResourcePath and AccountDirName must therefore be set before the paths are used.
 */
#include "runtime/Env.h"

#include "runtime/Phrases.h"
#include "runtime/Util.h"

namespace Velmora {

Env::State& Env::Current() {
    static State current;
    return current;
}

QString Env::SoftName() {
    return QStringLiteral("Velmora");
}

QString Env::DataPath() {
    return Current().RootPath + '/' + SoftName();
}

QString Env::DataPathUpdates() {
    return DataPath() + "/updates";
}

QString Env::DataPathRuntime() {
    return DataPath() + "/runtime";
}

// Follows AccountDirName, so a path that a caller has kept still points to the previous account
// after a change.
QString Env::DataPathAccount() {
    return DataPath() + '/' + Current().AccountDirName;
}

QString Env::DataPathAccountAssets() {
    return DataPathAccount() + "/Assets";
}

QString Env::DataPathAccountDbs() {
    return DataPathAccount() + "/Dbs";
}

QString Env::DataPathAccountBackups() {
    return DataPathAccount() + "/Backups";
}

QString Env::GetResourcePath(const QString& name) {
    return Current().ResourcePath + '/' + name;
}

QString Env::Format(Phrase phrase, const std::vector<FormatValue>& args) {
    return Util::SafeFormat(Phrases::Current()[phrase], args);
}

} // namespace Velmora
