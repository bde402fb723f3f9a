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

    CSV_MetadataGroup ReadSheet(const QByteArray& text) {
        CSV_MetadataGroup sheets;
        WaitFor(sheets.ParseFromPaths({WriteSheet("sheet.csv", text)}));
        return sheets;
    }

    /// Returns the title in the row for this media file.
    static QString GetTitle(const CSV_MetadataGroup& sheets, const QString& file) {
        const CSV_Metadata* row = sheets.GetForFilePath(file);
        return row ? row->Title() : "no row";
    }

    /// A metadata sheet and a media file that looks for its row.
    struct RowSearch {
        /// The file names in the rows of the sheet.
        QStringList rows;
        QString file;
        /// If the media file is the JPEG file of an illustration, this is the illustration's EPS file.
        QString vectorFile = {};
        /// The file name in the row that the media file should get. Empty if it should get none.
        QString expectedRow;
    };

    /// Checks that each media file gets the expected row. If it gets none, the user must learn that the sheet doesn't
    /// belong to this file.
    void CheckFoundRows(const std::vector<RowSearch>& searches) {
        for (const auto& [rows, file, vectorFile, expectedRow] : searches) {
            SCOPED_TRACE((rows.join('|') + " for " + file).toStdString());
            const auto sheet = ReadSheet("FileName,Title\n" + rows.join(",\n").toUtf8() + ',');
            const CSV_Metadata* found = sheet.GetForFilePath("/photos/" + file, vectorFile);
            EXPECT_EQ(found ? found->FileName() : QString(), expectedRow);
            EXPECT_EQ(sheet.FindUnrelatedSheets({file}).isEmpty(), !expectedRow.isEmpty())
                << "a sheet is unrelated if it has no row for the file";
        }
    }

    /// Returns a row of a sheet with these columns.
    static CSV_Metadata MakeRow(const QString& header, const QString& line) {
        return {std::make_shared<CSV_MetadataHeader>(header), line};
    }
};

TEST_F(MetadataCSV, AMediaFileGetsTheRowWithItsNameOrTheRowForAllFiles) {
    // A row with the name "*" is for all files that have no row of their own.
    const auto sheet = ReadSheet("FileName,Title\n*,Any\nC:\\photos\\Beach.tif,Sea\n\nbeach.jpg,The beach");
    EXPECT_EQ(GetTitle(sheet, "/photos/BEACH.jpg"), "The beach") << "a row with another extension was used";
    EXPECT_EQ(GetTitle(sheet, "dune.jpg"), "Any");
}

TEST_F(MetadataCSV, SheetsMayDifferInSeparatorsLineBreaksAndEncoding) {
    const QStringList paths = {
        WriteSheet("windows.csv", "FileName,Title\r\nCaf\xC3\xA9,Terrace\r\nno row"),
        // The first three bytes mark the encoding UTF-8.
        WriteSheet("MAC.CSV", "\xEF\xBB\xBF\"Title\";\"FileName\"\rD\xC3\xBCne, hoch;dune"),
    };
    CSV_MetadataGroup sheets;
    EXPECT_EQ(WaitFor(sheets.ParseFromPaths(paths)), "Metadata files read: 2, rows: 2");
    EXPECT_EQ(GetTitle(sheets, "dune.mov"), "Düne, hoch");
    // On a Mac, an accent in a file name is a separate character.
    EXPECT_EQ(GetTitle(sheets, u"Cafe\u0301.jpg"_qs), "Terrace");
}

TEST_F(MetadataCSV, WithoutASheetAMediaFileHasNoRow) {
    auto sheets = ReadSheet("FileName,Title\nbeach.jpg,The beach");
    // The next import contains only a photo, and no sheet.
    EXPECT_EQ(WaitFor(sheets.ParseFromPaths({GetTempPath("beach.jpg")})), "")
        << "the user gets a message about a sheet";
    EXPECT_EQ(GetTitle(sheets, "beach.jpg"), "no row") << "the sheet of an earlier import is still used";
}

