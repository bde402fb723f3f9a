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

    ExportFormTest() {
        SampleCatalogue({.sales = 40}).Fill();
        folder_.mkpath(".");
        Platform().exportPath = folder_.filePath("VL-All.tsv");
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

    /// Presses OK, and waits until the program has checked which files exist. Until then, the user can cancel.
    void ClickOkAndWaitForWriting() {
        Click({"ok"});
        EXPECT_FALSE(Button("ok").isEnabled());
        EXPECT_EQ(Button("cancel").text(), "Cancel");
        EXPECT_TRUE(RunUntil([this] { return Button("cancel").text() == "Close"; }));
    }

    const QDir folder_{GetTempPath("my-All-*")};
};

TEST_F(ExportFormTest, EachKindOfRecordIsExportedToItsOwnFileWithTheSameColumnsInEachLine) {
    const QLocale before;
    const auto restore = qScopeGuard([&] { QLocale::setDefault(before); });
    QLocale::setDefault(QLocale(QLocale::German));
    Dbs::Assets().AsList().front()->SetTitle("\"Boats\",\tships\nand more");
    Open<ExportFormController>(ExportItems());
    EXPECT_FALSE(Find<QWidget>(Window(), "what").isVisible());
    EXPECT_FALSE(Button(SalesGroup).isVisible());
    Click({"Releases", "Batches", "Terms", "Boards", "Statements", "Sales", "Activities"});
    EXPECT_TRUE(Button(SalesGroup).isVisible());
    EXPECT_EQ(Text("filesWritten"), "Files to write: 8");
    ASSERT_TRUE(Confirm());
    EXPECT_TRUE(Platform().openedDialogs.last().contains(QRegularExpression(R"(VL-\d{8}-All\.tsv$)")));

    Platform().exportPath = folder_.filePath("Mine.csv");
    Open<ExportFormController>(ExportItems());
    Find<NSPopUpButton>(Window(), "format").setCurrentIndex(0);
    ASSERT_TRUE(Confirm());

    EXPECT_EQ(ListFiles().size(), 16) << "the dialog has forgotten the kinds of the first export";
    for (const QString kind : {"Assets", "Releases", "Batches", "Terms", "Boards", "Statements", "Sales", "Activities"})
        for (const auto& lines :
             {CountCellsPerLine("VL-" + kind + ".tsv", '\t'), CountCellsPerLine("Mine-" + kind + ".csv", ',')}) {
            ASSERT_GE(lines.size(), kind == "Activities" ? 1 : 2) << kind.toStdString();
            EXPECT_GT(lines.front(), 1) << kind.toStdString();
            EXPECT_EQ(std::ranges::count(lines, lines.front()), lines.size())
                << kind.toStdString() << ": some lines have more cells than others";
        }
}

TEST_F(ExportFormTest, ExportingFromAListKeepsTheKindsThatWereChosenForAFullExport) {
    const qint64 groupsBefore = Dbs::Admin().Data().Export.WantedGroups;
    const ExportItems selection(MakeSharedList<Batch>({Dbs::Batches().AsList().front()}));
    Platform().exportPath = folder_.filePath("one.tsv");
    Open<ExportFormController>(selection);
    EXPECT_FALSE(Button("Assets").isChecked() || Button("Assets").isEnabled());
    Click({BatchStatisticsGroup, "Activities"});
    ASSERT_TRUE(Confirm());
    EXPECT_TRUE(Platform().openedDialogs.last().endsWith("-Batches.tsv"));
    EXPECT_EQ(ListFiles(), QStringList("one.tsv"));
    EXPECT_EQ(Platform().notes, QStringList("Exported to “" + folder_.filePath("one.tsv") + "”"));
    EXPECT_EQ(CountCellsPerLine("one.tsv", '\t').size(), 2) << "the file doesn't consist of a title line and one batch";

    Open<ExportFormController>(selection);
    constexpr int AllRecords = 1;
    Find<NSSegmentedControl>(Window(), "what").findChildren<QAbstractButton*>()[AllRecords]->click();
    Click({"Batches"});
    EXPECT_FALSE(Button("ok").isEnabled());
    Click({"Batches", "Activities"});
    ASSERT_TRUE(Confirm());
    EXPECT_EQ(Platform().notes.last(), "Exported to “" + folder_.path() + "”");
    EXPECT_EQ(CountCellsPerLine("one-Batches.tsv", '\t').size(), Dbs::Batches().Count() + 1);
    EXPECT_TRUE(ReadFile("one-Activities.tsv").contains('\t'));
    EXPECT_EQ(Dbs::Admin().Data().Export.WantedGroups, groupsBefore & ~(1 << 15))
        << "another choice than the group of batch statistics has changed";
}

