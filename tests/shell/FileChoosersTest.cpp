#include "shell/FileChoosers.h"

#include "StandIn/MadeStatement.h"
#include "agency/Statements.h"
#include "base/Pool.h"
#include "catalogue/Assets.h"
#include "catalogue/AwaitedUser.h"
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
        QDir().mkpath(Folder("camera"));
        PaintPhoto(Folder("camera/HARBOUR.JPG"));
    }

    /// Does something with the chooser that comes up next. It first waits for its folder.
    static void Expect(const std::function<void(QFileDialog&)>& action) {
        QTimer::singleShot(10, [action] {
            auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            dialog ? action(*dialog) : Expect(action);
        });
    }

    /// Types a file's name into the next chooser, and presses Return. Without a name, Escape.
    void AnswerWith(const QString& name) {
        Expect([this, name](QFileDialog& dialog) {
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

    /// Where the last chooser began, and what it offered.
    QString folder_;
    QString filters_;
    QString suggestion_;
};

TEST_F(FileChoosersTest, ChosenPhotosGoIntoTheActiveBatch) {
    FileChoosers::AddAssets(nullptr);
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::NoActiveBatch)));

    Dbs::Admin().SetActiveBatch(Dbs::Batches().AddOrUpdate(std::make_shared<Batch>()));
    AnswerWith({});
    FileChoosers::AddAssets(nullptr);
    EXPECT_TRUE(filters_.contains("*.JPG") && filters_.contains("*.csv") && !filters_.contains("*.mov"));

    AnswerWith(Folder("camera/HARBOUR.JPG"));
    FileChoosers::AddAssets(nullptr);
    EXPECT_TRUE(RunUntil([] { return !Macros::AddAssets().Running(); }));
    EXPECT_EQ(Dbs::Assets().Count(), 1);

    AnswerWith({});
    FileChoosers::AddAssets(nullptr);
    EXPECT_EQ(folder_, Folder("camera")) << "where the last ones came from";

    ASSERT_TRUE(QFile(Folder("camera/clip.mov")).open(QFile::WriteOnly));
    Platform().alerts.clear();
    AnswerWith(Folder("camera/clip.mov"));
    FileChoosers::AddAssets(nullptr);
    EXPECT_TRUE(Platform().alerts.join("").startsWith(Env::rsc(Phrase::BatchTakesPhotosOnly)));
}

TEST_F(FileChoosersTest, NoneOpensOnADriveThatDoesNotAnswer) {
    AnswerWith(Folder("camera/mine.csv"));
    FileChoosers::ExportFilePath(ExportFormat::Comma, "VL.csv");
    {
        const HungDrive drive(Folder("camera"));
        AnswerWith({});
        FileChoosers::ExportFilePath(ExportFormat::Comma, "VL.csv");
        EXPECT_NE(folder_, Folder("camera"));
        EXPECT_THAT(HungDrive::MainThreadLooks(), IsEmpty());
    }
    AnswerWith({});
    FileChoosers::ExportFilePath(ExportFormat::Comma, "VL.csv");
    EXPECT_EQ(folder_, Folder("camera"));
}

TEST_F(FileChoosersTest, NoneWaitsAtItsEndForADriveThatDoesNotAnswer) {
    const auto ask = [] { return FileChoosers::ExportFilePath(ExportFormat::Comma, "VL.csv"); };
    AnswerWith(Folder("camera/mine.csv"));
    ask();
    std::optional<HungDrive> drive;
    Expect([&](QFileDialog& dialog) {
        drive.emplace(Folder("camera"));
        QTest::keyClick(&dialog, Qt::Key_Escape);
    });
    EXPECT_EQ(ask(), "");
    EXPECT_THAT(HungDrive::MainThreadLooks(), IsEmpty());

    QDir().mkpath(Folder("camera/network"));
    drive.emplace(Folder("camera/network"));
    int hanging = 0;
    // The user may stay in the folder that has it, or have gone on to another.
    for (const QString& last : {Folder("camera"), Folder()}) {
        ++hanging;
        Expect([=](QFileDialog& dialog) {
            // On a busy machine an earlier one may still be looking, too.
            EXPECT_TRUE(RunUntil([=] { return HungDrive::Waiting() >= hanging; }));
            dialog.setDirectory(last);
            QTest::keyClick(&dialog, Qt::Key_Escape);
        });
        EXPECT_EQ(ask(), "");
    }
    EXPECT_TRUE(RunUntil([] { return Pool::IsBusy(); }));
}

