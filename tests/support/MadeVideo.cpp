/*
 * Makes the installed ffmpeg and ffprobe available in the program's data folder, and renders test
 * videos of two plain colors.
 */
#include "support/MadeVideo.h"

#include "backend/RuntimeItems.h"
#include "runtime/Env.h"
#include "runtime/Singleton.h"

#include <QFile>
#include <QProcess>
#include <QStandardPaths>

namespace Velmora {

void UseVideoTools() {
    for (const auto* tool : {"ffmpeg", "ffprobe"})
        QFile::link(QStandardPaths::findExecutable(tool), Env::DataPathRuntime() + '/' + tool + "-1");
    Singleton<RuntimeItems>::Instance().ScanFolder();
}

void MakeVideo(const QString& path, int seconds, const QString& color, const QString& then) {
    const auto half = [&](const QString& shown) {
        // Dividing by 2. keeps the fraction: 3 seconds give two halves of 1.5 seconds each.
        return QStringLiteral("color=%1:size=640x360:rate=25:duration=%2").arg(shown).arg(seconds / 2.);
    };
    const QString film = half(color) + "[a];" + half(then) + "[b];[a][b]concat";
    // execute returns a negative number if ffmpeg can't start or crashes, so this check covers
    // those cases too.
    if (QProcess::execute("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", film, path}) != 0)
        throw Exception("ffmpeg made no video");
}

} // namespace Velmora
