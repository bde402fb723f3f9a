#include "store/PersistableRootCollection.h"
#include "support/WaitFor.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

struct NoteFields : PersistableObject {
    QUuid ID;
    QString Text;

    void PersistData(BinaryWriter& to) const {
        to.WriteGuid(ID);
        to.WriteString(Text);
    }

    bool UnpersistData(BinaryReader& from) {
        ID = from.ReadGuid();
        Text = from.ReadString();
        return true;
    }

    bool operator==(const NoteFields&) const = default;
};

TEST(Records, BytesANewerVersionWroteComeBackUnchanged) {
    BinaryWriter newer;
    newer.WriteInt32(16 + 3 + 2);
    newer.WriteGuid(QUuid::createUuid());
    newer.WriteString(u"ab");
    newer.WriteInt16(0x4142);

    BinaryReader from(newer.Bytes(), PersistID::Make(6));
    NoteFields note;
    EXPECT_TRUE(Unpersist(from, note));
    BinaryWriter again;
    Persist(again, note);
    EXPECT_EQ(again.Bytes(), newer.Bytes());
}

TEST(RecordsTest, ATextKeepsAZeroWidthSpaceAtItsBeginning) {
    const QString text = QChar(0xFEFF) + QStringLiteral("Sea");
    BinaryWriter to;
    to.WriteString(text);
    EXPECT_EQ(BinaryReader(to.Bytes(), {}).ReadString(), text);
}

} // namespace

} // namespace Velmora