TEST_F(FileChoosersTest, ListedFilesAreTakenWithoutAFurtherLook) {
    PaintPhoto(Folder("camera/PIER.JPG"));
    Dbs::Admin().SetActiveBatch(Dbs::Batches().AddOrUpdate(std::make_shared<Batch>()));
    Dbs::Admin().SetLastPathAsset(AssetType::Photo, Folder("camera"));
    std::optional<HungDrive> drive;
    const auto selectAll = [&](QFileDialog& dialog) {
        auto& list = Find<QTreeView>(dialog, "treeView");
        EXPECT_TRUE(RunUntil([&] { return list.model()->rowCount(list.rootIndex()) == 2; }));
        drive.emplace(Folder("camera"));
        list.setFocus();
        QTest::keyClick(&list, Qt::Key_A, Qt::ControlModifier);
    };
    const auto countAdded = [&] {
        const int before = Dbs::Assets().Count();
        FileChoosers::AddAssets(nullptr);
        drive->Wake();
        EXPECT_TRUE(RunUntil([] { return !Macros::AddAssets().Running(); }));
        return Dbs::Assets().Count() - before;
    };
    Expect([&](QFileDialog& dialog) {
        selectAll(dialog);
        Find<QDialogButtonBox>(dialog, "buttonBox").button(QDialogButtonBox::Open)->click();
    });
    EXPECT_EQ(countAdded(), 2);
    // Qt 6.8 looks at the selected files itself, so there the window waits for a drive that hangs.
    if (QT_VERSION < QT_VERSION_CHECK(6, 8, 0))
        EXPECT_THAT(HungDrive::MainThreadLooks(), IsEmpty());

    Expect([&](QFileDialog& dialog) {
        selectAll(dialog);
        auto& name = Find<QLineEdit>(dialog, "fileNameEdit");
        name.setFocus();
        EXPECT_TRUE(RunUntil([&] { return name.hasFocus(); }));
        name.selectAll();
        QTest::keyClicks(&name, "PIER.JPG");
        QTest::keyClick(&name, Qt::Key_Return);
    });
    EXPECT_EQ(countAdded(), 1) << "what is typed holds";
}

TEST_F(FileChoosersTest, TheListOfProposalsClosesBeforeTheChooser) {
    Dbs::Admin().SetActiveBatch(Dbs::Batches().AddOrUpdate(std::make_shared<Batch>()));
    Dbs::Admin().SetLastPathAsset(AssetType::Photo, Folder("camera"));
    bool isOpenAtTheEnd = true;
    Expect([&](QFileDialog& dialog) {
        auto& list = Find<QTreeView>(dialog, "treeView");
        EXPECT_TRUE(RunUntil([&] { return list.model()->rowCount(list.rootIndex()) == 1; }));
        auto& name = Find<QLineEdit>(dialog, "fileNameEdit");
        name.setFocus();
        EXPECT_TRUE(RunUntil([&] { return name.hasFocus(); }));
        QTest::keyClicks(&name, "HARBOUR.JPG");
        EXPECT_TRUE(QApplication::activePopupWidget());
        QObject::connect(&dialog, &QDialog::finished,
                         [&] { isOpenAtTheEnd = QApplication::activePopupWidget() != nullptr; });
        QTest::keyClick(&name, Qt::Key_Return);
    });
    FileChoosers::AddAssets(nullptr);
    EXPECT_FALSE(isOpenAtTheEnd) << "or Qt would not notice that the main window gets the keyboard";
    EXPECT_TRUE(RunUntil([] { return !Macros::AddAssets().Running(); }));
    EXPECT_EQ(Dbs::Assets().Count(), 1);
}

TEST_F(FileChoosersTest, AnExportGoesWhereTheLastOneWent) {
    for (const auto& [typed, name] :
         {std::pair("mine", "mine.csv"), {"Sales 27.12.2026", "Sales 27.12.2026.csv"}, {"mine.TXT", "mine.TXT"}}) {
        AnswerWith(Folder("camera/") + typed);
        EXPECT_EQ(FileChoosers::ExportFilePath(ExportFormat::Comma, "VL.csv"), Folder("camera/") + name);
    }
    AnswerWith({});
    EXPECT_TRUE(FileChoosers::ExportFilePath(ExportFormat::Tab, "VL.tsv").isEmpty());
    EXPECT_EQ(suggestion_, "VL.tsv");
    EXPECT_EQ(folder_, Folder("camera"));
}

