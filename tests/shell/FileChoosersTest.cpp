#include "shell/FileChoosers.h"

#include "StandIn/SampleStatement.h"
#include "agency/Statements.h"
#include "base/Pool.h"
#include "catalogue/Assets.h"
#include "catalogue/PendingUserDecision.h"
#include "desktop/DesktopTest.h"
#include "desktop/FileDrag.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macro_AddStatements.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batches.h"
#include "submission/Releases.h"
#include "support/HungDrive.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QLineEdit>
#include <QPushButton>
#include <QSignalSpy>
#include <QTimer>
#include <QTreeView>
#include <gmock/gmock.h>

namespace Velmora {

namespace {

using testing::IsEmpty;

class FileChoosersTest : public DesktopTest {
protected:
    FileChoosersTest() {
        QDir().mkpath(GetTempPath("camera"));
        PaintPhoto(GetTempPath("camera/HARBOUR.JPG"));
    }

    /// Calls `action` once the next file dialog is open. The dialog opens after a moment, because the program first
    /// checks its folder.
    static void HandleNextFileDialog(const std::function<void(QFileDialog&)>& action) {
        QTimer::singleShot(10, [action] {
            auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            dialog ? action(*dialog) : HandleNextFileDialog(action);
        });
    }

    /// Types this file name into the next file dialog and presses Return. If the name is empty, presses Escape instead.
    void AnswerNextFileDialog(const QString& name) {
        HandleNextFileDialog([this, name](QFileDialog& dialog) {
            folder_ = dialog.directory().path();
            filters_ = dialog.nameFilters().join(' ');
            suggestion_ = Find<QLineEdit>(dialog, "fileNameEdit").text();
            if (name.isEmpty()) {
                QTest::keyClick(&dialog, Qt::Key_Escape);
                return;
            }
            auto& edit = Find<QLineEdit>(dialog, "fileNameEdit");
            edit.setText(name);
            QTest::keyClick(&edit, Qt::Key_Return);
        });
    }

    /// What the last file dialog showed when it opened.
    QString folder_;
    QString filters_;
    QString suggestion_;
};

TEST_F(FileChoosersTest, ChosenPhotosAreAddedToTheActiveBatch) {
    FileChoosers::AddAssets(nullptr);
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::NoActiveBatch)));

    Dbs::Admin().SetActiveBatch(Dbs::Batches().AddOrUpdate(std::make_shared<Batch>()));
    AnswerNextFileDialog({});
    FileChoosers::AddAssets(nullptr);
    EXPECT_TRUE(filters_.contains("*.JPG") && filters_.contains("*.csv") && !filters_.contains("*.mov"));

    AnswerNextFileDialog(GetTempPath("camera/HARBOUR.JPG"));
    FileChoosers::AddAssets(nullptr);
    EXPECT_TRUE(RunUntil([] { return !Macros::AddAssets().Running(); }));
    EXPECT_EQ(Dbs::Assets().Count(), 1);

    AnswerNextFileDialog({});
    FileChoosers::AddAssets(nullptr);
    EXPECT_EQ(folder_, GetTempPath("camera")) << "the dialog doesn't open in the folder of the last photos";

    ASSERT_TRUE(QFile(GetTempPath("camera/clip.mov")).open(QFile::WriteOnly));
    Platform().alerts.clear();
    AnswerNextFileDialog(GetTempPath("camera/clip.mov"));
    FileChoosers::AddAssets(nullptr);
    EXPECT_TRUE(Platform().alerts.join("").startsWith(Env::rsc(Phrase::BatchAcceptsPhotosOnly)));
}

