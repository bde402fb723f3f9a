#include "exchange/CSV_Metadata.h"
#include "media/FileKind.h"
#include "media/InputFile.h"
#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "runtime/VL.h"

#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QStringBuilder>

namespace Velmora {

namespace {

struct MetadataFile {
    QString headerLine;
    QString firstLine;
    std::shared_ptr<const CSV_MetadataHeader> header;
    std::vector<CSV_Metadata> rows;
    /// The numbers of the malformed rows, as a spreadsheet counts them.
    QStringList malformedRowNumbers;
};

/// How many malformed rows a message to the user lists.
constexpr qsizetype MaxShownRowNumbers = 8;

QStringList SplitIntoRows(const QString& text, QChar separator) {
    QStringList rows;
    for (qsizetype start = 0, at = 0; at <= text.size(); ++at) {
        at = FindSheetCell(text, at, separator).End;
        if (at < text.size() && text[at] == separator)
            continue;
        rows << text.sliced(start, at - start);
        start = at + 1;
    }
    return rows;
}

MetadataFile ParseSheet(QString text, const QString& fileName) {
    text.replace(QStringLiteral("\r\n"), QStringLiteral("\n")).replace('\r', '\n');
    QStringList lines = SplitIntoRows(text, ';');
    // A cell in quotes may contain line breaks, and SplitIntoRows needs the separator to find such cells. Only the
    // first row shows which separator the sheet uses. So try semicolons first, and split the text again if it uses
    // commas.
    if (CSV_MetadataHeader(lines.first()).Separator() != ';')
        lines = SplitIntoRows(text, ',');
    MetadataFile file;
    file.headerLine = lines.takeFirst();
    const auto header = std::make_shared<CSV_MetadataHeader>(file.headerLine, fileName);
    file.header = header;
    // The user will look for this number in a spreadsheet, where the header is row 1.
    for (int number = 2; const QString& line : lines) {
        if (file.rows.empty())
            file.firstLine = line;
        if ((line.contains(',') || line.contains(';')) && file.rows.emplace_back(header, line).IsMalformed())
            file.malformedRowNumbers << QString::number(number);
        ++number;
    }
    const auto hasDate = [&](bool dayFirst) {
        return std::ranges::count(file.rows, dayFirst, &CSV_Metadata::IsCreatedDateDayFirst) > 0;
    };
    header->HasDayFirstDate = hasDate(true);
    header->HasMonthFirstDate = hasDate(false);
    return file;
}

/// The name of a media file, taken from its path or from a row of a metadata sheet. The two may differ in their
/// extension. So each name is converted to several keys, and a row describes a file if they have a key in common.
struct MediaName {
    explicit MediaName(QString path)
        : fileName(QFileInfo(path.replace('\\', '/')).fileName().normalized(QString::NormalizationForm_C)) {
        const QFileInfo name(fileName);
        const QString suffix = name.suffix();
        // In "Beach 1.2", "2" is not an extension.
        const bool hasSuffix = suffix.size() <= 4
                               && std::ranges::all_of(suffix, [](QChar c) { return c.isLetterOrNumber(); })
                               && std::ranges::any_of(suffix, [](QChar c) { return c.isLetter(); });
        if (!hasSuffix)
            return;
        baseName = name.completeBaseName();
        // A photo and a video with the same name are different assets, so they get different keys. A file of an unknown
        // kind gets both keys, because a photo or a video may have been made from it.
        const FileKind kind = GetFileKind(fileName);
        if (kind != FileKind::Video)
            relatedKeys << baseName + "/still";
        if (kind == FileKind::Video || kind == FileKind::Other)
            relatedKeys << baseName + "/video";
    }

    /// Returns the keys for the name of a media file. The most reliable one comes first.
    QStringList GetFileKeys() const { return QStringList{fileName, baseName} + relatedKeys; }

    /// Returns the keys for a name in a row of a metadata sheet. They don't include `baseName`: a row for "1.jpg" must
    /// not describe the video "1.mov".
    QStringList GetRowKeys() const { return QStringList{fileName} + relatedKeys; }