TEST_F(MetadataCSV, AMediaFileGetsTheRowWithTheMostSimilarName) {
    // The row with the whole file name is best, then one with the name without its extension, and then one with
    // another extension. Upper and lower case only matter if two rows are equally good otherwise.
    CheckFoundRows({
        {.rows = {"Beach", "beach.jpg"}, .file = "Beach.jpg", .expectedRow = "beach.jpg"},
        {.rows = {"Beach.tif", "beach"}, .file = "Beach.jpg", .expectedRow = "beach"},
        {.rows = {"BEACH.TIF"}, .file = "beach.jpg", .expectedRow = "BEACH.TIF"},
        {.rows = {"Beach.JPG", "beach.jpg"}, .file = "beach.jpg", .expectedRow = "beach.jpg"},
        {.rows = {"Beach", "beach"}, .file = "beach.jpg", .expectedRow = "beach"},
        // A row with the name "*" is for all files that have no row of their own.
        {.rows = {"", "*", "Dune.jpg"}, .file = "Beach.jpg", .expectedRow = "*"},
    });
}

TEST_F(MetadataCSV, ANumberBehindAPointInAFileNameIsNoExtension) {
    // "Beach 1.2" is another picture than "Beach 1".
    CheckFoundRows({
        {.rows = {"Beach 1.2", "Beach 1"}, .file = "Beach 1.jpg", .expectedRow = "Beach 1"},
        {.rows = {"Beach 1.2", "Beach 1"}, .file = "Beach 1.2.jpg", .expectedRow = "Beach 1.2"},
        {.rows = {"Beach 1.2"}, .file = "Beach 1.jpg", .expectedRow = ""},
    });
}

TEST_F(MetadataCSV, AVideoDoesNotGetTheRowOfAPhotoWithTheSameName) {
    CheckFoundRows({
        {.rows = {"Beach.jpg", "Beach.mov"}, .file = "Beach.mov", .expectedRow = "Beach.mov"},
        {.rows = {"Beach.jpg"}, .file = "Beach.mov", .expectedRow = ""},
        {.rows = {"Beach.jpg", "Beach.mp4"}, .file = "Beach.mov", .expectedRow = "Beach.mp4"},
        // These rows may mean a video: one has an extension that the program doesn't know, and the other has none.
        {.rows = {"Beach.nef"}, .file = "Beach.mov", .expectedRow = "Beach.nef"},
        {.rows = {"Beach"}, .file = "Beach.mov", .expectedRow = "Beach"},
    });
}

TEST_F(MetadataCSV, AnIllustrationGetsTheRowOfItsEPSFileRatherThanThatOfItsJpegFile) {
    CheckFoundRows({
        {.rows = {"Beach.jpg", "Beach.eps"},
         .file = "Beach.jpg",
         .vectorFile = "Beach.eps",
         .expectedRow = "Beach.eps"},
        // This sheet has no row for the EPS file. So the illustration gets the row of its JPEG file, and not the first
        // row, which has the same name with another extension.
        {.rows = {"Beach.tif", "Beach.jpg"},
         .file = "Beach.jpg",
         .vectorFile = "Beach.eps",
         .expectedRow = "Beach.jpg"},
    });
}

TEST_F(MetadataCSV, TheTurkishDotlessIIsAnotherLetterThanIUnlessNoOtherRowMatches) {
    // A media file gets the row with its name. These two rows are about different files.
    CheckFoundRows({
        {.rows = {"kır.jpg", "kir.jpg"}, .file = "kir.jpg", .expectedRow = "kir.jpg"},
        {.rows = {"kir.jpg", "kır.jpg"}, .file = "kır.jpg", .expectedRow = "kır.jpg"},
        {.rows = {"kır", "kir"}, .file = "kir.jpg", .expectedRow = "kir"},
        // If the name has another case in the row, the letters still count. The capital letter of "i" is "İ" in
        // Turkish.
        {.rows = {"kır.jpg", "kir.jpg"}, .file = "kir.JPG", .expectedRow = "kir.jpg"},
        {.rows = {"kir.jpg", "kır.jpg"}, .file = "Kır.jpg", .expectedRow = "kır.jpg"},
        {.rows = {"kır.jpg", "kir.jpg"}, .file = "KİR.JPG", .expectedRow = "kir.jpg"},
        // The whole name, with another case, is better than the same case with another extension.
        {.rows = {"izmir.jpg", "İzmir.eps"}, .file = "İzmir.jpg", .expectedRow = "izmir.jpg"},
        // This row has the capital letter "I", which belongs to "i" in most languages. But no other row matches.
        {.rows = {"KIR.JPG"}, .file = "kır.jpg", .expectedRow = "KIR.JPG"},
    });
}

