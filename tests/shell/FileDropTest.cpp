/*
 * Simulates drags of files over a shown main window and checks which text the window displays,
 * which alerts appear and what ends up in the catalogue and among the statements. A test usually
 * creates its files in a temporary folder, makes a batch active if the case needs one, and then
 * either drives the drag step by step or lets the fixture drop the files and wait for the import.
 * The active batch, the databases and the recorded alerts are shared state that the program code
 * reads or changes during a drop, so they must be set up before it and checked after it.
 */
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
    // The window must be shown, because GetShownText() skips labels without a visible region. The
    // fixed size also matters: one test enters the window at a hard-coded point that has to lie
    // inside these 1200 x 800 pixels.
    FileDropTest() {
        window().resize(1200, 800);
        window().show();
        controller_.Activate();
    }

    MainWindow& window() { return controller_.Window(); }

    // Each call adds another batch and makes it the active one, so a test can switch to a
    // different type by calling this again. SetActiveBatch() gets the result of AddOrUpdate()
    // rather than the local pointer.
    static void MakeActiveBatch(BatchType type = BatchType::Photo) {
        const auto batch = std::make_shared<Batch>();
        batch->Change([&](BatchFields& f) {
            f.Name = "Harbour";
            f.Type = type;
        });
        Dbs::Admin().SetActiveBatch(Dbs::Batches().AddOrUpdate(batch));
    }

    /// Writes a file with this name that contains only a text. Returns its path.
    QString WriteTextFile(const QString& name) const {
        // The extension comes from the caller while the content stays plain text, so "damaged.jpg"
        // looks like a photo by name only. The file is closed when this object goes out of scope,
        // so the text is on disk once the caller has the path.
        QFile file(GetTempPath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write("This is neither a picture nor a video");
        return GetTempPath(name);
    }

    /// Drops these files on the window, and waits until they have been imported.
    void Drop(const QStringList& paths) {
        FileDrag files(window(), paths);
        EXPECT_TRUE(files.Enter());
        EXPECT_TRUE(files.Drop());
        // Waiting for the pool alone is not enough, since the two macros may still be running
        // afterwards. Checks made before both have finished could see an incomplete import.
        WaitForPoolWork();
        EXPECT_TRUE(RunUntil([] { return !Macros::AddAssets().Running() && !Macros::AddStatements().Running(); }));
    }

    /// Returns the texts of all labels that the user can see.
    QString GetShownText() {
        // The texts are joined in the order in which findChildren() returns the labels. Tests
        // compare the whole result, so an additional visible label anywhere in the window makes
        // them fail.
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
    const QString textBefore = GetShownText();
    FileDrag files(window(), {GetTempPath("a.jpg")});
    EXPECT_TRUE(files.Enter());
    EXPECT_EQ(GetShownText(), Env::rsc(Phrase::AddFiles) + '\n' + Env::rsc(Phrase::FirstStepsAdvice))
        << "without a batch, the window must say how to make one";
    files.Leave();
    EXPECT_EQ(GetShownText(), textBefore);

    MakeActiveBatch();
    // This point is 100 pixels from the right edge of the window and 45 below its top. It must be
    // adapted if the window size or the position of the search field changes.
    constexpr QPoint SearchField(1100, 45);
    EXPECT_TRUE(files.Enter(SearchField)) << "the search field refuses files";
    EXPECT_EQ(GetShownText(), Env::rsc(Phrase::AddFiles) + "\nBatch: Harbour");
}

TEST_F(FileDropTest, TheWindowAcceptsNothingButFiles) {
    const QString textBefore = GetShownText();
    const QStringList noFiles;
    EXPECT_FALSE(FileDrag(window(), noFiles).Enter());
    EXPECT_EQ(GetShownText(), textBefore);
}

TEST_F(FileDropTest, IfADragEndsWithoutAnEventTheNextMouseMoveRestoresTheWindow) {
    // This happens if the program from which the files are dragged crashes.
    FileDrag files(window(), {GetTempPath("a.jpg")});
    EXPECT_TRUE(files.Enter());
    EXPECT_TRUE(GetShownText().contains(Env::rsc(Phrase::AddFiles)));
    // Neither Leave() nor Drop() has been called, so this move is the only sign that the drag is
    // over.
    QTest::mouseMove(window().windowHandle(), {500, 300});
    EXPECT_FALSE(GetShownText().contains(Env::rsc(Phrase::AddFiles))) << "the window still waits for the files";
}

TEST_F(FileDropTest, DroppedPhotosAreInTheCatalogueAfterARestart) {
    MakeActiveBatch();
    Drop({PaintPhoto(GetTempPath("a.JPG")), PaintPhoto(GetTempPath("b.jpeg"))});
    EXPECT_THAT(Platform().alerts, IsEmpty());
    EXPECT_THAT(GetFileNamesInCatalogue(), UnorderedElementsAre("a.JPG", "b.jpeg"));

    // Save the catalogue, and open it again.
    WaitFor(Dbs::PersistIfDirtyAsync(true));
    Dbs::Close();
    OpenAccount();
    EXPECT_THAT(GetFileNamesInCatalogue(), UnorderedElementsAre("a.JPG", "b.jpeg"));
}

TEST_F(FileDropTest, DroppedPhotosAreRefusedWithoutAnActiveBatch) {
    Drop({PaintPhoto(GetTempPath("a.jpg"))});
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::NoActiveBatchForDrop)));
    EXPECT_THAT(GetFileNamesInCatalogue(), IsEmpty());
}

