#include "media/EmbeddedMetaData.h"

#include "media/FileKind.h"
#include "media/QuickTimeTags.h"
#include "runtime/VL.h"

#include <QFile>
#include <nlohmann/json.hpp>

#include <exiv2/exiv2.hpp>
#include <mutex>

namespace Velmora {

namespace {

/// The library keeps some state for all threads, and guards it only with a lock that it is given.
void PrepareLibrary() {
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

QString Clean(QString text) {
    return text.remove(QChar(0)).trimmed();
}

QString JoinKeywords(const QStringList& keywords) {
    QStringList all;
    for (const QString& keyword : keywords)
        if (const QString clean = Clean(keyword); !clean.isEmpty() && !all.contains(clean))
            all << clean;
    return all.join(',');
}

void TakeIfAny(QString& target, const QString& text) {
    if (const QString clean = Clean(text); !clean.isEmpty())
        target = clean;
}

class Extraction {
public:
    explicit Extraction(const QString& path) : path_(path) {}

    EmbeddedMetaData Run() {
        const FileKind kind = FileKindOf(path_);
        PrepareLibrary();
        if (kind == FileKind::Photo || kind == FileKind::Tiff)
            ReadPicture();
        if (kind == FileKind::Video)
            Try(AppEvent::TagsUnreadable, [this] { ReadVideo(); });
        if (!tags_.empty())
            Try(AppEvent::MetadataTags, [this] {
                VL::ReportAppEvent(AppEvent::MetadataTags, nullptr,
                                   QString::fromStdString(tags_.dump(-1, ' ', false, Json::error_handler_t::replace)));
            });
        return found_;
    }

private:
    using Json = nlohmann::ordered_json;

    /// Keeps what was found before a failure.
    template <typename Step>
    void Try(AppEvent event, Step step) {
        try {
            step();
        } catch (const std::exception&) {
            VL::ReportAppEvent(event, std::current_exception(), path_);
        }
    }

    void ReadPicture() {
        Exiv2::Image::AutoPtr image;
        Try(AppEvent::MetadataUnreadable, [&] {
            image = Exiv2::ImageFactory::open(QFile::encodeName(path_).toStdString());
            image->readMetadata();
        });
        if (!image.get())
            return;
        Try(AppEvent::IptcUnreadable, [&] { ReadIptc(image->iptcData()); });
        Try(AppEvent::ExifUnreadable, [&] { ReadExif(image->exifData()); });
        Try(AppEvent::XmpUnreadable, [&] { ReadXmp(image->xmpData()); });
    }

    template <typename Data>
    void NoteTags(const char* group, const Data& data) {
        // Long values are thumbnails and makers' secrets.
        for (const auto& tag : data)
            if (tag.size() < 1000)
                tags_[group][tag.key()] = tag.toString();
    }

    void ReadIptc(const Exiv2::IptcData& iptc) {
        NoteTags("IPTC", iptc);
        const char* charset = iptc.detectCharset();
        const bool isLatin = !charset;
        QString title, headline;
        QStringList keywords;
        for (const auto& tag : iptc) {
            const std::string raw = tag.toString();
            const QString text =
                isLatin ? QString::fromLatin1(raw.data(), qsizetype(raw.size())) : QString::fromStdString(raw);
            const std::string key = tag.tagName();
            if (tag.record() != Exiv2::IptcDataSets::application2)
                continue;
            if (key == "ObjectName")
                title = Clean(text);
            else if (key == "Headline")
                headline = Clean(text);
            else if (key == "Caption")
                found_.Description = Clean(text);
            else if (key == "Keywords")
                keywords << text;
            else if (key == "CountryName")
                found_.Country = Clean(text);
            else if (key == "City")
                found_.City = Clean(text);
            else if (key == "ProvinceState")
                found_.ProvinceState = Clean(text);
            else if (const auto day = QDate::fromString(text, Qt::ISODate); key == "DateCreated" && day.isValid())
                found_.Taken = DateTime::FromDate(day);
        }
        found_.Title = title.isEmpty() ? headline : title;
        found_.Keywords = JoinKeywords(keywords);
    }

    void ReadExif(const Exiv2::ExifData& exif) {
        NoteTags("EXIF", exif);
        for (const char* key : {"Exif.Photo.DateTimeOriginal", "Exif.Image.DateTime"}) {
            const auto tag = exif.findKey(Exiv2::ExifKey(key));
            if (tag == exif.end() || tag->toString().empty())
                continue;
            const QString text = Clean(QString::fromStdString(tag->toString()));
            const auto time = QDateTime::fromString(text, QStringLiteral("yyyy:MM:dd HH:mm:ss"));
            if (!time.isValid())
                throw Exception(QStringLiteral("%1 is no date: %2").arg(key, text));
            found_.Taken = AsShown(time);
            return;
        }
    }

    void ReadXmp(const Exiv2::XmpData& xmp) {
        NoteTags("XMP", xmp);
        const auto text = [&](const char* key) {
            const auto tag = xmp.findKey(Exiv2::XmpKey(key));
            // Texts in several languages: the first is the default.
            return tag == xmp.end() || tag->count() == 0 ? QString() : QString::fromStdString(tag->toString(0));
        };
        TakeIfAny(found_.Title, WithoutLanguage(text("Xmp.dc.title")));
        TakeIfAny(found_.Description, WithoutLanguage(text("Xmp.dc.description")));
        if (found_.Title.isEmpty())
            found_.Title = Clean(text("Xmp.photoshop.Headline"));
        if (found_.Country.isEmpty())
            found_.Country = Clean(text("Xmp.photoshop.Country"));
        for (const char* key : {"Xmp.photoshop.DateCreated", "Xmp.xmp.CreateDate"})
            if (const auto time = QDateTime::fromString(Clean(text(key)), Qt::ISODate); time.isValid() && !found_.Taken)
                found_.Taken = AsShown(time);
        QStringList keywords;
        if (const auto subject = xmp.findKey(Exiv2::XmpKey("Xmp.dc.subject")); subject != xmp.end())
            for (long i = 0; i < subject->count(); ++i)
                keywords << QString::fromStdString(subject->toString(i));
        TakeIfAny(found_.Keywords, JoinKeywords(keywords));
    }

    void ReadVideo() {
        const QuickTimeTags video = QuickTimeTags::Read(path_);
        for (auto text = video.Texts.cbegin(); text != video.Texts.cend(); ++text)
            tags_["QuickTime"][text.key().toStdString()] = text->toStdString();
        if (!video.Xmp.isEmpty())
            Try(AppEvent::XmpUnreadable, [&] {
                Exiv2::XmpData xmp;
                if (Exiv2::XmpParser::decode(xmp, video.Xmp.toStdString()) != 0)
                    throw Exception(QStringLiteral("Not well-formed"));
                ReadXmp(xmp);
            });
        found_.PosterTime = video.PosterTime;
        TakeIfAny(found_.Title, video.Title);
        TakeIfAny(found_.Description, video.Description);
        TakeIfAny(found_.Keywords, JoinKeywords(QString(video.Keywords).replace(';', ',').split(',')));
    }

    /// The clock at the place counts, not the instant.
    static DateTime AsShown(const QDateTime& time) {
        return DateTime::FromDate(time.date()).AddMilliseconds(time.time().msecsSinceStartOfDay());
    }

    static QString WithoutLanguage(const QString& text) {
        return text.startsWith("lang=\"") ? text.mid(text.indexOf(' ') + 1) : text;
    }

    QString path_;
    EmbeddedMetaData found_;
    Json tags_;
};

} // namespace

EmbeddedMetaData EmbeddedMetaData::Extract(const QString& path) {
    return Extraction(path).Run();
}

} // namespace Velmora
