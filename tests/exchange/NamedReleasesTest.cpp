#include "exchange/NamedReleases.h"

#include "catalogue/Asset.h"
#include "exchange/CSV_Metadata.h"
#include "runtime/Phrase.h"
#include "submission/Releases.h"
#include "support/SampleUploads.h"
#include "support/TestWorld.h"

#include <filesystem>
#include <fstream>

namespace Velmora {

namespace {

class NamedReleases : public TestWorld {
protected:
    /// A release in the catalogue.
    struct SampleRelease {
        QString name;
        /// The path of the signed document. Empty if the release comes from the portal, without a document.
        QString document = {};
        /// The person who has signed the release. The document contains only this name.
        QByteArray model = {};
    };

    struct SampleFile {
        QString name;
        /// The person who has signed this document. Empty if the file is a photo.
        QByteArray model = {};
    };

    /// A photo whose row in a metadata sheet names a release.
    struct Case {
        const char* label;
        std::vector<SampleRelease> releases;
        /// Other files in the photo's folder. The user hasn't added them to the catalogue.
        std::vector<SampleFile> filesBesidePhoto = {};
        QString photo;
        /// The name of the release in the photo's row.
        QString releaseInSheet;
        /// The model whose release the photo should get. Empty if it should get none.
        QByteArray expectedModel = {};
        /// The reason that the user should read if the photo gets no release.
        Phrase expectedProblem = Phrase::NoText;
        /// The file names in the rows of the metadata sheet, which is in the folder "work".
        QStringList filesInSheet = {};
    };

    void AddRelease(const SampleRelease& sample) {
        const auto release = std::make_shared<Release>();
        release->Change([&](ReleaseFields& f) {
            f.Name = sample.name;
            if (sample.document.isEmpty())
                return;
            f.FilePath = GetTempPath(sample.document);
            f.FileHash = SampleUploads::ComputeDigest(sample.model);
            SampleUploads::WriteFile(f.FilePath, sample.model);
        });
        models_[Dbs::Releases().AddOrUpdate(release)->ID()] = sample.model;
    }

    /// Checks for each case, with a new catalogue, that the photo gets the expected release or that the program reports
    /// the expected problem.
    void CheckReleasesOfPhotos(const std::vector<Case>& cases) {
        for (const Case& c : cases) {
            SCOPED_TRACE(c.label);
            Dbs::Releases().Clear();
            for (const char* folder : {"all", "anna", "berta", "work"}) {
                QDir(GetTempPath(folder)).removeRecursively();
                QDir().mkpath(GetTempPath(folder));
            }
            for (const SampleRelease& release : c.releases)
                AddRelease(release);
            for (const SampleFile& file : c.filesBesidePhoto)
                SampleUploads::WriteFile(QFileInfo(GetTempPath(c.photo)).path() + '/' + file.name, file.model);
            const auto photo = std::make_shared<Asset>();
            photo->SetFileOrigPath(GetTempPath(c.photo));
            QString sheet = "FileName,Title\n";
            for (const QString& name : c.filesInSheet)
                sheet += name + ",\n";
            SampleUploads::WriteFile(GetTempPath("work/sheet.csv"), sheet.toUtf8());
            CSV_MetadataGroup sheets;
            WaitFor(sheets.ParseFromPaths({GetTempPath("work/sheet.csv")}));
            const QStringList problems = WaitFor(AddNamedReleases(photo, c.releaseInSheet, &sheets));
            EXPECT_EQ(problems, c.expectedProblem == Phrase::NoText
                                    ? QStringList()
                                    : QStringList(Env::rsc(c.expectedProblem, c.releaseInSheet)));
            QByteArrayList models;
            for (const auto& release : photo->ReleaseRefs().Releases())
                models << models_.value(release->ID());
            EXPECT_EQ(models, c.expectedModel.isEmpty() ? QByteArrayList() : QByteArrayList{c.expectedModel})
                << "the photo got another release";
        }
    }

private:
    /// The models of all releases, by the releases' IDs.
    QHash<QUuid, QByteArray> models_;
};

/// A folder with files whose names aren't UTF-8. There are so many that the disk lists some of them before the
/// documents.
class OldArchive {
public:
    explicit OldArchive(const QString& path) : folder_(path.toStdString()) {
        std::filesystem::create_directory(folder_);
        for (int i = 0; i < 20; ++i)
            std::ofstream(folder_ + "/Z\xFCrich " + std::to_string(i));
    }

