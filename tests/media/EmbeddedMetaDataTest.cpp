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

using Tags = std::vector<std::pair<const char*, const char*>>;

class EmbeddedMetaDataTest : public TestWorld {
protected:
    EmbeddedMetaData ReadFromPhoto(const Tags& tags) { return EmbeddedMetaData::Extract(MakePhoto(tags)); }

    /// Writes a photo with these tags and returns its path. The names begin with the three kinds of metadata that a
    /// photo can have: IPTC, EXIF and XMP.
    QString MakePhoto(const Tags& tags) {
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

    /// Makes a video of one second with ffmpeg and returns its path.
    QString MakeVideo(const QString& name, const QStringList& arguments) {
        const QStringList source = {"-v", "error", "-f", "lavfi", "-i", "color=s=16x16:d=1"};
        EXPECT_EQ(QProcess::execute("ffmpeg", source + arguments + QStringList(GetTempPath(name))), 0);
        return GetTempPath(name);
    }
};

TEST_F(EmbeddedMetaDataTest, TextsAndPlaceOfAPhotoAreReadFromItsIptcTags) {
    const auto found = ReadFromPhoto({
        {"Iptc.Application2.Caption", " Größe "},
        {"Iptc.Application2.Keywords", "sea"},
        {"Iptc.Application2.Keywords", " sea "},
        {"Iptc.Application2.Keywords", "sand"},
        {"Iptc.Application2.CountryName", "Norway"},
        {"Iptc.Application2.City", "Oslo"},
        {"Iptc.Application2.ProvinceState", "Viken"},
    });
    EXPECT_EQ(found.Description, QStringLiteral("Größe"));
    EXPECT_EQ(found.Keywords, "sea,sand") << "each keyword must occur once";
    EXPECT_EQ(found.Country, "Norway");
    EXPECT_EQ(found.City, "Oslo");
    EXPECT_EQ(found.ProvinceState, "Viken");
    EXPECT_EQ(CountEvents(AppEvent::MetadataTags), 1) << "the backend must learn which tags photos have";
}

TEST_F(EmbeddedMetaDataTest, APhotoWithoutATitleGetsItsHeadlineAsTitle) {
    const auto found =
        ReadFromPhoto({{"Iptc.Application2.ObjectName", ""}, {"Iptc.Application2.Headline", "Headline"}});
    EXPECT_EQ(found.Title, "Headline");
}

TEST_F(EmbeddedMetaDataTest, TheDateInExifWinsOverThoseInIptcAndXmp) {
    const auto found = ReadFromPhoto({
        {"Iptc.Application2.DateCreated", "2020-01-01"},
        {"Exif.Photo.DateTimeOriginal", "2021:07:31 12:30:05"},
        {"Xmp.photoshop.DateCreated", "2019-01-01T00:00:00+02:00"},
    });
    EXPECT_EQ(found.Taken, DateTime(2021, 7, 31, 12, 30, 5));
}

TEST_F(EmbeddedMetaDataTest, TheCountryInIptcWinsOverThatInXmp) {
    const auto found =
        ReadFromPhoto({{"Iptc.Application2.CountryName", "Norway"}, {"Xmp.photoshop.Country", "Sweden"}});
    EXPECT_EQ(found.Country, "Norway");
}

TEST_F(EmbeddedMetaDataTest, TextsInXmpWinOverTextsInIptc) {
    const auto found = ReadFromPhoto({
        {"Iptc.Application2.ObjectName", "Old"},
        {"Iptc.Application2.Keywords", "old"},
        {"Xmp.dc.title", "The sea"},
        {"Xmp.dc.description", "lang=\"x-default\" A wide sea"},
        {"Xmp.dc.subject", "waves"},
    });
    EXPECT_EQ(found.Title, "The sea");
    EXPECT_EQ(found.Description, "A wide sea") << "the name of the language must be removed";
    EXPECT_EQ(found.Keywords, "waves");
}

TEST_F(EmbeddedMetaDataTest, TheTimeOfAPhotoIsTheLocalTimeOfThePlace) {
    // The photo was taken five hours behind UTC.
    const auto found = ReadFromPhoto({{"Xmp.xmp.CreateDate", "2021-07-31T23:30:00-05:00"}});
    EXPECT_EQ(found.Taken, DateTime(2021, 7, 31, 23, 30));
}

TEST_F(EmbeddedMetaDataTest, AnInvalidDateIsReportedAndOtherTagsAreStillRead) {
    const auto found =
        ReadFromPhoto({{"Exif.Photo.DateTimeOriginal", "0000:00:00 00:00:00"}, {"Xmp.dc.title", "The sea"}});
    EXPECT_FALSE(found.Taken);
    EXPECT_EQ(found.Title, "The sea");
    EXPECT_EQ(CountEvents(AppEvent::ExifUnreadable), 1);
}

TEST_F(EmbeddedMetaDataTest, TheDateOfThePhotoIsReadAndNotThatOfItsLastEdit) {
    // Programs that edit photos write the date of the edit to this tag.
    const std::pair edited("Exif.Image.DateTime", "2024:02:03 10:00:00");

    const struct {
        const char* description;
        Tags tags;
        DateTime expected;
    } cases[] = {
        {.description = "date in IPTC",
         .tags = {edited, {"Iptc.Application2.DateCreated", "1998-06-01"}},
         .expected = DateTime(1998, 6, 1)},
        {.description = "date in XMP",
         .tags = {edited, {"Xmp.xmp.CreateDate", "1998-06-01"}},
         .expected = DateTime(1998, 6, 1)},
        {.description = "scan of an old picture without a day",
         .tags = {edited, {"Xmp.xmp.CreateDate", "1998-06"}},
         .expected = DateTime(1998, 6, 1)},
    };

    for (const auto& [description, tags, expected] : cases)
        EXPECT_EQ(ReadFromPhoto(tags).Taken, expected) << description;
    // Our backend gets one list of tags for each photo. If the program had read both dates, it would also have reported
    // that they differ.
    EXPECT_EQ(Events(), std::vector(std::size(cases), AppEvent::MetadataTags)) << "the date of the edit was read, too";
}

TEST_F(EmbeddedMetaDataTest, ATimeThatDoesNotExistInThisTimeZoneIsReadUnchanged) {
    // The tests run in the time zone of Amsterdam. There, this hour was skipped, because summer time began. The photo
    // may have been taken elsewhere.
    const DateTime skippedHour(2021, 3, 28, 2, 30);
    EXPECT_EQ(ReadFromPhoto({{"Exif.Photo.DateTimeOriginal", "2021:03:28 02:30:00"}}).Taken, skippedHour);
    EXPECT_EQ(ReadFromPhoto({{"Xmp.xmp.CreateDate", "2021-03-28T02:30:00"}}).Taken, skippedHour);
    // Our backend gets one list of tags for each photo, and no other reports.
    EXPECT_EQ(Events(), std::vector(2, AppEvent::MetadataTags)) << "one of the dates was reported as invalid";
}

TEST_F(EmbeddedMetaDataTest, IfXmpHasAnotherDateThanExifTheBackendGetsAReport) {
    const std::pair exif("Exif.Photo.DateTimeOriginal", "2021:07:31 12:30:05");

    const struct {
        const char* description;
        std::pair<const char*, const char*> xmp;
        std::vector<AppEvent> reports;
    } cases[] = {
        // The tests run in the time zone of Amsterdam, which is two hours ahead of UTC in summer.
        {.description = "same time", .xmp = {"Xmp.photoshop.DateCreated", "2021-07-31T12:30:05+02:00"}, .reports = {}},
        {.description = "two hours later",
         .xmp = {"Xmp.photoshop.DateCreated", "2021-07-31T12:30:05Z"},
         .reports = {AppEvent::XmpDateDiffers}},
        {.description = "another day in the second date of XMP",
         .xmp = {"Xmp.xmp.CreateDate", "2020-01-01"},
         .reports = {AppEvent::XmpSecondDateDiffers}},
    };

    for (const auto& [description, xmp, reports] : cases) {
        const auto eventsBefore = std::ssize(Events());
        EXPECT_EQ(ReadFromPhoto({exif, xmp}).Taken, DateTime(2021, 7, 31, 12, 30, 5)) << description;
        // For each photo, our backend also gets a list of its tags, after the other reports.
        auto expected = reports;
        expected.push_back(AppEvent::MetadataTags);
        EXPECT_EQ(std::vector(Events().begin() + eventsBefore, Events().end()), expected) << description;
    }
}

TEST_F(EmbeddedMetaDataTest, TextsInTheOldEncodingOfWindowsAreRead) {
    // In this encoding, the bytes are quotes, a dash and other special characters.
    const auto found = ReadFromPhoto({{"Iptc.Application2.Caption", "Anna\x92s \x93"
                                                                    "caf\xE9\x94 \x96 5 \x80"}});
    EXPECT_EQ(found.Description, QStringLiteral("Anna’s “café” – 5 €"));
}

TEST_F(EmbeddedMetaDataTest, TheNameOfItsLanguageIsRemovedFromATitle) {
    // The title that the program uses is also in its report to our backend.
    QString report;
    const Connection onReport =
        VL::Reported.connect([&](AppEvent, auto&&, const QString& content) { report = content; });
    EXPECT_EQ(ReadFromPhoto({{"Xmp.dc.title", "lang=\"en-US\" The sea"}}).Title, "The sea");
    EXPECT_TRUE(report.contains(R"("Summary":{"Title":"The sea")")) << report.toStdString();
}

TEST_F(EmbeddedMetaDataTest, TheReportToTheBackendNamesNeitherThePlaceNorTheCameraNorTheOwnerOfAPhoto) {
    // For each photo, the program reports to our backend which tags it has found.
    QStringList reports;
    const Connection onReport =
        VL::Reported.connect([&](AppEvent, auto&&, const QString& content) { reports << content; });
    ReadFromPhoto({
        {"Exif.GPSInfo.GPSLatitude", "52/1 22/1 23/1"},
        {"Exif.Photo.BodySerialNumber", "serial 1"},
        {"Exif.Photo.DateTimeOriginal", "2021:07:31 12:30:05"},
        {"Iptc.Application2.Byline", "owner 1"},
        {"Iptc.Application2.Caption", "Waves"},
        {"Xmp.aux.OwnerName", "owner 2"},
        {"Xmp.dc.title", "The sea"},
    });
    EXPECT_EQ(reports, QStringList(R"({"IPTC":{"Iptc.Application2.Caption":"Waves"},)"
                                   R"("EXIF":{"Exif.Photo.DateTimeOriginal":"2021:07:31 12:30:05"},)"
                                   R"("XMP":{"Xmp.dc.title":"lang=\"x-default\" The sea"},)"
                                   R"("Summary":{"Title":"The sea","Description":"Waves","Keywords":"","Country":"",)"
                                   R"("PosterTime":"00:00:00"}})"));
}

