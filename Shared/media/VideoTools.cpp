#include "media/VideoTools.h"

#include "base/Json.h"
#include "base/Pool.h"

#include <QFile>
#include <QFileInfo>
#include <QProcess>
#include <QTimer>

#include <chrono>
#include <cmath>

namespace Velmora {

namespace {

using namespace std::chrono_literals;

/// Resumes when a process has ended or could not start.
struct ProcessEndAwaiter {
    QProcess& process;

    bool await_ready() const { return process.state() == QProcess::NotRunning; }

    void await_suspend(std::coroutine_handle<> waiting) {
        // By way of the event loop: the process must not be destroyed while it signals.
        QObject::connect(&process, &QProcess::stateChanged, [waiting](QProcess::ProcessState state) {
            if (state == QProcess::NotRunning)
                PostToMainThread([waiting] { waiting.resume(); });
        });
    }

    void await_resume() const {}
};

/// What a shell and the system's loader return for a program that they can't run.
constexpr int CannotRunExitCodes[] = {126, 127};

/// Returns what the program writes. Throws Exception unless it ends well and in time.
Task<QByteArray> RunTool(QString program, QStringList arguments, std::optional<std::chrono::milliseconds> timeout) {
    QProcess process;
    if (timeout)
        QTimer::singleShot(*timeout, &process, &QProcess::kill);
    process.start(program, arguments, QProcess::ReadOnly);
    const Pool::WatchedProcess watchedProcess(process.processId());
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

/// So that no file name reads as an option or an address.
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

/// "30000/1001"
float ParseRatio(const QString& text) {
    const float divisor = text.section(u'/', 1).toFloat();
    return divisor > 0 ? text.section(u'/', 0, 0).toFloat() / divisor : 0;
}

/// A phone takes its frames at uneven times. What the tool calls the real rate is the finest step between them then.
float GetFrameRate(const ProbedStream& stream) {
    const float average = ParseRatio(stream.avg_frame_rate);
    return average > 0 ? average : ParseRatio(stream.r_frame_rate);
}

qint64 SecondsToTicks(const QString& seconds) {
    return std::llround(seconds.toDouble() * DateTime::TicksPerSecond);
}

/// Removes the video's own tags from the tool's answer: they can name the place, the camera and its owner.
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
    // It is slow to start from a disk that sleeps.
    const QByteArray report = co_await RunTool(program_, arguments, 60s);
    const auto probed = Json::Read<ProbeResult>(report);
    MediaInfo info;
    info.Duration = SecondsToTicks(probed.format.duration);
    info.FormatLongName = probed.format.format_long_name;
    // The tool calls a cover a video too.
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
    // The pixels of a video need not be square; those of a picture are.
    arguments << "-i" << ToFileAddress(video) << "-vf" << "scale=iw*sar:ih,setsar=1";
    arguments << "-frames:v" << "1" << "-q:v" << "2" << "-f" << "image2" << "-update" << "1" << ToFileAddress(picture);
    co_await RunTool(program_, arguments, std::nullopt);
    // Beyond the end of the video the tool finds nothing, and calls that a success.
    if (!QFile::exists(picture))
        throw Exception(QStringLiteral("%1 has no frame at that position.").arg(video));
}

} // namespace Velmora
