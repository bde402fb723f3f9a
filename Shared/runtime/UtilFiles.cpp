#include "base/Exception.h"
#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "store/RootFiles.h"

#include <QCryptographicHash>
#include <QDirIterator>
#include <QProcess>
#include <QStringDecoder>
#include <QUrl>

#include <filesystem>

namespace Velmora {

namespace {

[[noreturn]] void ThrowFailed(const QFileDevice& file) {
    throw Exception(QStringLiteral("%1: %2").arg(file.fileName(), file.errorString()));
}

/// The text as Windows writes it in Western Europe and America.
QString FromWindows1252(const QByteArray& bytes) {
    // Where it differs from Latin-1. It leaves five places free.
    constexpr QStringView others = u"€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008dŽ\u008f\u0090‘’“”•–—˜™š›œ\u009džŸ";
    static_assert(others.size() == 0x20);
    QString text = QString::fromLatin1(bytes);
    for (QChar& c : text)
        if (c >= u'\u0080' && c < u'\u00a0')
            c = others[c.unicode() - 0x80];
    return text;
}

} // namespace

QByteArray Util::CalcMD5FileHash(const QString& path) {
    QFile file(path);
    if (!file.exists())
        return {};
    QCryptographicHash hash(QCryptographicHash::Md5);
    if (file.open(QFile::ReadOnly) && hash.addData(&file))
        return hash.result();
    VL::ReportAppEvent(AppEvent::FileNotHashed, std::make_exception_ptr(Exception(file.errorString())));
    return {};
}

QString Util::CalcMD5FileString(const QString& path) {
    return QString::fromLatin1(CalcMD5FileHash(path).toHex());
}

QByteArray Util::CalcMD5StringHash(const QString& text) {
    QByteArray digest = QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Md5);
    // Newer versions of Qt leave it to OpenSSL, where the system's policy can forbid it.
    if (digest.isEmpty())
        VL::ReportAppEvent(AppEvent::TextNotHashed, std::make_exception_ptr(Exception("There is no MD5 here")));
    return digest;
}

QByteArray Util::CalcSHA2Hash(const QString& text) {
    return QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha256);
}

void Util::CreateDirIfNotExists(const QString& path) {
    if (!QDir().mkpath(path))
        throw Exception(QStringLiteral("The folder %1 cannot be made.").arg(path));
}

void Util::DeleteDirectoryRecursive(const QString& path, bool withFolderItself) {
    const auto folder = QFileInfo(path).filesystemFilePath();
    if (withFolderItself) {
        std::filesystem::remove_all(folder);
        return;
    }
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        std::filesystem::remove_all(entry);
}

void Util::CopyFileAndClearReadOnly(const QString& source, const QString& target) {
    // By way of a file beside it, so that a failure leaves the old target as it was.
    const QString copy = target + ".tmp";
    QFile::remove(copy);
    QFile file(source);
    if (!file.copy(copy))
        ThrowFailed(file);
    QFile::setPermissions(copy, QFile::permissions(copy) | QFile::WriteOwner);
    std::filesystem::rename(QFileInfo(copy).filesystemFilePath(), QFileInfo(target).filesystemFilePath());
}

void Util::MakeExecutable(const QString& path) {
    QFile file(path);
    if (!file.setPermissions(file.permissions() | QFile::ExeOwner | QFile::ExeGroup | QFile::ExeOther))
        ThrowFailed(file);
}

qint64 Util::CalcDirectorySize(const QString& path, int& fileCount) {
    qint64 size = 0;
    fileCount = 0;
    QDirIterator files(path, QDir::Files | QDir::Dirs | QDir::NoDotAndDotDot | QDir::Hidden | QDir::NoSymLinks,
                       QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QFileInfo entry = files.nextFileInfo();
        if (entry.isFile()) {
            size += entry.size();
            ++fileCount;
        } else if (!entry.isReadable() || !entry.isExecutable()) {
            VL::ReportAppEvent(AppEvent::FolderSizeUnknown,
                               std::make_exception_ptr(Exception(entry.filePath() + " cannot be read")));
        }
    }
    return size;
}

QString Util::LocalFileURL(const QString& path) {
    return "file://" + QString::fromLatin1(QUrl::toPercentEncoding(path, "/:"));
}

QString Util::ReadableFileSize(qint64 bytes) {
    return QLocale().formattedDataSize(bytes, 1, QLocale::DataSizeTraditionalFormat);
}

QString Util::FileReadAllText(const QString& path) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        ThrowFailed(file);
    const QByteArray bytes = file.readAll();
    if (file.error() != QFile::NoError)
        ThrowFailed(file);
    const auto marked = QStringConverter::encodingForData(bytes);
    QStringDecoder decode(marked.value_or(QStringConverter::Utf8));
    const QString text = decode(bytes);
    return decode.hasError() && !marked ? FromWindows1252(bytes) : text;
}

QString Util::GetData(const QString& name) {
    return FileReadAllText(Env::Resource(name));
}

Task<QString> Util::FileReadAllTextAsync(QString path) {
    return OnPool([path] { return FileReadAllText(path); });
}

Task<QStringList> Util::FileReadAllLinesAsync(QString path) {
    return OnPool([path] { return FileReadAllText(path).split(u'\n'); });
}

Task<> Util::FileWriteAllTextAsync(QString path, QString text) {
    return OnPool([path, text] { WriteFileWhole(path, text.toUtf8()); });
}

void Util::ExecProcess(const QString& program, const QStringList& arguments) {
    if (!QProcess::startDetached(program, arguments))
        VL::ReportAppEvent(AppEvent::ProgramNotStarted,
                           std::make_exception_ptr(Exception(QStringLiteral("%1 did not start.").arg(program))));
}

} // namespace Velmora
