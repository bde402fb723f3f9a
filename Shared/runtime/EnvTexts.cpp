#include "runtime/Env.h"
#include "runtime/Util.h"

namespace Velmora {

namespace {

const QString Paragraph = QStringLiteral("\n\n");

} // namespace

QString Env::LicenseText() {
    // A phrase is one line; it marks its paragraphs like this.
    return rsc(461, Util::VersionAsVerboseString(Current().SoftVersion)).replace("||", Paragraph);
}

QString Env::BackupInfo() {
    return QStringList{rsc(114), rsc(115), rsc(116), rsc(117), DataPath(), rsc(118)}.join(u'\n');
}

QString Env::ErrorIncompatibleDbs() {
    return rsc(190) + Paragraph + rsc(879);
}

QString Env::Company() {
    return SoftName();
}

QString Env::Copyright() {
    return rsc(153) + " © " + Company();
}

} // namespace Velmora
