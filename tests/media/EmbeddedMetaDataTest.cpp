#include "media/EmbeddedMetaData.h"

#include "runtime/AppEvent.h"
#include "support/TestWorld.h"

#include <QImage>
#include <QProcess>
#include <QtEndian>

#include <exiv2/exiv2.hpp>
#include <random>

namespace Velmora {

namespace {

class EmbeddedMetaDataTest : public TestWorld {
protected:
    /// Writes a photo with these tags and returns its path.
    QString MakePhoto(const std::vector<std::pair<const char*, const char*>>& tags) {
        const QString path = GetTempPath("photo.jpg");
        QImage picture(10, 10, QImage::Format_RGB32);
        picture.fill(Qt::blue);
        EXPECT_TRUE(picture.save(path));
        const auto image = Exiv2::ImageFactory::open(path.toStdString());
        for (const auto& [name, text] : tags) {
            const std::string key = name;
            if (key.starts_with("Iptc")) {
                const auto value = Exiv2::Value::create(Exiv2::string);
                value->read(text);
                image->iptcData().add(Exiv2::IptcKey(key), value.get());
            } else if (key.starts_with("Exif")) {
                image->exifData()[key] = text;
            } else {
                image->xmpData()[key] = text;
            }
        }
        image->writeMetadata();
        return path;
    }