TEST_F(ExportFormTest, AnExistingFileIsReplacedOnlyIfTheUserAgreesAndTheExportSucceeds) {
    QFile existing(folder_.filePath("VL-Sales.tsv"));
    ASSERT_TRUE(existing.open(QFile::WriteOnly) && existing.write("old") == 3);
    existing.close();
    Open<ExportFormController>(ExportItems());
    Click({"Sales", "ok"});
    ASSERT_TRUE(RunUntil([this] { return Platform().questions.size() == 1; }));
    EXPECT_TRUE(Platform().questions[0].endsWith("\n\nVL-Sales.tsv"));
    EXPECT_TRUE(Window().isVisible() && Button("ok").isEnabled());

    Platform().answers = {true, true};
    {
        const FullDisk disk(100);
        ASSERT_TRUE(Confirm());
    }
    // Neither the assets nor the sales could be written.
    ASSERT_EQ(Platform().alerts.size(), 2);
    EXPECT_FALSE(Platform().alerts[0].contains("Unknown"))
        << "the alert gives no reason: " << Platform().alerts[0].toStdString();
    EXPECT_EQ(ListFiles(), QStringList("VL-Sales.tsv"));
    EXPECT_EQ(ReadFile("VL-Sales.tsv"), "old");
    EXPECT_TRUE(Platform().notes.isEmpty());

    Open<ExportFormController>(ExportItems());
    ClickOkAndWaitForWriting();
    QTest::keyClick(&Window(), Qt::Key_Escape);
    EXPECT_FALSE(Window().isVisible()) << "the dialog can't be closed while a drive doesn't respond";
    dialog_.reset();
    EXPECT_TRUE(RunUntil([this] { return ReadFile("VL-Sales.tsv").size() > 100; }))
        << "the export has stopped with its dialog";
}

TEST_F(ExportFormTest, TheLatestExportReplacesAnEarlierOneAndTheProgramWaitsForItBeforeQuitting) {
    const auto batch = Dbs::Batches().AsList().front();
    Platform().exportPath = folder_.filePath("batches.tsv");
    // The second export begins while the first one is still writing.
    for (const int count : {2'000, 1}) {
        Open<ExportFormController>(ExportItems(MakeSharedList(std::vector(count, batch))));
        ClickOkAndWaitForWriting();
    }
    dialog_.reset();
    EXPECT_TRUE(ListFiles().isEmpty());
    WaitFor(Env::HandleApplicationClosing());
    EXPECT_EQ(CountCellsPerLine("batches.tsv", '\t').size(), 2) << "the file isn't that of the second export";
}

TEST_F(ExportFormTest, TheChosenGroupsAreSavedEvenIfTheUserChoosesNoFile) {
    Platform().exportPath.clear();
    Open<ExportFormController>(ExportItems());
    Click({AssetLinksGroup});
    ASSERT_TRUE(Confirm());
    EXPECT_TRUE(ListFiles().isEmpty());
    EXPECT_FALSE(Dbs::Admin().Data().Export.IsGroupWanted(1 << 2));
}

} // namespace

} // namespace Velmora