TEST_F(EmbeddedMetaDataTest, APhotoThatHasOnlyPrivateTagsIsReportedWithoutThem) {
    // For each photo, the program reports to our backend which tags it has found. The report must not identify the
    // photographer's camera.
    QStringList reports;
    const Connection onReport =
        VL::Reported.connect([&](AppEvent, auto&&, const QString& content) { reports << content; });
    ReadFromPhoto({{"Exif.Photo.BodySerialNumber", "serial 1"}});
    ASSERT_EQ(reports.size(), 1);
    EXPECT_FALSE(reports[0].contains("serial")) << reports[0].toStdString();
}

TEST_F(EmbeddedMetaDataTest, TheReportToTheBackendDoesNotNameThePlaceOfAVideo) {
    // For each video, the program reports to our backend which tags it has found.
    QStringList reports;
    const Connection onReport =
        VL::Reported.connect([&](AppEvent, auto&&, const QString& content) { reports << content; });
    EmbeddedMetaData::Extract(
        MakeVideo("a.mp4", {"-metadata", "location=+52.3731+004.8922/", "-metadata", "title=The sea"}));
    ASSERT_EQ(reports.size(), 1);
    EXPECT_TRUE(reports[0].contains("The sea")) << reports[0].toStdString();
    EXPECT_FALSE(reports[0].contains("52.37")) << reports[0].toStdString();
}

