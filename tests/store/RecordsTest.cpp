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

TEST(Records, ValuesThatANewerVersionOfTheProgramHasAddedAreWrittenBackUnchanged) {
    // A note has an ID and a text. In the newer version, it also has a number.
    constexpr qint32 IDSize = 16, TextSize = 3, NumberSize = 2;
    BinaryWriter newer;
    newer.WriteInt32(IDSize + TextSize + NumberSize);
    newer.WriteGuid(QUuid::createUuid());
    newer.WriteString(u"ab");
    newer.WriteInt16(4711);

    constexpr qint32 AnyFileID = 6;
    BinaryReader reader(newer.Bytes(), PersistID::Make(AnyFileID));
    NoteFields note;
    EXPECT_TRUE(Unpersist(reader, note));
    BinaryWriter rewritten;
    Persist(rewritten, note);
    EXPECT_EQ(rewritten.Bytes(), newer.Bytes());
}

TEST(Records, ATextKeepsAnInvisibleCharacterAtItsBeginning) {
    // At the beginning of a file, this character is the byte order mark, which decoders remove.
    constexpr QChar ZeroWidthSpace = u'\uFEFF';
    const QString text = ZeroWidthSpace + QStringLiteral("Sea");
    BinaryWriter writer;
    writer.WriteString(text);
    EXPECT_EQ(BinaryReader(writer.Bytes(), {}).ReadString(), text);
}

} // namespace

} // namespace Velmora