    QString MakeVideo(const QString& name, const QStringList& arguments) {
        const QStringList source = {"-v", "error", "-f", "lavfi", "-i", "color=s=16x16:d=1"};
        EXPECT_EQ(QProcess::execute("ffmpeg", source + arguments + QStringList(GetTempPath(name))), 0);
        return GetTempPath(name);
    }
};

TEST_F(EmbeddedMetaDataTest, IptcAndExifTagsAreReadAndTheirDateAndCountryWinOverXmp) {
    const auto found = EmbeddedMetaData::Extract(MakePhoto({
        {"Iptc.Application2.ObjectName", ""},
        {"Iptc.Application2.Headline", "Headline"},
        {"Iptc.Application2.Caption", " Größe "},
        {"Iptc.Application2.Keywords", "sea"},
        {"Iptc.Application2.Keywords", " sea "},
        {"Iptc.Application2.Keywords", "sand"},
        {"Iptc.Application2.CountryName", "Norway"},
        {"Iptc.Application2.City", "Oslo"},
        {"Iptc.Application2.ProvinceState", "Viken"},
        {"Iptc.Application2.DateCreated", "2020-01-01"},
        {"Exif.Photo.DateTimeOriginal", "2021:07:31 12:30:05"},
        {"Xmp.photoshop.DateCreated", "2019-01-01T00:00:00+02:00"},
        {"Xmp.photoshop.Country", "Sweden"},
    }));
    EXPECT_EQ(found.Title, "Headline");
    EXPECT_EQ(found.Description, QStringLiteral("Größe"));
    EXPECT_EQ(found.Keywords, "sea,sand");
    EXPECT_EQ(found.Country, "Norway");
    EXPECT_EQ(found.City, "Oslo");
    EXPECT_EQ(found.ProvinceState, "Viken");
    EXPECT_EQ(found.Taken, DateTime(2021, 7, 31, 12, 30, 5));
    EXPECT_EQ(CountEvents(AppEvent::MetadataTags), 1);
}

TEST_F(EmbeddedMetaDataTest, TextsInXmpWinOverTextsInIptc) {
    const auto found = EmbeddedMetaData::Extract(MakePhoto({
        {"Iptc.Application2.ObjectName", "Old"},
        {"Iptc.Application2.Keywords", "old"},
        {"Xmp.dc.title", "The sea"},
        {"Xmp.dc.description", "lang=\"x-default\" A wide sea"},
        {"Xmp.dc.subject", "waves"},
        {"Xmp.xmp.CreateDate", "2021-07-31T23:30:00-05:00"},
    }));
    EXPECT_EQ(found.Title, "The sea");
    EXPECT_EQ(found.Description, "A wide sea");
    EXPECT_EQ(found.Keywords, "waves");
    EXPECT_EQ(found.Taken, DateTime(2021, 7, 31, 23, 30)) << "the time isn't the local time of the place";
}

TEST_F(EmbeddedMetaDataTest, AnInvalidDateIsIgnoredAndOtherTagsAreStillRead) {
    const auto found = EmbeddedMetaData::Extract(
        MakePhoto({{"Exif.Photo.DateTimeOriginal", "0000:00:00 00:00:00"}, {"Xmp.dc.title", "The sea"}}));
    EXPECT_FALSE(found.Taken);
    EXPECT_EQ(found.Title, "The sea");
    EXPECT_EQ(CountEvents(AppEvent::ExifUnreadable), 1);
}

TEST_F(EmbeddedMetaDataTest, TheShootDateIsTheDayOfThePhotoAndNotOfItsLastEdit) {
    const std::pair edited("Exif.Image.DateTime", "2024:02:03 10:00:00");
    const std::pair taken("Exif.Photo.DateTimeOriginal", "2021:07:31 12:30:05");
    const DateTime july(2021, 7, 31, 12, 30, 5);

    const struct {
        std::vector<std::pair<const char*, const char*>> tags;
        DateTime date;
        std::vector<AppEvent> events = {};
    } cases[] = {
        {.tags = {edited, {"Iptc.Application2.DateCreated", "1998-06-01"}}, .date = DateTime(1998, 6, 1)},
        {.tags = {edited, {"Xmp.xmp.CreateDate", "1998-06-01"}}, .date = DateTime(1998, 6, 1)},
        {.tags = {edited, {"Xmp.xmp.CreateDate", "1998-06"}}, .date = DateTime(1998, 6, 1)},
        // In the time zone of the tests, this hour doesn't exist, because summer time begins.
        {.tags = {{"Exif.Photo.DateTimeOriginal", "2021:03:28 02:30:00"}}, .date = DateTime(2021, 3, 28, 2, 30)},
        {.tags = {{"Xmp.xmp.CreateDate", "2021-03-28T02:30:00"}}, .date = DateTime(2021, 3, 28, 2, 30)},
        {.tags = {taken, {"Xmp.photoshop.DateCreated", "2021-07-31T12:30:05+02:00"}}, .date = july},
        {.tags = {taken, {"Xmp.photoshop.DateCreated", "2021-07-31T12:30:05Z"}},
         .date = july,
         .events = {AppEvent::XmpDateDiffers}},
        {.tags = {taken, {"Xmp.xmp.CreateDate", "2020-01-01"}},
         .date = july,
         .events = {AppEvent::XmpSecondDateDiffers}},
    };

    for (auto [tags, date, events] : cases) {
        SCOPED_TRACE(tags.back().second);
        const auto before = std::ssize(Events());
        EXPECT_EQ(EmbeddedMetaData::Extract(MakePhoto(tags)).Taken, date);
        events.push_back(AppEvent::MetadataTags);
        EXPECT_EQ(std::vector(Events().begin() + before, Events().end()), events);
    }
}

TEST_F(EmbeddedMetaDataTest, TextsInWindowsEncodingAndWithLanguageCodesAreReadCorrectly) {
    QString dump;
    const Connection onDump = VL::Reported.connect([&](AppEvent, auto&&, const QString& content) { dump = content; });
    const auto found = EmbeddedMetaData::Extract(MakePhoto({
        // In the encoding Windows-1252, these bytes are quotes, a dash and other special characters.
        {"Iptc.Application2.Caption", "Anna\x92s \x93"
                                      "caf\xE9\x94 \x96 5 \x80"},
        {"Xmp.dc.title", "lang=\"en-US\" The sea"},
    }));
    EXPECT_EQ(found.Description, QStringLiteral("Anna’s “café” – 5 €"));
    EXPECT_EQ(found.Title, "The sea");
    EXPECT_TRUE(dump.contains(R"("Summary":{"Title":"The sea")")) << dump.toStdString();
}

TEST_F(EmbeddedMetaDataTest, TheReportToTheBackendNamesNeitherPlaceNorCameraNorOwner) {
    QStringList reports;
    const Connection onReport =
        VL::Reported.connect([&](AppEvent, auto&&, const QString& content) { reports << content; });
    EmbeddedMetaData::Extract(MakePhoto({
        {"Exif.GPSInfo.GPSLatitude", "52/1 22/1 23/1"},
        {"Exif.Photo.BodySerialNumber", "serial 1"},
        {"Exif.Photo.DateTimeOriginal", "2021:07:31 12:30:05"},
        {"Iptc.Application2.Byline", "owner 1"},
        {"Iptc.Application2.Caption", "Waves"},
        {"Xmp.aux.OwnerName", "owner 2"},
        {"Xmp.dc.title", "The sea"},
    }));
    EmbeddedMetaData::Extract(
        MakeVideo("a.mp4", {"-metadata", "location=+52.3731+004.8922/", "-metadata", "title=The sea"}));
    // A file that has only such tags is reported, too, but without them.
    EmbeddedMetaData::Extract(MakePhoto({{"Exif.Photo.BodySerialNumber", "serial 1"}}));
    ASSERT_EQ(reports.size(), 3);
    EXPECT_EQ(reports[0], R"({"IPTC":{"Iptc.Application2.Caption":"Waves"},)"
                          R"("EXIF":{"Exif.Photo.DateTimeOriginal":"2021:07:31 12:30:05"},)"
                          R"("XMP":{"Xmp.dc.title":"lang=\"x-default\" The sea"},)"
                          R"("Summary":{"Title":"The sea","Description":"Waves","Keywords":"","Country":"",)"
                          R"("PosterTime":"00:00:00"}})");
    EXPECT_TRUE(reports[1].contains("The sea") && !reports[1].contains("52.37")) << reports[1].toStdString();
    EXPECT_FALSE(reports[2].contains("serial"));
}

