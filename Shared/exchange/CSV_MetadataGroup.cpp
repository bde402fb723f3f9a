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
    QStringList torn;
};

/// As many as one reads at a glance.
constexpr qsizetype ShownNumbers = 8;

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

MetadataFile Parse(QString text, const QString& fileName) {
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
        if ((line.contains(',') || line.contains(';')) && file.rows.emplace_back(header, line).IsTorn())
            file.torn << QString::number(number);
        ++number;
    }
    header->DayComesFirst = std::ranges::any_of(file.rows, &CSV_Metadata::HasDayFirst);
    return file;
}

/// A media file's name as its path or a line has it, and the keys by which the two find each other.
struct MediaName {
    explicit MediaName(QString path)
        : whole(QFileInfo(path.replace('\\', '/')).fileName().normalized(QString::NormalizationForm_C)) {
        const QFileInfo name(whole);
        const QString suffix = name.suffix();
        // "Beach 1.2" has none.
        const bool hasSuffix = suffix.size() <= 4
                               && std::ranges::all_of(suffix, [](QChar c) { return c.isLetterOrNumber(); })
                               && std::ranges::any_of(suffix, [](QChar c) { return c.isLetter(); });
        if (!hasSuffix)
            return;
        base = name.completeBaseName();
        // A photo and a clip of the same name are two works. Any other file may be what either was made from.
        const FileKind kind = FileKindOf(whole);
        if (kind != FileKind::Video)
            relatives << base + "/still";
        if (kind == FileKind::Video || kind == FileKind::Other)
            relatives << base + "/video";
    }

    /// The surest first.
    QStringList KeysOfFile() const { return QStringList{whole, base} + relatives; }

    QStringList KeysOfLine() const { return QStringList{whole} + relatives; }

    QString whole;
    /// Without the suffix. Empty when there is none.
    QString base;
    /// What it has in common with files that differ in their suffixes alone.
    QStringList relatives;
};

/// Names that differ only in the dots of an i may be those of two files.
QString WithAnyDots(const QString& key) {
    return '/' + Util::Comparable(key).toCaseFolded();
}

/// Each as it is written and then in any case, which may be that of another file too, before any has other dots.
QStringList Spellings(const QStringList& keys) {
    QStringList spellings, withAnyDots;
    for (const QString& key : keys)
        if (!key.isEmpty()) {
            spellings << key << "//" + QString(key).replace(u'İ', u'i').toCaseFolded();
            withAnyDots << WithAnyDots(key);
        }
    return spellings + withAnyDots;
}

} // namespace

Task<QString> CSV_MetadataGroup::ParseFromPaths(QStringList paths) {
    read_.clear();
    rows_.clear();
    byName_.clear();
    unread_.clear();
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
            file = co_await OnPool([text, fileName] { return Parse(text, fileName); });
        } catch (...) {
            failure = std::current_exception();
        }
        if (failure || file.headerLine.isEmpty()) {
            VL::ReportAppEvent(AppEvent::MetadataHeaderUnreadable, failure, path);
            unread_.emplace_back(fileName, Env::rsc(Phrase::LineUnreadable, 1));
            continue;
        }
        // Without it nobody knows which media files its lines are about.
        if (file.header->Index("FileName") < 0) {
            // Without a header, this line is data.
            VL::ReportAppEvent(AppEvent::MetadataColumnMissing, nullptr,
                               "FileName is missing in " + Util::MaskLettersAndDigits(file.headerLine));
            unread_.emplace_back(fileName, Env::rsc(Phrase::FieldRequired, QStringLiteral("FileName")));
            continue;
        }
        read_.push_back(file.header);
        folders_ << QFileInfo(path).path();
        VL::ReportAppEvent(AppEvent::MetadataFileRead, nullptr,
                           QJsonDocument(QJsonArray{qint64(file.rows.size()), file.headerLine,
                                                    Util::MaskLettersAndDigits(file.firstLine)})
                               .toJson(QJsonDocument::Compact));
        if (const qsizetype count = file.torn.size(); count > 0) {
            VL::ReportAppEvent(AppEvent::MetadataRowUnreadable, nullptr, path % ": " % file.torn.join(u", "));
            if (count > ShownNumbers)
                file.torn = file.torn.first(ShownNumbers) << Literals::Ellipsis.toString();
            unread_.emplace_back(fileName, Env::rsc(Phrase::LineUnreadable, file.torn.join(u", ")));
        }
        for (CSV_Metadata& row : file.rows) {
            for (const QString& name : Spellings(MediaName(row.FileName()).KeysOfLine()))
                for (const QString& folder : {QFileInfo(path).path(), QString()})
                    // What a torn one names may be a part of a text.
                    if (const auto known = byName_.constFind({folder, name});
                        known == byName_.cend() || rows_[*known].IsTorn())
                        byName_.insert({folder, name}, rows_.size());
            rows_.push_back(std::move(row));
        }
    }
    QStringList told;
    if (!read_.empty() || !unread_.empty())
        told << Env::rsc(Phrase::MetadataFilesRead, read_.size(),
                         std::ranges::count_if(rows_, std::not_fn(&CSV_Metadata::IsTorn)));
    for (const auto& [fileName, why] : unread_)
        told << fileName % Literals::LabelSeparator % why;
    for (const auto& header : read_)
        if (const QStringList& unknown = header->UnknownColumns(); !unknown.isEmpty())
            told << header->FileName() % Literals::LabelSeparator
                        % Env::rsc(Phrase::UnknownColumns, unknown.join(u", "));
    co_return told.join('\n');
}

const CSV_Metadata* CSV_MetadataGroup::GetForFilePath(const QString& path, const QString& vectorPath) const {
    const QStringList own = QStringList(MediaName(vectorPath).whole) + MediaName(path).KeysOfFile();
    // The camera has numbered the photos of each folder alike.
    const QString itsFolder = QFileInfo(path).path();
    const QString folder = folders_.contains(itsFolder) ? itsFolder : QString();
    for (const QStringList& keys : {own, QStringList("*")})
        for (const QString& name : Spellings(keys))
            if (const auto row = byName_.constFind({folder, name}); row != byName_.cend())
                return rows_[*row].IsTorn() ? nullptr : &rows_[*row];
    return nullptr;
}

QStringList CSV_MetadataGroup::FindUnrelated(const QStringList& mediaPaths) const {
    QSet<QString> keys = {WithAnyDots("*")};
    for (const QString& path : mediaPaths)
        for (const QString& key : MediaName(path).KeysOfFile())
            keys << WithAnyDots(key);
    QSet<const CSV_MetadataHeader*> related;
    for (const CSV_Metadata& row : rows_)
        if (std::ranges::any_of(MediaName(row.FileName()).KeysOfLine(),
                                [&](const QString& key) { return keys.contains(WithAnyDots(key)); }))
            related << &row.Header();
    QStringList unrelated;
    for (const auto& header : read_)
        if (!related.contains(header.get()))
            unrelated << header->FileName();
    return unrelated;
}

} // namespace Velmora
