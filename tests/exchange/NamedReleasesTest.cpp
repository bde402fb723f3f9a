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
    /// A release with its document.
    struct SampleRelease {
        QString path;
        /// The content of the document.
        QByteArray text;
        /// The name of the release.
        QString name = QStringLiteral("release.pdf");
    };

    struct SampleFile {
        QString path;
        QByteArray text = {};
    };

    /// A photo whose row in a metadata sheet names a release.
    struct Case {
        const char* label;
        /// The releases in the catalogue. Their documents are also on the disk.
        std::vector<SampleRelease> releases;
        /// More files on the disk.
        std::vector<SampleFile> files = {};
        QString photo;
        QString nameInSheet;
        /// The text in the document of the release that the photo should get. Empty if it should get none.
        QByteArray expectedText = {};
        Phrase expectedProblem = Phrase::NoText;
        /// Rows of a metadata sheet in the folder "work".
        QByteArray sheetRows = {};
    };

    /// Adds a release to the catalogue and writes its document to the disk. Without a path, the release has no
    /// document, like one from the portal.
    void AddRelease(const SampleRelease& sample) {
        const auto release = std::make_shared<Release>();
        release->Change([&](ReleaseFields& f) {
            f.Name = sample.name;
            if (sample.path.isEmpty())
                return;
            f.FilePath = GetTempPath(sample.path);
            f.FileHash = SampleUploads::ComputeDigest(sample.text);
            SampleUploads::WriteFile(f.FilePath, sample.text);
        });
        Dbs::Releases().AddOrUpdate(release);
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
            for (const SampleFile& file : c.files)
                SampleUploads::WriteFile(GetTempPath(file.path), file.text);
            const auto photo = std::make_shared<Asset>();
            photo->SetFileOrigPath(GetTempPath(c.photo));
            SampleUploads::WriteFile(GetTempPath("work/sheet.csv"), "FileName,Title\n" + c.sheetRows);
            CSV_MetadataGroup sheets;
            WaitFor(sheets.ParseFromPaths({GetTempPath("work/sheet.csv")}));
            const QStringList problems = WaitFor(AddNamedReleases(photo, c.nameInSheet, &sheets));
            EXPECT_EQ(problems, c.expectedProblem == Phrase::NoText
                                    ? QStringList()
                                    : QStringList(Env::rsc(c.expectedProblem, c.nameInSheet)));
            const auto photoReleases = photo->ReleaseRefs().Releases();
            EXPECT_EQ(photoReleases.size(), c.expectedText.isEmpty() ? 0u : 1u);
            if (!photoReleases.empty() && !photoReleases[0]->FilePath().isEmpty())
                EXPECT_EQ(photoReleases[0]->Data().FileHash, SampleUploads::ComputeDigest(c.expectedText))
                    << "the photo got another release";
        }
    }
};

TEST_F(NamedReleases, APhotoGetsTheReleaseThatItsMetadataSheetNamesIfOnlyOneCanBeMeant) {
    // Many photographers have a folder for each model, with a document "release.pdf" in each. So the one in the photo's
    // folder is meant.
    const SampleRelease anna{.path = "anna/release.pdf", .text = "Anna"};
    const SampleRelease berta{.path = "berta/release.pdf", .text = "Berta"};
    const SampleRelease copyOfAnna{.path = "berta/release.pdf", .text = "Anna"};
    // A release from the portal has no document on this computer.
    const SampleRelease fromPortal{.path = "", .text = "Anna", .name = "Anna"};
    CheckReleasesOfPhotos({
        {.label = "only one release has the name",
         .releases = {anna},
         .photo = "work/1.jpg",
         .nameInSheet = "release.pdf",
         .expectedText = "Anna"},
        {.label = "one of two releases is in the photo's folder",
         .releases = {anna, berta},
         .photo = "anna/1.jpg",
         .nameInSheet = "release.pdf",
         .expectedText = "Anna"},
        {.label = "both releases are in other folders",
         .releases = {anna, berta},
         .photo = "work/1.jpg",
         .nameInSheet = "release.pdf",
         .expectedProblem = Phrase::ReleaseNameAmbiguous},
        {.label = "both releases are in other folders, but have the same document",
         .releases = {anna, copyOfAnna},
         .photo = "work/1.jpg",
         .nameInSheet = "release",
         .expectedText = "Anna"},
        {.label = "no release has the name",
         .releases = {anna},
         .photo = "anna/1.jpg",
         .nameInSheet = "Otto",
         .expectedProblem = Phrase::ReleaseNotFound},
        {.label = "the release comes from the portal",
         .releases = {fromPortal},
         .photo = "work/1.jpg",
         .nameInSheet = "Anna",
         .expectedText = "Anna"},
        {.label = "two releases from the portal have the name",
         .releases = {fromPortal, fromPortal},
         .photo = "work/1.jpg",
         .nameInSheet = "Anna",
         .expectedProblem = Phrase::ReleaseNameAmbiguous},
        {.label = "the name is only the beginning of a release's name",
         .releases = {{.path = "", .text = "", .name = "Anna M. Sousa"}},
         .photo = "work/1.jpg",
         .nameInSheet = "Anna M",
         .expectedProblem = Phrase::ReleaseNotFound},
    });
}

