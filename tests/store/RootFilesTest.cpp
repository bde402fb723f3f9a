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

    /// Saves the note "first", and then the notes "first" and "second". So the current file has both, and the old file
    /// has only "first".
    void SaveFirstNoteAndThenBoth() {
        WaitFor(notes.UnpersistFromFile());
        notes.Add("first");
        ASSERT_TRUE(WaitFor(notes.PersistToFile()));
        notes.Add("second");
        ASSERT_TRUE(WaitFor(notes.PersistToFile()));
    }

    Notes notes;
};

TEST_F(RootFiles, ANewAccountHasNoFileYet) {
    EXPECT_EQ(WaitFor(notes.UnpersistFromFile()), LoadResult::Missing);
}

TEST_F(RootFiles, SavedRecordsAreReadBack) {
    WaitFor(notes.UnpersistFromFile());
    const auto note = notes.Add("first");
    EXPECT_TRUE(WaitFor(notes.PersistToFile()));

    Notes reloaded;
    EXPECT_EQ(WaitFor(reloaded.UnpersistFromFile()), LoadResult::Loaded);
    ASSERT_EQ(reloaded.Count(), 1);
    EXPECT_EQ(reloaded[note->Data().ID]->Data(), note->Data());
    EXPECT_FALSE(reloaded.DiskDirty()) << "the records would be saved again without any change";
}

TEST_F(RootFiles, WithoutAChangeNoFileIsWritten) {
    WaitFor(notes.UnpersistFromFile());
    notes.Add("first");
    EXPECT_TRUE(WaitFor(notes.PersistToFile()));
    EXPECT_FALSE(WaitFor(notes.PersistToFile()));
}

TEST_F(RootFiles, TheFileOfAnEmptyCollectionHasOnlyAHeader) {
    // Only a collection that was loaded can be saved.
    WaitFor(notes.UnpersistFromFile());
    notes.Clear();
    ASSERT_TRUE(WaitFor(notes.PersistToFile()));
    const QByteArray minorVersion = QByteArray::number(PersistID::CurrentMinor, 16) + " 00", majorVersion = " 01";
    const QByteArray kindOfFile = " 06", markOfAList = " ff ff ff ff", numberOfRecords = " 00 00 00 00";
    EXPECT_EQ(InflateFile(ReadWholeFile(notes.CurPath())).toHex(' '),
              minorVersion + majorVersion + kindOfFile + markOfAList + numberOfRecords);
}

