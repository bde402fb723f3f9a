#include "DialogTest.h"
#include "appkit/NSPopUpButton.h"
#include "appkit/NSSegmentedControl.h"
#include "dialogs/ExportFormController.h"
#include "support/FullDisk.h"
#include "support/SampleCatalogue.h"

#include <QDir>

namespace Velmora {

namespace {

class ExportFormTest : public DialogTest {
protected:
    /// Check boxes for groups of fields.
    static constexpr char AssetLinksGroup[] = "group2", BatchStatisticsGroup[] = "group15", SalesGroup[] = "group25";

    /// The check boxes for all kinds of records but assets, which are checked from the beginning.
    static constexpr std::initializer_list<const char*> KindsBesideAssets = {
        "Releases", "Batches", "Terms", "Boards", "Statements", "Sales", "Activities"};

    ExportFormTest() {
        SampleCatalogue({.sales = 40}).Fill();
        folder_.mkpath(".");
        Platform().exportPath = folder_.filePath("VL-All.tsv");
    }

    /// Opens the dialog as the menu bar does. No record is selected, so all are exported.
    void OpenForAllRecords() { Open<ExportFormController>(ExportItems()); }

    /// Opens the dialog as the menu of a list does, in which one batch is selected.
    void OpenForOneBatch() {
        Open<ExportFormController>(ExportItems(MakeSharedList<Batch>({Dbs::Batches().AsList().front()})));
    }

    /// Chooses to export all records instead of the selected ones.
    void ChooseAllRecords() {
        constexpr int AllRecords = 1;
        Find<NSSegmentedControl>(Window(), "what").findChildren<QAbstractButton*>()[AllRecords]->click();
    }

    void WriteOldSalesFile() const {
        QFile file(folder_.filePath("VL-Sales.tsv"));
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write("old") == 3);
    }

    QStringList ListFiles() const { return QDir(folder_.path()).entryList(QDir::Files | QDir::Hidden, QDir::Name); }

    QByteArray ReadFile(const QString& name) const {
        QFile file(folder_.filePath(name));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }

    /// Returns how many cells a spreadsheet finds in each line of the file. Cells in quotes may contain line breaks.
    std::vector<int> CountCellsPerLine(const QString& name, char delimiter) const {
        std::vector<int> lines;
        int cells = 1;
        bool isQuoted = false;
        for (const char c : ReadFile(name)) {
            isQuoted ^= c == '"';
            cells += !isQuoted && c == delimiter;
            if (!isQuoted && c == '\n')
                lines.push_back(std::exchange(cells, 1));
        }
        return lines;
    }

    /// Exports all records in this format, to files such as "VL-Assets.tsv". Then checks that all lines of each file
    /// have the same number of cells.
    void ExportAndCheckLines(int format, const QString& extension, char delimiter) {
        Platform().exportPath = folder_.filePath("VL-All." + extension);
        OpenForAllRecords();
        Find<NSPopUpButton>(Window(), "format").setCurrentIndex(format);
        Click(KindsBesideAssets);
        ASSERT_TRUE(Confirm());
        for (const QString kind :
             {"Assets", "Releases", "Batches", "Terms", "Boards", "Statements", "Sales", "Activities"}) {
            SCOPED_TRACE(kind.toStdString());
            const auto cellsPerLine = CountCellsPerLine("VL-" + kind + '.' + extension, delimiter);
            // No activities are stored, so that file has only the line with the titles of its columns.
            ASSERT_GE(cellsPerLine.size(), kind == "Activities" ? 1 : 2) << "the file has no records";
            const int titleCount = cellsPerLine.front();
            EXPECT_GT(titleCount, 1);
            EXPECT_EQ(std::ranges::count(cellsPerLine, titleCount), cellsPerLine.size())
                << "some lines have more cells than others";
        }
    }

    /// Presses OK, and waits until the program has checked which files exist. Until then, the user can cancel.
    void ClickOkAndWaitForWriting() {
        Click({"ok"});
        EXPECT_FALSE(Button("ok").isEnabled());
        EXPECT_EQ(Button("cancel").text(), "Cancel");
        EXPECT_TRUE(RunUntil([this] { return Button("cancel").text() == "Close"; }));
    }