TEST_F(MetadataCSV, IfAFolderHasASheetOnlyThisSheetDescribesItsFiles) {
    // Cameras use the same file names in each folder, so the sheet of another folder is probably about other files. The
    // titles say to which row they belong.
    for (const char* folder : {"anna", "berta", "carla"})
        ASSERT_TRUE(QDir(GetTempPath()).mkpath(folder));
    CSV_MetadataGroup sheets;
    WaitFor(sheets.ParseFromPaths(
        {WriteSheet("anna/img.csv", "FileName,Title\n1.jpg,Anna's row for 1.jpg\n*,Anna's row for all files"),
         WriteSheet("berta/img.csv", "FileName,Title\n*,Berta's row for all files\n1,Berta's row for 1"),
         WriteSheet("carla/img.csv", "FileName,Title\n1.jpg,Carla's row for 1.jpg"),
         WriteSheet("common.csv", "FileName,Title\n3.jpg,common row for 3.jpg")}));

    const struct {
        const char* file;
        const char* title;
    } cases[] = {
        {.file = "anna/1.jpg", .title = "Anna's row for 1.jpg"},
        {.file = "berta/1.jpg", .title = "Berta's row for 1"},
        {.file = "berta/3.jpg", .title = "Berta's row for all files"},
        {.file = "carla/3.jpg", .title = "no row"},
        // This folder has no sheet. So the first sheet counts that has the name of the file.
        {.file = "dora/3.jpg", .title = "common row for 3.jpg"},
        {.file = "dora/1.jpg", .title = "Anna's row for 1.jpg"},
    };

    for (const auto& [file, title] : cases)
        EXPECT_EQ(GetTitle(sheets, GetTempPath(file)), title) << file;
}

TEST_F(MetadataCSV, UnreadableSheetsAreReportedAndTheOthersAreStillRead) {
    const QStringList paths = {WriteSheet("empty.csv", ""), GetTempPath("missing.csv"),
                               WriteSheet("without file names.csv", "Name,Title\na,b"),
                               WriteSheet("good.csv", "FileName,City\na,Rome")};
    CSV_MetadataGroup sheets;
    const QString messages = WaitFor(sheets.ParseFromPaths(paths));
    ASSERT_TRUE(sheets.GetForFilePath("a.jpg"));
    EXPECT_EQ(sheets.GetForFilePath("a.jpg")->City(), "Rome");

    // The first line is about the good sheet. Each of the others is about a sheet that can't be read.
    EXPECT_TRUE(messages.startsWith("Metadata files read: 1, rows: 1\nempty.csv: ")) << messages.toStdString();
    EXPECT_EQ(messages.split('\n').size(), 4) << messages.toStdString();
    EXPECT_EQ(CountEvents(AppEvent::MetadataHeaderUnreadable), 2) << "the empty and the missing sheet weren't reported";
    EXPECT_EQ(CountEvents(AppEvent::MetadataColumnMissing), 1) << "the sheet without file names wasn't reported";
}

TEST_F(MetadataCSV, ARowWithTooManyCellsIsReportedAndIgnored) {
    // The title "Sea, wide" needs quotes. Without them, it counts as two cells, and "Oslo" is in the column of the file
    // name.
    CSV_MetadataGroup sheet;
    const QString messages = WaitFor(sheet.ParseFromPaths({WriteSheet("a.csv", "Title,City,FileName\n"
                                                                               "Sea, wide,Oslo,sea.jpg\n"
                                                                               "Ship,Bergen,Oslo.jpg\n")}));
    EXPECT_EQ(messages, "Metadata files read: 1, rows: 1\na.csv: Line 2 of the file could not be read.");
    EXPECT_EQ(GetTitle(sheet, "Oslo.jpg"), "Ship") << "the malformed row was used";
}

TEST_F(MetadataCSV, AMediaFileWithAMalformedRowDoesNotGetTheRowForAllFilesInstead) {
    // A row with the name "*" is for all files that have no row of their own. The photo dune.jpg has its own row, which
    // can't be used, because it has four cells instead of three.
    const auto sheet = ReadSheet("Title,City,FileName\nDune,Oslo,dune.jpg,dune.jpg\nAny,,*");
    EXPECT_EQ(GetTitle(sheet, "dune.jpg"), "no row");
    // The user gets a message about sheets that name none of the added files. This sheet does name the photo.
    EXPECT_EQ(sheet.FindUnrelatedSheets({"dune.jpg"}), QStringList());
}