TEST_F(EmbeddedMetaDataTest, IfATextHasSeveralLanguagesAndNoDefaultTheFirstOneIsUsed) {
    const std::string packet = R"(<x:xmpmeta xmlns:x="adobe:ns:meta/">
        <rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
        <rdf:Description rdf:about="" xmlns:dc="http://purl.org/dc/elements/1.1/">
        <dc:title><rdf:Alt><rdf:li xml:lang="en-US">The sea</rdf:li><rdf:li xml:lang="fr-FR">La mer</rdf:li></rdf:Alt>
        </dc:title><dc:description><rdf:Alt><rdf:li xml:lang="fr-fr">Vagues</rdf:li>
        <rdf:li xml:lang="en-US">Waves</rdf:li></rdf:Alt></dc:description></rdf:Description></rdf:RDF></x:xmpmeta>)";
    const QString path = MakePhoto({});
    const auto image = Exiv2::ImageFactory::open(path.toStdString());
    image->setXmpPacket(packet);
    image->writeXmpFromPacket(true);
    image->writeMetadata();
    const auto found = EmbeddedMetaData::Extract(path);
    EXPECT_EQ(found.Title, "The sea");
    EXPECT_EQ(found.Description, "Vagues");
}

TEST_F(EmbeddedMetaDataTest, AnXmpPacketIsFoundAfterADamagedExifBlockAndAtTheEndOfAVideo) {
    QFile photo(MakePhoto({{"Exif.Image.Make", "Maker"}, {"Xmp.dc.title", "The sea"}}));
    ASSERT_TRUE(photo.open(QFile::ReadWrite));
    const QByteArray bytes = photo.readAll();
    // Damage the byte order of the EXIF block. Exiv2 then stops before it reaches the XMP packet.
    photo.seek(bytes.indexOf("Exif") + 6);
    photo.write("????");
    photo.close();
    EXPECT_EQ(EmbeddedMetaData::Extract(photo.fileName()).Title, "The sea");

    // Append the packet to videos. Of the larger one, only the beginning and the end are searched.
    for (const qint64 zeroBytes : {0, 30'000'000}) {
        QFile video(MakeVideo(QStringLiteral("%1.mp4").arg(zeroBytes), {}));
        ASSERT_TRUE(video.resize(video.size() + zeroBytes) && video.open(QFile::Append));
        video.write(bytes.sliced(bytes.indexOf("<?xpacket")));
        video.close();
        EXPECT_EQ(EmbeddedMetaData::Extract(video.fileName()).Title, "The sea") << "after " << zeroBytes << " zeros";
    }
}

