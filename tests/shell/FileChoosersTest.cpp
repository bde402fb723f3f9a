#include "shell/FileChoosers.h"

#include "StandIn/SampleStatement.h"
#include "agency/Statements.h"
#include "base/ThreadPool.h"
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

    /// Types this file name into the next file dialog and presses Return.
    static void ChooseInNextFileDialog(const QString& name) {
        HandleNextFileDialog([name](QFileDialog& dialog) {
            auto& edit = Find<QLineEdit>(dialog, "fileNameEdit");
            edit.setText(name);
            QTest::keyClick(&edit, Qt::Key_Return);
        });
    }

    /// Stores what the next file dialog shows, and cancels the dialog.
    void CancelNextFileDialog() {
        HandleNextFileDialog([this](QFileDialog& dialog) {
            folder_ = dialog.directory().path();
            filters_ = dialog.nameFilters().join(' ');
            suggestion_ = Find<QLineEdit>(dialog, "fileNameEdit").text();
            QTest::keyClick(&dialog, Qt::Key_Escape);
        });
    }

    static void MakeActiveBatch() {
        Dbs::Admin().SetActiveBatch(Dbs::Batches().AddOrUpdate(std::make_shared<Batch>()));
    }

    /// Opens the file dialog of an export. Returns the chosen path.
    static QString ChooseExportFile() { return FileChoosers::ChooseExportFilePath(ExportFormat::Comma, "VL.csv"); }

    /// Waits until the dialog lists so many files.
    static void WaitForFiles(const QFileDialog& dialog, int count) {
        const auto& list = Find<QTreeView>(dialog, "treeView");
        EXPECT_TRUE(RunUntil([&] { return list.model()->rowCount(list.rootIndex()) == count; }));
    }

    static void SelectAllFiles(const QFileDialog& dialog) {
        auto& list = Find<QTreeView>(dialog, "treeView");
        list.setFocus();
        QTest::keyClick(&list, Qt::Key_A, Qt::ControlModifier);
    }

    /// Opens the dialog for photos, and imports those that are chosen there. Returns how many assets were added.
    static int AddPhotos() {
        const int before = Dbs::Assets().Count();
        FileChoosers::AddAssets(nullptr);
        EXPECT_TRUE(RunUntil([] { return !Macros::AddAssets().Running(); }));
        return Dbs::Assets().Count() - before;
    }

    /// What the file dialog showed that was cancelled last.
    QString folder_;
    QString filters_;
    QString suggestion_;
};

TEST_F(FileChoosersTest, WithoutAnActiveBatchAnAlertAppearsInsteadOfTheFileDialog) {
    FileChoosers::AddAssets(nullptr);
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::NoActiveBatch)));
}

TEST_F(FileChoosersTest, ForAClosedBatchAnAlertAppearsInsteadOfTheFileDialog) {
    MakeActiveBatch();
    Dbs::Admin().ActiveBatch()->Change([](BatchFields& f) {
        f.KRTID = "7";
        f.Status = BatchStatus::Closed;
    });
    FileChoosers::AddAssets(nullptr);
    EXPECT_EQ(Platform().alerts.size(), 1);
}

TEST_F(FileChoosersTest, ChosenPhotosAreAddedToTheActiveBatch) {
    MakeActiveBatch();
    ChooseInNextFileDialog(GetTempPath("camera/HARBOUR.JPG"));
    EXPECT_EQ(AddPhotos(), 1);
    EXPECT_EQ(Dbs::Assets().AsList().front()->Batch(), Dbs::Admin().ActiveBatch());

    CancelNextFileDialog();
    FileChoosers::AddAssets(nullptr);
    EXPECT_EQ(folder_, GetTempPath("camera")) << "the next dialog doesn't open in the folder of the last photos";
}

TEST_F(FileChoosersTest, ForABatchOfPhotosTheFileDialogListsNoVideos) {
    MakeActiveBatch();
    CancelNextFileDialog();
    FileChoosers::AddAssets(nullptr);
    EXPECT_TRUE(filters_.contains("*.JPG")) << filters_.toStdString();
    EXPECT_TRUE(filters_.contains("*.csv")) << "the dialog doesn't list sheets with metadata";
    EXPECT_FALSE(filters_.contains("*.mov")) << filters_.toStdString();

    // The user can still type the name of a video.
    ASSERT_TRUE(QFile(GetTempPath("camera/clip.mov")).open(QFile::WriteOnly));
    ChooseInNextFileDialog(GetTempPath("camera/clip.mov"));
    FileChoosers::AddAssets(nullptr);
    EXPECT_TRUE(Platform().alerts.join("").startsWith(Env::rsc(Phrase::BatchAcceptsPhotosOnly)));
}