TEST_F(MetadataCSV, ARowMayHaveEmptyCellsAfterTheLastColumn) {
    EXPECT_EQ(GetTitle(ReadSheet("Title,FileName\nSunset,sun.jpg,,"), "sun.jpg"), "Sunset");
}

TEST_F(MetadataCSV, AMessageHasTheLineNumbersOfASpreadsheet) {
    // The last two rows have too many cells. The first row has a title with a line break, but in a spreadsheet, it
    // still counts as one line.
    CSV_MetadataGroup sheet;
    const QString messages = WaitFor(sheet.ParseFromPaths({WriteSheet("a.csv", "Title,City,FileName\n"
                                                                               "\"Sun\nset\",Rome,sun.jpg\n"
                                                                               "\n"
                                                                               "Sea, wide,Oslo,sea.jpg\n"
                                                                               "Dune,Oslo,dune.jpg,dune.jpg\n")}));
    EXPECT_TRUE(messages.endsWith("\na.csv: Line 4, 5 of the file could not be read.")) << messages.toStdString();
}

TEST_F(MetadataCSV, AMessageNamesOnlyTheFirstEightMalformedRows) {
    const QByteArray malformedRows = "FileName;Title\n" + QByteArray("a;b;c\n").repeated(500);
    CSV_MetadataGroup sheet;
    const QString messages = WaitFor(sheet.ParseFromPaths({WriteSheet("a.csv", malformedRows)}));
    EXPECT_TRUE(messages.endsWith("Line 2, 3, 4, 5, 6, 7, 8, 9, … of the file could not be read."))
        << messages.toStdString();
}

TEST_F(MetadataCSV, AQuotedCellMayContainLineBreaks) {
    // In each sheet, the row for a.jpg has the city Bergen behind the title.
    const struct {
        const char* label;
        QByteArray sheet;
        QString title;
    } cases[] = {
        {"a title of two lines", "FileName,Title,City\na.jpg,\"Two\nlines\",Bergen", "Two\nlines"},
        {"blanks around the quotes", "FileName,Title,City\r\na.jpg, \"Two\r\nlines\" , Bergen", "Two\nlines"},
        {"semicolons as separators", "FileName;Title;City\na.jpg; \"Two, or\nthree\"; Bergen", "Two, or\nthree"},
        {"a line break in the name of a column", "FileName,\"Notes;\nold\", Title,City\na.jpg,, Two,Bergen", "Two"},
        {"a quote in the middle of a cell begins no quoted text",
         "FileName,Title,City\na.jpg,5;\"6,Bergen\nb.jpg,7\",Oslo", "5;\"6"},
        {"an empty cell at the end, before a row that begins with a quote",
         "Title,City,FileName,Rank\nTwo,Bergen,a.jpg,\n\"b\",Oslo,b.jpg,", "Two"},
    };

    for (const auto& c : cases) {
        SCOPED_TRACE(c.label);
        const auto sheet = ReadSheet(c.sheet);
        const CSV_Metadata* row = sheet.GetForFilePath("a.jpg");
        ASSERT_TRUE(row);
        EXPECT_EQ(row->Title(), c.title);
        EXPECT_EQ(row->City(), "Bergen");
    }
}

TEST_F(MetadataCSV, ReportsToOurBackendContainNoTextsFromASheet) {
    // A sheet may contain personal data. So reports have an "x" for each letter, and a zero for each digit.
    QStringList reports;
    const Connection onReport =
        VL::Reported.connect([&](AppEvent, auto&&, const QString& content) { reports << content; });
    CSV_MetadataGroup sheets;
    WaitFor(sheets.ParseFromPaths({WriteSheet("a.csv", "FileName,Title,City\na.jpg,\"Zoë, 31\",Reykjavík\n"),
                                   WriteSheet("without header.csv", "Anna Berg;1990-05-31\n")}));
    EXPECT_EQ(reports, (QStringList{R"([1,"FileName,Title,City","x.xxx,\"xxx, 00\",xxxxxxxxx"])",
                                    "FileName is missing in xxxx xxxx;0000-00-00"}));
}

