#include "media/GeoLocation.h"
#include "media/VLImage.h"
#include "support/TestWorld.h"

#include <QFile>

namespace Velmora {

namespace {

class MediaRecordsTest : public TestWorld {
protected:
    /// Returns the record of a picture whose file has these bytes.
    QByteArray MakePictureRecord(const QByteArray& fileContent) {
        QFile file(GetTempPath("a.jpg"));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(fileContent) == fileContent.size() && file.flush());
        VLImage image;
        image.LoadFromFile(file.fileName());
        BinaryWriter record;
        image.PersistData(record);
        return record.TakeBytes();
    }
};

TEST_F(MediaRecordsTest, APictureIsStoredWithItsLengthAndReadBack) {
    const QByteArray record = MakePictureRecord("abc");
    // The length in four bytes, and then the three bytes of the file.
    EXPECT_EQ(record.toHex(' '), "03 00 00 00 61 62 63");
    VLImage image;
    BinaryReader reader(record, {});
    image.UnpersistData(reader);
    EXPECT_EQ(image.ImageStream(), QByteArray("abc"));
}

TEST_F(MediaRecordsTest, ATruncatedRecordOfAPictureThrows) {
    const QByteArray record = MakePictureRecord("abc");
    VLImage image;
    BinaryReader reader(QByteArrayView(record).chopped(1), {});
    EXPECT_THROW(image.UnpersistData(reader), RecordException);
}

TEST_F(MediaRecordsTest, APictureThatWasNotLoadedCannotBeStored) {
    VLImage image;
    EXPECT_THROW(image.LoadFromFile(GetTempPath("missing.jpg")), Exception);
    BinaryWriter record;
    EXPECT_THROW(image.PersistData(record), RecordException);
}

TEST_F(MediaRecordsTest, AGeoLocationKeepsTheDecimalPlacesOfItsCoordinates) {
    const GeoLocation place{{}, Decimal::FromLiteral("1.50"), Decimal::FromLiteral("-2")};
    BinaryWriter record;
    place.PersistData(record);
    // Each number has its digits first. Its last two bytes are the number of decimal places, and 80 for a minus.
    const QByteArray latitude = "96000000000000000000000000000200", longitude = "02000000000000000000000000000080";
    EXPECT_EQ(record.Bytes().toHex(), latitude + longitude);
    GeoLocation read;
    BinaryReader reader(record.Bytes(), {});
    EXPECT_TRUE(read.UnpersistData(reader));
    EXPECT_EQ(read, place);
    EXPECT_EQ(read.Latitude.ToString(), "1.50");
}

} // namespace

} // namespace Velmora
