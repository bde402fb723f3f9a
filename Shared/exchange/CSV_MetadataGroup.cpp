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
    /// The numbers of those that are torn.
    QStringList malformedRowNumbers;
};

/// As many as one reads at a glance.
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
    // Only the names of the columns show which separator the file has.
    if (CSV_MetadataHeader(lines.first()).Separator() != ';')
        lines = SplitIntoRows(text, ',');
    MetadataFile file;
    file.headerLine = lines.takeFirst();
    const auto header = std::make_shared<CSV_MetadataHeader>(file.headerLine, fileName);
    file.header = header;
    // The user looks for a line in a spreadsheet, where the names of the columns are the first.
    for (int number = 2; const QString& line : lines) {
        if (file.rows.empty())
            file.firstLine = line;
        if ((line.contains(',') || line.contains(';')) && file.rows.emplace_back(header, line).IsMalformed())
            file.malformedRowNumbers << QString::number(number);
        ++number;
    }
    header->DayComesFirst = std::ranges::any_of(file.rows, &CSV_Metadata::IsCreatedDateDayFirst);
    return file;
}

/// A media file's name as its path or a line has it, and the keys by which the two find each other.
struct MediaName {
    explicit MediaName(QString path)
        : fileName(QFileInfo(path.replace('\\', '/')).fileName().normalized(QString::NormalizationForm_C)) {
        const QFileInfo name(fileName);
        const QString suffix = name.suffix();
        // "Beach 1.2" has none.
        const bool hasSuffix = suffix.size() <= 4
                               && std::ranges::all_of(suffix, [](QChar c) { return c.isLetterOrNumber(); })
                               && std::ranges::any_of(suffix, [](QChar c) { return c.isLetter(); });
        if (!hasSuffix)
            return;
        baseName = name.completeBaseName();
        // A photo and a clip of the same name are two works. Any other file may be what either was made from.
        const FileKind kind = GetFileKind(fileName);
        if (kind != FileKind::Video)
            relatedKeys << baseName + "/still";
        if (kind == FileKind::Video || kind == FileKind::Other)
            relatedKeys << baseName + "/video";
    }

    /// The surest first.
    QStringList GetFileKeys() const { return QStringList{fileName, baseName} + relatedKeys; }

    QStringList GetRowKeys() const { return QStringList{fileName} + relatedKeys; }

    QString fileName;
    /// Without the suffix. Empty when there is none.
    QString baseName;
    /// What it has in common with files that differ in their suffixes alone.
    QStringList relatedKeys;
};

/// Names that differ only in the dots of an i may be those of two files.
QString MakeKeyIgnoringDots(const QString& key) {
    return '/' + Util::NormalizeForComparison(key).toCaseFolded();
}

/// Each as it is written and then in any case, which may be that of another file too, before any has other dots.
QStringList MakeSpellingKeys(const QStringList& keys) {
    QStringList spellings, keysIgnoringDots;
    for (const QString& key : keys)
        if (!key.isEmpty()) {
            spellings << key << "//" + QString(key).replace(u'İ', u'i').toCaseFolded();
            keysIgnoringDots << MakeKeyIgnoringDots(key);
        }
    return spellings + keysIgnoringDots;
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
                CheckInputFile(path);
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
        // Without it nobody knows which media files its lines are about.
        if (file.header->Index("FileName") < 0) {
            // Without a header, this line is data.
            VL::ReportAppEvent(AppEvent::MetadataColumnMissing, nullptr,
                               "FileName is missing in " + Util::MaskLettersAndDigits(file.headerLine));
            problems_.emplace_back(fileName, Env::rsc(Phrase::FieldRequired, QStringLiteral("FileName")));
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
                    // What a torn one names may be a part of a text.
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
    // The camera has numbered the photos of each folder alike.
    const QString mediaFolder = QFileInfo(path).path();
    const QString folder = folders_.contains(mediaFolder) ? mediaFolder : QString();
    for (const QStringList& keys : {fileKeys, QStringList("*")})
        for (const QString& name : MakeSpellingKeys(keys))
            if (const auto row = rowsByFolderAndName_.constFind({folder, name}); row != rowsByFolderAndName_.cend())
                return rows_[*row].IsMalformed() ? nullptr : &rows_[*row];
    return nullptr;
}

QStringList CSV_MetadataGroup::FindUnrelatedSheets(const QStringList& mediaPaths) const {
    QSet<QString> keys = {MakeKeyIgnoringDots("*")};
    for (const QString& path : mediaPaths)
        for (const QString& key : MediaName(path).GetFileKeys())
            keys << MakeKeyIgnoringDots(key);
    QSet<const CSV_MetadataHeader*> related;
    for (const CSV_Metadata& row : rows_)
        if (std::ranges::any_of(MediaName(row.FileName()).GetRowKeys(),
                                [&](const QString& key) { return keys.contains(MakeKeyIgnoringDots(key)); }))
            related << &row.Header();
    QStringList unrelated;
    for (const auto& header : headers_)
        if (!related.contains(header.get()))
            unrelated << header->FileName();
    return unrelated;
}

} // namespace Velmora