TEST_F(FileChoosersTest, AFileDialogOpensInAnotherFolderWhileTheDriveOfTheLastFolderDoesNotRespond) {
    // The dialog of an export usually opens in the folder of the last export.
    ChooseInNextFileDialog(GetTempPath("camera/mine.csv"));
    ChooseExportFile();
    {
        const HungDrive drive(GetTempPath("camera"));
        CancelNextFileDialog();
        ChooseExportFile();
        EXPECT_NE(folder_, GetTempPath("camera"));
        EXPECT_THAT(HungDrive::TakeMainThreadAccesses(), IsEmpty()) << "the drive would have blocked the main thread";
    }
    // Now the drive responds again.
    CancelNextFileDialog();
    ChooseExportFile();
    EXPECT_EQ(folder_, GetTempPath("camera"));
}

TEST_F(FileChoosersTest, AFileDialogCanBeCancelledIfItsDriveNoLongerResponds) {
    // The dialog of an export opens in the folder of the last export. Only then, the drive stops responding.
    ChooseInNextFileDialog(GetTempPath("camera/mine.csv"));
    ChooseExportFile();
    std::optional<HungDrive> drive;
    HandleNextFileDialog([&](QFileDialog& dialog) {
        drive.emplace(GetTempPath("camera"));
        QTest::keyClick(&dialog, Qt::Key_Escape);
    });
    EXPECT_EQ(ChooseExportFile(), "");
    EXPECT_THAT(HungDrive::TakeMainThreadAccesses(), IsEmpty()) << "the drive would have blocked the main thread";
}

TEST_F(FileChoosersTest, AFileDialogCanBeCancelledWhileItsThreadWaitsForADrive) {
    // A file dialog reads its folder on a thread of its own. Here, the folder contains a drive that doesn't respond, so
    // this thread hangs. Qt waits for it when it deletes the dialog's list of files. On the main thread, that would
    // freeze the program. So the program deletes the list on a thread of the pool.
    const QString folderWithDrive = GetTempPath("camera"), otherFolder = GetTempPath();
    QDir().mkpath(GetTempPath("camera/network"));
    const HungDrive drive(GetTempPath("camera/network"));
    Dbs::Admin().Change([&](AdminFields& f) { f.LastPathExport = folderWithDrive; });

    // The user cancels the first dialog at once, and the second one just after changing to another folder. In that
    // moment, the list has a timer that needs the main thread, and deleting it on another thread could crash.
    int hungDialogs = 0;
    for (const QString& lastFolder : {folderWithDrive, otherFolder}) {
        ++hungDialogs;
        HandleNextFileDialog([=](QFileDialog& dialog) {
            // The thread of the first dialog still hangs when the second one opens.
            EXPECT_TRUE(RunUntil([=] { return HungDrive::GetWaitingCount() >= hungDialogs; }));
            dialog.setDirectory(lastFolder);
            QTest::keyClick(&dialog, Qt::Key_Escape);
        });
        EXPECT_EQ(ChooseExportFile(), "") << "the dialog wasn't cancelled";
    }
    const auto isPoolDeletingLists = [] { return ThreadPool::HasUnfinishedWork(); };
    EXPECT_TRUE(RunUntil(isPoolDeletingLists)) << "the lists were deleted on the main thread";
}

TEST_F(FileChoosersTest, ChoosingListedFilesDoesNotAccessThemOnTheMainThread) {
    // If the drive stops responding while the dialog is open, an access would block the main thread. The folder already
    // contains a photo, and gets a second one here.
    PaintPhoto(GetTempPath("camera/PIER.JPG"));
    MakeActiveBatch();
    Dbs::Admin().SetLastPathAsset(AssetType::Photo, GetTempPath("camera"));
    std::optional<HungDrive> drive;
    HandleNextFileDialog([&](QFileDialog& dialog) {
        WaitForFiles(dialog, 2);
        drive.emplace(GetTempPath("camera"));
        SelectAllFiles(dialog);
        Find<QDialogButtonBox>(dialog, "buttonBox").button(QDialogButtonBox::Open)->click();
    });
    FileChoosers::AddAssets(nullptr);
    drive->Resume();
    EXPECT_TRUE(RunUntil([] { return !Macros::AddAssets().Running(); }));
    EXPECT_EQ(Dbs::Assets().Count(), 2);
    // Since Qt 6.8, Qt itself accesses the selected files on the main thread, which the program can't prevent.
    if (QT_VERSION < QT_VERSION_CHECK(6, 8, 0))
        EXPECT_THAT(HungDrive::TakeMainThreadAccesses(), IsEmpty());
}