TEST_F(FileChoosersTest, AFileDialogOpensInAnotherFolderWhileTheLastOnesDriveDoesNotRespond) {
    AnswerNextFileDialog(GetTempPath("camera/mine.csv"));
    FileChoosers::ChooseExportFilePath(ExportFormat::Comma, "VL.csv");
    {
        const HungDrive drive(GetTempPath("camera"));
        AnswerNextFileDialog({});
        FileChoosers::ChooseExportFilePath(ExportFormat::Comma, "VL.csv");
        EXPECT_NE(folder_, GetTempPath("camera"));
        EXPECT_THAT(HungDrive::TakeMainThreadAccesses(), IsEmpty());
    }
    AnswerNextFileDialog({});
    FileChoosers::ChooseExportFilePath(ExportFormat::Comma, "VL.csv");
    EXPECT_EQ(folder_, GetTempPath("camera"));
}

TEST_F(FileChoosersTest, ClosingAFileDialogDoesNotWaitForADriveThatDoesNotRespond) {
    const auto chooseFile = [] { return FileChoosers::ChooseExportFilePath(ExportFormat::Comma, "VL.csv"); };
    AnswerNextFileDialog(GetTempPath("camera/mine.csv"));
    chooseFile();
    std::optional<HungDrive> drive;
    HandleNextFileDialog([&](QFileDialog& dialog) {
        drive.emplace(GetTempPath("camera"));
        QTest::keyClick(&dialog, Qt::Key_Escape);
    });
    EXPECT_EQ(chooseFile(), "");
    EXPECT_THAT(HungDrive::TakeMainThreadAccesses(), IsEmpty());

    QDir().mkpath(GetTempPath("camera/network"));
    drive.emplace(GetTempPath("camera/network"));
    int waitingCount = 0;
    // The user closes the file dialog in the folder that contains the drive, or in another one.
    for (const QString& folder : {GetTempPath("camera"), GetTempPath()}) {
        ++waitingCount;
        HandleNextFileDialog([=](QFileDialog& dialog) {
            // On a busy computer, the thread of an earlier file dialog may be waiting for the drive, too.
            EXPECT_TRUE(RunUntil([=] { return HungDrive::GetWaitingCount() >= waitingCount; }));
            dialog.setDirectory(folder);
            QTest::keyClick(&dialog, Qt::Key_Escape);
        });
        EXPECT_EQ(chooseFile(), "");
    }
    EXPECT_TRUE(RunUntil([] { return Pool::IsBusy(); }));
}

TEST_F(FileChoosersTest, ChoosingListedFilesDoesNotAccessThemOnTheMainThread) {
    PaintPhoto(GetTempPath("camera/PIER.JPG"));
    Dbs::Admin().SetActiveBatch(Dbs::Batches().AddOrUpdate(std::make_shared<Batch>()));
    Dbs::Admin().SetLastPathAsset(AssetType::Photo, GetTempPath("camera"));
    std::optional<HungDrive> drive;
    const auto selectAll = [&](QFileDialog& dialog) {
        auto& list = Find<QTreeView>(dialog, "treeView");
        EXPECT_TRUE(RunUntil([&] { return list.model()->rowCount(list.rootIndex()) == 2; }));
        drive.emplace(GetTempPath("camera"));
        list.setFocus();
        QTest::keyClick(&list, Qt::Key_A, Qt::ControlModifier);
    };
    const auto countAdded = [&] {
        const int before = Dbs::Assets().Count();
        FileChoosers::AddAssets(nullptr);
        drive->Resume();
        EXPECT_TRUE(RunUntil([] { return !Macros::AddAssets().Running(); }));
        return Dbs::Assets().Count() - before;
    };
    HandleNextFileDialog([&](QFileDialog& dialog) {
        selectAll(dialog);
        Find<QDialogButtonBox>(dialog, "buttonBox").button(QDialogButtonBox::Open)->click();
    });
    EXPECT_EQ(countAdded(), 2);
    // Since Qt 6.8, Qt itself accesses the selected files on the main thread, which the program can't prevent.
    if (QT_VERSION < QT_VERSION_CHECK(6, 8, 0))
        EXPECT_THAT(HungDrive::TakeMainThreadAccesses(), IsEmpty());

    HandleNextFileDialog([&](QFileDialog& dialog) {
        selectAll(dialog);
        auto& name = Find<QLineEdit>(dialog, "fileNameEdit");
        name.setFocus();
        EXPECT_TRUE(RunUntil([&] { return name.hasFocus(); }));
        name.selectAll();
        QTest::keyClicks(&name, "PIER.JPG");
        QTest::keyClick(&name, Qt::Key_Return);
    });
    EXPECT_EQ(countAdded(), 1) << "the selected files were added, not the typed one";
}

