#include "runtime/Util.h"

#include "base/Clock.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrases.h"
#include "support/FullDisk.h"
#include "support/TestWorld.h"

#include <cmath>

namespace Velmora {

namespace {

class UtilTest : public TestWorld {
protected:
    /// Writes a temporary file and returns its path.
    QString Write(const QString& name, const QByteArray& content) {
        QFile file(GetTempPath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
        return file.fileName();
    }
};

TEST_F(UtilTest, AmountsAndPercentagesLookTheSameInEveryLocale) {
    QLocale::setDefault(QLocale("de_DE"));
    EXPECT_EQ(Util::As2DecimalString(Decimal::FromLiteral("2.345")), "2.34");
    EXPECT_EQ(Util::As2DecimalString(Decimal::FromLiteral("1234.355")), "1234.36");
    EXPECT_EQ(Util::As5DecimalString(Decimal::FromLiteral("1.5")), "1.50000");
    EXPECT_EQ(Util::AsPercentString(Decimal::FromLiteral("0.125")), "12%");
    EXPECT_EQ(Util::AsPercentString(Decimal::FromLiteral("0.135")), "14%");
    EXPECT_EQ(Util::As2DecimalPercentString(Decimal::FromLiteral("0.12345")), "12.34");
    QLocale::setDefault(QLocale::c());
}

TEST_F(UtilTest, NumbersWithGroupSeparatorsAreRead) {
    const std::pair<const char*, int> cases[] = {
        {"1.234.567", 1234567}, {"1,234,567", 1234567}, {" 12 ", 12}, {"many", -1}, {"", -1}, {"99999999999", -1}};
    for (const auto& [text, number] : cases)
        EXPECT_EQ(Util::Extract1000SeparatedNumber(text), number) << text;
}

TEST_F(UtilTest, LinearRegressionReturnsTheLineThatFitsBest) {
    const double x[] = {1, 2, 3, 4};
    const double y[] = {2, 4, 6, 8};
    const auto line = Util::LinearRegression(x, y);
    EXPECT_DOUBLE_EQ(line.Slope, 2);
    EXPECT_DOUBLE_EQ(line.YIntercept, 0);
    EXPECT_DOUBLE_EQ(line.RSquared, 1);

    const double scattered[] = {1, 3, 2, 5};
    const auto trend = Util::LinearRegression(x, scattered);
    EXPECT_NEAR(trend.Slope, 1.1, 1e-9);
    EXPECT_NEAR(trend.YIntercept, 0, 1e-9);
    EXPECT_NEAR(trend.RSquared, 0.691428, 1e-5);

    const double same[] = {1, 1, 1, 1};
    EXPECT_FALSE(std::isfinite(Util::LinearRegression(same, y).Slope));
}

TEST_F(UtilTest, DatesAreConvertedToDaysAndMonths) {
    EXPECT_EQ(Util::DateToEpochDays(DateTime(1970, 1, 2, 23, 59)), 1);
    constexpr quint16 MaxDays = 65535;
    const DateTime lastDate(2149, 6, 6);
    EXPECT_EQ(Util::DateToEpochDays(lastDate), MaxDays);
    for (const auto& invalid : {std::optional<DateTime>(), std::optional(DateTime(1970, 1, 1)),
                                std::optional(DateTime(1969, 12, 30)), std::optional(lastDate.AddDays(1))})
        EXPECT_EQ(Util::DateToEpochDays(invalid), 0);
    EXPECT_EQ(Util::EpochDaysToDate(MaxDays), lastDate);
    EXPECT_EQ(Util::EpochDaysToDate(0), std::nullopt);

    EXPECT_EQ(Util::MonthsSince2000(DateTime(1999, 12, 31)), 0);
    EXPECT_EQ(Util::MonthsSince2000(DateTime(2001, 2, 15)), 13);
    EXPECT_EQ(Util::DateSince2000(13), DateTime(2001, 2, 1));
    EXPECT_EQ(Util::DateSince2000(-5), DateTime(2000, 1, 1));

    const DateTime portalOpened(2016, 11, 1);
    EXPECT_EQ(Util::DateSinceKRT(DateTime(2010, 5, 5)), portalOpened);
    EXPECT_EQ(Util::DateSinceKRT(DateTime(2020, 1, 1)), DateTime(2020, 1, 1));
    EXPECT_EQ(Util::DateSinceKRT(std::nullopt), std::nullopt);

    const DateTime now = DateTime::UtcNow();
    EXPECT_EQ(Util::As2DecimalString(Util::ValuePerMonth(100, now.AddDays(-61))), "49.90");
    EXPECT_EQ(Util::ValuePerMonth(100, now), Decimal());
    EXPECT_EQ(Util::ValuePerMonth(100, now.AddDays(3)), Decimal());
    EXPECT_EQ(Util::ValuePerMonth(100, std::nullopt), Decimal());
}

TEST_F(UtilTest, TimesAreShownInTheUsersTimeZoneAndDaysUnchanged) {
    QLocale::setDefault(QLocale("en_US"));
    // The tests run in Europe/Amsterdam, where this is 1:30 on August 1.
    const DateTime evening(2021, 7, 31, 23, 30, 0, 0, DateTime::Kind::Utc);
    EXPECT_EQ(Util::GetSmartDateString(evening), "8/1/2021");
    EXPECT_TRUE(Util::GetSmartDateTimeString(evening).startsWith("8/1/2021 1:30"));
    EXPECT_EQ(Util::MonthsSince2000(evening), Util::MonthsSince2000(DateTime(2021, 8, 1)));
    EXPECT_EQ(Util::GetSmartDateString(DateTime(2021, 7, 31)), "7/31/2021");
    QLocale::setDefault(QLocale::c());
}

TEST_F(UtilTest, TheDatePatternsOfLocalesContainNoWeekday) {
    const std::pair<const char*, const char*> cases[] = {
        {"en_US", "MMMM d, yyyy"}, {"en_GB", "d MMMM yyyy"},           {"de_DE", "d. MMMM yyyy"},
        {"nl_NL", "d MMMM yyyy"},  {"es_ES", "d 'de' MMMM 'de' yyyy"}, {"ja_JP", "yyyy年M月d日"},
        {"tr_TR", "d MMMM yyyy"},  {"pt_BR", "d 'de' MMMM 'de' yyyy"},
    };
    for (const auto& [locale, pattern] : cases)
        EXPECT_EQ(Util::GetDatePatternWithoutWeekday(QLocale(locale)), pattern) << locale;
}

TEST_F(UtilTest, DatesOfServicesAreReadAndOtherTextsThrow) {
    const DateTime day(2021, 7, 31);
    EXPECT_EQ(Util::ParseDateType_YYYY_MM_DD("2021-07-31", u'-'), day);
    EXPECT_EQ(Util::ParseDateType_YYYY_MM_DD("2021-07-31-rest", u'-'), day);
    EXPECT_EQ(Util::ParseDateType_MM_DD_YYYY("07/31/2021", u'/'), day);
    for (const char* const text : {"2021-07", "2021-x-31", "2021-06-31", ""})
        EXPECT_THROW(Util::ParseDateType_YYYY_MM_DD(text, u'-'), Exception) << text;
}

TEST_F(UtilTest, VideoTimesAreShownWithFramesAndKeptAwayFromTheEnds) {
    EXPECT_EQ(Util::TimeSpanWithFrames(500, 25), "00:00:00:12");
    EXPECT_EQ(Util::TimeSpanWithFrames(990, 25), "00:00:00:24")
        << "The frame number is too large: the last of 25 frames is 24";
    EXPECT_EQ(Util::TimeSpanWithFrames(999, 30000. / 1001), "00:00:00:29");
    EXPECT_EQ(Util::TimeSpanWithFrames(999, 30.02), "00:00:00:29");
    EXPECT_EQ(Util::TimeSpanWithFrames(999, 0), "00:00:00:00");
    EXPECT_EQ(Util::TimeSpanWithFrames(((25 * 60 + 2) * 60 + 3) * 1000, 25), "01:02:03:00");

    EXPECT_EQ(Util::BringTimecodeWithinBounds(0, 900), 0) << "The time has changed although the video is very short";
    EXPECT_EQ(Util::BringTimecodeWithinBounds(0, 10000), 200);
    EXPECT_EQ(Util::BringTimecodeWithinBounds(9900, 10000), 9800);
    EXPECT_EQ(Util::BringTimecodeWithinBounds(5000, 10000), 5000);
}

TEST_F(UtilTest, OnlyAnUnreadableFileIsReportedWhenADigestIsCalculated) {
    EXPECT_EQ(Util::CalcMD5FileString(Write("empty", "")), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_EQ(Util::CalcMD5FileString(Write("a", "a")), QString::fromLatin1(Util::CalcMD5StringHash("a").toHex()));
    EXPECT_EQ(Util::CalcMD5FileString(GetTempPath("missing")), "");
    EXPECT_TRUE(Events().empty()) << "A missing file was reported";
    EXPECT_EQ(Util::CalcMD5FileString(GetTempPath()), "") << "A folder has got a digest";
    EXPECT_EQ(Events(), std::vector{AppEvent::FileNotHashed});
}

TEST_F(UtilTest, DeletingAFolderKeepsTheFilesBehindItsLinks) {
    Util::CreateDirIfNotExists(GetTempPath("kept"));
    const QString kept = Write("kept/photo", "x");
    Util::CreateDirIfNotExists(GetTempPath("old/deep/deeper"));
    QFile::setPermissions(Write("old/deep/locked", "x"), QFile::ReadOwner);
    ASSERT_TRUE(QFile::link(GetTempPath("kept"), GetTempPath("old/link")));

    Util::DeleteDirectoryRecursive(GetTempPath("old"), false);
    EXPECT_TRUE(QDir(GetTempPath("old")).isEmpty());
    EXPECT_TRUE(QFile::exists(kept)) << "The file behind the link was deleted";
    Util::DeleteDirectoryRecursive(GetTempPath("old"), true);
    EXPECT_FALSE(QFile::exists(GetTempPath("old")));
}

TEST_F(UtilTest, ACopyReplacesAReadOnlyFileAndCanBeWritten) {
    const QString source = Write("source", "new");
    const QString target = Write("target", "old one");
    for (const QString& path : {source, target})
        QFile::setPermissions(path, QFile::ReadOwner);
    Util::CopyFileAndClearReadOnly(source, target);
    EXPECT_EQ(WaitFor(Util::FileReadAllTextAsync(target)), "new");
    EXPECT_TRUE(QFile::permissions(target) & QFile::WriteOwner);
    EXPECT_THROW(Util::CopyFileAndClearReadOnly(GetTempPath("missing"), target), Exception);
    EXPECT_EQ(WaitFor(Util::FileReadAllTextAsync(target)), "new") << "The failed copy has changed the target";

    // The folder contains the source and the target, with three letters each.
    int count = 0;
    EXPECT_EQ(Util::CalcDirectorySize(GetTempPath(), count), 6);
    EXPECT_EQ(count, 2);
}

TEST_F(UtilTest, TextFilesAreReadInUnicodeAndInOldWindowsEncodings) {
    EXPECT_EQ(WaitFor(Util::FileReadAllTextAsync(Write("utf16", QByteArray("\xFF\xFE\xE9\0", 4)))), "é");
    EXPECT_EQ(WaitFor(Util::FileReadAllTextAsync(Write("utf8", "\xEF\xBB\xBF\xC3\xA9"))), "é");
    EXPECT_EQ(WaitFor(Util::FileReadAllTextAsync(Write("windows", "\x80 5, caf\xE9 \x93 \x9F"))), "€ 5, café “ Ÿ");
    // Spreadsheet programs use the old encoding of the system's language.
    const std::tuple<const char*, QByteArray, QString> cities[] = {{"ru", "\xCC\xEE\xF1\xEA\xE2\xE0", "Москва"},
                                                                   {"pl", "\xA3\xF3\x64\x9F", "Łódź"},
                                                                   {"ja", "\x93\x8C\x8B\x9E", "東京"}};
    const auto restore = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    for (const auto& [language, bytes, text] : cities) {
        QLocale::setDefault(QLocale(language));
        EXPECT_EQ(WaitFor(Util::FileReadAllTextAsync(Write("city", "Köln\r\n" + bytes + "\r\n"))),
                  "Köln\r\n" + text + "\r\n");
    }
    QLocale::setDefault(QLocale("en"));
    Phrases::Current().Load("ru");
    EXPECT_EQ(Util::FileReadAllText(Write("russian", "\xCC\xEE\xF1\xEA\xE2\xE0")), "Москва")
        << "The program's language doesn't decide, although it isn't English";
    Phrases::Current().Load("en");
}

TEST_F(UtilTest, LinesThatAreUtf8OnlyByAccidentAreReadInTheEncodingOfTheOtherLines) {
    const auto restore = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    QLocale::setDefault(QLocale("en"));
    // In an old Windows encoding, the bytes of "ß…" and "é…”" are also valid UTF-8: a letter of N'Ko and a Chinese one.
    EXPECT_EQ(Util::FileReadAllText(Write("open", "Spa\xDF\x85\nCaf\xE9\x85\x94\nT\xFCr\nM\xFCnchen\nK\xF6ln\nDüne")),
              "Spaß…\nCafé…”\nTür\nMünchen\nKöln\nDüne");
    EXPECT_EQ(Util::FileReadAllText(Write("few", "Spa\xDF\x85\nSpa\xDF\x85\nT\xFCr")), "Spaß…\nSpaß…\nTür");
    Phrases::Current().Load("ja");
    EXPECT_EQ(Util::FileReadAllText(Write("scripts", "\x93\x8C\x8B\x9E\n\x93\x8C\x8B\x9E\n東京の桜\n5 kΩ")),
              "東京\n東京\n東京の桜\n5 kΩ");
    Phrases::Current().Load("en");
    EXPECT_EQ(Util::FileReadAllText(Write("mixed", "Tシャツ\nT\xFCr")), "Tシャツ\nTür")
        << "A Japanese word that begins with a Latin letter was decoded wrongly";
    EXPECT_EQ(WaitFor(Util::FileReadAllTextAsync(Write("damaged", "Zürich, Köln, M\xC3nster\nDüne"))),
              "Zürich, Köln, M\uFFFDnster\nDüne")
        << "One damaged letter has changed the encoding of the line";
}

TEST_F(UtilTest, ATextFileIsWrittenCompletelyOrStaysUnchanged) {
    EXPECT_EQ(WaitFor(Util::FileReadAllLinesAsync(Write("lines", "a\nb\n"))), QStringList({"a", "b", ""}));
    WaitFor(Util::FileWriteAllTextAsync(GetTempPath("lines"), "é"));
    EXPECT_EQ(WaitFor(Util::FileReadAllTextAsync(GetTempPath("lines"))), "é");
    EXPECT_THROW(WaitFor(Util::FileReadAllTextAsync(GetTempPath("missing"))), Exception);
    EXPECT_THROW(WaitFor(Util::FileWriteAllTextAsync(GetTempPath("no/such/folder"), "")), Exception);
    // A short text is only written when the file is closed, and a long one at once. Neither fits on the disk.
    for (const int size : {100, 100'000}) {
        constexpr int FreeBytes = 50;
        const FullDisk disk(FreeBytes);
        EXPECT_THROW(WaitFor(Util::FileWriteAllTextAsync(GetTempPath("lines"), QString(size, 'x'))), Exception);
    }
    EXPECT_EQ(WaitFor(Util::FileReadAllTextAsync(GetTempPath("lines"))), "é")
        << "An incomplete text has replaced the old one";
}

TEST_F(UtilTest, FileSizesAreRoundedAndFileAddressesAreEscaped) {
    const std::pair<qint64, const char*> cases[] = {
        {0, "0 bytes"}, {1023, "1,023 bytes"}, {1024, "1.0 kB"}, {1536, "1.5 kB"}, {5'000'000, "4.8 MB"}};
    QLocale::setDefault(QLocale("en_US"));
    for (const auto& [bytes, text] : cases)
        EXPECT_EQ(Util::ReadableFileSize(bytes), text);
    QLocale::setDefault(QLocale::c());
    EXPECT_EQ(Util::LocalFileURL("/a b/#1 \"é\".jpg"), "file:///a%20b/%231%20%22%C3%A9%22.jpg");
    EXPECT_TRUE(Util::FilePathIsPDF("/x/Release.PDF"));
}

TEST_F(UtilTest, StartsProgramsAndReportsThoseThatDoNotStart) {
    Util::ExecProcess("/usr/bin/touch", {GetTempPath("a file")});
    EXPECT_TRUE(RunUntil([&] { return QFile::exists(GetTempPath("a file")); }));
    EXPECT_TRUE(Events().empty());
    Util::ExecProcess(GetTempPath("missing"), {});
    EXPECT_EQ(Events(), std::vector{AppEvent::ProgramNotStarted});
}

TEST_F(UtilTest, RequestsAreSpacedAndListsAreSplitIntoGroups) {
    EXPECT_EQ(Util::MSToWaitForMaxRate(5, 50), 150);
    EXPECT_EQ(Util::MSToWaitForMaxRate(5, 250), 0);
    using Groups = std::vector<QList<int>>;
    EXPECT_EQ(Util::SplitInGroups(QList{1, 2, 3, 4, 5, 6, 7}, 3), (Groups{{1, 2, 3}, {4, 5, 6}, {7}}));
    EXPECT_EQ(Util::SplitInGroups(QList<int>(), 3), Groups());
}

TEST_F(UtilTest, LongerTextsContainTheVersionAndTheDataFolder) {
    Env::Current().SoftVersion = {4, 2, 1, 9};
    EXPECT_TRUE(Env::LicenseText().startsWith("Welcome to version 4.2.1.\n\nThis software"));
    EXPECT_TRUE(Env::BackupInfo().contains('\n' + Env::DataPath() + '\n'));
    EXPECT_TRUE(Events().empty());
}

} // namespace

} // namespace Velmora
