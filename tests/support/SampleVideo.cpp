/*
 * Makes small test videos by running the installed ffmpeg, and links the installed tools into the
 * program's runtime folder.
 */
#include "support/SampleVideo.h"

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
    // The scan comes after the links, so that it can find them.
    Singleton<RuntimeItems>::Instance().ScanFolder();
}

namespace {

void RunFfmpeg(const QStringList& source, const QString& path) {
    // Waits until ffmpeg ends. A failed start or a crash also gives a nonzero result.
    if (QProcess::execute("ffmpeg", QStringList{"-v", "error"} + source + QStringList{path}) != 0)
        throw Exception("ffmpeg made no video");
}

} // namespace

void MakeVideo(const QString& path, int seconds, const QString& firstColor, const QString& secondColor) {
    const auto makeHalf = [&](const QString& halfColor) {
        // Dividing by 2. keeps fractions: 5 seconds give two halves of 2.5.
        return QStringLiteral("color=%1:size=640x360:rate=25:duration=%2").arg(halfColor).arg(seconds / 2.);
    };
    RunFfmpeg({"-f", "lavfi", "-i", makeHalf(firstColor) + "[a];" + makeHalf(secondColor) + "[b];[a][b]concat"}, path);
}

void MakeVideo(const QString& path, const QString& photo) {
    // The looped photo never ends by itself, so -t stops it. The crop moves right 12 pixels a
    // second, at most 144 of the 160 spare ones (800 - 640). The scaled photo must be at least 360
    // pixels high.
    RunFfmpeg({"-loop", "1", "-i", photo, "-t", "12", "-r", "25", "-pix_fmt", "yuv420p", "-vf",
               "scale=800:-1,crop=640:360:t*12:(ih-360)/2"},
              path);
}

} // namespace Velmora