TEST_F(FileDropTest, IfTheBatchDoesNotAcceptOneOfTheDroppedFilesNoneIsAdded) {
    const QString photo = PaintPhoto(GetTempPath("a.jpg"));

    const struct {
        // The type of the batch that is active during the drop.
        BatchType type;
        /// The batch doesn't accept the last of these files.
        QStringList files;
        Phrase refusal;
    } cases[] = {
        {.type = BatchType::Photo, .files = {photo, WriteTextFile("b.eps")}, .refusal = Phrase::BatchAcceptsPhotosOnly},
        {.type = BatchType::EditorialVideo, .files = {photo}, .refusal = Phrase::BatchAcceptsVideosOnly},
        {.type = BatchType::Illustration,
         .files = {photo, WriteTextFile("b.mov")},
         .refusal = Phrase::BatchAcceptsIllustrationsOnly},
    };

    for (const auto& [type, files, refusal] : cases) {
        // Each round expects exactly one alert, so those of the previous round must go. The
        // catalogue is not emptied, which lets the single check after the loop cover the three
        // rounds.
        Platform().alerts.clear();
        MakeActiveBatch(type);
        Drop(files);
        // In the first round, files.last() is "b.eps", so the alert consists of the refusal, an
        // empty line and the sentence with "b.eps". In the second round the photo is the only
        // file, and the alert names "a.jpg".
        const QString nameOfFile = Env::rsc(Phrase::DropRefusedBecauseOf, QFileInfo(files.last()).fileName());
        EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(refusal) + "\n\n" + nameOfFile));
    }
    EXPECT_THAT(GetFileNamesInCatalogue(), IsEmpty());
}

TEST_F(FileDropTest, IfAFolderIsDroppedTogetherWithAPhotoNothingIsAdded) {
    MakeActiveBatch();
    ASSERT_TRUE(QDir().mkpath(GetTempPath("Holiday")));
    Drop({PaintPhoto(GetTempPath("a.jpg")), GetTempPath("Holiday")});
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::FoldersNotAccepted, QStringLiteral("Holiday"))));
    EXPECT_THAT(GetFileNamesInCatalogue(), IsEmpty());
}

TEST_F(FileDropTest, ASheetWithMetadataMustBeDroppedTogetherWithItsPhotos) {
    MakeActiveBatch();
    Drop({WriteTextFile("captions.csv")});
    EXPECT_EQ(Platform().alerts, QStringList(Env::rsc(Phrase::SheetWithoutFiles, QStringLiteral("captions.csv"))));
}

TEST_F(FileDropTest, ADroppedStatementIsImportedEvenIfThePhotoBesideItIsRefused) {
    SampleStatement july;
    july.AddSale({});
    // There is no active batch for the photo.
    Drop({PaintPhoto(GetTempPath("a.jpg")), july.WriteTo(GetTempPath("JULY.TXT"))});
    // The photo and the statement each cause an alert, and the test accepts them in either order.
    // The 1 is the number of imported statements.
    EXPECT_THAT(Platform().alerts, UnorderedElementsAre(Env::rsc(Phrase::NoActiveBatchForDrop),
                                                        Env::rsc(Phrase::StatementFilesImported, 1)));
    EXPECT_EQ(Dbs::Statements().Count(), 1);
    EXPECT_THAT(GetFileNamesInCatalogue(), IsEmpty());
}

TEST_F(FileDropTest, AStatementAndAPhotoCanBeDroppedTogether) {
    MakeActiveBatch();
    SampleStatement july;
    july.AddSale({});
    // The statement must come first, because the second drop takes only the first element of this
    // list.
    const QStringList files = {july.WriteTo(GetTempPath("JULY.TXT")), PaintPhoto(GetTempPath("a.jpg"))};
    Drop(files);
    EXPECT_EQ(Dbs::Statements().Count(), 1);
    EXPECT_THAT(GetFileNamesInCatalogue(), UnorderedElementsAre("a.jpg"));
    Drop(files.first(1));
    EXPECT_EQ(Dbs::Statements().Count(), 1) << "the same statement was imported twice";
}

TEST_F(FileDropTest, WhileAStatementIsDraggedOverTheWindowItOffersToImportIt) {
    SampleStatement july;
    july.AddSale({});
    FileDrag drag(window(), {july.WriteTo(GetTempPath("JULY.TXT"))});
    EXPECT_TRUE(drag.Enter());
    // No batch is active here either, but the text must not contain the advice about batches that
    // a dragged photo brings up.
    EXPECT_EQ(GetShownText(), Env::rsc(Phrase::ImportStatements));
}

TEST_F(FileDropTest, OneAlertNamesAllFilesThatCouldNotBeImported) {
    MakeActiveBatch();
    // The three bad files fail for different reasons: one has only 640 x 480 pixels, one contains
    // text instead of a picture, and one is never created. Unlike a file of a type that the batch
    // refuses, they don't keep the good photo out of the catalogue.
    const QString good = PaintPhoto(GetTempPath("good.jpg")),
                  tooSmall = PaintPhoto(GetTempPath("small.jpg"), {640, 480}), damaged = WriteTextFile("damaged.jpg"),
                  missing = GetTempPath("missing.jpg");
    Drop({good, tooSmall, damaged, missing});
    EXPECT_THAT(GetFileNamesInCatalogue(), UnorderedElementsAre("good.jpg"));
    // This has to stop the test on failure, since first() below requires a list that isn't empty.
    ASSERT_EQ(Platform().alerts.size(), 1);
    for (const char* name : {"small.jpg", "damaged.jpg", "missing.jpg"})
        EXPECT_TRUE(Platform().alerts.first().contains(name)) << "the alert doesn't name " << name;
}

} // namespace

} // namespace Velmora
