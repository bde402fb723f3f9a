#include "store/RootFiles.h"

#include "runtime/AppEvent.h"
#include "store/PersistableRootCollection.h"
#include "support/FullDisk.h"
#include "support/TestWorld.h"

#include <QDir>
#include <QFile>

namespace Velmora {

namespace {

constexpr qint32 NotesFileID = 6;
constexpr qint32 OtherFileID = 5;
constexpr int NewerMajorVersion = PersistID::CurrentMajor + 1;

struct NoteFields : PersistableObject {
    QUuid ID = QUuid::createUuid();
    QString Text;

    void PersistData(BinaryWriter& to) const {
        to.WriteGuid(ID);
        to.WriteString(Text);
    }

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
    explicit Notes(int major = 1) : major_(major) {}

    QString NameForFile() const override { return "Notes"; }

    PersistID FileFormat() const override { return PersistID::Make(NotesFileID, major_); }

    Item Add(const QString& text) {
        const auto note = std::make_shared<Note>();
        note->Change([&](NoteFields& f) { f.Text = text; });
        Put(note);
        NotifyItemAdded(note, true);
        return note;
    }

    QStringList GetTexts() const {
        QStringList texts;
        for (const Item& note : *this)
            texts << note->Data().Text;
        return texts;
    }

private:
    int major_;
};

void WriteFile(const QString& path, const QByteArray& bytes) {
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly)) << qPrintable(path);
    file.write(bytes);
}

class RootFiles : public TestWorld {
protected:
    RootFiles() { Env::Init("Account3"); }

    /// Afterwards, the current file contains the notes "first" and "second", and the old file only "first".
    void SaveTwice() {
        WaitFor(notes.UnpersistFromFile());
        notes.Add("first");
        ASSERT_TRUE(WaitFor(notes.PersistToFile()));
        notes.Add("second");
        ASSERT_TRUE(WaitFor(notes.PersistToFile()));
    }

    Notes notes;
};

TEST_F(RootFiles, RecordsOfANewAccountAreSavedAndReadBack) {
    EXPECT_EQ(WaitFor(notes.UnpersistFromFile()), LoadResult::Missing);
    const auto note = notes.Add("first");
    EXPECT_TRUE(WaitFor(notes.PersistToFile()));
    EXPECT_FALSE(WaitFor(notes.PersistToFile())) << "a file was written although nothing had changed";

    Notes reloaded;
    EXPECT_EQ(WaitFor(reloaded.UnpersistFromFile()), LoadResult::Loaded);
    ASSERT_EQ(reloaded.Count(), 1);
    EXPECT_EQ(reloaded[note->Data().ID]->Data(), note->Data());
    EXPECT_FALSE(reloaded.DiskDirty());
}

TEST_F(RootFiles, TheFileOfAnEmptyCollectionHasOnlyAHeader) {
    WaitFor(notes.UnpersistFromFile());
    notes.Clear();
    ASSERT_TRUE(WaitFor(notes.PersistToFile()));
    // The header consists of the format, a number that marks a list of records, and the length of that list.
    const QByteArray minor = QByteArray::number(PersistID::CurrentMinor, 16);
    EXPECT_EQ(InflateFile(ReadWholeFile(notes.CurPath())).toHex(' '), minor + " 00 01 06 ff ff ff ff 00 00 00 00");
}

