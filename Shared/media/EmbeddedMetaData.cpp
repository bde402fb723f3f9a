#include "media/EmbeddedMetaData.h"

#include "media/FileKind.h"
#include "media/QuickTimeTags.h"
#include "runtime/AppEvent.h"
#include "runtime/Util.h"
#include "runtime/VL.h"

#include <QFile>
#include <QRegularExpression>
#include <nlohmann/json.hpp>

#include <exiv2/exiv2.hpp>
#include <mutex>

namespace Velmora {

namespace {

/// Prepares Exiv2 for use by several threads. They share the state of its XMP parser, which is only safe if Exiv2 gets
/// a function that locks a mutex.
void InitializeExiv2() {
    static std::recursive_mutex mutex;
    static const bool isReady = Exiv2::XmpParser::initialize(
        [](void* guard, bool lock) {
            auto* const own = static_cast<std::recursive_mutex*>(guard);
            lock ? own->lock() : own->unlock();
        },
        &mutex);
    static const bool isQuiet = (Exiv2::LogMsg::setLevel(Exiv2::LogMsg::mute), true);
    Q_UNUSED(isReady);
    Q_UNUSED(isQuiet);
}

QString TrimText(QString text) {
    return text.remove(QChar(0)).trimmed();
}

QString JoinKeywords(QStringList keywords) {
    for (QString& keyword : keywords)
        keyword = TrimText(keyword);
    keywords.removeAll(QString());
    keywords.removeDuplicates();
    return keywords.join(',');
}

/// Searches a file of any format for its XMP packet and returns it. In a large file, searches only the first and the
/// last 10 MB.
QByteArray FindXmpPacket(const QString& path) {
    constexpr qint64 SearchSize = 10'000'000;
    constexpr QByteArrayView Start = "<x:xmpmeta", End = "</x:xmpmeta>";
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        throw Exception(file.errorString());
    const auto findIn = [&](const QByteArray& bytes) {
        const qsizetype start = bytes.indexOf(Start);
        const qsizetype end = start < 0 ? -1 : bytes.indexOf(End, start);
        return end < 0 ? QByteArray() : bytes.sliced(start, end + End.size() - start);
    };
    if (file.size() <= 2 * SearchSize)
        return findIn(file.readAll());
    const QByteArray packet = findIn(file.read(SearchSize));
    return packet.isEmpty() && file.seek(file.size() - SearchSize) ? findIn(file.read(SearchSize)) : packet;
}

/// Returns the day and time as they are, without converting them to another time zone: they are local times of the
/// place where the photo was taken. Returns nothing if they are invalid.
std::optional<DateTime> MakeTimeWithoutZone(QDate day, QTime time) {
    if (!day.isValid() || day.year() < 1 || !time.isValid())
        return {};
    return DateTime::FromDate(day).AddMilliseconds(time.msecsSinceStartOfDay());
}

QDateTime ToLocalQDateTime(const DateTime& local) {
    return {local.Date(), local.ToQDateTime().time()};
}

/// Returns a text such as "00:00:02" or, for more than a day, "1.02:03:04.5000000".
std::string FormatTimeSpan(qint64 milliseconds) {
    constexpr qint64 DayMs = 86'400'000;
    const QString days = milliseconds >= DayMs ? QString::number(milliseconds / DayMs) + '.' : QString();
    const QString format = milliseconds % 1000 ? "HH:mm:ss.zzz'0000'" : "HH:mm:ss";
    return (days + QTime::fromMSecsSinceStartOfDay(int(milliseconds % DayMs)).toString(format)).toStdString();
}

/// Returns the text in the language that comes first in the XMP packet. In `texts`, Exiv2 has sorted the languages in
/// another order.
std::string FindFirstText(const Exiv2::LangAltValue& texts, const std::string& property, const QByteArray& packet) {
    const QRegularExpression language(
        QStringLiteral(R"(:%1[\s>].*?xml:lang\s*=\s*["']([^"']*))").arg(QString::fromStdString(property)),
        QRegularExpression::DotMatchesEverythingOption);
    const auto first = texts.value_.find(language.match(QString::fromUtf8(packet)).captured(1).toStdString());
    return (first == texts.value_.end() ? texts.value_.begin() : first)->second;
}

void SetIfNotEmpty(QString& target, const QString& text) {
    if (const QString clean = TrimText(text); !clean.isEmpty())
        target = clean;
}

class MetadataExtractor {
public:
    explicit MetadataExtractor(const QString& path) : path_(path) {}

    EmbeddedMetaData Run() {
        const FileKind kind = GetFileKind(path_);
        InitializeExiv2();
        if (kind == FileKind::Photo || kind == FileKind::Tiff)
            ReadPicture();
        if (kind == FileKind::Video)
            RunStep(AppEvent::TagsUnreadable, [this] { ReadVideo(); });
        if (hasTags_)
            RunStep(AppEvent::TagsNotReported, [this] { ReportTags(); });
        return result_;
    }

private:
    using Json = nlohmann::ordered_json;