TEST_F(MetadataCSV, ACellMayContainMillionsOfCharacters) {
    const QByteArray longText(2'000'000, 'x');
    const auto sheet = ReadSheet("FileName,Description,Title\na.jpg,\"" + longText + "\",Sea\nb.jpg,,Lake");
    EXPECT_EQ(GetTitle(sheet, "a.jpg"), "Sea");
    EXPECT_EQ(GetTitle(sheet, "b.jpg"), "Lake");
}

TEST_F(MetadataCSV, ARowIsSplitIntoCells) {
    const struct {
        const char* label;
        QString line;
        QStringList cells;
    } cases[] = {
        {"blanks, and quotes around a comma", R"(a, b ," c, d ")", {"a", "b", "c, d"}},
        {"empty cells", R"(,,"")", {"", "", ""}},
        {"a quote inside a cell is an ordinary character", R"(12" lens,one)", {R"(12" lens)", "one", ""}},
        {"two quotes in a quoted cell mean one", R"("say ""hi"", then go",x,y,z)", {R"(say "hi", then go)", "x", "y"}},
        {"a quoted cell that ends with a quote", R"("Ship ""Ada""","""",)", {R"(Ship "Ada")", R"(")", ""}},
        {"a quote that is never closed", R"("open, end)", {"open", "end", ""}},
    };

    const auto getCells = [](const CSV_Metadata& row) {
        return QStringList{row.FileName(), row.City(), row.Keywords()};
    };
    for (const auto& [label, line, cells] : cases) {
        SCOPED_TRACE(label);
        EXPECT_EQ(getCells(MakeRow("FileName,City,Keywords", line)), cells);
        // A sheet may have semicolons instead of commas.
        const QString otherLine = QString(line).replace(',', ';');
        const QStringList otherCells = QStringList(cells).replaceInStrings(",", ";");
        EXPECT_EQ(getCells(MakeRow("FileName;City;Keywords", otherLine)), otherCells) << "wrong cells with semicolons";
    }
}

TEST_F(MetadataCSV, AVerticalBarInACellStandsForAComma) {
    // So texts with commas need no quotes.
    EXPECT_EQ(MakeRow("FileName,Keywords", "a.jpg,sea|sand").Keywords(), "sea,sand");
}

TEST_F(MetadataCSV, ACellIsConvertedToABooleanIfItMeansYesOrNo) {
    const auto row = MakeRow("ReadyForSale,ExclusiveCoverage,ExclusiveToQuarrin", "TRUE,no,");
    EXPECT_EQ(row.ReadyForSale(), true);
    EXPECT_EQ(row.ExclusiveCoverage(), false);
    EXPECT_EQ(row.ExclusiveToQuarrin(), std::nullopt);
}

TEST_F(MetadataCSV, AStateOfTheUSAInTheColumnCountryMeansTheUSA) {
    EXPECT_EQ(MakeRow("Country", "texas").Country(), Refs::UnitedStates());
}

TEST_F(MetadataCSV, TheColorTypeIsItsPositionInTheListOfColorTypes) {
    // The list contains "Black and white" and "Color".
    EXPECT_EQ(MakeRow("Color", "COLOR").Color(), 2);
    EXPECT_THROW(MakeRow("Color", "blue").Color(), Exception);
}

TEST_F(MetadataCSV, TheColumnLicenseModelIsUsedIfThePreferredLicenseModelIsEmpty) {
    const auto row = MakeRow("PreferredLicenseModel,LicenseModel", ",Rights-ready");
    EXPECT_EQ(row.PreferredLicenseModel(), "Rights-ready");
}

TEST_F(MetadataCSV, ATimecodeHasThreeOrFourNumbers) {
    for (const char* valid : {"", "0:0:5", "00:00:05:12"})
        EXPECT_EQ(MakeRow("PosterTimecode", valid).PosterTimecode(), valid);
    for (const char* invalid : {"5:12", "1:2:3:4:5", "0:0:x"})
        EXPECT_THROW(MakeRow("PosterTimecode", invalid).PosterTimecode(), Exception) << invalid;
}