TEST_F(FileChoosersTest, ATypedFileNameReplacesTheSelectionInTheList) {
    PaintPhoto(GetTempPath("camera/PIER.JPG"));
    MakeActiveBatch();
    Dbs::Admin().SetLastPathAsset(AssetType::Photo, GetTempPath("camera"));
    HandleNextFileDialog([&](QFileDialog& dialog) {
        WaitForFiles(dialog, 2);
        SelectAllFiles(dialog);
        auto& name = Find<QLineEdit>(dialog, "fileNameEdit");
        name.setFocus();
        EXPECT_TRUE(RunUntil([&] { return name.hasFocus(); }));
        name.selectAll();
        QTest::keyClicks(&name, "PIER.JPG");
        QTest::keyClick(&name, Qt::Key_Return);
    });
    EXPECT_EQ(AddPhotos(), 1) << "the selected files were added, not the typed one";
}

TEST_F(FileChoosersTest, TheListOfSuggestedFileNamesClosesBeforeTheFileDialog) {
    // If the list closed later, Qt wouldn't notice that the main window gets the focus.
    MakeActiveBatch();
    Dbs::Admin().SetLastPathAsset(AssetType::Photo, GetTempPath("camera"));
    bool isListOpenAtTheEnd = true;
    HandleNextFileDialog([&](QFileDialog& dialog) {
        WaitForFiles(dialog, 1);
        auto& name = Find<QLineEdit>(dialog, "fileNameEdit");
        name.setFocus();
        EXPECT_TRUE(RunUntil([&] { return name.hasFocus(); }));
        QTest::keyClicks(&name, "HARBOUR.JPG");
        EXPECT_TRUE(QApplication::activePopupWidget()) << "no list of suggestions has opened";
        QObject::connect(&dialog, &QDialog::finished,
                         [&] { isListOpenAtTheEnd = QApplication::activePopupWidget() != nullptr; });
        QTest::keyClick(&name, Qt::Key_Return);
    });
    EXPECT_EQ(AddPhotos(), 1);
    EXPECT_FALSE(isListOpenAtTheEnd);
}

TEST_F(FileChoosersTest, ATypedNameWithoutSuffixGetsTheSuffixOfTheExport) {
    const struct {
        const char* typedName;
        const char* fileName;
    } cases[] = {
        {.typedName = "mine", .fileName = "mine.csv"},
        {.typedName = "Sales 27.12.2026", .fileName = "Sales 27.12.2026.csv"},
        {.typedName = "mine.TXT", .fileName = "mine.TXT"},
    };

    for (const auto& [typedName, fileName] : cases) {
        ChooseInNextFileDialog(GetTempPath("camera/") + typedName);
        EXPECT_EQ(ChooseExportFile(), GetTempPath("camera/") + fileName);
    }
}

TEST_F(FileChoosersTest, TheDialogOfAnExportSuggestsANameInTheFolderOfTheLastExport) {
    ChooseInNextFileDialog(GetTempPath("camera/mine.csv"));
    ChooseExportFile();
    CancelNextFileDialog();
    EXPECT_EQ(FileChoosers::ChooseExportFilePath(ExportFormat::Tab, "VL.tsv"), "") << "the dialog was cancelled";
    EXPECT_EQ(suggestion_, "VL.tsv");
    EXPECT_EQ(folder_, GetTempPath("camera"));
}

TEST_F(FileChoosersTest, ATypedPathChoosesItsFileAndNoneOfItsFolders) {
    // While the user types the path, the dialog reads the folders that it contains, and could select one of them.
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
        // If Return has opened a folder, the dialog is still open.
        if (dialog.isVisible())
            dialog.reject();
    });
    EXPECT_EQ(ChooseExportFile(), path);
}

