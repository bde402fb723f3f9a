#include "media/InputFile.h"

#include "runtime/Env.h"
#include "runtime/Phrase.h"

#include <QFileInfo>

namespace Velmora {

void CheckInputFile(const QString& path) {
    const QFileInfo file(path);
    if (file.exists() && !file.isFile())
        throw Exception(Env::rsc(Phrase::NotARegularFile));
    // The bytes of such a name are lost on their way here.
    if (!file.exists() && path.contains(QChar::ReplacementCharacter))
        throw Exception(Env::rsc(Phrase::FileNameNotUnicode));
}

} // namespace Velmora
