#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"

namespace Velmora {

namespace {

const QString Paragraph = QStringLiteral("\n\n");

} // namespace

QString Env::LicenseText() {
    // A phrase can't contain line breaks. "||" separates its paragraphs instead.
    return rsc(Phrase::WelcomeToVersion, Util::VersionAsVerboseString(Current().SoftVersion)).replace("||", Paragraph);
}

QString Env::BackupInfo() {
    return QStringList{rsc(Phrase::BackupIsAutomatic),
                       rsc(Phrase::BackupHoldsCatalogOnly),
                       rsc(Phrase::BackupStaysOnComputer),
                       rsc(Phrase::BackupDataFolderIs),
                       DataPath(),
                       rsc(Phrase::BackupQuitBeforeCopying)}
        .join(u'\n');
}

QString Env::ErrorIncompatibleDbs() {
    return rsc(Phrase::StoredDataCannotBeRead) + Paragraph + rsc(Phrase::DataMayBeOfNewerVersion);
}

QString Env::Company() {
    return SoftName();
}

QString Env::Copyright() {
    return rsc(Phrase::Copyright) + " © " + Company();
}

} // namespace Velmora