TEST_F(EmbeddedMetaDataTest, IfATextHasSeveralLanguagesAndNoDefaultTheFirstOneIsUsed) {
    // The title is in English and French, and the description in French and English.
    const std::string xmp = R"(<x:xmpmeta xmlns:x="adobe:ns:meta/">
        <rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
        <rdf:Description rdf:about="" xmlns:dc="http://purl.org/dc/elements/1.1/">
        <dc:title><rdf:Alt><rdf:li xml:lang="en-US">The sea</rdf:li><rdf:li xml:lang="fr-FR">La mer</rdf:li></rdf:Alt>
        </dc:title><dc:description><rdf:Alt><rdf:li xml:lang="fr-fr">Vagues</rdf:li>
        <rdf:li xml:lang="en-US">Waves</rdf:li></rdf:Alt></dc:description></rdf:Description></rdf:RDF></x:xmpmeta>)";
    const QString photo = MakePhoto({});
    const auto image = Exiv2::ImageFactory::open(photo.toStdString());
    image->setXmpPacket(xmp);
    image->writeXmpFromPacket(true);
    image->writeMetadata();
    const auto found = EmbeddedMetaData::Extract(photo);
    EXPECT_EQ(found.Title, "The sea");
    EXPECT_EQ(found.Description, "Vagues");
}