TEST_F(FileChoosersTest, TheFoldersOnTheWayToATypedFileAreNotTakenForIt) {
    const QString mine = Folder("exports/6/1/harbour/mine.csv");
    QDir().mkpath(QFileInfo(mine).path());
    Expect([&](QFileDialog& dialog) {
        auto& name = Find<QLineEdit>(dialog, "fileNameEdit");
        name.setFocus();
        EXPECT_TRUE(RunUntil([&] { return name.hasFocus(); }));
        name.selectAll();
        const QSignalSpy sorted(dialog.findChild<QFileSystemModel*>(), &QAbstractItemModel::layoutChanged);
        QTest::keyClicks(&name, mine);
        // The folders have been read.
        EXPECT_TRUE(RunUntil([&] { return sorted.count() > 0; }));
        QTest::keyClick(&name, Qt::Key_Return);
        if (dialog.isVisible())
            dialog.reject();
    });
    EXPECT_EQ(FileChoosers::ExportFilePath(ExportFormat::Comma, "VL.csv"), mine);
}

TEST_F(FileChoosersTest, EachChooserKeepsTheSizeThatTheUserGaveIt) {
    const QSize given(700, 410);
    const auto openAndResize = [&](const std::function<void()>& open) {
        QSize found;
        Expect([&](QFileDialog& dialog) {
            found = dialog.size();
            dialog.resize(given);
            QTest::keyClick(&dialog, Qt::Key_Escape);
        });
        open();
        return found;
    };
    EXPECT_NE(openAndResize(FileChoosers::AddStatements), given);
    EXPECT_EQ(openAndResize(FileChoosers::AddStatements), given);
    EXPECT_NE(openAndResize([] { FileChoosers::AddReleases(ReleaseType::Model, {}); }), given);
}

TEST_F(FileChoosersTest, ChosenDocumentsBecomeReleases) {
    AnswerWith(Folder("camera/HARBOUR.JPG"));
    FileChoosers::AddReleases(ReleaseType::Property, {});
    EXPECT_TRUE(Macros::AddReleases().Running());
    FileChoosers::AddReleases(ReleaseType::Model, {});
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::ReleasesStillImporting)));
    EXPECT_TRUE(RunUntil([] { return !Macros::AddReleases().Running(); }));
    ASSERT_EQ(Dbs::Releases().Count(), 1);
    EXPECT_EQ(Dbs::Releases().AsList().front()->Data().Type, ReleaseType::Property);
}

TEST_F(FileChoosersTest, APhotoWaitsForTheReleasesThatAreBeingChosenForIt) {
    const auto photo = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    std::vector<std::shared_ptr<Asset>> shown = {photo};
    Expect([&](QFileDialog& dialog) {
        EXPECT_TRUE(AwaitedUser::IsFor(*photo)) << "or it would be submitted without them";
        // The list goes on meanwhile.
        shown.clear();
        auto& edit = Find<QLineEdit>(dialog, "fileNameEdit");
        edit.setText(Folder("camera/HARBOUR.JPG"));
        QTest::keyClick(&edit, Qt::Key_Return);
    });
    FileChoosers::AddReleases(ReleaseType::Property, shown);
    EXPECT_FALSE(AwaitedUser::IsFor(*photo));
    EXPECT_TRUE(RunUntil([] { return !Macros::AddReleases().Running(); }));
    EXPECT_EQ(photo->ReleaseCount(), 1);
}

TEST_F(FileChoosersTest, AnUploadWaitsForTheFileThatIsBeingChosen) {
    const auto photo = Dbs::Assets().AddOrUpdate(std::make_shared<Asset>(), true);
    Expect([&](QFileDialog& dialog) {
        EXPECT_EQ(photo->WhyOnHold(), Phrase::FileBeingReplaced);
        dialog.reject();
    });
    FileChoosers::ReImport(photo);
    EXPECT_EQ(photo->WhyOnHold(), Phrase::Absent);
}

TEST_F(FileChoosersTest, ChosenStatementsAreImported) {
    MadeStatement july;
    july.Add({});
    QDir().mkpath(Folder("royalties"));
    AnswerWith(july.WriteTo(Folder("royalties/july.txt")));
    FileChoosers::AddStatements();
    EXPECT_TRUE(filters_.contains("*.txt") && !filters_.contains("*.csv"));
    EXPECT_TRUE(RunUntil([] { return !Macros::AddStatements().Running(); }));
    EXPECT_EQ(Dbs::Statements().Count(), 1);

    AnswerWith({});
    FileChoosers::AddStatements();
    EXPECT_EQ(folder_, Folder("royalties"));
}

} // namespace

} // namespace Velmora