TEST_F(NamedReleases, ADocumentInThePhotosFolderIsMeantEvenIfItsReleaseHasAnotherName) {
    // The program recognises the release by the content of its document.
    const SampleRelease anna{.path = "anna/release.pdf", .text = "Anna"};
    const SampleRelease berta{.path = "all/b.pdf", .text = "Berta", .name = "Berta's release"};
    const SampleFile documentOfBerta{.path = "berta/release.pdf", .text = "Berta"};
    CheckReleasesOfPhotos({
        {.label = "the user has added the same document from another folder",
         .releases = {berta, anna},
         .files = {documentOfBerta},
         .photo = "berta/1.jpg",
         .nameInSheet = "release.pdf",
         .expectedText = "Berta"},
        {.label = "the user hasn't added the document yet",
         .releases = {anna},
         .files = {documentOfBerta},
         .photo = "berta/1.jpg",
         .nameInSheet = "Release",
         .expectedProblem = Phrase::ReleaseNotAddedYet},
        {.label = "the user has renamed the release of the document",
         .releases = {{.path = "anna/release.pdf", .text = "Anna", .name = "Anna"},
                      {.path = "berta/release.pdf", .text = "Berta"}},
         .photo = "anna/1.jpg",
         .nameInSheet = "release.pdf",
         .expectedText = "Anna"},
        {.label = "a release from the portal has the name of the document",
         .releases = {{.path = "", .text = "", .name = "release.pdf"},
                      {.path = "anna/release.pdf", .text = "Anna", .name = "Anna"}},
         .photo = "anna/1.jpg",
         .nameInSheet = "release",
         .expectedText = "Anna"},
        {.label = "the file with this name is the photo itself, and no document",
         .releases = {{.path = "all/a.pdf", .text = "Anna", .name = "Anna"}},
         .files = {{.path = "work/anna.jpg"}},
         .photo = "work/anna.jpg",
         .nameInSheet = "Anna",
         .expectedText = "Anna"},
    });
}

TEST_F(NamedReleases, ADocumentIsFoundInAFolderWithFileNamesThatAreNotUtf8) {
    // Old archives contain such names. Qt's list of a folder ends at the first of them, so a document could be missed.
    // This folder has many of them, so that the disk lists some before the documents.
    const std::string folder = GetTempPath("archive").toStdString();
    std::filesystem::create_directory(folder);
    SampleUploads::WriteFile(GetTempPath("archive/release.pdf"), "Berta");
    std::ofstream(folder + "/M\xFCller.pdf") << "Eva";
    for (int i = 0; i < 20; ++i)
        std::ofstream(folder + "/Z\xFCrich " + std::to_string(i));

    // Another model, who isn't meant, has a document with the same name.
    const SampleRelease otherMueller{.path = "all/m.pdf", .text = "Hans", .name = "Müller.pdf"};
    CheckReleasesOfPhotos({
        {.label = "the document's own name is UTF-8",
         .releases = {{.path = "all/b.pdf", .text = "Berta", .name = "B"},
                      {.path = "anna/release.pdf", .text = "Anna"}},
         .photo = "archive/1.jpg",
         .nameInSheet = "release.pdf",
         .expectedText = "Berta"},
        {.label = "the document's own name isn't UTF-8",
         .releases = {otherMueller, {.path = "all/e.pdf", .text = "Eva", .name = "Eva"}},
         .photo = "archive/1.jpg",
         .nameInSheet = "Müller",
         .expectedText = "Eva"},
        {.label = "the document's own name isn't UTF-8, and the user hasn't added the document yet",
         .releases = {otherMueller},
         .photo = "archive/1.jpg",
         .nameInSheet = "Müller",
         .expectedProblem = Phrase::ReleaseNotAddedYet},
    });
    std::filesystem::remove_all(folder);
}