TEST_F(RootFiles, ASecondSaveIncludesAChangeToOneOfManyRecords) {
    WaitFor(notes.UnpersistFromFile());
    std::vector<Notes::Item> added;
    // So many records are compressed in several pieces. The second save compresses only the piece with the changed one.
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

TEST_F(RootFiles, ACollectionThatWasNotLoadedIsNotSavedBecauseItWouldReplaceTheUsersRecords) {
    SaveFirstNoteAndThenBoth();
    Notes notLoaded;
    notLoaded.Add("third");
    EXPECT_FALSE(WaitFor(notLoaded.PersistToFile()));
    EXPECT_TRUE(notLoaded.DiskDirty());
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

/// These tests run once for each way in which a file can be damaged.
class UnreadableFiles : public RootFiles, public testing::WithParamInterface<Fault> {
protected:
    static void DamageFile(const QString& path) { GetParam().damage(path); }
};

TEST_P(UnreadableFiles, IfTheCurrentFileIsDamagedTheOldOneIsLoaded) {
    // Each save keeps the previous file as the old one. So the current file has both notes here, and the old file lacks
    // the second one.
    SaveFirstNoteAndThenBoth();
    DamageFile(notes.CurPath());
    Notes reloaded;
    ASSERT_EQ(WaitFor(reloaded.UnpersistFromFile()), LoadResult::Loaded);
    EXPECT_EQ(reloaded.GetTexts(), QStringList{"first"});
    const AppEvent faultOfFile = GetParam().event;
    EXPECT_EQ(Events(), (std::vector{faultOfFile, AppEvent::DbsFolderContents}));
}

TEST_P(UnreadableFiles, TheNextSaveKeepsADamagedFileUnderAnotherName) {
    // Somebody may still be able to rescue records from the damaged file.
    SaveFirstNoteAndThenBoth();
    DamageFile(notes.CurPath());
    // One of the tests replaces the file by a folder, which has no bytes.
    const bool isFile = QFileInfo(notes.CurPath()).isFile();
    const QByteArray damagedBytes = isFile ? ReadWholeFile(notes.CurPath()) : QByteArray();
    // The program can only load the old file, which lacks the second note. Then it saves what it has loaded.
    Notes fromOldFile;
    ASSERT_EQ(WaitFor(fromOldFile.UnpersistFromFile()), LoadResult::Loaded);
    ASSERT_TRUE(WaitFor(fromOldFile.PersistToFile()));
    EXPECT_TRUE(QFile::exists(notes.CurPath() + ".damaged"));
    if (isFile)
        EXPECT_EQ(ReadWholeFile(notes.CurPath() + ".damaged"), damagedBytes);

    Notes fromNewFile;
    ASSERT_EQ(WaitFor(fromNewFile.UnpersistFromFile()), LoadResult::Loaded);
    EXPECT_EQ(fromNewFile.GetTexts(), QStringList{"first"}) << "the new file lacks the note of the old one";
}

TEST_P(UnreadableFiles, IfBothFilesAreDamagedNoSaveReplacesThem) {
    // Each save keeps the previous file as the old one. If neither can be read, the program doesn't know the user's
    // records. So it must not replace the files: somebody may still be able to rescue a part of them.
    SaveFirstNoteAndThenBoth();
    DamageFile(notes.CurPath());
    DamageFile(notes.OldPath());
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
    // Each save keeps the previous file as a copy. Then a newer version of the program writes the current file. If the
    // user starts this version again, it can only read the copy. It must not load the copy, which lacks later changes.
    SaveFirstNoteAndThenBoth();
    WriteFile(notes.CurPath(), MakeEmptyFile(PersistID::Make(NotesFileID, NewerMajorVersion)));
    Notes reloaded;
    EXPECT_EQ(WaitFor(reloaded.UnpersistFromFile()), LoadResult::Unreadable) << "the older copy was loaded";
}

TEST_F(RootFiles, OnlyAFileOfANewerMinorVersionMayHaveMoreBytesAfterItsRecords) {
    // A newer version of the program may add values at the end of the file. In any other file, such bytes are a fault.
    const auto canReadFileWithMoreBytes = [&](int minorVersion) {
        constexpr qint32 MarkOfAList = -1, NumberOfRecords = 0, MoreBytes = 4711;
        BinaryWriter to;
        for (const qint32 number :
             {PersistID::Make(NotesFileID, 1, minorVersion).value, MarkOfAList, NumberOfRecords, MoreBytes})
            to.WriteInt32(number);
        WriteFile(GetTempPath("notes"), DeflateFile(to.Bytes()));
        return WaitFor(notes.ReadFromFile(GetTempPath("notes")));
    };
    EXPECT_FALSE(canReadFileWithMoreBytes(PersistID::CurrentMinor));
    EXPECT_TRUE(canReadFileWithMoreBytes(PersistID::CurrentMinor + 1));
}

TEST_F(RootFiles, AFileOfAnOlderMajorVersionIsReadAndSavedInTheNewFormat) {
    // This file has the current major version. The user then updates to a program with a newer one.
    SaveFirstNoteAndThenBoth();
    Notes notesOfNewerProgram(NewerMajorVersion);
    ASSERT_EQ(WaitFor(notesOfNewerProgram.UnpersistFromFile()), LoadResult::Loaded);
    EXPECT_EQ(notesOfNewerProgram.GetTexts(), (QStringList{"first", "second"}));
    EXPECT_TRUE(notesOfNewerProgram.DiskDirty()) << "the notes won't be saved in the new format";
}

TEST_F(RootFiles, IfOneRecordIsDamagedTheOthersAreReadAndTheNextSaveKeepsTheDamagedFile) {
    WaitFor(notes.UnpersistFromFile());
    for (const char* text : {"first", "harmed", "last"})
        notes.Add(text);
    ASSERT_TRUE(WaitFor(notes.PersistToFile()));
    QByteArray bytes = InflateFile(ReadWholeFile(notes.CurPath()));
    // The byte before a text is its length. With this length, the text would go on beyond the end of its record.
    constexpr char TooLong = 100;
    bytes[bytes.indexOf("harmed") - 1] = TooLong;
    WriteFile(notes.CurPath(), DeflateFile(bytes));

    Notes reloaded;
    ASSERT_EQ(WaitFor(reloaded.UnpersistFromFile()), LoadResult::Loaded);
    EXPECT_EQ(reloaded.GetTexts(), (QStringList{"first", "last"}));
    EXPECT_EQ(CountEvents(AppEvent::RecordDamaged), 1);
    ASSERT_TRUE(WaitFor(reloaded.PersistToFile()));
    EXPECT_EQ(InflateFile(ReadWholeFile(notes.CurPath() + ".damaged")), bytes);
}

TEST_F(RootFiles, ARecordWithInvalidValuesIsLeftOutAndReported) {
    WaitFor(notes.UnpersistFromFile());
    // When a note is read, its function UnpersistData accepts any text except "refused".
    for (const char* text : {"first", "refused", "last"})
        notes.Add(text);
    ASSERT_TRUE(WaitFor(notes.PersistToFile()));
    Notes reloaded;
    ASSERT_EQ(WaitFor(reloaded.UnpersistFromFile()), LoadResult::Loaded);
    EXPECT_EQ(reloaded.GetTexts(), (QStringList{"first", "last"}));
    EXPECT_EQ(CountEvents(AppEvent::RecordsRefused), 1);
}

TEST_F(RootFiles, IfTheDiskIsFullTheCurrentFileStaysAndTheFailureIsReportedOnce) {
    SaveFirstNoteAndThenBoth();
    notes.Add("third");
    {
        const FullDisk disk;
        EXPECT_FALSE(WaitFor(notes.PersistToFile()));
        EXPECT_FALSE(WaitFor(notes.PersistToFile()));
    }
    EXPECT_NE(notes.GetErrorOfLastSave(), "") << "the user doesn't learn why the notes weren't saved";
    EXPECT_EQ(Events(), std::vector{AppEvent::FileNotWritten});
    EXPECT_FALSE(QFile::exists(notes.NewPath())) << "an incomplete file was left";
    Notes reloaded;
    ASSERT_EQ(WaitFor(reloaded.UnpersistFromFile()), LoadResult::Loaded);
    EXPECT_EQ(reloaded.GetTexts(), (QStringList{"first", "second"}));
}

TEST_F(RootFiles, WhenTheDiskIsNoLongerFullAllRecordsAreSaved) {
    SaveFirstNoteAndThenBoth();
    notes.Add("third");
    {
        const FullDisk disk;
        EXPECT_FALSE(WaitFor(notes.PersistToFile()));
    }
    EXPECT_TRUE(WaitFor(notes.PersistToFile()));
    EXPECT_EQ(notes.GetErrorOfLastSave(), "") << "the user is still told that the notes weren't saved";
    Notes reloaded;
    ASSERT_EQ(WaitFor(reloaded.UnpersistFromFile()), LoadResult::Loaded);
    EXPECT_EQ(reloaded.GetTexts(), (QStringList{"first", "second", "third"}));
}

} // namespace

} // namespace Velmora
