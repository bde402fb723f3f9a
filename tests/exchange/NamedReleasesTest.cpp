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
    struct Document {
        QString path;
        QByteArray text;
        /// The name of the release.
        QString name = QStringLiteral("release.pdf");
    };

    /// Adds a release to the catalogue and writes its document to the disk. Without a path, the release has no
    /// document, like one from the portal.
    void AddRelease(const Document& document) {
        const auto release = std::make_shared<Release>();
        release->Change([&](ReleaseFields& f) {
            f.Name = document.name;
            if (document.path.isEmpty())
                return;
            f.FilePath = GetTempPath(document.path);
            f.FileHash = SampleUploads::ComputeDigest(document.text);
            SampleUploads::WriteFile(f.FilePath, document.text);
        });
        Dbs::Releases().AddOrUpdate(release);
    }
};

TEST_F(NamedReleases, APhotoGetsTheReleaseThatItsMetadataSheetNames) {
    const Document anna{"anna/release.pdf", "Anna"}, berta{"berta/release.pdf", "Berta"};
    const Document bia{"all/form.pdf", "Bia", "Bia"}, lopes{"all/bia.pdf", "Lopes", "Bia Lopes"};
    const Document scan{"all/1.jpg", "Scan", "1.jpg"};
    const std::vector<Document> bothInFolder{{"work/Sila.pdf", "Sila"}, {"work/Sıla.pdf", "Sıla"}};
    const Document sila{"all/a.pdf", "Sıla", "Sıla"}, dotted{"all/b.pdf", "Sila", "Sila"};

    const struct {
        const char* label;
        /// The releases in the catalogue. Their documents are also on the disk.
        std::vector<Document> releases;
        /// More files on the disk.
        std::vector<Document> files = {};
        QString photo;
        QString nameInSheet;
        /// The document of the release that the photo should get. Empty if it should get none.
        QByteArray expected = {};
        Phrase problem = Phrase::NoText;
        /// Rows of a metadata sheet in the folder "work".
        QByteArray sheetRows = {};
    } cases[] = {
        {.label = "only one release has the name",
         .releases = {anna},
         .photo = "work/1.jpg",
         .nameInSheet = "release.pdf",
         .expected = "Anna"},
        {.label = "two releases have the same document",
         .releases = {anna, {"b/release.pdf", "Anna"}},
         .photo = "work/1.jpg",
         .nameInSheet = "release",
         .expected = "Anna"},
        {.label = "one of two releases is in the photo's folder",
         .releases = {anna, berta},
         .photo = "anna/1.jpg",
         .nameInSheet = "release.pdf",
         .expected = "Anna"},
        {.label = "two releases are in other folders",
         .releases = {anna, berta},
         .photo = "work/1.jpg",
         .nameInSheet = "release.pdf",
         .problem = Phrase::ReleaseNameAmbiguous},
        {.label = "the document in the photo's folder isn't in the catalogue",
         .releases = {anna},
         .files = {berta},
         .photo = "berta/1.jpg",
         .nameInSheet = "Release",
         .problem = Phrase::ReleaseNotAddedYet},
        {.label = "the document in the photo's folder was added from another folder",
         .releases = {{"all/b.pdf", "Berta", "B"}, anna},
         .files = {berta},
         .photo = "berta/1.jpg",
         .nameInSheet = "release.pdf",
         .expected = "Berta"},
        {.label = "the document was added from another folder, and the photo's folder has file names that aren't UTF-8",
         .releases = {{"all/b.pdf", "Berta", "B"}, anna},
         .photo = "old/1.jpg",
         .nameInSheet = "release.pdf",
         .expected = "Berta"},
        {.label = "the document's name isn't UTF-8, and it isn't in the catalogue",
         .releases = {{"all/m.pdf", "Hans", "Müller.pdf"}},
         .photo = "old/1.jpg",
         .nameInSheet = "Müller",
         .problem = Phrase::ReleaseNotAddedYet},
        {.label = "the document's name isn't UTF-8, and it was added from another folder",
         .releases = {{"all/m.pdf", "Hans", "Müller.pdf"}, {"all/e.pdf", "Eva", "Eva"}},
         .photo = "old/1.jpg",
         .nameInSheet = "Müller",
         .expected = "Eva"},
        {.label = "the user has renamed the release in the photo's folder",
         .releases = {{anna.path, "Anna", "Anna"}, berta},
         .photo = "anna/1.jpg",
         .nameInSheet = "release.pdf",
         .expected = "Anna"},
        {.label = "the photo has the name of a release",
         .releases = {{"all/a.pdf", "Anna", "Anna"}},
         .files = {{"work/anna.jpg", ""}},
         .photo = "work/anna.jpg",
         .nameInSheet = "Anna",
         .expected = "Anna"},
        {.label = "the release comes from the portal",
         .releases = {{"", "Anna", "Anna"}},
         .photo = "work/1.jpg",
         .nameInSheet = "Anna",
         .expected = "Anna"},
        {.label = "two releases from the portal have the name",
         .releases = {{"", "", "Anna"}, {"", "", "Anna"}},
         .photo = "work/1.jpg",
         .nameInSheet = "Anna",
         .problem = Phrase::ReleaseNameAmbiguous},
        {.label = "no release has the name",
         .releases = {anna},
         .photo = "anna/1.jpg",
         .nameInSheet = "Otto",
         .problem = Phrase::ReleaseNotFound},
        {.label = "the Turkish ı is meant, and not i",
         .releases = {sila, dotted},
         .photo = "work/1.jpg",
         .nameInSheet = "sıla",
         .expected = "Sıla"},
        {.label = "i is meant, and not the Turkish ı",
         .releases = {dotted, sila},
         .photo = "work/1.jpg",
         .nameInSheet = "Sila",
         .expected = "Sila"},
        {.label = "the names with ı and i are those of documents",
         .releases = {{sila.path, "Sıla", "Sıla.pdf"}, {dotted.path, "Sila", "Sila.pdf"}},
         .photo = "work/1.jpg",
         .nameInSheet = "Sıla",
         .expected = "Sıla"},
        {.label = "documents with ı and i are in the photo's folder, and ı is meant",
         .releases = {sila, dotted},
         .files = bothInFolder,
         .photo = "work/1.jpg",
         .nameInSheet = "Sıla",
         .expected = "Sıla"},
        {.label = "documents with ı and i are in the photo's folder, and i is meant",
         .releases = {sila, dotted},
         .files = bothInFolder,
         .photo = "work/1.jpg",
         .nameInSheet = "Sila.pdf",
         .expected = "Sila"},
        {.label = "the user has renamed only the release with i",
         .releases = {{sila.path, "Sıla", "Sıla.pdf"}, dotted},
         .photo = "work/1.jpg",
         .nameInSheet = "Sıla",
         .expected = "Sıla"},
        {.label = "the photo's folder counts more than the spelling",
         .releases = {{"all/Irmak.pdf", "Irmak", "Irmak.pdf"}, {"anna/ırmak.pdf", "ırmak", "ırmak.pdf"}},
         .photo = "anna/1.jpg",
         .nameInSheet = "Irmak",
         .expected = "ırmak"},
        {.label = "accents are separate characters, as on a Mac",
         .releases = {{sila.path, "Sıla", u"Sıla O\u0308z.pdf"_qs}, {dotted.path, "Sila", u"Sila O\u0308z.pdf"_qs}},
         .photo = "work/1.jpg",
         .nameInSheet = "Sıla Öz",
         .expected = "Sıla"},
        {.label = "releases with ı and i are in different folders",
         .releases = {{"anna/a.pdf", "Sıla", "Sıla"}, {"berta/b.pdf", "Sila", "Sila"}},
         .photo = "work/1.jpg",
         .nameInSheet = "Sıla",
         .expected = "Sıla"},
        {.label = "the name is only the beginning of a release's name",
         .releases = {{"", "", "Ana M. Sousa"}},
         .photo = "work/1.jpg",
         .nameInSheet = "Ana M",
         .problem = Phrase::ReleaseNotFound},
        {.label = "one release has the name, and another one's document",
         .releases = {bia, lopes},
         .photo = "work/1.jpg",
         .nameInSheet = "Bia",
         .expected = "Bia"},
        {.label = "one release has the name, and another one's document, and both documents are in the photo's folder",
         .releases = {bia, lopes},
         .photo = "all/1.jpg",
         .nameInSheet = "Bia",
         .expected = "Bia"},
        {.label = "a new release still has the name of its document",
         .releases = {bia, {"all/bia.pdf", "New", "bia.pdf"}},
         .photo = "work/1.jpg",
         .nameInSheet = "Bia",
         .expected = "Bia"},
        {.label = "another release's document has the name, and is in another folder",
         .releases = {bia, {"berta/bia.pdf", "Lopes", "Bia Lopes"}},
         .photo = "work/1.jpg",
         .nameInSheet = "Bia",
         .expected = "Bia"},
        {.label = "another release's document has the name, and is in the photo's folder",
         .releases = {bia, {"berta/bia.pdf", "Lopes", "Bia Lopes"}},
         .photo = "berta/1.jpg",
         .nameInSheet = "Bia",
         .problem = Phrase::ReleaseNameAmbiguous},
        {.label = "the release in the photo's folder still has the name of its document",
         .releases = {bia, {"berta/bia.pdf", "New", "bia.pdf"}},
         .photo = "berta/1.jpg",
         .nameInSheet = "Bia",
         .expected = "New"},
        {.label = "a release in another folder still has the name of its document",
         .releases = {bia, {"berta/bia.pdf", "New", "bia.pdf"}},
         .photo = "work/1.jpg",
         .nameInSheet = "Bia",
         .problem = Phrase::ReleaseNameAmbiguous},
        {.label = "a release from the portal has the name of the document in the photo's folder",
         .releases = {{"", "", "release.pdf"}, {anna.path, "Anna", "Anna"}},
         .photo = "anna/1.jpg",
         .nameInSheet = "release",
         .expected = "Anna"},
        {.label = "the documents of two releases have the name, and one release was renamed",
         .releases = {{anna.path, "Anna", "Anna"}, berta},
         .photo = "work/1.jpg",
         .nameInSheet = "release",
         .problem = Phrase::ReleaseNameAmbiguous},
        {.label = "another photo has the name of a release, and a row in the sheet",
         .releases = {scan},
         .files = {{"work/1.jpg", ""}},
         .photo = "work/2.jpg",
         .nameInSheet = "1.jpg",
         .expected = "Scan",
         .sheetRows = "1,"},
        {.label = "a picture without a row in the sheet is a new release",
         .releases = {scan},
         .files = {{"work/1.jpg", ""}},
         .photo = "work/2.jpg",
         .nameInSheet = "1.jpg",
         .problem = Phrase::ReleaseNotAddedYet,
         .sheetRows = "2,\n*,"},
        {.label = "a PDF file is a new release, even with a row in the sheet",
         .releases = {anna},
         .files = {{"work/release.pdf", ""}},
         .photo = "work/2.jpg",
         .nameInSheet = "release.pdf",
         .problem = Phrase::ReleaseNotAddedYet,
         .sheetRows = "release,"},
        {.label = "a picture is a new release, because the row describes the video",
         .releases = {scan},
         .files = {{"work/1.jpg", ""}},
         .photo = "work/1.mov",
         .nameInSheet = "1.jpg",
         .problem = Phrase::ReleaseNotAddedYet,
         .sheetRows = "1,"},
    };

    // The folder "old" also has files whose names aren't UTF-8. There are many of them, so that the disk lists some of
    // them before the document.
    const std::string old = GetTempPath("old").toStdString();
    std::filesystem::create_directory(old);
    SampleUploads::WriteFile(GetTempPath("old/release.pdf"), "Berta");
    std::ofstream(old + "/M\xFCller.pdf") << "Eva";
    for (int i = 0; i < 20; ++i)
        std::ofstream(old + "/Z\xFCrich " + std::to_string(i));

    for (const auto& c : cases) {
        SCOPED_TRACE(c.label);
        Dbs::Releases().Clear();
        for (const char* folder : {"all", "anna", "berta", "work"}) {
            QDir(GetTempPath(folder)).removeRecursively();
            QDir().mkpath(GetTempPath(folder));
        }
        for (const Document& document : c.releases)
            AddRelease(document);
        for (const Document& document : c.files)
            SampleUploads::WriteFile(GetTempPath(document.path), document.text);
        const auto photo = std::make_shared<Asset>();
        photo->SetFileOrigPath(GetTempPath(c.photo));
        SampleUploads::WriteFile(GetTempPath("work/sheet.csv"), "FileName,Title\n" + c.sheetRows);
        CSV_MetadataGroup sheets;
        WaitFor(sheets.ParseFromPaths({GetTempPath("work/sheet.csv")}));
        const QStringList problems = WaitFor(AddNamedReleases(photo, c.nameInSheet, &sheets));
        EXPECT_EQ(problems,
                  c.problem == Phrase::NoText ? QStringList() : QStringList(Env::rsc(c.problem, c.nameInSheet)));
        const auto photoReleases = photo->ReleaseRefs().Releases();
        EXPECT_EQ(photoReleases.size(), c.expected.isEmpty() ? 0u : 1u);
        if (!photoReleases.empty() && !photoReleases[0]->FilePath().isEmpty())
            EXPECT_EQ(photoReleases[0]->Data().FileHash, SampleUploads::ComputeDigest(c.expected));
    }
    std::filesystem::remove_all(old);
}

TEST_F(NamedReleases, ReleaseNamesMayContainCommas) {
    for (const char* name : {"Jane", "Doe, Jane", "Otto"})
        AddRelease({"", "", name});
    const std::pair<const char*, QStringList> cases[] = {
        {"Doe, Jane", {"Doe, Jane"}},
        {"Otto, Doe, Jane, ,Jane, JANE", {"Otto", "Doe, Jane", "Jane"}},
        {"Jane,Otto", {"Jane", "Otto"}},
    };
    const CSV_MetadataGroup none;
    for (const auto& [names, expected] : cases) {
        const auto photo = std::make_shared<Asset>();
        EXPECT_EQ(WaitFor(AddNamedReleases(photo, names, &none)), QStringList());
        QStringList found;
        for (const auto& release : photo->ReleaseRefs().Releases())
            found << release->Name();
        EXPECT_EQ(found, expected);
    }
}

} // namespace

} // namespace Velmora