TEST_F(NamedReleases, ANameThatTheUserHasGivenToAReleaseCountsMoreThanTheNameOfADocument) {
    // The user has called this release "Bia". Others only have a document "bia.pdf", which may belong to another model.
    const SampleRelease bia{.path = "all/form.pdf", .text = "Bia", .name = "Bia"};
    // This one is certainly about another model.
    const SampleRelease lopes{.path = "berta/bia.pdf", .text = "Lopes", .name = "Bia Lopes"};
    // The user hasn't renamed this one yet, so it may be a newer release of the same model.
    const SampleRelease newRelease{.path = "berta/bia.pdf", .text = "New", .name = "bia.pdf"};
    CheckReleasesOfPhotos({
        {.label = "the other model's document is in another folder",
         .releases = {bia, lopes},
         .photo = "work/1.jpg",
         .nameInSheet = "Bia",
         .expectedText = "Bia"},
        {.label = "the other model's document is in the photo's folder, so both may be meant",
         .releases = {bia, lopes},
         .photo = "berta/1.jpg",
         .nameInSheet = "Bia",
         .expectedProblem = Phrase::ReleaseNameAmbiguous},
        {.label = "both documents are in the same folder, but not in the photo's",
         .releases = {bia, {.path = "all/bia.pdf", .text = "Lopes", .name = "Bia Lopes"}},
         .photo = "work/1.jpg",
         .nameInSheet = "Bia",
         .expectedText = "Bia"},
        {.label = "both documents are in the photo's folder",
         .releases = {bia, {.path = "all/bia.pdf", .text = "Lopes", .name = "Bia Lopes"}},
         .photo = "all/1.jpg",
         .nameInSheet = "Bia",
         .expectedText = "Bia"},
        {.label = "a new release is in the photo's folder",
         .releases = {bia, newRelease},
         .photo = "berta/1.jpg",
         .nameInSheet = "Bia",
         .expectedText = "New"},
        {.label = "a new release is in another folder, so both may be meant",
         .releases = {bia, newRelease},
         .photo = "work/1.jpg",
         .nameInSheet = "Bia",
         .expectedProblem = Phrase::ReleaseNameAmbiguous},
        {.label = "a new release is in the same folder as the old one",
         .releases = {bia, {.path = "all/bia.pdf", .text = "New", .name = "bia.pdf"}},
         .photo = "work/1.jpg",
         .nameInSheet = "Bia",
         .expectedText = "Bia"},
        {.label = "the sheet has the name of two documents, and the user has renamed only one of their releases",
         .releases = {{.path = "anna/release.pdf", .text = "Anna", .name = "Anna"},
                      {.path = "berta/release.pdf", .text = "Berta"}},
         .photo = "work/1.jpg",
         .nameInSheet = "release",
         .expectedProblem = Phrase::ReleaseNameAmbiguous},
    });
}

