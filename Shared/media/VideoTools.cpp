#include "media/VideoTools.h"

#include "base/Json.h"
#include "base/ThreadPool.h"

#include <QFile>
#include <QFileInfo>
#include <QProcess>
#include <QTimer>

#include <chrono>
#include <cmath>

namespace Velmora {

namespace {

using namespace std::chrono_literals;

/// Lets a coroutine wait until a process has finished or has failed to start.
struct ProcessEndAwaiter {
    QProcess& process;

    bool await_ready() const { return process.state() == QProcess::NotRunning; }

    void await_suspend(std::coroutine_handle<> waiting) {
        // Resume the coroutine in a later event. It destroys the process, and this isn't allowed while the process
        // emits its signal.
        QObject::connect(&process, &QProcess::stateChanged, [waiting](QProcess::ProcessState state) {
            if (state == QProcess::NotRunning)
                PostToMainThread([waiting] { waiting.resume(); });
        });
    }

    void await_resume() const {}
};

/// The exit codes that a shell and the system's loader return if they can't run a program.
constexpr int CannotRunExitCodes[] = {126, 127};

/// Runs a program and returns its output. Throws ToolNotStarted if it can't be started, and Exception if it fails or
/// exceeds the timeout.
Task<QByteArray> RunTool(QString program, QStringList arguments, std::optional<std::chrono::milliseconds> timeout) {
    QProcess process;
    if (timeout)
        QTimer::singleShot(*timeout, &process, &QProcess::kill);
    process.start(program, arguments, QProcess::ReadOnly);
    const ThreadPool::WatchedProcess watchedProcess(process.processId());
    co_await ProcessEndAwaiter{process};
    const bool hasExited = process.error() != QProcess::FailedToStart && process.exitStatus() == QProcess::NormalExit;
    if (hasExited && process.exitCode() == 0)
        co_return process.readAllStandardOutput();
    const QString errors = QString::fromUtf8(process.readAllStandardError()).trimmed();
    const QString message = QStringLiteral("%1: %2 %3").arg(program, process.errorString(), errors);
    if (process.error() == QProcess::FailedToStart
        || (hasExited && std::ranges::count(CannotRunExitCodes, process.exitCode()) > 0))
        throw ToolNotStarted(message);
    throw Exception(message);
}

/// Returns the path as an address with the prefix "file:". Without it, ffmpeg could mistake some file names for options
/// or for web addresses.
QString ToFileAddress(const QString& path) {
    return "file:" + QFileInfo(path).absoluteFilePath();
}

struct ProbedDisposition {
    int attached_pic = 0;

    template <class V>
    void Fields(V& v) {
        v("attached_pic", attached_pic);
    }
};

struct ProbedStream {
    QString codec_type, codec_long_name, pix_fmt, avg_frame_rate, r_frame_rate, duration;
    int width = 0;
    int height = 0;
    ProbedDisposition disposition;

    template <class V>
    void Fields(V& v) {
        v("codec_type", codec_type)("codec_long_name", codec_long_name)("pix_fmt", pix_fmt);
        v("avg_frame_rate", avg_frame_rate)("r_frame_rate", r_frame_rate)("duration", duration);
        v("width", width)("height", height)("disposition", disposition);
    }
};

struct ProbedFormat {
    QString format_long_name, duration;

    template <class V>
    void Fields(V& v) {
        v("format_long_name", format_long_name)("duration", duration);
    }
};

struct ProbeResult {
    ProbedFormat format;
    std::vector<ProbedStream> streams;

    template <class V>
    void Fields(V& v) {
        v("format", format)("streams", streams);
    }
};

/// Returns the value of a fraction such as "30000/1001", or 0 if it is invalid.
float ParseRatio(const QString& text) {
    const float divisor = text.section(u'/', 1).toFloat();
    return divisor > 0 ? text.section(u'/', 0, 0).toFloat() / divisor : 0;
}

/// Returns the average frame rate, or `r_frame_rate` if the average is unknown. In videos of phones, the frames come at
/// irregular times, and `r_frame_rate` is far too high.
float GetFrameRate(const ProbedStream& stream) {
    const float average = ParseRatio(stream.avg_frame_rate);
    return average > 0 ? average : ParseRatio(stream.r_frame_rate);
}

qint64 SecondsToTicks(const QString& seconds) {
    return std::llround(seconds.toDouble() * DateTime::TicksPerSecond);
}

/// Removes the video's own tags from the output of ffprobe. They can name the place, the camera and its owner.
QString RemoveTags(const QByteArray& answer) {
    using Event = JsonValue::parse_event_t;
    const auto isKept = [](int, Event event, const JsonValue& parsed) {
        return event != Event::key || parsed != "tags";
    };
    return QString::fromUtf8(Json::Write(JsonValue::parse(answer, isKept)));
}

} // namespace

Task<MediaInfo> FFProbe::GetMediaInfo(QString path) const {
    const QStringList arguments = {
        "-v", "error", "-print_format", "json", "-show_format", "-show_streams", "-i", ToFileAddress(path)};
    // Allow a whole minute, because a sleeping disk takes time to start.
    const QByteArray report = co_await RunTool(program_, arguments, 60s);
    const auto probed = Json::Read<ProbeResult>(report);
    MediaInfo info;
    info.Duration = SecondsToTicks(probed.format.duration);
    info.FormatLongName = probed.format.format_long_name;
    // ffprobe also lists a cover picture as a video stream. Skip it.
    for (const ProbedStream& stream : probed.streams)
        if (!stream.disposition.attached_pic)
            info.Streams.push_back({stream.codec_type, stream.codec_long_name, stream.pix_fmt, stream.width,
                                    stream.height, GetFrameRate(stream), SecondsToTicks(stream.duration)});
    info.ToolOutput = RemoveTags(report);
    co_return info;
}

Task<> FFMpeg::GetVideoThumbnail(QString video, QString picture, std::optional<double> position) const {
    QFile::remove(picture);
    QStringList arguments = {"-v", "error", "-y", "-nostdin"};
    if (position)
        arguments << "-ss" << QString::number(*position, 'f', 3);
    // The pixels of a picture are square, but those of a video may not be. So scale the frame.
    arguments << "-i" << ToFileAddress(video) << "-vf" << "scale=iw*sar:ih,setsar=1";
    arguments << "-frames:v" << "1" << "-q:v" << "2" << "-f" << "image2" << "-update" << "1" << ToFileAddress(picture);
    co_await RunTool(program_, arguments, std::nullopt);
    // If the position is after the end of the video, ffmpeg saves no picture, but reports success.
    if (!QFile::exists(picture))
        throw Exception(QStringLiteral("%1 has no frame at that position.").arg(video));
}

} // namespace Velmora
