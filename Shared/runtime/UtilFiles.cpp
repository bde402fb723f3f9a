#include "base/Exception.h"
#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/Phrases.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "store/RootFiles.h"

#include <QCryptographicHash>
#include <QDirIterator>
#include <QLocale>
#include <QProcess>
#include <QRegularExpression>
#include <QStringDecoder>
#include <QUrl>

#include <filesystem>

namespace Velmora {

namespace {

[[noreturn]] void ThrowFileError(const QFileDevice& file) {
    throw Exception(QStringLiteral("%1: %2").arg(file.fileName(), file.errorString()));
}

/// Returns the encoding that Windows programs used for the user's language before Unicode. Some spreadsheet programs
/// still use it.
const char* GetLegacyEncoding() {
    // Usually, the user's language is that of the program. But if the program is in English, it may not be translated
    // into the user's language. In this case, use the language of the system.
    const QLocale programLocale(Phrases::Current().Language());
    const QLocale userLocale = programLocale.language() == QLocale::English ? QLocale() : programLocale;
    switch (userLocale.language()) {
    case QLocale::Belarusian:
    case QLocale::Bulgarian:
    case QLocale::Macedonian:
    case QLocale::Russian:
    case QLocale::Serbian:
    case QLocale::Ukrainian:
        return "windows-1251";
    case QLocale::Croatian:
    case QLocale::Czech:
    case QLocale::Hungarian:
    case QLocale::Polish:
    case QLocale::Romanian:
    case QLocale::Slovak:
    case QLocale::Slovenian:
        return "windows-1250";
    case QLocale::Greek:
        return "windows-1253";
    case QLocale::Turkish:
        return "windows-1254";
    case QLocale::Estonian:
    case QLocale::Latvian:
    case QLocale::Lithuanian:
        return "windows-1257";
    case QLocale::Japanese:
        return "windows-31j";
    case QLocale::Korean:
        return "windows-949";
    case QLocale::Chinese:
        return userLocale.script() == QLocale::TraditionalHanScript ? "Big5" : "GB18030";
    default:
        return "windows-1252";
    }
}

/// Counts the letters which show that a text isn't UTF-8, although it was decoded as such: letters of another script at
/// the end of a Latin word. For example, "Spaß…" in an old Windows encoding becomes "Spa\u07c5". Greek letters don't
/// count, because units such as kΩ end with them.
qsizetype CountMisreadLetters(const QString& text) {
    // Zinh is the short name of the script "Inherited". With the long name, the regular expression fails on a Turkish
    // system, because lower-casing its I gives another letter there.
    static const QRegularExpression misreadLetter(
        QStringLiteral("\\p{Latin}[^\\p{Latin}\\p{Greek}\\p{Common}\\p{Zinh}](?!\\p{L})"));
    return text.count(misreadLetter);
}

/// True if a text that was decoded as UTF-8 has more valid non-ASCII characters than damaged ones. Then it is UTF-8
/// with a few damaged letters, and not in another encoding.
bool IsMostlyValid(const QString& text) {
    const auto damaged = text.count(QChar::ReplacementCharacter);
    return std::ranges::count_if(text, [](QChar c) { return c > u'\x7f'; }) - CountMisreadLetters(text) > 2 * damaged;
}

QString DecodeUtf8OrLegacy(QByteArrayView bytes, bool isAmongLegacyLines) {
    QStringDecoder unicode(QStringConverter::Utf8, QStringConverter::Flag::Stateless);
    const QString text = unicode(bytes);
    if ((!unicode.hasError() || IsMostlyValid(text)) && !(isAmongLegacyLines && CountMisreadLetters(text) > 0))
        return text;
    QStringDecoder legacy(GetLegacyEncoding());
    // Qt only knows the old Windows encodings if it was built with ICU, as in Debian. Otherwise, use Latin-1.
    return legacy.isValid() ? legacy(bytes) : QString::fromLatin1(bytes);
}

} // namespace

QByteArray Util::CalcMD5FileHash(const QString& path, const std::stop_token& stop) {
    QFile file(path);
    if (!file.exists())
        return {};
    if (file.open(QFile::ReadOnly)) {
        QCryptographicHash hash(QCryptographicHash::Md5);
        QByteArray buffer(1 << 20, Qt::Uninitialized);
        qint64 length = 0;
        while ((length = file.read(buffer.data(), buffer.size())) > 0) {
            if (stop.stop_requested())
                return {};
            hash.addData(QByteArrayView(buffer).first(length));
        }
        if (length == 0)
            return hash.result();
    }
    VL::ReportAppEvent(AppEvent::FileNotHashed, std::make_exception_ptr(Exception(file.errorString())));
    return {};
}

QString Util::CalcMD5FileString(const QString& path) {
    return QString::fromLatin1(CalcMD5FileHash(path).toHex());
}

QByteArray Util::CalcMD5StringHash(const QString& text) {
    QByteArray digest = QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Md5);
    // Newer versions of Qt leave MD5 to OpenSSL. If the system's policy forbids MD5 there, the digest is empty.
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
    // Copy to a temporary file first, so that a failure leaves the old target unchanged.
    const QString copy = target + ".tmp";
    QFile::remove(copy);
    QFile file(source);
    if (!file.copy(copy))
        ThrowFileError(file);
    QFile::setPermissions(copy, QFile::permissions(copy) | QFile::WriteOwner);
    std::filesystem::rename(QFileInfo(copy).filesystemFilePath(), QFileInfo(target).filesystemFilePath());
}