TEST_F(FileChoosersTest, TheListOfSuggestedFileNamesClosesBeforeTheFileDialog) {
    Dbs::Admin().SetActiveBatch(Dbs::Batches().AddOrUpdate(std::make_shared<Batch>()));
    Dbs::Admin().SetLastPathAsset(AssetType::Photo, GetTempPath("camera"));
    bool isListOpenAtTheEnd = true;
    HandleNextFileDialog([&](QFileDialog& dialog) {
        auto& list = Find<QTreeView>(dialog, "treeView");
        EXPECT_TRUE(RunUntil([&] { return list.model()->rowCount(list.rootIndex()) == 1; }));
        auto& name = Find<QLineEdit>(dialog, "fileNameEdit");
        name.setFocus();
        EXPECT_TRUE(RunUntil([&] { return name.hasFocus(); }));
        QTest::keyClicks(&name, "HARBOUR.JPG");
        EXPECT_TRUE(QApplication::activePopupWidget());
        QObject::connect(&dialog, &QDialog::finished,
                         [&] { isListOpenAtTheEnd = QApplication::activePopupWidget() != nullptr; });
        QTest::keyClick(&name, Qt::Key_Return);
    });
    FileChoosers::AddAssets(nullptr);
    EXPECT_FALSE(isListOpenAtTheEnd) << "Qt won't notice that the main window gets the focus";
    EXPECT_TRUE(RunUntil([] { return !Macros::AddAssets().Running(); }));
    EXPECT_EQ(Dbs::Assets().Count(), 1);
}

TEST_F(FileChoosersTest, AnExportStartsInTheLastFolderAndGetsTheSuffixOfItsFormat) {
    const struct {
        const char* typedName;
        const char* fileName;
    } cases[] = {
        {.typedName = "mine", .fileName = "mine.csv"},
        {.typedName = "Sales 27.12.2026", .fileName = "Sales 27.12.2026.csv"},
        {.typedName = "mine.TXT", .fileName = "mine.TXT"},
    };

    for (const auto& [typedName, fileName] : cases) {
        AnswerNextFileDialog(GetTempPath("camera/") + typedName);
        EXPECT_EQ(FileChoosers::ChooseExportFilePath(ExportFormat::Comma, "VL.csv"), GetTempPath("camera/") + fileName);
    }
    AnswerNextFileDialog({});
    EXPECT_TRUE(FileChoosers::ChooseExportFilePath(ExportFormat::Tab, "VL.tsv").isEmpty());
    EXPECT_EQ(suggestion_, "VL.tsv");
    EXPECT_EQ(folder_, GetTempPath("camera"));
}

TEST_F(FileChoosersTest, ATypedPathChoosesItsFileAndNoneOfItsFolders) {
    const QString path = GetTempPath("exports/6/1/harbour/mine.csv");
    QDir().mkpath(QFileInfo(path).path());
    HandleNextFileDialog([&](QFileDialog& dialog) {
        auto& name = Find<QLineEdit>(dialog, "fileNameEdit");
        name.setFocus();
        EXPECT_TRUE(RunUntil([&] { return name.hasFocus(); }));
        name.selectAll();
        const QSignalSpy sortings(dialog.findChild<QFileSystemModel*>(), &QAbstractItemModel::layoutChanged);
        QTest::keyClicks(&name, path);
        // Wait until the dialog has read the folders.
        EXPECT_TRUE(RunUntil([&] { return sortings.count() > 0; }));
        QTest::keyClick(&name, Qt::Key_Return);
        if (dialog.isVisible())
            dialog.reject();
    });
    EXPECT_EQ(FileChoosers::ChooseExportFilePath(ExportFormat::Comma, "VL.csv"), path);
}