TEST_F(MetadataCSV, DatesAreReadInTheUsualFormsOfSeveralCountries) {
    const std::pair<const char*, std::optional<DateTime>> validDates[] = {
        {"2021-07-31 14:05", DateTime(2021, 7, 31)}, {"2021/07/03", DateTime(2021, 7, 3)},
        {"7/31/2021", DateTime(2021, 7, 31)},        {"7/3/00", DateTime(2000, 7, 3)},
        {"3.7.2021", DateTime(2021, 7, 3)},          {"31.07.21", DateTime(2021, 7, 31)},
        {"31.07.98", DateTime(1998, 7, 31)},         {"", std::nullopt},
    };
    for (const auto& [text, date] : validDates)
        EXPECT_EQ(MakeRow("CreatedDate", text).CreatedDate(), date) << text;
    // The program doesn't guess what these mean.
    for (const char* text : {"2021-13-01", "7.31.2021", "31-07-2021", "03-06-20", "7/31/", "31/7/2021"})
        EXPECT_THROW(MakeRow("CreatedDate", text).CreatedDate(), Exception) << text;
}

TEST_F(MetadataCSV, OtherDatesAndTheSeparatorDecideWhetherTheDayComesFirst) {
    const DateTime march6(2020, 3, 6), june3(2020, 6, 3);

    const struct {
        const char* label;
        /// Another date in the sheet.
        const char* otherDate;
        char separator;
        /// What "03/06/2020" means in this sheet.
        DateTime expected;
    } cases[] = {
        {"there is no 13th month, so the day comes first", "13/06/2020", ',', june3},
        {"there is no 13th month, so the month comes first", "06/13/2020", ',', march6},
        {"without such a date, the month comes first", "", ',', march6},
        {"only spreadsheets in countries where the day comes first write semicolons", "", ';', june3},
        {"somebody has chosen semicolons in a country where the month comes first", "06/13/2020", ';', march6},
    };

    for (const auto& [label, otherDate, separator, expected] : cases) {
        const QByteArray sheet = QByteArray("FileName,CreatedDate\na,03/06/2020\nb,") + otherDate;
        EXPECT_EQ(ReadSheet(QByteArray(sheet).replace(',', separator)).GetForFilePath("a.jpg")->CreatedDate(), expected)
            << label;
    }
}

TEST_F(MetadataCSV, ThePhotosOwnDateDecidesWhatAnAmbiguousDateMeans) {
    const DateTime noonOfJune3(2020, 6, 3, 12, 0, 0), noonOfMarch6(2020, 3, 6, 12, 0, 0), june4(2020, 6, 4);
    // The separators lead to different meanings if the photo's own date fits neither.
    for (const auto& [sheet, otherwise] : {std::pair("FileName,CreatedDate\na.jpg,03/06/2020", DateTime(2020, 3, 6)),
                                           std::pair("FileName;CreatedDate\na.jpg;03/06/2020", DateTime(2020, 6, 3))}) {
        const auto sheets = ReadSheet(sheet);
        const CSV_Metadata* row = sheets.GetForFilePath("a.jpg");
        ASSERT_TRUE(row);
        EXPECT_EQ(row->CreatedDate(noonOfJune3)->Date(), noonOfJune3.Date()) << sheet;
        EXPECT_EQ(row->CreatedDate(noonOfMarch6)->Date(), noonOfMarch6.Date()) << sheet;
        EXPECT_EQ(row->CreatedDate(june4), otherwise) << sheet;
    }
    const auto sheet = ReadSheet("FileName,CreatedDate\na.jpg,03/06/2020\nb.jpg,13/06/2020");
    EXPECT_EQ(sheet.GetForFilePath("a.jpg")->CreatedDate(noonOfMarch6), DateTime(2020, 6, 3))
        << "the other date in the sheet shows that the day comes first";
}

TEST_F(MetadataCSV, TheSeparatorIsFoundEvenIfColumnNamesContainCommasAndSemicolons) {
    const struct {
        const char* header;
        const char* line;
    } sheets[] = {
        {.header = R"(FileName,"Notes, internal; old",Title)", .line = "a,b;c,Sea"},
        {.header = R"("Notes, internal";Title;FileName)", .line = "a, b;Sea;c"},
        {.header = "FileName,Notes; internal,Title", .line = "a,b;c,Sea"},
        {.header = "Notes, internal;FileName;Title", .line = "a, b;c;Sea"},
    };

    for (const auto& [header, line] : sheets)
        EXPECT_EQ(MakeRow(header, line).Title(), "Sea") << header;
}

} // namespace

} // namespace Velmora