TEST_F(RootFiles, ASecondSaveIncludesAChangeToOneOfManyRecords) {
    WaitFor(notes.UnpersistFromFile());
    std::vector<Notes::Item> added;
    // So many records are compressed in several pieces. The second save compresses only the one that has changed.
    for (int i = 0; i < 10'000; ++i)
        added.push_back(notes.Add(QString::number(i)));
    ASSERT_TRUE(WaitFor(notes.PersistToFile()));
    added[5000]->Change([](NoteFields& f) { f.Text = "changed"; });
    notes.NotifyItemChanged(added[5000], true);
    ASSERT_TRUE(WaitFor(notes.PersistToFile()));

    Notes reloaded;
    ASSERT_EQ(WaitFor(reloaded.UnpersistFromFile()), LoadResult::Loaded);
    EXPECT_EQ(reloaded.GetTexts(), notes.GetTexts());
}

TEST_F(RootFiles, ACollectionThatIsNotLoadedIsNeverSaved) {
    SaveTwice();
    Notes unread;
    unread.Add("third");
    EXPECT_FALSE(WaitFor(unread.PersistToFile()));
    EXPECT_TRUE(unread.DiskDirty());
}

struct Fault {
    const char* name;
    /// Makes the file unreadable.
    std::function<void(const QString&)> damage;
    AppEvent event;
};

void PrintTo(const Fault& fault, std::ostream* to) {
    *to << fault.name;
}

QByteArray MakeEmptyFile(PersistID id) {
    BinaryWriter to;
    to.WriteInt32(id.value);
    to.WriteInt32(-1);
    to.WriteInt32(0);
    return DeflateFile(to.Bytes());
}

const Fault Faults[] = {
    {"Damaged", [](const QString& path) { WriteFile(path, "no such file ever was"); }, AppEvent::FileUnreadable},
    {"Truncated",
     [](const QString& path) {
         const QByteArray whole = ReadWholeFile(path);
         WriteFile(path, whole.first(whole.size() / 2));
     },
     AppEvent::FileUnreadable},
    {"Empty", [](const QString& path) { WriteFile(path, {}); }, AppEvent::FileUnreadable},
    {"OfAnotherKind", [](const QString& path) { WriteFile(path, MakeEmptyFile(PersistID::Make(OtherFileID))); },
     AppEvent::WrongFileFormat},
    // Tests may run as root, who can read every file, but not a folder.
    {"Folders",
     [](const QString& path) {
         QFile::remove(path);
         QDir().mkpath(path);
     },
     AppEvent::FileUnreadable},
};

class UnreadableFiles : public RootFiles, public testing::WithParamInterface<Fault> {};

TEST_P(UnreadableFiles, AreKeptUnderAnotherNameWhileTheOlderCopyIsUsed) {
    SaveTwice();
    GetParam().damage(notes.CurPath());
    const bool isFile = QFileInfo(notes.CurPath()).isFile();
    const QByteArray damagedBytes = isFile ? ReadWholeFile(notes.CurPath()) : QByteArray();

    // The older copy lacks the second note.
    Notes reloaded;
    ASSERT_EQ(WaitFor(reloaded.UnpersistFromFile()), LoadResult::Loaded);
    EXPECT_EQ(reloaded.GetTexts(), QStringList{"first"});
    EXPECT_EQ(Events(), (std::vector{GetParam().event, AppEvent::DbsFolderContents}));

    ASSERT_TRUE(WaitFor(reloaded.PersistToFile()));
    EXPECT_TRUE(QFile::exists(notes.CurPath() + ".damaged"));
    if (isFile)
        EXPECT_EQ(ReadWholeFile(notes.CurPath() + ".damaged"), damagedBytes);
    Notes repaired;
    ASSERT_EQ(WaitFor(repaired.UnpersistFromFile()), LoadResult::Loaded);
    EXPECT_EQ(repaired.GetTexts(), QStringList{"first"});
}

TEST_P(UnreadableFiles, AreNeverOverwrittenIfNoCopyIsReadable) {
    SaveTwice();
    GetParam().damage(notes.CurPath());
    GetParam().damage(notes.OldPath());

    Notes reloaded;
    EXPECT_EQ(WaitFor(reloaded.UnpersistFromFile()), LoadResult::Unreadable);
    reloaded.Add("third");
    EXPECT_FALSE(WaitFor(reloaded.PersistToFile()));
    EXPECT_EQ(QDir(reloaded.PathForFile()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot),
              (QStringList{"Notes.db", "Notes.db.old"}));
}

INSTANTIATE_TEST_SUITE_P(, UnreadableFiles, testing::ValuesIn(Faults),
                         [](const auto& info) { return std::string(info.param.name); });

TEST_F(RootFiles, AFileOfANewerVersionIsNotReplacedByAnOlderCopy) {
    SaveTwice();
    WriteFile(notes.CurPath(), MakeEmptyFile(PersistID::Make(NotesFileID, NewerMajorVersion)));
    Notes reloaded;
    EXPECT_EQ(WaitFor(reloaded.UnpersistFromFile()), LoadResult::Unreadable);
}

TEST_F(RootFiles, OnlyAFileOfANewerMinorVersionMayHaveMoreBytesAfterItsRecords) {
    constexpr qint32 MoreBytes = 4711;
    for (const int newer : {0, 1}) {
        BinaryWriter to;
        for (const qint32 number :
             {PersistID::Make(NotesFileID, 1, PersistID::CurrentMinor + newer).value, -1, 0, MoreBytes})
            to.WriteInt32(number);
        WriteFile(GetTempPath("notes"), DeflateFile(to.Bytes()));
        EXPECT_EQ(WaitFor(notes.ReadFromFile(GetTempPath("notes"))), newer == 1)
            << "minor version: " << PersistID::CurrentMinor + newer;
    }
}

TEST_F(RootFiles, AFileOfAnOlderMajorVersionIsSavedAgain) {
    SaveTwice();
    Notes newer(NewerMajorVersion);
    ASSERT_EQ(WaitFor(newer.UnpersistFromFile()), LoadResult::Loaded);
    EXPECT_EQ(newer.Count(), 2);
    EXPECT_TRUE(newer.DiskDirty());
}

TEST_F(RootFiles, IfOneRecordIsDamagedTheOthersAreStillRead) {
    WaitFor(notes.UnpersistFromFile());
    for (const char* text : {"first", "harmed", "refused", "last"})
        notes.Add(text);
    ASSERT_TRUE(WaitFor(notes.PersistToFile()));
    QByteArray bytes = InflateFile(ReadWholeFile(notes.CurPath()));
    // Damage the length of this text, so that it would go on beyond the end of its record.
    bytes[bytes.indexOf("harmed") - 1] = 100;
    WriteFile(notes.CurPath(), DeflateFile(bytes));

    Notes reloaded;
    ASSERT_EQ(WaitFor(reloaded.UnpersistFromFile()), LoadResult::Loaded);
    EXPECT_EQ(reloaded.GetTexts(), (QStringList{"first", "last"}));
    EXPECT_EQ(CountEvents(AppEvent::RecordDamaged), 1);
    EXPECT_EQ(CountEvents(AppEvent::RecordsRefused), 1);
    ASSERT_TRUE(WaitFor(reloaded.PersistToFile()));
    EXPECT_EQ(InflateFile(ReadWholeFile(notes.CurPath() + ".damaged")), bytes);
}

TEST_F(RootFiles, IfTheDiskIsFullNoRecordIsLostAndTheFailureIsReportedOnce) {
    SaveTwice();
    notes.Add("third");
    {
        const FullDisk disk;
        EXPECT_FALSE(WaitFor(notes.PersistToFile()));
        EXPECT_FALSE(WaitFor(notes.PersistToFile()));
    }
    EXPECT_NE(notes.SaveError(), "");
    EXPECT_EQ(Events(), std::vector{AppEvent::FileNotWritten});
    EXPECT_FALSE(QFile::exists(notes.NewPath())) << "an incomplete file was left";
    Notes before;
    ASSERT_EQ(WaitFor(before.UnpersistFromFile()), LoadResult::Loaded);
    EXPECT_EQ(before.Count(), 2);

    EXPECT_TRUE(WaitFor(notes.PersistToFile()));
    EXPECT_EQ(notes.SaveError(), "");
    Notes after;
    ASSERT_EQ(WaitFor(after.UnpersistFromFile()), LoadResult::Loaded);
    EXPECT_EQ(after.Count(), 3);
}

} // namespace

} // namespace Velmora
