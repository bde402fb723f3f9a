/*
 * Saves a small collection to its file and loads it again. NoteFields writes and reads its own
 * data, Note wraps it as a record, and Notes gives the collection its file name and format. A test
 * first tries to load, then changes the collection, and then saves it.
 */
#include "runtime/RootFiles.h"

#include "runtime/PersistableRootCollection.h"
#include "support/TestWorld.h"

#include <QFile>

namespace Velmora {

namespace {

struct NoteFields : PersistableObject {
    QUuid ID = QUuid::createUuid();
    QString Text;

    void PersistData(BinaryWriter& to) const {
        to.WriteGuid(ID);
        to.WriteString(Text);
    }

    // The fields must be read in the order in which PersistData writes them. The text "refused"
    // makes the result false, after both fields have been set.
    bool UnpersistData(BinaryReader& from) {
        ID = from.ReadGuid();
        Text = from.ReadString();
        return Text != "refused";
    }

    bool operator==(const NoteFields&) const = default;
};

class Note : public Record<NoteFields> {
public:
    using Record::Record;
};

class Notes : public PersistableRootCollection<Note> {
public:
    QString NameForFile() const override { return "Notes"; }

    PersistID FileFormat() const override { return PersistID::Of(6); }

    std::shared_ptr<Note> Add(const QString& text) {
        const auto note = std::make_shared<Note>();
        note->Change([&](NoteFields& f) { f.Text = text; });
        Put(note);
        NotifyItemAdded(note, true);
        return note;
    }
};

class RootFiles : public TestWorld {
protected:
    Notes notes;
};

TEST_F(RootFiles, ANewAccountIsSavedAndComesBack) {
    EXPECT_EQ(Await(notes.UnpersistFromFile()), LoadResult::Missing);
    const auto note = notes.Add("first");
    EXPECT_TRUE(Await(notes.PersistToFile()));
    // The first save has cleared the mark of a change, so the second one has nothing to do.
    EXPECT_FALSE(Await(notes.PersistToFile())) << "nothing has changed";

    Notes again;
    EXPECT_EQ(Await(again.UnpersistFromFile()), LoadResult::Loaded);
    ASSERT_EQ(again.Count(), 1);
    // Each new NoteFields gets a random ID, so this lookup only succeeds if the ID came from the
    // file.
    EXPECT_EQ(again[note->Data().ID]->Data(), note->Data());
    EXPECT_FALSE(again.DiskDirty());
}

TEST_F(RootFiles, AnEmptyFileHoldsItsHeadAlone) {
    Await(notes.UnpersistFromFile());
    notes.Clear();
    ASSERT_TRUE(Await(notes.PersistToFile()));
    EXPECT_EQ(InflateFile(ReadFileWhole(notes.CurPath())).toHex(' '), "26 00 01 06 ff ff ff ff 00 00 00 00");
}

} // namespace

} // namespace Velmora