    /// Runs a step that may fail. A failure is reported, and the results of the other steps are kept.
    template <typename Step>
    void RunStep(AppEvent event, Step step) {
        try {
            step();
        } catch (const std::exception&) {
            VL::ReportAppEvent(event, std::current_exception(), path_);
        }
    }

    void ReportTags() {
        reportedTags_["Summary"] = {{"Title", result_.Title.toStdString()},
                                    {"Description", result_.Description.toStdString()},
                                    {"Keywords", result_.Keywords.toStdString()},
                                    {"Country", result_.Country.toStdString()},
                                    {"PosterTime", FormatTimeSpan(result_.PosterTime)}};
        VL::ReportAppEvent(AppEvent::MetadataTags, nullptr,
                           QString::fromStdString(reportedTags_.dump(-1, ' ', false, Json::error_handler_t::replace)));
    }

    void ReadPicture() {
        decltype(Exiv2::ImageFactory::open("")) image;
        RunStep(AppEvent::MetadataUnreadable, [&] {
            image = Exiv2::ImageFactory::open(QFile::encodeName(path_).toStdString());
            image->readMetadata();
        });
        if (image.get()) {
            RunStep(AppEvent::IptcUnreadable, [&] { ReadIptc(image->iptcData()); });
            RunStep(AppEvent::ExifUnreadable, [&] { ReadExif(image->exifData()); });
        }
        // Exiv2 stops at the first damaged block, so the XMP packet may still be unread. In this case, search for it.
        RunStep(AppEvent::XmpUnreadable, [&] {
            // Call the const overload of xmpPacket. The other one creates a new packet, in which the languages have
            // another order.
            if (image.get() && !image->xmpData().empty())
                ReadXmp(image->xmpData(), QByteArray::fromStdString(std::as_const(*image).xmpPacket()));
            else
                ReadXmp(FindXmpPacket(path_));
        });
    }

    /// Adds a tag to the report for the backend. Call this only for tags that this class reads: other tags can name the
    /// place, the camera and its owner.
    template <typename Tag>
    void AddTagToReport(const char* group, const Tag& tag) {
        reportedTags_[group][tag.key()] = tag.toString();
    }

    void ReadIptc(const Exiv2::IptcData& iptc) {
        hasTags_ |= !iptc.empty();
        QString title, headline;
        QStringList keywords;
        for (const auto& tag : iptc) {
            const QString text = Util::DecodeText(tag.toString());
            const std::string key = tag.tagName();
            if (tag.record() != Exiv2::IptcDataSets::application2)
                continue;
            if (key == "ObjectName")
                title = TrimText(text);
            else if (key == "Headline")
                headline = TrimText(text);
            else if (key == "Caption")
                result_.Description = TrimText(text);
            else if (key == "Keywords")
                keywords << text;
            else if (key == "CountryName")
                result_.Country = TrimText(text);
            else if (key == "City")
                result_.City = TrimText(text);
            else if (key == "ProvinceState")
                result_.ProvinceState = TrimText(text);
            else if (const auto day = QDate::fromString(text, Qt::ISODate); key == "DateCreated" && day.isValid())
                result_.Taken = DateTime::FromDate(day);
            else
                continue;
            AddTagToReport("IPTC", tag);
        }
        result_.Title = title.isEmpty() ? headline : title;
        result_.Keywords = JoinKeywords(keywords);
    }

    void ReadExif(const Exiv2::ExifData& exif) {
        hasTags_ |= !exif.empty();
        const auto readDate = [&](const auto& matches) {
            const auto tag = std::find_if(exif.begin(), exif.end(), matches);
            const QString text = tag == exif.end() ? QString() : TrimText(QString::fromStdString(tag->toString()));
            if (text.isEmpty())
                return;
            AddTagToReport("EXIF", *tag);
            const auto time =
                MakeTimeWithoutZone(QDate::fromString(text.section(' ', 0, 0), QStringLiteral("yyyy:MM:dd")),
                                    QTime::fromString(text.section(' ', 1), QStringLiteral("HH:mm:ss")));
            if (!time)
                throw Exception(QStringLiteral("%1 is no date: %2").arg(QString::fromStdString(tag->key()), text));
            result_.Taken = time;
        };
        readDate([](const auto& tag) { return tag.key() == "Exif.Photo.DateTimeOriginal"; });
        // Accept this tag only in the group "Photo". In the main group, it contains the date of the last edit.
        constexpr int DateTimeTag = 0x0132;
        if (!result_.Taken)
            readDate([](const auto& tag) { return tag.tag() == DateTimeTag && tag.groupName() == "Photo"; });
    }