    const QDir folder_{GetTempPath("my-All-*")};
};

TEST_F(ExportFormTest, AFullExportWritesAFileForEachKindOfRecord) {
    OpenForAllRecords();
    EXPECT_FALSE(Find<QWidget>(Window(), "what").isVisible())
        << "the dialog offers to export only the selected records, although none are selected";
    EXPECT_FALSE(Button(SalesGroup).isVisible());
    Click(KindsBesideAssets);
    EXPECT_TRUE(Button(SalesGroup).isVisible()) << "the user can't choose the groups of fields for sales";
    EXPECT_EQ(Text("filesWritten"), "Files to write: 8");
    ASSERT_TRUE(Confirm());
    EXPECT_TRUE(Platform().openedDialogs.last().contains(QRegularExpression(R"(VL-\d{8}-All\.tsv$)")))
        << "the file dialog doesn't propose a name with today's date";
    // The user has chosen the name "VL-All.tsv".
    EXPECT_EQ(ListFiles(), QStringList({"VL-Activities.tsv", "VL-Assets.tsv", "VL-Batches.tsv", "VL-Boards.tsv",
                                        "VL-Releases.tsv", "VL-Sales.tsv", "VL-Statements.tsv", "VL-Terms.tsv"}));
}

TEST_F(ExportFormTest, AllLinesOfATsvFileHaveTheSameNumberOfCells) {
    // A spreadsheet would find another cell after this tab, and another line after the line break, if the title weren't
    // in quotes.
    Dbs::Assets().AsList().front()->SetTitle("\"Boats\",\tships\nand more");
    constexpr int Tsv = 1;
    ExportAndCheckLines(Tsv, "tsv", /*delimiter*/ '\t');
}

TEST_F(ExportFormTest, AllLinesOfACsvFileHaveTheSameNumberOfCellsEvenWithGermanNumbers) {
    // German numbers contain a comma. Like the one in this title, it would begin another cell if it weren't in quotes.
    const QLocale before;
    const auto restore = qScopeGuard([&] { QLocale::setDefault(before); });
    QLocale::setDefault(QLocale(QLocale::German));
    Dbs::Assets().AsList().front()->SetTitle("\"Boats\",\tships\nand more");
    constexpr int Csv = 0;
    ExportAndCheckLines(Csv, "csv", /*delimiter*/ ',');
}

TEST_F(ExportFormTest, AFullExportRemembersItsKindsOfRecordsForTheNextOne) {
    // At first, only assets are checked.
    OpenForAllRecords();
    Click(KindsBesideAssets);
    ASSERT_TRUE(Confirm());
    OpenForAllRecords();
    for (const char* kind : KindsBesideAssets)
        EXPECT_TRUE(Button(kind).isChecked()) << kind;
    EXPECT_TRUE(Button("Assets").isChecked());
}

TEST_F(ExportFormTest, AnExportFromAListWritesOnlyItsSelectedRecords) {
    // The dialog has a check box for each kind of records. If it was opened from a list, only the box of this list is
    // checked, and the user can't change that.
    Platform().exportPath = folder_.filePath("one.tsv");
    OpenForOneBatch();
    EXPECT_FALSE(Button("Assets").isChecked() || Button("Assets").isEnabled())
        << "assets can be exported, although a batch is selected";
    // The box for activities is never disabled, but it doesn't stay checked.
    Click({"Activities"});
    EXPECT_FALSE(Button("Activities").isChecked());
    ASSERT_TRUE(Confirm());
    EXPECT_TRUE(Platform().openedDialogs.last().endsWith("-Batches.tsv"))
        << "the file dialog doesn't propose a name for a file of batches";
    EXPECT_EQ(ListFiles(), QStringList("one.tsv")) << "activities are exported, although a batch is selected";
    EXPECT_EQ(Platform().notes, QStringList("Exported to “" + folder_.filePath("one.tsv") + "”"));
    EXPECT_EQ(CountCellsPerLine("one.tsv", '\t').size(), 2) << "the file doesn't consist of a title line and one batch";
}

TEST_F(ExportFormTest, InAListTheUserCanAlsoExportAllRecords) {
    Platform().exportPath = folder_.filePath("all.tsv");
    OpenForOneBatch();
    ChooseAllRecords();
    // At first, only batches are checked. The first click unchecks them, and the next two check batches and activities.
    Click({"Batches"});
    EXPECT_FALSE(Button("ok").isEnabled()) << "OK is enabled, although no kind of record is chosen";
    Click({"Batches", "Activities"});
    ASSERT_TRUE(Confirm());
    EXPECT_EQ(Platform().notes.last(), "Exported to “" + folder_.path() + "”");
    EXPECT_EQ(CountCellsPerLine("all-Batches.tsv", '\t').size(), Dbs::Batches().Count() + 1)
        << "the file doesn't consist of a title line and all batches";
    EXPECT_TRUE(ReadFile("all-Activities.tsv").contains('\t'));
}

TEST_F(ExportFormTest, AnExportFromAListRemembersTheGroupsOfFieldsButNotTheKindsOfRecords) {
    // The dialog has check boxes for kinds of records, such as batches, and for the groups of their fields, such as the
    // statistics of batches. An export from a list mustn't change which kinds the next full export proposes.
    const qint64 choicesBefore = Dbs::Admin().Data().Export.WantedGroups;
    OpenForOneBatch();
    ChooseAllRecords();
    // Don't export the statistics of batches, but also activities.
    Click({BatchStatisticsGroup, "Activities"});
    ASSERT_FALSE(Button(BatchStatisticsGroup).isChecked());
    ASSERT_TRUE(Button("Activities").isChecked());
    ASSERT_TRUE(Confirm());
    // The program stores all check boxes as bits of one number. Only the bit of the group may have changed.
    constexpr qint64 BatchStatisticsBit = 1 << 15;
    EXPECT_EQ(Dbs::Admin().Data().Export.WantedGroups, choicesBefore & ~BatchStatisticsBit);
}

TEST_F(ExportFormTest, TheDialogStaysOpenIfTheUserDoesNotWantToReplaceAFile) {
    WriteOldSalesFile();
    OpenForAllRecords();
    // Assets are already chosen. Also export sales.
    Click({"Sales", "ok"});
    ASSERT_TRUE(RunUntil([this] { return Platform().questions.size() == 1; }));
    EXPECT_TRUE(Platform().questions[0].endsWith("\n\nVL-Sales.tsv")) << "the question doesn't name the existing file";
    // By default, the test answers questions with no.
    EXPECT_TRUE(Window().isVisible() && Button("ok").isEnabled());
    EXPECT_EQ(ReadFile("VL-Sales.tsv"), "old");
}

TEST_F(ExportFormTest, AnExistingFileIsKeptIfTheExportFails) {
    WriteOldSalesFile();
    OpenForAllRecords();
    // Assets are already chosen. Also export sales.
    Click({"Sales"});
    const bool mayReplaceFile = true;
    Platform().answers = {mayReplaceFile};
    {
        constexpr int MaxFileSize = 100;
        const FullDisk disk(MaxFileSize);
        ASSERT_TRUE(Confirm());
    }
    ASSERT_EQ(Platform().alerts.size(), 2) << "there isn't an alert for the assets and one for the sales";
    EXPECT_FALSE(Platform().alerts[0].contains("Unknown"))
        << "the alert gives no reason: " << Platform().alerts[0].toStdString();
    EXPECT_EQ(ListFiles(), QStringList("VL-Sales.tsv")) << "incomplete files are left";
    EXPECT_EQ(ReadFile("VL-Sales.tsv"), "old");
    EXPECT_TRUE(Platform().notes.isEmpty()) << "a note says that the export has succeeded";
}

TEST_F(ExportFormTest, AnExistingFileIsReplacedIfTheUserAgrees) {
    WriteOldSalesFile();
    OpenForAllRecords();
    // Assets are already chosen. Also export sales.
    Click({"Sales"});
    const bool mayReplaceFile = true;
    Platform().answers = {mayReplaceFile};
    ASSERT_TRUE(Confirm());
    EXPECT_GT(CountCellsPerLine("VL-Sales.tsv", '\t').size(), 1) << "the file still has its old content";
}

TEST_F(ExportFormTest, AnExportContinuesAfterItsDialogIsClosed) {
    // An export to a slow drive may take long. The user can close the dialog and do something else.
    OpenForAllRecords();
    Click({"Sales"});
    ClickOkAndWaitForWriting();
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_FALSE(Window().isVisible()) << "the dialog can't be closed before the export has finished";
    dialog_.reset();
    // The file appears when it is complete.
    EXPECT_TRUE(RunUntil([this] { return !ReadFile("VL-Sales.tsv").isEmpty(); }))
        << "the export has stopped with its dialog";
}

TEST_F(ExportFormTest, TheProgramWaitsForARunningExportBeforeItQuits) {
    const auto batch = Dbs::Batches().AsList().front();
    Platform().exportPath = folder_.filePath("batches.tsv");
    // So many lines take a while.
    constexpr int LineCount = 2'000;
    Open<ExportFormController>(ExportItems(MakeSharedList(std::vector(LineCount, batch))));
    ClickOkAndWaitForWriting();
    // The user closes the dialog and quits. The file appears only when it is complete.
    dialog_.reset();
    ASSERT_TRUE(ListFiles().isEmpty()) << "the export is finished already, so there is nothing to wait for";
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(CountCellsPerLine("batches.tsv", '\t').size(), LineCount + 1)
        << "the file doesn't consist of a title line and all other lines";
}

TEST_F(ExportFormTest, OfTwoExportsToTheSameFileTheSecondOneStays) {
    const auto batch = Dbs::Batches().AsList().front();
    Platform().exportPath = folder_.filePath("batches.tsv");
    // The first export is so long that it is still running when the second one begins.
    for (const int lineCount : {2'000, 1}) {
        Open<ExportFormController>(ExportItems(MakeSharedList(std::vector(lineCount, batch))));
        ClickOkAndWaitForWriting();
    }
    ASSERT_TRUE(ListFiles().isEmpty()) << "the first export was finished before the second one began";
    dialog_.reset();
    // This waits for both exports.
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(CountCellsPerLine("batches.tsv", '\t').size(), 2)
        << "the file doesn't consist of a title line and the line of the second export";
}

TEST_F(ExportFormTest, TheChosenGroupsOfFieldsAreRememberedEvenIfTheUserCancelsTheFileDialog) {
    Platform().exportPath.clear();
    OpenForAllRecords();
    Click({AssetLinksGroup});
    ASSERT_TRUE(Confirm());
    EXPECT_TRUE(ListFiles().isEmpty());
    constexpr qint64 AssetLinksBit = 1 << 2;
    EXPECT_FALSE(Dbs::Admin().Data().Export.IsGroupWanted(AssetLinksBit)) << "the click on this group is forgotten";
}

} // namespace

} // namespace Velmora