TEST_F(EmbeddedMetaDataTest, ATitleInXmpIsFoundAfterADamagedExifBlock) {
    QFile photo(MakePhoto({{"Exif.Image.Make", "Maker"}, {"Xmp.dc.title", "The sea"}}));
    ASSERT_TRUE(photo.open(QFile::ReadWrite));
    // Damage the byte order of the EXIF block. The library Exiv2 then stops before it reaches the XMP packet.
    const qint64 byteOrder = photo.readAll().indexOf("Exif") + 6;
    photo.seek(byteOrder);
    photo.write("????");
    photo.close();
    EXPECT_EQ(EmbeddedMetaData::Extract(photo.fileName()).Title, "The sea");
}

TEST_F(EmbeddedMetaDataTest, ATitleInXmpIsFoundAtTheEndOfAVideo) {
    QFile photo(MakePhoto({{"Xmp.dc.title", "The sea"}}));
    ASSERT_TRUE(photo.open(QFile::ReadOnly));
    const QByteArray photoBytes = photo.readAll();
    const QByteArray xmp = photoBytes.sliced(photoBytes.indexOf("<?xpacket"));
    // Of a large video, only the beginning and the end are searched.
    constexpr qint64 Small = 0, Large = 30'000'000;
    for (const qint64 zerosBeforeXmp : {Small, Large}) {
        QFile video(MakeVideo(QStringLiteral("%1.mp4").arg(zerosBeforeXmp), {}));
        ASSERT_TRUE(video.resize(video.size() + zerosBeforeXmp) && video.open(QFile::Append));
        video.write(xmp);
        video.close();
        EXPECT_EQ(EmbeddedMetaData::Extract(video.fileName()).Title, "The sea")
            << "after " << zerosBeforeXmp << " zeros";
    }
}

TEST_F(EmbeddedMetaDataTest, EntitiesInXmpAreNotReplacedBecauseTheyCouldInsertOtherFiles) {
    QFile photo(MakePhoto({{"Xmp.dc.title", "The sea"}}));
    ASSERT_TRUE(photo.open(QFile::ReadWrite));
    QByteArray bytes = photo.readAll();
    // Replace the beginning of the XML text with the definition of an entity, and the title with the entity.
    const qsizetype head = bytes.indexOf("<?xpacket");
    const qsizetype size = bytes.indexOf("?>", head) + 2 - head;
    bytes.replace(head, size, QByteArray(R"(<!DOCTYPE x [<!ENTITY title "Expanded">]>)").leftJustified(size));
    photo.seek(0);
    photo.write(bytes.replace("The sea", "&title;"));
    photo.close();
    EXPECT_EQ(EmbeddedMetaData::Extract(photo.fileName()).Title, "");
}