TEST_F(FileChoosersTest, EachKindOfFileDialogRemembersItsSize) {
    const QSize newSize(700, 410);
    const auto openAndResize = [&](const std::function<void()>& open) {
        QSize initialSize;
        HandleNextFileDialog([&](QFileDialog& dialog) {
            initialSize = dialog.size();
            dialog.resize(newSize);
            QTest::keyClick(&dialog, Qt::Key_Escape);
        });
        open();
        return initialSize;
    };
    EXPECT_NE(openAndResize(FileChoosers::AddStatements), newSize);
    EXPECT_EQ(openAndResize(FileChoosers::AddStatements), newSize);
    EXPECT_NE(openAndResize([] { FileChoosers::AddReleases(ReleaseType::Model, {}); }), newSize);
}

TEST_F(FileChoosersTest, ChosenDocumentsBecomeReleases) {
    AnswerNextFileDialog(GetTempPath("camera/HARBOUR.JPG"));
    FileChoosers::AddReleases(ReleaseType::Property, {});
    EXPECT_TRUE(Macros::AddReleases().Running());
    FileChoosers::AddReleases(ReleaseType::Model, {});
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::ReleasesStillImporting)));
    EXPECT_TRUE(RunUntil([] { return !Macros::AddReleases().Running(); }));
    ASSERT_EQ(Dbs::Releases().Count(), 1);
    EXPECT_EQ(Dbs::Releases().AsList().front()->Data().Type, ReleaseType::Property);
}

TEST_F(FileChoosersTest, AnAssetIsNotSubmittedWhileTheUserChoosesItsReleases) {
    const auto photo = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    std::vector<std::shared_ptr<Asset>> shown = {photo};
    HandleNextFileDialog([&](QFileDialog& dialog) {
        EXPECT_TRUE(PendingUserDecision::Affects(*photo)) << "the photo could be submitted without its releases";
        // The caller may change its list while the dialog is open.
        shown.clear();
        auto& edit = Find<QLineEdit>(dialog, "fileNameEdit");
        edit.setText(GetTempPath("camera/HARBOUR.JPG"));
        QTest::keyClick(&edit, Qt::Key_Return);
    });
    FileChoosers::AddReleases(ReleaseType::Property, shown);
    EXPECT_FALSE(PendingUserDecision::Affects(*photo));
    EXPECT_TRUE(RunUntil([] { return !Macros::AddReleases().Running(); }));
    EXPECT_EQ(photo->ReleaseCount(), 1);
}

TEST_F(FileChoosersTest, AnUploadWaitsWhileTheUserChoosesAReplacementFile) {
    const auto photo = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    HandleNextFileDialog([&](QFileDialog& dialog) {
        EXPECT_EQ(photo->GetUploadHoldReason(), Phrase::FileBeingReplaced);
        dialog.reject();
    });
    FileChoosers::ReImport(photo);
    EXPECT_EQ(photo->GetUploadHoldReason(), Phrase::NoText);
}

TEST_F(FileChoosersTest, ChosenStatementsAreImported) {
    SampleStatement july;
    july.AddSale({});
    QDir().mkpath(GetTempPath("royalties"));
    AnswerNextFileDialog(july.WriteTo(GetTempPath("royalties/july.txt")));
    FileChoosers::AddStatements();
    EXPECT_TRUE(filters_.contains("*.txt") && !filters_.contains("*.csv"));
    EXPECT_TRUE(RunUntil([] { return !Macros::AddStatements().Running(); }));
    EXPECT_EQ(Dbs::Statements().Count(), 1);

    AnswerNextFileDialog({});
    FileChoosers::AddStatements();
    EXPECT_EQ(folder_, GetTempPath("royalties"));
}

} // namespace

} // namespace Velmora
