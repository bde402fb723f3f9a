#include "exchange/CSV_Metadata.h"

#include "catalogue/Refs.h"
#include "runtime/AppEvent.h"
#include "support/TestWorld.h"

#include <QDir>
#include <QFile>

namespace Velmora {

namespace {

class MetadataCSV : public TestWorld {
protected:
    QString WriteSheet(const QString& name, const QByteArray& text) {
        QFile file(GetTempPath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
        return file.fileName();
    }

    /// Returns a row of a sheet with these columns.
    static CSV_Metadata MakeRow(const QString& header, const QString& line) {
        return {std::make_shared<CSV_MetadataHeader>(header), line};
    }
};

TEST_F(MetadataCSV, AMediaFileGetsTheRowWithItsNameOrTheRowForAllFiles) {
    const QStringList paths = {
        GetTempPath("beach.jpg"),
        WriteSheet("a.csv", "FileName,Title\r\n*,Any\r\nC:\\photos\\Beach.tif,Sea\r\n\r\nbeach.jpg,Again\r\nnothing "
                            "here\r\nCaf\xC3\xA9,Terrace"),
        WriteSheet("B.CSV", "\xEF\xBB\xBF\"Title\";\"FileName\"\rD\xC3\xBCne, hoch;dune\rShadowed;beach"),
    };
    CSV_MetadataGroup group;
    EXPECT_EQ(WaitFor(group.ParseFromPaths(paths)), "Metadata files read: 2, rows: 6");
    const auto title = [&](const QString& path) { return group.GetForFilePath(path)->Title(); };
    EXPECT_EQ(title("/else/BEACH.jpg"), "Again") << "a row with another extension was used";
    EXPECT_EQ(title("dune.mov"), "Düne, hoch");
    EXPECT_EQ(title(u"Cafe\u0301.jpg"_qs), "Terrace")
        << "a name whose accent is a separate character, as on a Mac, wasn't found";
    EXPECT_EQ(title("other.jpg"), "Any");

    EXPECT_EQ(WaitFor(group.ParseFromPaths({GetTempPath("beach.jpg")})), "");
    EXPECT_EQ(group.GetForFilePath("beach.jpg"), nullptr);
}

TEST_F(MetadataCSV, AMediaFileGetsTheRowWithTheMostSimilarName) {
    constexpr int NoRow = -1;

    const struct {
        /// The file names in the sheet.
        QStringList rows;
        QString file;
        int expectedRow;
        /// The EPS file to which the picture belongs.
        QString vectorFile = {};
    } cases[] = {
        // A photo and a video with the same name are different assets.
        {.rows = {"Beach.jpg", "Beach.mov"}, .file = "Beach.mov", .expectedRow = 1},
        {.rows = {"Beach.jpg"}, .file = "Beach.mov", .expectedRow = NoRow},
        {.rows = {"Beach.jpg", "Beach.mp4"}, .file = "Beach.mov", .expectedRow = 1},
        // A row with another extension or without one may mean any file with this name.
        {.rows = {"Beach.nef"}, .file = "Beach.mov", .expectedRow = 0},
        {.rows = {"Beach"}, .file = "Beach.mov", .expectedRow = 0},
        // "2" in "Beach 1.2" is not an extension.
        {.rows = {"Beach 1.2", "Beach 1"}, .file = "Beach 1.jpg", .expectedRow = 1},
        {.rows = {"Beach 1.2", "Beach 1"}, .file = "Beach 1.2.jpg", .expectedRow = 0},
        {.rows = {"Beach 1.2"}, .file = "Beach 1.jpg", .expectedRow = NoRow},
        // The exact spelling counts more than the order of the rows.
        {.rows = {"Beach.JPG", "beach.jpg"}, .file = "beach.jpg", .expectedRow = 1},
        {.rows = {"Beach", "beach"}, .file = "beach.jpg", .expectedRow = 1},
        {.rows = {"BEACH.TIF"}, .file = "beach.jpg", .expectedRow = 0},
        // The name of an illustration's EPS file counts more than that of its picture.
        {.rows = {"Beach.jpg", "Beach.eps"}, .file = "Beach.jpg", .expectedRow = 1, .vectorFile = "Beach.eps"},
        {.rows = {"Beach.tif", "Beach.jpg"}, .file = "Beach.jpg", .expectedRow = 1, .vectorFile = "Beach.eps"},
        // "*" stands for all files.
        {.rows = {"", "*", "Dune.jpg"}, .file = "Beach.jpg", .expectedRow = 1},
        // The Turkish "ı" is another letter than "i", unless no other row matches.
        {.rows = {"kır.jpg", "kir.jpg"}, .file = "kir.jpg", .expectedRow = 1},
        {.rows = {"kir.jpg", "kır.jpg"}, .file = "kır.jpg", .expectedRow = 1},
        {.rows = {"kır", "kir"}, .file = "kir.jpg", .expectedRow = 1},
        {.rows = {"KIR.JPG"}, .file = "kır.jpg", .expectedRow = 0},
        {.rows = {"kır.jpg", "kir.jpg"}, .file = "kir.JPG", .expectedRow = 1},
        {.rows = {"kir.jpg", "kır.jpg"}, .file = "Kır.jpg", .expectedRow = 1},
        {.rows = {"kır.jpg", "kir.jpg"}, .file = "KİR.JPG", .expectedRow = 1},
        {.rows = {"izmir.jpg", "İzmir.eps"}, .file = "İzmir.jpg", .expectedRow = 0},
    };

    for (const auto& [rows, file, expectedRow, vectorFile] : cases) {
        SCOPED_TRACE((rows.join('|') + " for " + file).toStdString());
        QByteArray text = "FileName,Title";
        for (qsizetype i = 0; i < rows.size(); ++i)
            text += '\n' + rows[i].toUtf8() + ',' + QByteArray::number(i);
        CSV_MetadataGroup group;
        WaitFor(group.ParseFromPaths({WriteSheet("a.csv", text)}));
        const CSV_Metadata* found = group.GetForFilePath("/photos/" + file, vectorFile);
        EXPECT_EQ(found ? found->Title().toInt() : NoRow, expectedRow);
        EXPECT_EQ(group.FindUnrelatedSheets({file}).isEmpty(), expectedRow != NoRow);
    }
}

TEST_F(MetadataCSV, ASheetInTheMediaFilesFolderIsUsedBeforeOtherSheets) {
    ASSERT_TRUE(QDir(GetTempPath()).mkpath("anna") && QDir(GetTempPath()).mkpath("berta")
                && QDir(GetTempPath()).mkpath("dora"));
    CSV_MetadataGroup group;
    WaitFor(group.ParseFromPaths({WriteSheet("anna/img.csv", "FileName,Title\n1.jpg,Anna\n2.jpg,Anna 2\n*,Anna too"),
                                  WriteSheet("berta/img.csv", "FileName,Title\n*,Berta too\n1,Berta"),
                                  WriteSheet("all.csv", "FileName,Title\n3.jpg,Third"),
                                  WriteSheet("dora/img.csv", "FileName,Title\n1.jpg,Dora")}));
    const auto title = [&](const char* path) { return group.GetForFilePath(GetTempPath(path))->Title(); };
    EXPECT_EQ(title("anna/1.jpg"), "Anna");
    EXPECT_EQ(title("berta/1.jpg"), "Berta");
    EXPECT_EQ(title("berta/3.jpg"), "Berta too") << "the sheet of another folder was used";
    EXPECT_EQ(title("carla/3.jpg"), "Third");
    EXPECT_EQ(title("berta/4.jpg"), "Berta too");
    EXPECT_EQ(title("carla/1.jpg"), "Anna");
    EXPECT_FALSE(group.GetForFilePath(GetTempPath("dora/3.jpg"))) << "the sheet of another folder was used";
}

TEST_F(MetadataCSV, UnreadableSheetsAreReportedAndTheOthersAreStillRead) {
    const QString result = [&] {
        CSV_MetadataGroup group;
        const QString messages =
            WaitFor(group.ParseFromPaths({WriteSheet("empty.csv", ""), WriteSheet("names.csv", "Name,Title\na,b"),
                                          GetTempPath("gone.csv"), WriteSheet("good.csv", "FileName,City\na,Rome")}));
        EXPECT_EQ(group.GetForFilePath("a.jpg")->City(), "Rome");
        return messages;
    }();
    // The first line is about the sheets that were read. Each of the others is about a sheet that wasn't.
    EXPECT_EQ(result.split('\n').size(), 4) << result.toStdString();
    EXPECT_TRUE(result.startsWith("Metadata files read: 1, rows: 1\nempty.csv: ")) << result.toStdString();
    EXPECT_EQ(CountEvents(AppEvent::MetadataHeaderUnreadable), 2);
    EXPECT_EQ(CountEvents(AppEvent::MetadataColumnMissing), 1);
}

TEST_F(MetadataCSV, ARowWithTooManyCellsIsReportedAndIgnored) {
    CSV_MetadataGroup group;
    const QString messages = WaitFor(group.ParseFromPaths({WriteSheet("a.csv", "Title,City,FileName\n"
                                                                               "\"Sun\nset\",Rome,sun.jpg,,\n"
                                                                               "\n"
                                                                               "Sea, wide,Oslo,sea.jpg\n"
                                                                               "Dune,Oslo,dune.jpg,dune.jpg\n"
                                                                               "Ship,Oslo,Oslo.jpg\n"
                                                                               "Any,,*\n")}));
    EXPECT_EQ(messages, "Metadata files read: 1, rows: 3\na.csv: Line 4, 5 of the file could not be read.");
    EXPECT_EQ(group.GetForFilePath("sun.jpg")->City(), "Rome");
    EXPECT_EQ(group.GetForFilePath("Oslo.jpg")->Title(), "Ship") << "the malformed row was used";
    EXPECT_FALSE(group.GetForFilePath("dune.jpg")) << "the row for all files was used instead of the malformed one";
    EXPECT_EQ(group.FindUnrelatedSheets({"dune.jpg"}), QStringList());

    const QByteArray malformedRows = "FileName;Title\n" + QByteArray("a;b;c\n").repeated(500);
    EXPECT_TRUE(WaitFor(group.ParseFromPaths({WriteSheet("a.csv", malformedRows)}))
                    .endsWith("Line 2, 3, 4, 5, 6, 7, 8, 9, … of the file could not be read."));
}

TEST_F(MetadataCSV, AQuotedCellMayContainLineBreaks) {
    const struct {
        const char* label;
        QByteArray sheet;
        QString title;
    } cases[] = {
        {"no blanks", "FileName,Title,City\na.jpg,\"Two\nlines\",Bergen", "Two\nlines"},
        {"blanks around the quotes", "FileName,Title,City\r\na.jpg, \"Two\r\nlines\" , Bergen", "Two\nlines"},
        {"semicolons", "FileName;Title;City\na.jpg; \"Two, or\nthree\"; Bergen", "Two, or\nthree"},
        {"a column's name, too", "FileName,\"Notes;\nold\", Title,City\na.jpg,, Two,Bergen", "Two"},
        {"quotes behind another separator", "FileName,Title,City\na.jpg,5;\"6,Bergen\nb.jpg,7\",Oslo", "5;\"6"},
        {"an empty last cell", "Title,City,FileName,Rank\nTwo,Bergen,a.jpg,\n\"b\",Oslo,b.jpg,", "Two"},
    };

    for (const auto& c : cases) {
        SCOPED_TRACE(c.label);
        CSV_MetadataGroup group;
        WaitFor(group.ParseFromPaths({WriteSheet("a.csv", c.sheet)}));
        const CSV_Metadata* row = group.GetForFilePath("a.jpg");
        ASSERT_TRUE(row);
        EXPECT_EQ(row->Title(), c.title);
        EXPECT_EQ(row->City(), "Bergen");
    }
}

TEST_F(MetadataCSV, ReportsToTheBackendMaskTheTextsOfASheet) {
    QStringList reports;
    const Connection onReport =
        VL::Reported.connect([&](AppEvent, auto&&, const QString& content) { reports << content; });
    CSV_MetadataGroup group;
    WaitFor(group.ParseFromPaths({WriteSheet("a.csv", "FileName,Title,City\na.jpg,\"Zoë, 31\",Reykjavík\n"),
                                  WriteSheet("without header.csv", "Anna Berg;1990-05-31\n")}));
    EXPECT_EQ(reports, (QStringList{R"([1,"FileName,Title,City","x.xxx,\"xxx, 00\",xxxxxxxxx"])",
                                    "FileName is missing in xxxx xxxx;0000-00-00"}));
}

TEST_F(MetadataCSV, ACellMayContainMillionsOfCharacters) {
    CSV_MetadataGroup group;
    const QByteArray text = "FileName,Description,City\na,,Rome\nb,\"" + QByteArray(2'000'000, 'x') + "\",Oslo";
    EXPECT_EQ(WaitFor(group.ParseFromPaths({WriteSheet("long.csv", text)})), "Metadata files read: 1, rows: 2");
    EXPECT_EQ(group.GetForFilePath("b.jpg")->City(), "Oslo");
}

TEST_F(MetadataCSV, ARowIsSplitIntoCells) {
    const struct {
        QString line;
        QStringList cells;
    } lines[] = {
        {R"(a, b ," c, d ")", {"a", "b", "c, d"}},
        {R"(,,"")", {"", "", ""}},
        {R"(12" lens,one)", {R"(12" lens)", "one", ""}},
        {R"("say ""hi"", then go",x,y,z)", {R"(say "hi", then go)", "x", "y"}},
        {R"("Ship ""Ada""","""",)", {R"(Ship "Ada")", R"(")", ""}},
        {R"("open, end)", {"open", "end", ""}},
    };

    const auto cells = [](const CSV_Metadata& row) {
        return QStringList({row.FileName(), row.City(), row.Keywords()});
    };
    for (const auto& [line, expected] : lines) {
        EXPECT_EQ(cells(MakeRow("FileName,City,Keywords", line)), expected) << line.toStdString();
        const QString other = QString(line).replace(',', ';');
        EXPECT_EQ(cells(MakeRow("FileName;City;Keywords", other)), QStringList(expected).replaceInStrings(",", ";"))
            << other.toStdString();
    }
    EXPECT_EQ(cells(MakeRow("FileName;City;Keywords", R"("a, b"; c|d;)")), QStringList({"a, b", "c,d", ""}));
}

TEST_F(MetadataCSV, CellsAreConvertedToTheValuesOfTheirFields) {
    const auto row =
        MakeRow("ReadyForSale,ExclusiveCoverage,ExclusiveToQuarrin,Country,Color,PreferredLicenseModel,LicenseModel",
                "TRUE,no,,texas,COLOR,,Rights-ready");
    EXPECT_EQ(row.ReadyForSale(), true);
    EXPECT_EQ(row.ExclusiveCoverage(), false);
    EXPECT_EQ(row.ExclusiveToQuarrin(), std::nullopt);
    EXPECT_EQ(row.Country(), Refs::UnitedStates());
    EXPECT_EQ(row.Color(), 2);
    EXPECT_EQ(row.PreferredLicenseModel(), "Rights-ready");
    EXPECT_THROW(MakeRow("Color", "blue").Color(), Exception);

    const std::pair<const char*, bool> timecodes[] = {{"", true},      {"0:0:5", true},      {"00:00:05:12", true},
                                                      {"5:12", false}, {"1:2:3:4:5", false}, {"0:0:x", false}};
    for (const auto& [text, isValid] : timecodes) {
        if (isValid)
            EXPECT_EQ(MakeRow("PosterTimecode", text).PosterTimecode(), text);
        else
            EXPECT_THROW(MakeRow("PosterTimecode", text).PosterTimecode(), Exception) << text;
    }

    const std::pair<const char*, std::optional<DateTime>> dates[] = {{"2021-07-31 14:05", DateTime(2021, 7, 31)},
                                                                     {"7/31/2021", DateTime(2021, 7, 31)},
                                                                     {"7/3/00", DateTime(2000, 7, 3)},
                                                                     {"3.7.2021", DateTime(2021, 7, 3)},
                                                                     {"2021/07/03", DateTime(2021, 7, 3)},
                                                                     {"", {}}};
    for (const auto& [text, date] : dates)
        EXPECT_EQ(MakeRow("CreatedDate", text).CreatedDate(), date) << text;
    for (const char* text : {"2021-13-01", "7.31.2021", "31-07-2021", "03-06-20", "7/31/", "31/7/2021"})
        EXPECT_THROW(MakeRow("CreatedDate", text).CreatedDate(), Exception) << text;
}

TEST_F(MetadataCSV, OneClearDateDecidesWhetherTheDayComesFirstInAllRows) {
    const auto readDate = [&](const char* otherDate, const std::optional<DateTime>& photoDate = {}) {
        CSV_MetadataGroup group;
        WaitFor(group.ParseFromPaths(
            {WriteSheet("a.csv", QByteArray("FileName,CreatedDate\na,03/06/2020\nb,") + otherDate)}));
        return group.GetForFilePath("a.jpg")->CreatedDate(photoDate);
    };
    const DateTime march(2020, 3, 6), june(2020, 6, 3), juneNoon(2020, 6, 3, 12, 0, 0);
    EXPECT_EQ(readDate("13/06/2020"), june);
    EXPECT_EQ(readDate("06/13/2020"), march);
    EXPECT_EQ(readDate(""), march);
    EXPECT_EQ(readDate("", juneNoon), juneNoon) << "the date of the photo was ignored";
    EXPECT_EQ(readDate("", DateTime(2020, 6, 4)), march);
}

TEST_F(MetadataCSV, ColumnNamesMayContainTheOtherSeparator) {
    const std::pair<const char*, const char*> sheets[] = {
        {R"(FileName,"Notes, internal; old",Title)", "a,b;c,Sea"},
        {R"("Notes, internal";Title;FileName)", "a, b;Sea;c"},
        {"FileName,Notes; internal,Title", "a,b;c,Sea"},
        {"Notes, internal;FileName;Title", "a, b;c;Sea"},
    };
    for (const auto& [header, line] : sheets)
        EXPECT_EQ(MakeRow(header, line).Title(), "Sea") << header;
}

} // namespace

} // namespace Velmora