TEST_F(EmbeddedMetaDataTest, FilesOfOtherTypesAreIgnored) {
    QFile(MakePhoto({{"Xmp.dc.title", "The sea"}})).rename(GetTempPath("sea.eps"));
    EXPECT_EQ(EmbeddedMetaData::Extract(GetTempPath("sea.eps")).Title, "");
    EXPECT_TRUE(Events().empty());
}

TEST_F(EmbeddedMetaDataTest, ADamagedPhotoIsReported) {
    QFile broken(GetTempPath("broken.jpg"));
    ASSERT_TRUE(broken.open(QFile::WriteOnly) && broken.write("no picture") > 0);
    broken.close();
    EXPECT_EQ(EmbeddedMetaData::Extract(broken.fileName()).Title, "");
    EXPECT_EQ(CountEvents(AppEvent::MetadataUnreadable), 1);
}

TEST_F(EmbeddedMetaDataTest, TitleAndDescriptionOfMp4AndMovVideosAreRead) {
    // The two formats store these texts in different places.
    const QStringList texts = {"-metadata", "title=The sea", "-metadata", "description=Waves"};
    for (const QString& path :
         {MakeVideo("a.mp4", texts), MakeVideo("b.mov", texts + QStringList{"-movflags", "use_metadata_tags"})}) {
        const auto found = EmbeddedMetaData::Extract(path);
        EXPECT_EQ(found.Title, "The sea") << path.toStdString();
        EXPECT_EQ(found.Description, "Waves") << path.toStdString();
        EXPECT_EQ(found.PosterTime, 0) << "the camera hasn't chosen a frame that represents the video";
    }
}

TEST_F(EmbeddedMetaDataTest, TheFrameThatTheCameraHasChosenToRepresentAVideoIsRead) {
    QFile video(MakeVideo("a.mp4", {}));
    ASSERT_TRUE(video.open(QFile::ReadWrite));
    // The header "mvhd" has the number of time units in a second, and the position of the frame in these units.
    constexpr qint64 UnitsPerSecondOffset = 12, PosterTimeOffset = 80;
    const qint64 header = video.readAll().indexOf("mvhd") + 4;
    video.seek(header + UnitsPerSecondOffset);
    const auto unitsPerSecond = qFromBigEndian<qint32>(video.read(4).constData());
    const qint32 posterTime = qToBigEndian(unitsPerSecond * 400 / 1000);
    video.seek(header + PosterTimeOffset);
    video.write(reinterpret_cast<const char*>(&posterTime), 4);
    video.close();
    EXPECT_EQ(EmbeddedMetaData::Extract(video.fileName()).PosterTime, 400) << "the time must be in milliseconds";
}

TEST_F(EmbeddedMetaDataTest, DamagedVideosNeverCrashTheProgram) {
    QFile file(MakeVideo("a.mp4", {"-metadata", "title=The sea"}));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    const QByteArray whole = file.readAll();
    // Truncate the file at random positions, and change some of its bytes.
    constexpr int DamagedCopies = 200, ChangedBytes = 20;
    std::mt19937 random(1);
    for (int i = 0; i < DamagedCopies; ++i) {
        QByteArray bytes = whole.first(qsizetype(random() % size_t(whole.size())));
        for (int j = 0; j < ChangedBytes && !bytes.isEmpty(); ++j)
            bytes[qsizetype(random() % size_t(bytes.size()))] = char(random());
        QFile damaged(GetTempPath("damaged.mov"));
        ASSERT_TRUE(damaged.open(QFile::WriteOnly) && damaged.write(bytes) == bytes.size());
        damaged.close();
        EmbeddedMetaData::Extract(damaged.fileName());
    }
}

} // namespace

} // namespace Velmora
