#include "StandIn/SampleStatement.h"
#include "agency/Statements.h"
#include "catalogue/Assets.h"
#include "desktop/DesktopTest.h"
#include "desktop/FileDrag.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddStatements.h"
#include "runtime/Dbs.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "shell/MainWindowController.h"
#include "submission/Batches.h"

#include <QDir>
#include <QLabel>
#include <gmock/gmock.h>

namespace Velmora {

namespace {

using testing::IsEmpty;
using testing::UnorderedElementsAre;

/// Drags files over the main window and drops them there.
class FileDropTest : public DesktopTest {
protected:
    FileDropTest() {
        window().resize(1200, 800);
        window().show();
        controller_.Activate();
    }

    MainWindow& window() { return controller_.Window(); }

    static void MakeActiveBatch(BatchType type = BatchType::Photo) {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) {
            f.Name = "Harbour";
            f.Type = type;
        });
        Dbs::Admin().SetActiveBatch(Dbs::Batches().AddOrUpdate(batch));
    }

    QString WriteTextFile(const QString& name) const {
        QFile file(GetTempPath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write("This is neither a picture nor a video");
        return GetTempPath(name);
    }

    void Drop(const QStringList& paths) {
        FileDrag files(window(), paths);
        EXPECT_TRUE(files.Enter());
        EXPECT_TRUE(files.Drop());
        WaitForPoolWork();
        EXPECT_TRUE(RunUntil([] { return !Macros::AddAssets().Running() && !Macros::AddStatements().Running(); }));
    }

    /// Returns the texts of all labels that the user can see.
    QString GetShownText() {
        QStringList texts;
        for (const auto* label : window().findChildren<QLabel*>())
            if (!label->text().isEmpty() && !label->visibleRegion().isEmpty())
                texts << label->text();
        return texts.join('\n');
    }

    static QStringList GetFileNamesInCatalogue() {
        QStringList names;
        for (const auto& asset : Dbs::Assets())
            names << asset->FileOrRasterOrigName();
        return names;
    }

    MainWindowController controller_;
};

TEST_F(FileDropTest, WhileFilesAreDraggedOverTheWindowItShowsWhereTheyWillBeAdded) {
    const QString before = GetShownText();
    FileDrag files(window(), {GetTempPath("a.jpg")});
    EXPECT_TRUE(files.Enter());
    EXPECT_EQ(GetShownText(), Env::rsc(Phrase::AddFiles) + '\n' + Env::rsc(Phrase::FirstStepsAdvice));
    files.Leave();
    EXPECT_EQ(GetShownText(), before);

    MakeActiveBatch();
    constexpr QPoint SearchField(1100, 45);
    EXPECT_TRUE(files.Enter(SearchField)) << "the search field refuses files";
    EXPECT_EQ(GetShownText(), Env::rsc(Phrase::AddFiles) + "\nBatch: Harbour");
    files.Leave();
    EXPECT_FALSE(FileDrag(window(), {}).Enter()) << "the window accepts something else than files";
    EXPECT_EQ(GetShownText(), before);

    // If the program from which the files are dragged crashes, the drag ends without an event.
    EXPECT_TRUE(files.Enter());
    QTest::mouseMove(window().windowHandle(), {500, 300});
    EXPECT_FALSE(GetShownText().contains(Env::rsc(Phrase::AddFiles))) << "the window still waits for the files";
}

TEST_F(FileDropTest, DroppedPhotosAreInTheCatalogueAfterARestart) {
    MakeActiveBatch();
    Drop({PaintPhoto(GetTempPath("a.JPG")), PaintPhoto(GetTempPath("b.jpeg"))});
    EXPECT_THAT(Platform().alerts, IsEmpty());
    EXPECT_THAT(GetFileNamesInCatalogue(), UnorderedElementsAre("a.JPG", "b.jpeg"));

    WaitFor(Dbs::PersistIfDirtyAsync(true));
    Dbs::Close();
    OpenAccount();
    EXPECT_THAT(GetFileNamesInCatalogue(), UnorderedElementsAre("a.JPG", "b.jpeg"));
}

TEST_F(FileDropTest, IfOneDroppedFileIsNotAcceptedNoneIsAdded) {
    const QString photo = PaintPhoto(GetTempPath("a.jpg"));
    Drop({photo});
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::NoActiveBatchForDrop)));

    const struct {
        BatchType type;
        QStringList files;
        Phrase refusal;
    } cases[] = {
        {BatchType::Photo, {photo, WriteTextFile("b.eps")}, Phrase::BatchAcceptsPhotosOnly},
        {BatchType::EditorialVideo, {photo}, Phrase::BatchAcceptsVideosOnly},
        {BatchType::Illustration, {photo, WriteTextFile("b.mov")}, Phrase::BatchAcceptsIllustrationsOnly},
    };

    for (const auto& [type, files, refusal] : cases) {
        Platform().alerts.clear();
        MakeActiveBatch(type);
        Drop(files);
        const QString named = Env::rsc(Phrase::DropRefusedBecauseOf, QFileInfo(files.last()).fileName());
        EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(refusal) + "\n\n" + named));
    }
    ASSERT_TRUE(QDir().mkpath(GetTempPath("Holiday")));
    Drop({photo, GetTempPath("Holiday")});
    EXPECT_EQ(Platform().alerts.last(), Env::rsc(Phrase::FoldersNotAccepted, QStringLiteral("Holiday")));
    Drop({WriteTextFile("captions.csv")});
    EXPECT_EQ(Platform().alerts.last(), Env::rsc(Phrase::SheetWithoutFiles, QStringLiteral("captions.csv")));
    EXPECT_THAT(GetFileNamesInCatalogue(), IsEmpty());
}

TEST_F(FileDropTest, DroppedStatementsAreImportedWithAndWithoutAnActiveBatch) {
    SampleStatement july;
    july.AddSale({});
    const QString statement = july.WriteTo(GetTempPath("JULY.TXT"));
    FileDrag drag(window(), {statement});
    EXPECT_TRUE(drag.Enter());
    EXPECT_EQ(GetShownText(), Env::rsc(Phrase::ImportStatements));
    drag.Leave();

    Drop({PaintPhoto(GetTempPath("a.jpg")), statement});
    EXPECT_THAT(Platform().alerts, UnorderedElementsAre(Env::rsc(Phrase::NoActiveBatchForDrop),
                                                        Env::rsc(Phrase::StatementFilesImported, 1)));
    EXPECT_EQ(Dbs::Statements().Count(), 1);
    MakeActiveBatch();
    Drop({statement, GetTempPath("a.jpg")});
    EXPECT_EQ(Dbs::Statements().Count(), 1);
    EXPECT_THAT(GetFileNamesInCatalogue(), UnorderedElementsAre("a.jpg"));
}

TEST_F(FileDropTest, OneAlertNamesAllFilesThatCouldNotBeImported) {
    MakeActiveBatch();
    Drop({PaintPhoto(GetTempPath("good.jpg")), PaintPhoto(GetTempPath("small.jpg"), {640, 480}),
          WriteTextFile("broken.jpg"), GetTempPath("gone.jpg")});
    EXPECT_THAT(GetFileNamesInCatalogue(), UnorderedElementsAre("good.jpg"));
    ASSERT_EQ(Platform().alerts.size(), 1);
    for (const char* name : {"small.jpg", "broken.jpg", "gone.jpg"})
        EXPECT_TRUE(Platform().alerts.first().contains(name)) << name;
}

} // namespace

} // namespace Velmora