    void ReadXmp(const QByteArray& packet) {
        Exiv2::XmpData xmp;
        if (Exiv2::XmpParser::decode(xmp, packet.toStdString()) != 0)
            throw Exception(QStringLiteral("Not well-formed"));
        ReadXmp(xmp, packet);
    }

    /// Uses the date in `text` only if no earlier tag contained a date. May report this date and the earlier one to our
    /// backend as `event`.
    void ReadXmpDate(const QString& text, AppEvent event) {
        static const QRegularExpression offset(QStringLiteral("[Z+-]"));
        // Scans of old pictures may have only a year and a month. Use the first day of that month.
        const auto date = MakeTimeWithoutZone(
            QDate::fromString(text.size() == 7 ? text + "-01" : text.left(10), Qt::ISODate),
            text.size() > 10 ? QTime::fromString(text.mid(11).section(offset, 0, 0), Qt::ISODate) : QTime(0, 0));
        if (!date)
            return;
        const auto& known = result_.Taken;
        // In spite of its name, XmpSecondDateDiffers is reported whenever there is an earlier date, even the same one.
        // The only other event, XmpDateDiffers, is also reported if there is no earlier date.
        const bool shouldReport = event == AppEvent::XmpSecondDateDiffers
                                      ? known.has_value()
                                      : !known || ToLocalQDateTime(*known) != QDateTime::fromString(text, Qt::ISODate);
        if (shouldReport)
            VL::ReportAppEvent(event, nullptr,
                               QStringLiteral("Held: %1, XMP: %2")
                                   .arg(known ? ToLocalQDateTime(*known).toString(Qt::ISODate) : QString(), text));
        if (!known)
            result_.Taken = date;
    }

    void ReadXmp(const Exiv2::XmpData& xmp, const QByteArray& packet) {
        hasTags_ |= !xmp.empty();
        const auto text = [&](const char* key) {
            const auto tag = xmp.findKey(Exiv2::XmpKey(key));
            if (tag == xmp.end() || tag->count() == 0)
                return QString();
            AddTagToReport("XMP", *tag);
            // If the text exists in several languages, this is the one that is marked as the default. If none is
            // marked, it is empty.
            const std::string defaultText = tag->toString(0);
            const auto* languages = dynamic_cast<const Exiv2::LangAltValue*>(&tag->value());
            return QString::fromStdString(
                defaultText.empty() && languages ? FindFirstText(*languages, tag->tagName(), packet) : defaultText);
        };
        SetIfNotEmpty(result_.Title, StripLanguage(text("Xmp.dc.title")));
        SetIfNotEmpty(result_.Description, StripLanguage(text("Xmp.dc.description")));
        if (result_.Title.isEmpty())
            result_.Title = TrimText(text("Xmp.photoshop.Headline"));
        if (result_.Country.isEmpty())
            result_.Country = TrimText(text("Xmp.photoshop.Country"));
        ReadXmpDate(TrimText(text("Xmp.photoshop.DateCreated")), AppEvent::XmpDateDiffers);
        ReadXmpDate(TrimText(text("Xmp.xmp.CreateDate")), AppEvent::XmpSecondDateDiffers);
        QStringList keywords;
        if (const auto subject = xmp.findKey(Exiv2::XmpKey("Xmp.dc.subject")); subject != xmp.end()) {
            AddTagToReport("XMP", *subject);
            for (decltype(subject->count()) i = 0; i < subject->count(); ++i)
                keywords << QString::fromStdString(subject->toString(i));
        }
        SetIfNotEmpty(result_.Keywords, JoinKeywords(keywords));
    }

    void ReadVideo() {
        const QuickTimeTags video = QuickTimeTags::Read(path_);
        result_.IsComplete = video.IsComplete;
        hasTags_ |= video.HasTexts;
        for (auto text = video.Texts.cbegin(); text != video.Texts.cend(); ++text)
            reportedTags_["QuickTime"][text.key().toStdString()] = text->toStdString();
        RunStep(AppEvent::XmpUnreadable, [&] { ReadXmp(video.Xmp.isEmpty() ? FindXmpPacket(path_) : video.Xmp); });
        result_.PosterTime = video.PosterTime;
        SetIfNotEmpty(result_.Title, video.Title);
        SetIfNotEmpty(result_.Description, video.Description);
        SetIfNotEmpty(result_.Keywords, JoinKeywords(QString(video.Keywords).replace(';', ',').split(',')));
    }

    static QString StripLanguage(const QString& text) {
        return text.startsWith("lang=\"") ? text.mid(text.indexOf(' ') + 1) : text;
    }

    QString path_;
    EmbeddedMetaData result_;
    /// True if the file has any tags, whether this class reads them or not.
    bool hasTags_ = false;
    /// The original texts of the tags that this class has read. ReportTags sends them to our backend.
    Json reportedTags_;
};

} // namespace

EmbeddedMetaData EmbeddedMetaData::Extract(const QString& path) {
    return MetadataExtractor(path).Run();
}

} // namespace Velmora