    ~OldArchive() { std::filesystem::remove_all(folder_); }
    Q_DISABLE_COPY_MOVE(OldArchive)

    /// Adds the document that this model has signed. The name may not be UTF-8.
    void AddDocument(const std::string& name, const char* model) const { std::ofstream(folder_ + '/' + name) << model; }

private:
    std::string folder_;
};

TEST_F(NamedReleases, APhotoGetsTheReleaseThatItsMetadataSheetNamesIfOnlyOneCanBeMeant) {
    // The photo's row in a metadata sheet names a release. Many photographers have a folder for each model, with a
    // document "release.pdf" in each. So the one in the photo's folder is meant. A new release has the name of its
    // document, until the user renames it. The row may omit ".pdf".
    const SampleRelease anna{.name = "release.pdf", .document = "anna/release.pdf", .model = "Anna"};
    const SampleRelease berta{.name = "release.pdf", .document = "berta/release.pdf", .model = "Berta"};
    // The user has added a copy of Anna's document, too.
    const SampleRelease copyOfAnna{.name = "release.pdf", .document = "berta/release.pdf", .model = "Anna"};
    const SampleRelease renamedAnna{.name = "Anna", .document = "anna/release.pdf", .model = "Anna"};
    // A release from the portal has no document on this computer.
    const SampleRelease fromPortal{.name = "Anna", .document = "", .model = "Anna"};
    CheckReleasesOfPhotos({
        {.label = "only one release has the name",
         .releases = {anna},
         .photo = "work/1.jpg",
         .releaseInSheet = "release.pdf",
         .expectedModel = "Anna"},
        {.label = "one of two releases is in the photo's folder",
         .releases = {anna, berta},
         .photo = "anna/1.jpg",
         .releaseInSheet = "release.pdf",
         .expectedModel = "Anna"},
        {.label = "both releases are in other folders",
         .releases = {anna, berta},
         .photo = "work/1.jpg",
         .releaseInSheet = "release.pdf",
         .expectedProblem = Phrase::ReleaseNameAmbiguous},
        {.label = "both releases are in other folders, and the user has renamed one of them",
         .releases = {renamedAnna, berta},
         .photo = "work/1.jpg",
         .releaseInSheet = "release",
         .expectedProblem = Phrase::ReleaseNameAmbiguous},
        {.label = "both releases are in other folders, but one document is a copy of the other",
         .releases = {anna, copyOfAnna},
         .photo = "work/1.jpg",
         .releaseInSheet = "release",
         .expectedModel = "Anna"},
        {.label = "no release has the name",
         .releases = {anna},
         .photo = "anna/1.jpg",
         .releaseInSheet = "Otto",
         .expectedProblem = Phrase::ReleaseNotFound},
        {.label = "the release comes from the portal",
         .releases = {fromPortal},
         .photo = "work/1.jpg",
         .releaseInSheet = "Anna",
         .expectedModel = "Anna"},
        {.label = "two releases from the portal have the name",
         .releases = {fromPortal, fromPortal},
         .photo = "work/1.jpg",
         .releaseInSheet = "Anna",
         .expectedProblem = Phrase::ReleaseNameAmbiguous},
        {.label = "the name is only the beginning of a release's name",
         .releases = {{.name = "Anna M. Sousa", .model = "Anna"}},
         .photo = "work/1.jpg",
         .releaseInSheet = "Anna M",
         .expectedProblem = Phrase::ReleaseNotFound},
    });
}

TEST_F(NamedReleases, ADocumentInThePhotosFolderIsRecognizedAsACopyOfARelease) {
    // The photo's row in a metadata sheet names "release.pdf". The photo's folder has a document with this name, so the
    // user means this document. Two documents of the same model have the same content here.
    const SampleFile documentOfBerta{.name = "release.pdf", .model = "Berta"};
    const SampleRelease berta{.name = "Berta's release", .document = "all/b.pdf", .model = "Berta"};
    // This release has the name in the sheet, but is about another model.
    const SampleRelease anna{.name = "release.pdf", .document = "anna/release.pdf", .model = "Anna"};
    CheckReleasesOfPhotos({
        {.label = "the user has added a copy of the document from another folder",
         .releases = {berta, anna},
         .filesBesidePhoto = {documentOfBerta},
         .photo = "berta/1.jpg",
         .releaseInSheet = "release.pdf",
         .expectedModel = "Berta"},
        {.label = "the user has added neither the document nor a copy",
         .releases = {anna},
         .filesBesidePhoto = {documentOfBerta},
         .photo = "berta/1.jpg",
         .releaseInSheet = "Release",
         .expectedProblem = Phrase::ReleaseNotAddedYet},
    });
}

TEST_F(NamedReleases, ADocumentInThePhotosFolderIsMeantEvenIfTheUserHasRenamedItsRelease) {
    // The photo's row in a metadata sheet names "release.pdf". The photo's folder has a document with this name. The
    // user has added it as a release, and has then called the release "Anna".
    const SampleRelease renamedAnna{.name = "Anna", .document = "anna/release.pdf", .model = "Anna"};
    CheckReleasesOfPhotos({
        {.label = "a document in another folder has the same name",
         .releases = {renamedAnna, {.name = "release.pdf", .document = "berta/release.pdf", .model = "Berta"}},
         .photo = "anna/1.jpg",
         .releaseInSheet = "release.pdf",
         .expectedModel = "Anna"},
        {.label = "a release from the portal, which has no document, is called like this document",
         .releases = {{.name = "release.pdf", .model = "Otto"}, renamedAnna},
         .photo = "anna/1.jpg",
         .releaseInSheet = "release",
         .expectedModel = "Anna"},
    });
}

TEST_F(NamedReleases, ADocumentIsFoundBesideFilesWhoseNamesAreNotUtf8) {
    // The photo's row in a metadata sheet names "release.pdf". So the program searches the photo's folder for this
    // document. In an old archive, file names may not be UTF-8. Qt's list of a folder ends at the first such name.
    const OldArchive archive(GetTempPath("archive"));
    archive.AddDocument("release.pdf", "Berta");
    CheckReleasesOfPhotos({
        {.label = "the release of another model has the name of the document",
         .releases = {{.name = "release.pdf", .document = "anna/release.pdf", .model = "Anna"},
                      {.name = "Berta", .document = "all/copy.pdf", .model = "Berta"}},
         .photo = "archive/1.jpg",
         .releaseInSheet = "release.pdf",
         .expectedModel = "Berta"},
    });
}

TEST_F(NamedReleases, ADocumentWhoseNameIsNotUtf8IsFound) {
    // The photo's row in a metadata sheet names "Müller". The photo is in an old archive. There, the document of the
    // model Eva Müller has this name, but not in UTF-8.
    const OldArchive archive(GetTempPath("archive"));
    archive.AddDocument("M\xFCller.pdf", "Eva");
    // This release has the name in the sheet, but is about another model.
    const SampleRelease hans{.name = "Müller.pdf", .document = "all/Müller.pdf", .model = "Hans"};
    CheckReleasesOfPhotos({
        {.label = "the user has added a copy of Eva's document",
         .releases = {hans, {.name = "Eva", .document = "all/copy.pdf", .model = "Eva"}},
         .photo = "archive/1.jpg",
         .releaseInSheet = "Müller",
         .expectedModel = "Eva"},
        {.label = "the user hasn't added Eva's document yet",
         .releases = {hans},
         .photo = "archive/1.jpg",
         .releaseInSheet = "Müller",
         .expectedProblem = Phrase::ReleaseNotAddedYet},
    });
}

TEST_F(NamedReleases, ANameThatTheUserHasGivenToAReleaseCountsMoreThanTheNameOfADocument) {
    // The photo's row in a metadata sheet names the release "Bia". The user has given this name to the release of Bia
    // Costa. The document of Bia Lopes is called "bia.pdf", but the user has given her release another name.
    const SampleRelease costa{.name = "Bia", .document = "all/form.pdf", .model = "Bia Costa"};
    const SampleRelease lopes{.name = "Bia Lopes", .document = "berta/bia.pdf", .model = "Bia Lopes"};
    const SampleRelease lopesInSameFolder{.name = "Bia Lopes", .document = "all/bia.pdf", .model = "Bia Lopes"};
    CheckReleasesOfPhotos({
        {.label = "the photo and the two documents are in three folders",
         .releases = {costa, lopes},
         .photo = "work/1.jpg",
         .releaseInSheet = "Bia",
         .expectedModel = "Bia Costa"},
        {.label = "both documents are in the same folder, and the photo is in another one",
         .releases = {costa, lopesInSameFolder},
         .photo = "work/1.jpg",
         .releaseInSheet = "Bia",
         .expectedModel = "Bia Costa"},
        {.label = "both documents are in the photo's folder",
         .releases = {costa, lopesInSameFolder},
         .photo = "all/1.jpg",
         .releaseInSheet = "Bia",
         .expectedModel = "Bia Costa"},
    });
}

TEST_F(NamedReleases, IfNameAndFolderPointToDifferentReleasesThePhotoGetsNone) {
    // The photo's row in a metadata sheet names the release "Bia". The user has given this name to the release of Bia
    // Costa. But the photo's folder has the document "bia.pdf" of Bia Lopes, so the user may mean this one.
    CheckReleasesOfPhotos({
        {.label = "only the document of Bia Lopes is in the photo's folder",
         .releases = {{.name = "Bia", .document = "all/form.pdf", .model = "Bia Costa"},
                      {.name = "Bia Lopes", .document = "berta/bia.pdf", .model = "Bia Lopes"}},
         .photo = "berta/1.jpg",
         .releaseInSheet = "Bia",
         .expectedProblem = Phrase::ReleaseNameAmbiguous},
    });
}

TEST_F(NamedReleases, OfTwoReleasesWithTheSameNameTheOneInThePhotosFolderIsMeant) {
    // The photo's row in a metadata sheet names the release "Bia". The user has given this name to an old release. A
    // new one still has the name of its document, "bia.pdf", which also matches.
    const SampleRelease oldRelease{.name = "Bia", .document = "all/form.pdf", .model = "Bia, 2020"};
    const SampleRelease newRelease{.name = "bia.pdf", .document = "berta/bia.pdf", .model = "Bia, 2021"};
    const SampleRelease newInSameFolder{.name = "bia.pdf", .document = "all/bia.pdf", .model = "Bia, 2021"};
    CheckReleasesOfPhotos({
        {.label = "only the new release is in the photo's folder",
         .releases = {oldRelease, newRelease},
         .photo = "berta/1.jpg",
         .releaseInSheet = "Bia",
         .expectedModel = "Bia, 2021"},
        {.label = "the releases are in two other folders, so nobody knows which one is meant",
         .releases = {oldRelease, newRelease},
         .photo = "work/1.jpg",
         .releaseInSheet = "Bia",
         .expectedProblem = Phrase::ReleaseNameAmbiguous},
        {.label = "both releases are in the same folder, so the one with exactly this name is meant",
         .releases = {oldRelease, newInSameFolder},
         .photo = "work/1.jpg",
         .releaseInSheet = "Bia",
         .expectedModel = "Bia, 2020"},
    });
}

TEST_F(NamedReleases, NamesThatDifferOnlyInTheTurkishDotlessIAreDistinguished) {
    // The photo's row in a metadata sheet names a release. "Sıla" and "Sila" are two Turkish names.
    const SampleRelease dotless{.name = "Sıla", .document = "all/a.pdf", .model = "Sıla"};
    const SampleRelease dotted{.name = "Sila", .document = "all/b.pdf", .model = "Sila"};
    const SampleRelease dotlessPdf{.name = "Sıla.pdf", .document = "all/a.pdf", .model = "Sıla"};
    const SampleRelease dottedPdf{.name = "Sila.pdf", .document = "all/b.pdf", .model = "Sila"};
    const std::vector<SampleFile> documentsOfBoth{{.name = "Sila.pdf", .model = "Sila"},
                                                  {.name = "Sıla.pdf", .model = "Sıla"}};
    CheckReleasesOfPhotos({
        {.label = "ı is meant",
         .releases = {dotless, dotted},
         .photo = "work/1.jpg",
         .releaseInSheet = "sıla",
         .expectedModel = "Sıla"},
        {.label = "i is meant",
         .releases = {dotted, dotless},
         .photo = "work/1.jpg",
         .releaseInSheet = "Sila",
         .expectedModel = "Sila"},
        {.label = "the names of the releases end with .pdf",
         .releases = {dotlessPdf, dottedPdf},
         .photo = "work/1.jpg",
         .releaseInSheet = "Sıla",
         .expectedModel = "Sıla"},
        // A name that the user has given may count more than that of a document. But this one has the other letter.
        {.label = "the user has renamed only the release with i",
         .releases = {dotlessPdf, dotted},
         .photo = "work/1.jpg",
         .releaseInSheet = "Sıla",
         .expectedModel = "Sıla"},
        // If both names matched, the program couldn't choose between the two folders.
        {.label = "the releases are in different folders",
         .releases = {{.name = "Sıla", .document = "anna/a.pdf", .model = "Sıla"},
                      {.name = "Sila", .document = "berta/b.pdf", .model = "Sila"}},
         .photo = "work/1.jpg",
         .releaseInSheet = "Sıla",
         .expectedModel = "Sıla"},
        {.label = "documents of both are in the photo's folder, and ı is meant",
         .releases = {dotless, dotted},
         .filesBesidePhoto = documentsOfBoth,
         .photo = "work/1.jpg",
         .releaseInSheet = "Sıla",
         .expectedModel = "Sıla"},
        {.label = "documents of both are in the photo's folder, and i is meant",
         .releases = {dotless, dotted},
         .filesBesidePhoto = documentsOfBoth,
         .photo = "work/1.jpg",
         .releaseInSheet = "Sila.pdf",
         .expectedModel = "Sila"},
        {.label = "the names also contain an ö, whose dots are a separate character on a Mac",
         .releases = {{.name = u"Sıla O\u0308z.pdf"_qs, .document = "all/a.pdf", .model = "Sıla"},
                      {.name = u"Sila O\u0308z.pdf"_qs, .document = "all/b.pdf", .model = "Sila"}},
         .photo = "work/1.jpg",
         .releaseInSheet = "Sıla Öz",
         .expectedModel = "Sıla"},
    });
}

TEST_F(NamedReleases, ThePhotosFolderDecidesWhetherACapitalIMeansTheTurkishDotlessI) {
    // The photo's row in a metadata sheet names the release "Irmak". In Turkish, "I" is the capital letter of "ı", so
    // this may also mean "ırmak". That release is in the photo's folder.
    CheckReleasesOfPhotos({
        {.label = "the other release is in another folder",
         .releases = {{.name = "Irmak.pdf", .document = "all/Irmak.pdf", .model = "Irmak"},
                      {.name = "ırmak.pdf", .document = "anna/ırmak.pdf", .model = "ırmak"}},
         .photo = "anna/1.jpg",
         .releaseInSheet = "Irmak",
         .expectedModel = "ırmak"},
    });
}

TEST_F(NamedReleases, APictureInThePhotosFolderIsANewReleaseUnlessTheSheetDescribesItAsAPhoto) {
    // The photo's row in a metadata sheet names the release "1.jpg". There is a picture 1.jpg in the photo's folder. If
    // the sheet has a row for this picture, too, it is a photo for sale. Then the sheet means the release "1.jpg" in
    // the catalogue, which is that of Anna. Otherwise, the picture is probably a photographed release, which the user
    // still has to add. A row may omit the extension: the row "1" is for 1.jpg.
    const SampleRelease inCatalogue{.name = "1.jpg", .document = "all/1.jpg", .model = "Anna"};
    CheckReleasesOfPhotos({
        {.label = "the sheet describes the picture",
         .releases = {inCatalogue},
         .filesBesidePhoto = {{.name = "1.jpg"}},
         .photo = "work/2.jpg",
         .releaseInSheet = "1.jpg",
         .expectedModel = "Anna",
         .filesInSheet = {"1"}},
        {.label = "the sheet has only a row for another picture, and one for all files",
         .releases = {inCatalogue},
         .filesBesidePhoto = {{.name = "1.jpg"}},
         .photo = "work/2.jpg",
         .releaseInSheet = "1.jpg",
         .expectedProblem = Phrase::ReleaseNotAddedYet,
         .filesInSheet = {"2", "*"}},
        {.label = "the row \"1\" describes the video 1.mov, and not the picture",
         .releases = {inCatalogue},
         .filesBesidePhoto = {{.name = "1.jpg"}},
         .photo = "work/1.mov",
         .releaseInSheet = "1.jpg",
         .expectedProblem = Phrase::ReleaseNotAddedYet,
         .filesInSheet = {"1"}},
        {.label = "a PDF file can't be a photo, even if the sheet has a row with its name",
         .releases = {{.name = "release.pdf", .document = "anna/release.pdf", .model = "Anna"}},
         .filesBesidePhoto = {{.name = "release.pdf"}},
         .photo = "work/2.jpg",
         .releaseInSheet = "release.pdf",
         .expectedProblem = Phrase::ReleaseNotAddedYet,
         .filesInSheet = {"release"}},
    });
}

TEST_F(NamedReleases, APhotoIsNotTakenForItsOwnRelease) {
    // The row of the photo anna.jpg in a metadata sheet names the release "Anna". The program first searches the
    // photo's folder for a document with this name. If it took the photo for this document, it would report that the
    // user still has to add this release.
    CheckReleasesOfPhotos({
        {.label = "the catalogue has a release with the name of the photo",
         .releases = {{.name = "Anna", .document = "all/a.pdf", .model = "Anna"}},
         .filesBesidePhoto = {{.name = "anna.jpg"}},
         .photo = "work/anna.jpg",
         .releaseInSheet = "Anna",
         .expectedModel = "Anna"},
    });
}

TEST_F(NamedReleases, ACommaInTheListOfReleasesMayBelongToAName) {
    for (const char* name : {"Jane", "Doe, Jane", "Otto"})
        AddRelease({.name = name});

    // The cell of a metadata sheet that names a photo's releases, and the releases that are meant.
    const struct {
        const char* cell;
        QStringList releases;
    } cases[] = {
        {.cell = "Doe, Jane", .releases = {"Doe, Jane"}},
        {.cell = "Jane,Otto", .releases = {"Jane", "Otto"}},
        // Empty and repeated names are ignored.
        {.cell = "Otto, Doe, Jane, ,Jane, JANE", .releases = {"Otto", "Doe, Jane", "Jane"}},
    };

    const CSV_MetadataGroup noSheets;
    for (const auto& [cell, releases] : cases) {
        const auto photo = std::make_shared<Asset>();
        EXPECT_EQ(WaitFor(AddNamedReleases(photo, cell, &noSheets)), QStringList()) << "a release wasn't found";
        QStringList names;
        for (const auto& release : photo->ReleaseRefs().Releases())
            names << release->Name();
        EXPECT_EQ(names, releases);
    }
}

} // namespace

} // namespace Velmora
