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
        QString name = QStringLiteral("release.pdf");
    };

    /// One without a path came from the portal.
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
    const std::vector<Document> bothBeside{{"work/Sila.pdf", "Sila"}, {"work/Sıla.pdf", "Sıla"}};
    const Document sila{"all/a.pdf", "Sıla", "Sıla"}, dotted{"all/b.pdf", "Sila", "Sila"};

    const struct {
        const char* what;
        std::vector<Document> added;
        std::vector<Document> onDisk;
        QString photo;
        QString name;
        QByteArray document;
        Phrase trouble = Phrase::NoText;
        QByteArray linesOfSheet = {};
    } cases[] = {
        {"There is no choice", {anna}, {}, "work/1.jpg", "release.pdf", "Anna"},
        {"It is the same document", {anna, {"b/release.pdf", "Anna"}}, {}, "work/1.jpg", "release", "Anna"},
        {"Hers", {anna, berta}, {}, "anna/1.jpg", "release.pdf", "Anna"},
        {"Either", {anna, berta}, {}, "work/1.jpg", "release.pdf", "", Phrase::ReleaseNameAmbiguous},
        {"Hers has yet to be added", {anna}, {berta}, "berta/1.jpg", "Release", "", Phrase::ReleaseNotAddedYet},
        {"Hers was added from elsewhere",
         {{"all/b.pdf", "Berta", "B"}, anna},
         {berta},
         "berta/1.jpg",
         "release.pdf",
         "Berta"},
        {"And lies in an old archive", {{"all/b.pdf", "Berta", "B"}, anna}, {}, "old/1.jpg", "release.pdf", "Berta"},
        {"Hers has an old name, and isn't in the catalogue",
         {{"all/m.pdf", "Hans", "Müller.pdf"}},
         {},
         "old/1.jpg",
         "Müller",
         "",
         Phrase::ReleaseNotAddedYet},
        {"Hers has an old name, and was added from elsewhere",
         {{"all/m.pdf", "Hans", "Müller.pdf"}, {"all/e.pdf", "Eva", "Eva"}},
         {},
         "old/1.jpg",
         "Müller",
         "Eva"},
        {"Hers has another name by now", {{anna.path, "Anna", "Anna"}, berta}, {}, "anna/1.jpg", "release.pdf", "Anna"},
        {"A photo is no release",
         {{"all/a.pdf", "Anna", "Anna"}},
         {{"work/anna.jpg", ""}},
         "work/anna.jpg",
         "Anna",
         "Anna"},
        {"From the portal", {{"", "Anna", "Anna"}}, {}, "work/1.jpg", "Anna", "Anna"},
        {"Nobody knows where they lay",
         {{"", "", "Anna"}, {"", "", "Anna"}},
         {},
         "work/1.jpg",
         "Anna",
         "",
         Phrase::ReleaseNameAmbiguous},
        {"None", {anna}, {}, "anna/1.jpg", "Otto", "", Phrase::ReleaseNotFound},
        {"A dotless i is another letter", {sila, dotted}, {}, "work/1.jpg", "sıla", "Sıla"},
        {"And so is one with a dot", {dotted, sila}, {}, "work/1.jpg", "Sila", "Sila"},
        {"In a document's name, too",
         {{sila.path, "Sıla", "Sıla.pdf"}, {dotted.path, "Sila", "Sila.pdf"}},
         {},
         "work/1.jpg",
         "Sıla",
         "Sıla"},
        {"Both lie beside, and were added from elsewhere", {sila, dotted}, bothBeside, "work/1.jpg", "Sıla", "Sıla"},
        {"Whatever order the disk gives them in", {sila, dotted}, bothBeside, "work/1.jpg", "Sila.pdf", "Sila"},
        {"Only one of them has been renamed",
         {{sila.path, "Sıla", "Sıla.pdf"}, dotted},
         {},
         "work/1.jpg",
         "Sıla",
         "Sıla"},
        {"What lay beside comes first",
         {{"all/Irmak.pdf", "Irmak", "Irmak.pdf"}, {"anna/ırmak.pdf", "ırmak", "ırmak.pdf"}},
         {},
         "anna/1.jpg",
         "Irmak",
         "ırmak"},
        {"A Mac keeps accents apart",
         {{sila.path, "Sıla", u"Sıla O\u0308z.pdf"_qs}, {dotted.path, "Sila", u"Sila O\u0308z.pdf"_qs}},
         {},
         "work/1.jpg",
         "Sıla Öz",
         "Sıla"},
        {"They lie in folders of their own",
         {{"anna/a.pdf", "Sıla", "Sıla"}, {"berta/b.pdf", "Sila", "Sila"}},
         {},
         "work/1.jpg",
         "Sıla",
         "Sıla"},
        {"A name that goes on is another",
         {{"", "", "Ana M. Sousa"}},
         {},
         "work/1.jpg",
         "Ana M",
         "",
         Phrase::ReleaseNotFound},
        {"Its own name counts", {bia, lopes}, {}, "work/1.jpg", "Bia", "Bia"},
        {"Both lie beside", {bia, lopes}, {}, "all/1.jpg", "Bia", "Bia"},
        {"Nobody has called hers anything", {bia, {"all/bia.pdf", "New", "bia.pdf"}}, {}, "work/1.jpg", "Bia", "Bia"},
        {"Not her document's", {bia, {"berta/bia.pdf", "Lopes", "Bia Lopes"}}, {}, "work/1.jpg", "Bia", "Bia"},
        {"Another one's document lies beside",
         {bia, {"berta/bia.pdf", "Lopes", "Bia Lopes"}},
         {},
         "berta/1.jpg",
         "Bia",
         "",
         Phrase::ReleaseNameAmbiguous},
        {"Both have the name", {bia, {"berta/bia.pdf", "New", "bia.pdf"}}, {}, "berta/1.jpg", "Bia", "New"},
        {"Either has the name",
         {bia, {"berta/bia.pdf", "New", "bia.pdf"}},
         {},
         "work/1.jpg",
         "Bia",
         "",
         Phrase::ReleaseNameAmbiguous},
        {"A file's name from the portal is nobody's",
         {{"", "", "release.pdf"}, {anna.path, "Anna", "Anna"}},
         {},
         "anna/1.jpg",
         "release",
         "Anna"},
        {"A document's name is nobody's",
         {{anna.path, "Anna", "Anna"}, berta},
         {},
         "work/1.jpg",
         "release",
         "",
         Phrase::ReleaseNameAmbiguous},
        {"Another photo is no release",
         {scan},
         {{"work/1.jpg", ""}},
         "work/2.jpg",
         "1.jpg",
         "Scan",
         Phrase::NoText,
         "1,"},
        {"A photographed release",
         {scan},
         {{"work/1.jpg", ""}},
         "work/2.jpg",
         "1.jpg",
         "",
         Phrase::ReleaseNotAddedYet,
         "2,\n*,"},
        {"A PDF is no photo",
         {anna},
         {{"work/release.pdf", ""}},
         "work/2.jpg",
         "release.pdf",
         "",
         Phrase::ReleaseNotAddedYet,
         "release,"},
        {"A clip's line is about no scan",
         {scan},
         {{"work/1.jpg", ""}},
         "work/1.mov",
         "1.jpg",
         "",
         Phrase::ReleaseNotAddedYet,
         "1,"},
    };

    // Its other names are no UTF-8. Some disks give the newest first, and some have an order of their own.
    const std::string old = GetTempPath("old").toStdString();
    std::filesystem::create_directory(old);
    SampleUploads::WriteFile(GetTempPath("old/release.pdf"), "Berta");
    std::ofstream(old + "/M\xFCller.pdf") << "Eva";
    for (int i = 0; i < 20; ++i)
        std::ofstream(old + "/Z\xFCrich " + std::to_string(i));

    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Dbs::Releases().Clear();
        for (const char* folder : {"all", "anna", "berta", "work"}) {
            QDir(GetTempPath(folder)).removeRecursively();
            QDir().mkpath(GetTempPath(folder));
        }
        for (const Document& document : c.added)
            AddRelease(document);
        for (const Document& document : c.onDisk)
            SampleUploads::WriteFile(GetTempPath(document.path), document.text);
        const auto photo = std::make_shared<Asset>();
        photo->SetFileOrigPath(GetTempPath(c.photo));
        SampleUploads::WriteFile(GetTempPath("work/sheet.csv"), "FileName,Title\n" + c.linesOfSheet);
        CSV_MetadataGroup rows;
        WaitFor(rows.ParseFromPaths({GetTempPath("work/sheet.csv")}));
        const QStringList problems = WaitFor(AddNamedReleases(photo, c.name, &rows));
        EXPECT_EQ(problems, c.trouble == Phrase::NoText ? QStringList() : QStringList(Env::rsc(c.trouble, c.name)));
        const auto photoReleases = photo->ReleaseRefs().Releases();
        EXPECT_EQ(photoReleases.size(), c.document.isEmpty() ? 0u : 1u);
        if (!photoReleases.empty() && !photoReleases[0]->FilePath().isEmpty())
            EXPECT_EQ(photoReleases[0]->Data().FileHash, SampleUploads::ComputeDigest(c.document));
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