TEST_F(FileChoosersTest, EachKindOfFileDialogRemembersItsSize) {
    const QSize newSize(700, 410);
    // Returns the size in which the dialog has opened.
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
    EXPECT_EQ(openAndResize(FileChoosers::AddStatements), newSize) << "the dialog has forgotten its size";
    EXPECT_NE(openAndResize([] { FileChoosers::AddReleases(ReleaseType::Model, {}); }), newSize)
        << "the dialog for releases has the size of the one for statements";
}

TEST_F(FileChoosersTest, AChosenDocumentBecomesARelease) {
    ChooseInNextFileDialog(GetTempPath("camera/HARBOUR.JPG"));
    FileChoosers::AddReleases(ReleaseType::Property, {});
    EXPECT_TRUE(RunUntil([] { return !Macros::AddReleases().Running(); }));
    ASSERT_EQ(Dbs::Releases().Count(), 1);
    EXPECT_EQ(Dbs::Releases().AsList().front()->Data().Type, ReleaseType::Property);
}

TEST_F(FileChoosersTest, WhileReleasesAreImportedAnAlertAppearsInsteadOfTheNextFileDialog) {
    ChooseInNextFileDialog(GetTempPath("camera/HARBOUR.JPG"));
    FileChoosers::AddReleases(ReleaseType::Property, {});
    ASSERT_TRUE(Macros::AddReleases().Running());
    FileChoosers::AddReleases(ReleaseType::Model, {});
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::ReleasesStillImporting)));
    EXPECT_TRUE(RunUntil([] { return !Macros::AddReleases().Running(); }));
}

TEST_F(FileChoosersTest, AnAssetIsNotSubmittedWhileTheUserChoosesItsReleases) {
    const auto photo = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    HandleNextFileDialog([&](QFileDialog& dialog) {
        EXPECT_TRUE(PendingUserDecision::BlocksUploadOf(*photo)) << "the photo could be submitted without its releases";
        dialog.reject();
    });
    FileChoosers::AddReleases(ReleaseType::Property, {photo});
    EXPECT_FALSE(PendingUserDecision::BlocksUploadOf(*photo));
}

TEST_F(FileChoosersTest, ChosenReleasesAreAddedToTheAssetsThatWereSelectedWhenTheDialogOpened) {
    const auto photo = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    std::vector<std::shared_ptr<Asset>> selected = {photo};
    HandleNextFileDialog([&](QFileDialog& dialog) {
        // The list may change its selection while the dialog is open.
        selected.clear();
        auto& edit = Find<QLineEdit>(dialog, "fileNameEdit");
        edit.setText(GetTempPath("camera/HARBOUR.JPG"));
        QTest::keyClick(&edit, Qt::Key_Return);
    });
    FileChoosers::AddReleases(ReleaseType::Property, selected);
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

TEST_F(FileChoosersTest, TheTitleOfTheDialogNamesTheAssetWhoseFileIsReplaced) {
    const auto photo = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    photo->Change([](AssetFields& f) { f.FileOrigPath = "/photos/DSC_1.jpg"; });
    const auto getTitle = [&] {
        QString title;
        HandleNextFileDialog([&](QFileDialog& dialog) {
            title = dialog.windowTitle();
            dialog.reject();
        });
        FileChoosers::ReImport(photo);
        return title;
    };
    EXPECT_EQ(getTitle(), "Choose New Photo File: DSC_1.jpg");
    photo->SetTitle("Harbour at dawn");
    EXPECT_EQ(getTitle(), "Choose New Photo File: Harbour at dawn (DSC_1.jpg)");
}

TEST_F(FileChoosersTest, ChosenStatementsAreImported) {
    SampleStatement july;
    july.AddSale({});
    QDir().mkpath(GetTempPath("royalties"));
    ChooseInNextFileDialog(july.WriteTo(GetTempPath("royalties/july.txt")));
    FileChoosers::AddStatements();
    EXPECT_TRUE(RunUntil([] { return !Macros::AddStatements().Running(); }));
    EXPECT_EQ(Dbs::Statements().Count(), 1);

    CancelNextFileDialog();
    FileChoosers::AddStatements();
    EXPECT_EQ(folder_, GetTempPath("royalties")) << "the next dialog doesn't open in the folder of the last statement";
    EXPECT_TRUE(filters_.contains("*.txt")) << filters_.toStdString();
    EXPECT_FALSE(filters_.contains("*.csv")) << filters_.toStdString();
}

} // namespace

} // namespace Velmora
