#include "media/InputFile.h"

#include "runtime/Env.h"
#include "runtime/Phrase.h"

#include <QFileInfo>

namespace Velmora {

void ThrowIfSpecialFileOrInvalidName(const QString& path) {
    const QFileInfo file(path);
    if (file.exists() && !file.isFile())
        throw Exception(Env::rsc(Phrase::NotARegularFile));
    // The name isn't valid UTF-8. Qt has replaced the invalid bytes, so the program can't open the file.
    if (!file.exists() && path.contains(QChar::ReplacementCharacter))
        throw Exception(Env::rsc(Phrase::FileNameNotUnicode));
}

} // namespace Velmora