TEST_F(NamedReleases, NamesThatDifferOnlyInTheTurkishDotlessIAreDistinguished) {
    // "Sıla" and "Sila" are two Turkish names.
    const SampleRelease dotless{.path = "all/a.pdf", .text = "Sıla", .name = "Sıla"};
    const SampleRelease dotted{.path = "all/b.pdf", .text = "Sila", .name = "Sila"};
    const std::vector<SampleFile> documentsOfBoth{{.path = "work/Sila.pdf", .text = "Sila"},
                                                  {.path = "work/Sıla.pdf", .text = "Sıla"}};
    CheckReleasesOfPhotos({
        {.label = "ı is meant",
         .releases = {dotless, dotted},
         .photo = "work/1.jpg",
         .nameInSheet = "sıla",
         .expectedText = "Sıla"},
        {.label = "i is meant",
         .releases = {dotted, dotless},
         .photo = "work/1.jpg",
         .nameInSheet = "Sila",
         .expectedText = "Sila"},
        {.label = "the releases have the names of their documents",
         .releases = {{.path = "all/a.pdf", .text = "Sıla", .name = "Sıla.pdf"},
                      {.path = "all/b.pdf", .text = "Sila", .name = "Sila.pdf"}},
         .photo = "work/1.jpg",
         .nameInSheet = "Sıla",
         .expectedText = "Sıla"},
        {.label = "the user has renamed only the release with i",
         .releases = {{.path = "all/a.pdf", .text = "Sıla", .name = "Sıla.pdf"}, dotted},
         .photo = "work/1.jpg",
         .nameInSheet = "Sıla",
         .expectedText = "Sıla"},
        {.label = "the releases are in different folders",
         .releases = {{.path = "anna/a.pdf", .text = "Sıla", .name = "Sıla"},
                      {.path = "berta/b.pdf", .text = "Sila", .name = "Sila"}},
         .photo = "work/1.jpg",
         .nameInSheet = "Sıla",
         .expectedText = "Sıla"},
        {.label = "documents of both are in the photo's folder, and ı is meant",
         .releases = {dotless, dotted},
         .files = documentsOfBoth,
         .photo = "work/1.jpg",
         .nameInSheet = "Sıla",
         .expectedText = "Sıla"},
        {.label = "documents of both are in the photo's folder, and i is meant",
         .releases = {dotless, dotted},
         .files = documentsOfBoth,
         .photo = "work/1.jpg",
         .nameInSheet = "Sila.pdf",
         .expectedText = "Sila"},
        {.label = "another accent is a separate character, as on a Mac",
         .releases = {{.path = "all/a.pdf", .text = "Sıla", .name = u"Sıla O\u0308z.pdf"_qs},
                      {.path = "all/b.pdf", .text = "Sila", .name = u"Sila O\u0308z.pdf"_qs}},
         .photo = "work/1.jpg",
         .nameInSheet = "Sıla Öz",
         .expectedText = "Sıla"},
        {.label = "the release in the photo's folder has the other letter, and is meant all the same",
         .releases = {{.path = "all/Irmak.pdf", .text = "Irmak", .name = "Irmak.pdf"},
                      {.path = "anna/ırmak.pdf", .text = "ırmak", .name = "ırmak.pdf"}},
         .photo = "anna/1.jpg",
         .nameInSheet = "Irmak",
         .expectedText = "ırmak"},
    });
}

TEST_F(NamedReleases, APictureInThePhotosFolderIsANewReleaseUnlessTheSheetDescribesItAsAPhoto) {
    // Photographed releases have the same names as photos. A picture with a row in the metadata sheet is a photo for
    // sale, so the sheet means another picture with this name: a release in the catalogue.
    const SampleRelease photographedRelease{.path = "all/1.jpg", .text = "Anna", .name = "1.jpg"};
    CheckReleasesOfPhotos({
        {.label = "the sheet describes the picture",
         .releases = {photographedRelease},
         .files = {{.path = "work/1.jpg"}},
         .photo = "work/2.jpg",
         .nameInSheet = "1.jpg",
         .expectedText = "Anna",
         .sheetRows = "1,"},
        {.label = "the sheet describes only another picture, and has a row for all files",
         .releases = {photographedRelease},
         .files = {{.path = "work/1.jpg"}},
         .photo = "work/2.jpg",
         .nameInSheet = "1.jpg",
         .expectedProblem = Phrase::ReleaseNotAddedYet,
         .sheetRows = "2,\n*,"},
        {.label = "the sheet describes the video with this name, and not the picture",
         .releases = {photographedRelease},
         .files = {{.path = "work/1.jpg"}},
         .photo = "work/1.mov",
         .nameInSheet = "1.jpg",
         .expectedProblem = Phrase::ReleaseNotAddedYet,
         .sheetRows = "1,"},
        {.label = "a PDF file can't be a photo, even if the sheet has a row with its name",
         .releases = {{.path = "anna/release.pdf", .text = "Anna"}},
         .files = {{.path = "work/release.pdf"}},
         .photo = "work/2.jpg",
         .nameInSheet = "release.pdf",
         .expectedProblem = Phrase::ReleaseNotAddedYet,
         .sheetRows = "release,"},
    });
}

TEST_F(NamedReleases, ACommaInTheListOfReleasesMayBelongToAName) {
    for (const char* name : {"Jane", "Doe, Jane", "Otto"})
        AddRelease({.path = "", .text = "", .name = name});

    const struct {
        const char* cell;
        QStringList releases;
    } cases[] = {
        {.cell = "Doe, Jane", .releases = {"Doe, Jane"}},
        {.cell = "Jane,Otto", .releases = {"Jane", "Otto"}},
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