void Util::MakeExecutable(const QString& path) {
    QFile file(path);
    if (!file.setPermissions(file.permissions() | QFile::ExeOwner | QFile::ExeGroup | QFile::ExeOther))
        ThrowFileError(file);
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
        ThrowFileError(file);
    const QByteArray bytes = file.readAll();
    if (file.error() != QFile::NoError)
        ThrowFileError(file);
    const auto markedEncoding = QStringConverter::encodingForData(bytes);
    QStringDecoder decode(markedEncoding.value_or(QStringConverter::Utf8), QStringConverter::Flag::Stateless);
    const QString text = decode(bytes);
    if (!decode.hasError() || markedEncoding)
        return text;
    // Users combine tables from several sources, so decode each line separately. If a line could be UTF-8 as well as
    // the old Windows encoding, the rest of the file decides.
    const bool hasLegacyLines = !IsMostlyValid(text);
    QString lines;
    for (QByteArrayView remaining = bytes; !remaining.isEmpty();) {
        const auto end = std::ranges::find_if(remaining, [](char c) { return c == '\n' || c == '\r'; });
        const qsizetype size = std::min<qsizetype>(end - remaining.begin() + 1, remaining.size());
        lines += DecodeUtf8OrLegacy(remaining.first(size), hasLegacyLines);
        remaining = remaining.sliced(size);
    }
    return lines;
}

QString Util::DecodeText(QByteArrayView bytes) {
    return DecodeUtf8OrLegacy(bytes, false);
}

QString Util::GetData(const QString& name) {
    return FileReadAllText(Env::GetResourcePath(name));
}

Task<QString> Util::FileReadAllTextAsync(QString path) {
    return OnPool([path] { return FileReadAllText(path); });
}

Task<QStringList> Util::FileReadAllLinesAsync(QString path) {
    return OnPool([path] { return FileReadAllText(path).split(u'\n'); });
}

Task<> Util::FileWriteAllTextAsync(QString path, QString text) {
    return OnPool([path, text] { WriteFileAtomically(path, text.toUtf8()); });
}

void Util::ExecProcess(const QString& program, const QStringList& arguments) {
    if (!QProcess::startDetached(program, arguments))
        VL::ReportAppEvent(AppEvent::ProgramNotStarted,
                           std::make_exception_ptr(Exception(QStringLiteral("%1 did not start.").arg(program))));
}

} // namespace Velmora