TEST_F(EmbeddedMetaDataTest, EntitiesInXmpAreNotExpanded) {
    QFile photo(MakePhoto({{"Xmp.dc.title", "The sea"}}));
    ASSERT_TRUE(photo.open(QFile::ReadWrite));
    QByteArray bytes = photo.readAll();
    // Replace the beginning of the packet with the definition of an entity, and the title with the entity.
    const qsizetype head = bytes.indexOf("<?xpacket");
    const qsizetype size = bytes.indexOf("?>", head) + 2 - head;
    bytes.replace(head, size, QByteArray(R"(<!DOCTYPE x [<!ENTITY title "Expanded">]>)").leftJustified(size));
    photo.seek(0);
    photo.write(bytes.replace("The sea", "&title;"));
    photo.close();
    EXPECT_EQ(EmbeddedMetaData::Extract(photo.fileName()).Title, "");
}

TEST_F(EmbeddedMetaDataTest, OtherFileTypesAreIgnoredAndDamagedPhotosAreReported) {
    QFile(MakePhoto({{"Xmp.dc.title", "The sea"}})).rename(GetTempPath("sea.eps"));
    EXPECT_EQ(EmbeddedMetaData::Extract(GetTempPath("sea.eps")).Title, "");
    EXPECT_TRUE(Events().empty());
    QFile broken(GetTempPath("broken.jpg"));
    ASSERT_TRUE(broken.open(QFile::WriteOnly) && broken.write("no picture") > 0);
    broken.close();
    EXPECT_EQ(EmbeddedMetaData::Extract(broken.fileName()).Title, "");
    EXPECT_EQ(CountEvents(AppEvent::MetadataUnreadable), 1);
}

TEST_F(EmbeddedMetaDataTest, TagsAndPosterTimeOfMp4AndMovVideosAreRead) {
    const QStringList texts = {"-metadata", "title=The sea", "-metadata", "description=Waves"};
    for (const auto& [name, more] :
         {std::pair("a.mp4", QStringList()), {"b.mov", {"-movflags", "use_metadata_tags"}}}) {
        const QString path = MakeVideo(name, texts + more);
        const auto found = EmbeddedMetaData::Extract(path);
        EXPECT_EQ(found.Title, "The sea") << name;
        EXPECT_EQ(found.Description, "Waves") << name;
        EXPECT_EQ(found.PosterTime, 0);
    }
    // Write a poster time of 400 ms into the header of the video, as cameras do. The header has its own unit of time.
    constexpr qint64 TimeScaleOffset = 12, PosterTimeOffset = 80;
    QFile file(GetTempPath("a.mp4"));
    ASSERT_TRUE(file.open(QFile::ReadWrite));
    const qint64 head = file.readAll().indexOf("mvhd") + 4;
    file.seek(head + TimeScaleOffset);
    const auto scale = qFromBigEndian<qint32>(file.read(4).constData());
    const qint32 poster = qToBigEndian(scale * 2 / 5);
    file.seek(head + PosterTimeOffset);
    file.write(reinterpret_cast<const char*>(&poster), 4);
    file.close();
    EXPECT_EQ(EmbeddedMetaData::Extract(GetTempPath("a.mp4")).PosterTime, 400);
}

TEST_F(EmbeddedMetaDataTest, DamagedVideosNeverCrashTheProgram) {
    QFile file(MakeVideo("a.mp4", {"-metadata", "title=The sea"}));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    const QByteArray whole = file.readAll();
    // Truncate the file at random positions, and change some of its bytes.
    std::mt19937 random(1);
    for (int i = 0; i < 200; ++i) {
        QByteArray bytes = whole.first(qsizetype(random() % size_t(whole.size())));
        for (int j = 0; j < 20 && !bytes.isEmpty(); ++j)
            bytes[qsizetype(random() % size_t(bytes.size()))] = char(random());
        QFile damaged(GetTempPath("damaged.mov"));
        ASSERT_TRUE(damaged.open(QFile::WriteOnly) && damaged.write(bytes) == bytes.size());
        damaged.close();
        EmbeddedMetaData::Extract(damaged.fileName());
    }
}

} // namespace

} // namespace Velmora