    QString fileName;
    /// The name without its extension. Empty if it has no extension.
    QString baseName;
    /// Keys that match even if the extensions differ. For example, the pictures "Beach.jpg" and "Beach.tif" both have
    /// the key "Beach/still", and the video "Beach.mov" has "Beach/video".
    QStringList relatedKeys;
};

/// Returns a key that ignores upper and lower case and the difference between "i" and the Turkish "ı". The names of two
/// files may differ only in this, so more exact keys are tried first.
QString MakeLooseKey(const QString& key) {
    return '/' + Util::NormalizeForComparison(key).toCaseFolded();
}

/// Returns the keys in three spellings, because a sheet may spell the name of a file differently. For each key, the
/// exact spelling comes first, followed by one that ignores upper and lower case and begins with "//". The results of
/// MakeLooseKey come last.
QStringList MakeSpellingKeys(const QStringList& keys) {
    QStringList spellings, looseKeys;
    for (const QString& key : keys)
        if (!key.isEmpty()) {
            spellings << key << "//" + QString(key).replace(u'İ', u'i').toCaseFolded();
            looseKeys << MakeLooseKey(key);
        }
    return spellings + looseKeys;
}

} // namespace

Task<QString> CSV_MetadataGroup::ParseFromPaths(QStringList paths) {
    headers_.clear();
    rows_.clear();
    rowsByFolderAndName_.clear();
    problems_.clear();
    for (const QString& path : paths) {
        if (!path.endsWith(".csv", Qt::CaseInsensitive))
            continue;
        const QString fileName = QFileInfo(path).fileName();
        MetadataFile file;
        std::exception_ptr failure;
        try {
            const QString text = co_await OnPool([path] {
                ThrowIfSpecialFileOrInvalidName(path);
                return Util::FileReadAllText(path);
            });
            file = co_await OnPool([text, fileName] { return ParseSheet(text, fileName); });
        } catch (...) {
            failure = std::current_exception();
        }
        if (failure || file.headerLine.isEmpty()) {
            VL::ReportAppEvent(AppEvent::MetadataHeaderUnreadable, failure, path);
            problems_.emplace_back(fileName, Env::rsc(Phrase::LineUnreadable, 1));
            continue;
        }
        // Without this column, the program can't find the media file of a row.
        if (file.header->Index("FileName") < 0) {
            // The sheet may have no header. Then this line contains data of the user, so mask its text in the report.
            VL::ReportAppEvent(AppEvent::MetadataColumnMissing, nullptr,
                               "FileName is missing in " + Util::MaskLettersAndDigits(file.headerLine));
            problems_.emplace_back(fileName, Env::rsc(Phrase::SheetLacksFileNameColumn));
            continue;
        }
        headers_.push_back(file.header);
        folders_ << QFileInfo(path).path();
        VL::ReportAppEvent(AppEvent::MetadataFileRead, nullptr,
                           QJsonDocument(QJsonArray{qint64(file.rows.size()), file.headerLine,
                                                    Util::MaskLettersAndDigits(file.firstLine)})
                               .toJson(QJsonDocument::Compact));
        if (const qsizetype count = file.malformedRowNumbers.size(); count > 0) {
            VL::ReportAppEvent(AppEvent::MetadataRowUnreadable, nullptr,
                               path % ": " % file.malformedRowNumbers.join(u", "));
            if (count > MaxShownRowNumbers)
                file.malformedRowNumbers = file.malformedRowNumbers.first(MaxShownRowNumbers)
                                           << Literals::Ellipsis.toString();
            problems_.emplace_back(fileName, Env::rsc(Phrase::LineUnreadable, file.malformedRowNumbers.join(u", ")));
        }
        for (CSV_Metadata& row : file.rows) {
            for (const QString& name : MakeSpellingKeys(MediaName(row.FileName()).GetRowKeys()))
                for (const QString& folder : {QFileInfo(path).path(), QString()})
                    // In a malformed row, the file name may come from another column, so a later row with the same name
                    // replaces it.
                    if (const auto existing = rowsByFolderAndName_.constFind({folder, name});
                        existing == rowsByFolderAndName_.cend() || rows_[*existing].IsMalformed())
                        rowsByFolderAndName_.insert({folder, name}, rows_.size());
            rows_.push_back(std::move(row));
        }
    }
    QStringList messages;
    if (!headers_.empty() || !problems_.empty())
        messages << Env::rsc(Phrase::MetadataFilesRead, headers_.size(),
                             std::ranges::count_if(rows_, std::not_fn(&CSV_Metadata::IsMalformed)));
    for (const auto& [fileName, problem] : problems_)
        messages << fileName % Literals::LabelSeparator % problem;
    for (const auto& header : headers_)
        if (const QStringList& unknown = header->UnknownColumns(); !unknown.isEmpty())
            messages << header->FileName() % Literals::LabelSeparator
                            % Env::rsc(Phrase::UnknownColumns, unknown.join(u", "));
    co_return messages.join('\n');
}

const CSV_Metadata* CSV_MetadataGroup::GetForFilePath(const QString& path, const QString& vectorPath) const {
    const QStringList fileKeys = QStringList(MediaName(vectorPath).fileName) + MediaName(path).GetFileKeys();
    // If there is a sheet in the folder of the media file, ignore the sheets of other folders. Cameras use the same
    // file names in each folder.
    const QString mediaFolder = QFileInfo(path).path();
    const QString folder = folders_.contains(mediaFolder) ? mediaFolder : QString();
    for (const QStringList& keys : {fileKeys, QStringList("*")})
        for (const QString& name : MakeSpellingKeys(keys))
            if (const auto row = rowsByFolderAndName_.constFind({folder, name}); row != rowsByFolderAndName_.cend())
                return rows_[*row].IsMalformed() ? nullptr : &rows_[*row];
    return nullptr;
}

QStringList CSV_MetadataGroup::FindUnrelatedSheets(const QStringList& mediaPaths) const {
    QSet<QString> keys = {MakeLooseKey("*")};
    for (const QString& path : mediaPaths)
        for (const QString& key : MediaName(path).GetFileKeys())
            keys << MakeLooseKey(key);
    QSet<const CSV_MetadataHeader*> related;
    for (const CSV_Metadata& row : rows_)
        if (std::ranges::any_of(MediaName(row.FileName()).GetRowKeys(),
                                [&](const QString& key) { return keys.contains(MakeLooseKey(key)); }))
            related << &row.Header();
    QStringList unrelated;
    for (const auto& header : headers_)
        if (!related.contains(header.get()))
            unrelated << header->FileName();
    return unrelated;
}

} // namespace Velmora
