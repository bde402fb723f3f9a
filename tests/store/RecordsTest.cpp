#include "store/PersistableRootCollection.h"
#include "support/WaitFor.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

struct NoteFields : PersistableObject {
    QUuid ID;
    QString Text;

    void PersistData(BinaryWriter& writer) const {
        writer.WriteGuid(ID);
        writer.WriteString(Text);
    }

    bool UnpersistData(BinaryReader& reader) {
        ID = reader.ReadGuid();
        Text = reader.ReadString();
        return true;
    }

    bool operator==(const NoteFields&) const = default;
};

TEST(Records, BytesThatANewerVersionAddedAreWrittenBackUnchanged) {
    BinaryWriter newer;
    constexpr qint32 GuidSize = 16, TextSize = 3, NewFieldSize = 2, AnyFileID = 6;
    newer.WriteInt32(GuidSize + TextSize + NewFieldSize);
    newer.WriteGuid(QUuid::createUuid());
    newer.WriteString(u"ab");
    newer.WriteInt16(0x4142);

    BinaryReader reader(newer.Bytes(), PersistID::Make(AnyFileID));
    NoteFields note;
    EXPECT_TRUE(Unpersist(reader, note));
    BinaryWriter rewritten;
    Persist(rewritten, note);
    EXPECT_EQ(rewritten.Bytes(), newer.Bytes());
}

TEST(Records, ATextKeepsAZeroWidthSpaceAtItsBeginning) {
    const QString text = QChar(0xFEFF) + QStringLiteral("Sea");
    BinaryWriter writer;
    writer.WriteString(text);
    EXPECT_EQ(BinaryReader(writer.Bytes(), {}).ReadString(), text);
}

} // namespace

} // namespace Velmora
