#include "shell/AppDelegate.h"

#include "appkit/NSAlert.h"
#include "appkit/NSLabel.h"
#include "appkit/NSToolbar.h"
#include "appkit/NSVLTableView.h"
#include "base/Clock.h"
#include "catalogue/Assets.h"
#include "desktop/FileDrag.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AggregateAssetSales.h"
#include "operations/Macro_AggregateBoardSales.h"
#include "operations/Macros.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "settings/Options.h"
#include "shell/MainWindowController.h"
#include "shell/NSVLViewController.h"
#include "support/Await.h"

#include <QApplication>
#include <QDir>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <gmock/gmock.h>

namespace Velmora {

namespace {

using testing::IsEmpty;

/// The whole program with real files, from its start to its end. Time flies, and alerts are read and closed.
class AppDelegateTest : public testing::Test {
protected:
    AppDelegateTest() {
        qputenv("XDG_DATA_HOME", QFile::encodeName(folder_.path()));
        pulse_.callOnTimeout([this] { Pulse(); });
        pulse_.start(10);
    }

    ~AppDelegateTest() override {
        Dbs::Close();
        Env::Current() = {};
    }

    /// Does so once the window shows its first section, and returns what alerts said in this run.
    QStringList Run(const std::function<void()>& whenUp) {
        Dbs::Close();
        Env::Current() = {};
        alerts_.clear();
        whenUp_ = whenUp;
        AppDelegate program;
        EXPECT_TRUE(program.WillFinishLaunching());
        program.DidFinishLaunching();
        QApplication::exec();
        // What the start set going must end before the next run drops its databases.
        EXPECT_TRUE(RunUntil(
            [] { return !Macros::AggregateAssetSales().Running() && !Macros::AggregateBoardSales().Running(); }));
        return alerts_;
    }

    static void Quit() { MainWindowController::Instance()->Menu().Item(MenuCommand::Quit).trigger(); }

    QString DbFile(const QString& name) const { return folder_.filePath("Velmora/Account3/Dbs/" + name); }

    static void Write(const QString& path, const QByteArray& bytes) {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(bytes);
    }

    QStringList alerts_;

private:
    void Pulse() {
        if (auto* alert = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
            alerts_ << alert->findChildren<NSLabel*>().last()->text();
            QTest::keyClick(alert, Qt::Key_Return);
            return;
        }
        const auto* window = MainWindowController::Instance();
        if (whenUp_ && window && window->CurrentSection())
            std::exchange(whenUp_, {})();
        clock_.Advance(100);
    }

    QTemporaryDir folder_;
    ManualClock clock_;
    QTimer pulse_;
    std::function<void()> whenUp_;
};

TEST_F(AppDelegateTest, StartsAndEndsAndKnowsTheUserAgain) {
    const QStringList first = Run([] { MainWindowController::Instance()->Window().close(); });
    EXPECT_EQ(first, QStringList(Env::LicenseText())) << "once for each version";
    EXPECT_TRUE(QFile::exists(DbFile("Admin.db")));
    EXPECT_THAT(Run(Quit), IsEmpty());
}

TEST_F(AppDelegateTest, ANewcomersFirstPhotoIsThereAgainTomorrow) {
    const QTemporaryDir camera;
    const QString photo = PaintPhoto(camera.filePath("DSC0815.JPG"), {2048, 1536}, "Old harbour");
    Run([&] {
        PostToMainThread([&] {
            auto& window = MainWindowController::Instance()->Window();
            FileDrag first(window, {photo});
            EXPECT_TRUE(first.Enter() && first.Drop());
            EXPECT_TRUE(RunUntil([&] { return alerts_.contains(Env::rsc(Phrase::NoActiveBatchForDrop)); }))
                << "it tells what to do first";

            auto* createBatch = window.findChild<NSToolbarItem*>("toolCreateBatch");
            QTest::mouseClick(createBatch, Qt::LeftButton);
            FileDrag second(window, {photo});
            EXPECT_TRUE(second.Enter() && second.Drop());
            EXPECT_TRUE(RunUntil([] { return Dbs::Assets().Count() == 1 && !Macros::AddAssets().Running(); }));
            Quit();
        });
    });
    QStringList row;
    Run([&] {
        auto* window = MainWindowController::Instance();
        window->GoToUISection(UISection::Assets);
        const auto& list = *window->Pane()->View()->findChild<NSVLTableView*>();
        for (int column = 0; list.model()->rowCount() == 1 && column < list.model()->columnCount(); ++column)
            row << list.model()->index(0, column).data().toString();
        Quit();
    });
    EXPECT_TRUE(row.contains("Old harbour")) << row.join(" | ").toStdString();
}

TEST_F(AppDelegateTest, ASecondStartSaysSoAndEnds) {
    AppDelegate first;
    EXPECT_TRUE(first.WillFinishLaunching());
    AppDelegate second;
    EXPECT_FALSE(second.WillFinishLaunching());
    EXPECT_EQ(alerts_, QStringList("Velmora is already running."));
}

TEST_F(AppDelegateTest, TellsOfADamagedFileAndOpensTheCopyBeforeIt) {
    Run(Quit);
    ASSERT_TRUE(QFile::rename(DbFile("Admin.db"), DbFile("Admin.db.old")));
    Write(DbFile("Admin.db"), "cut sho");
    EXPECT_EQ(Run(Quit), QStringList(Env::rsc(Phrase::CatalogPartlyDamaged)));
}

TEST_F(AppDelegateTest, NeverOpensNorTouchesACatalogThatItCannotRead) {
    Run(Quit);
    Write(DbFile("Terms.db"), "cut sho");
    EXPECT_EQ(Run([] { FAIL() << "It came up"; }), QStringList(Env::ErrorIncompatibleDbs()));
    QFile file(DbFile("Terms.db"));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll(), "cut sho");
}

} // namespace

} // namespace Velmora
