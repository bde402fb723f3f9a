/*
 * Checks the helper functions for numbers, dates, files, encodings and programs with small inputs
 * and exact results. Several of them depend on state that the whole process shares: the default
 * locale and the language of Phrases::Current(). Tests set these before the call, and the
 * destructor of UtilTest sets them back. File tests write their input into a temporary folder with
 * Write, and asynchronous functions are run to their end with WaitFor. Failures show up as an
 * exception, a special value or a recorded event, depending on the function.
 */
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
    // The locale and the language outlive the test object. Without this, a later test could get
    // German dates or read bytes in a Russian encoding.
    ~UtilTest() override {
        QLocale::setDefault(QLocale::c());
        Phrases::Current().Load("en");
    }

    /// Writes a temporary file and returns its path.
    QString Write(const QString& name, const QByteArray& content) {
        // The file is closed when this object is destroyed at the return, so the content is
        // complete before the caller reads it.
        QFile file(GetTempPath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
        return file.fileName();
    }

    /// Returns the text that the program reads from a file with these bytes.
    QString ReadBytesAsText(const QByteArray& bytes) { return Util::FileReadAllText(Write("text", bytes)); }
};

TEST_F(UtilTest, AmountsAndPercentagesLookTheSameInEveryLocale) {
    // In German texts, a comma is the decimal point. But these functions always write a point, and no group separators.
    QLocale::setDefault(QLocale("de_DE"));
    // 1234.355 is exactly between 1234.35 and 1234.36, and the latter has the even last digit.
    // Likewise, 13.5% becomes 14%.
    EXPECT_EQ(Util::As2DecimalString(Decimal::FromLiteral("1234.355")), "1234.36");
    EXPECT_EQ(Util::As5DecimalString(Decimal::FromLiteral("1.5")), "1.50000");
    EXPECT_EQ(Util::AsPercentString(Decimal::FromLiteral("0.135")), "14%");
    // This function leaves out the percent sign. 12.345 is exactly between 12.34 and 12.35, so it is rounded to the one
    // with an even last digit.
    EXPECT_EQ(Util::As2DecimalPercentString(Decimal::FromLiteral("0.12345")), "12.34");
}

TEST_F(UtilTest, AnAmountExactlyBetweenTwoNumbersIsRoundedToTheEvenOne) {
    // Rounding halves up would give 2.35 and 13%. The inputs are decimals because a double can't
    // hold 2.345 exactly.
    EXPECT_EQ(Util::As2DecimalString(Decimal::FromLiteral("2.345")), "2.34");
    EXPECT_EQ(Util::AsPercentString(Decimal::FromLiteral("0.125")), "12%");
}

TEST_F(UtilTest, NumbersWithCommasOrPointsBetweenTheThousandsAreRead) {
    EXPECT_EQ(Util::Extract1000SeparatedNumber("1.234.567"), 1'234'567);
    EXPECT_EQ(Util::Extract1000SeparatedNumber("1,234,567"), 1'234'567);
    EXPECT_EQ(Util::Extract1000SeparatedNumber(" 12 "), 12);
}

TEST_F(UtilTest, ATextThatIsNoValidNumberIsReadAsMinusOne) {
    constexpr auto TooLargeForAnInt = "99999999999";
    // The function doesn't throw, so callers must check for -1. An int ends at 2,147,483,647, and
    // a larger number must not wrap around.
    for (const char* text : {"many", "", TooLargeForAnInt})
        EXPECT_EQ(Util::Extract1000SeparatedNumber(text), -1) << text;
}

TEST_F(UtilTest, LinearRegressionReturnsTheLineThatFitsBest) {
    const double x[] = {1, 2, 3, 4};
    const double onLine[] = {2, 4, 6, 8};
    const auto line = Util::LinearRegression(x, onLine);
    EXPECT_DOUBLE_EQ(line.Slope, 2);
    EXPECT_DOUBLE_EQ(line.YIntercept, 0);
    EXPECT_DOUBLE_EQ(line.RSquared, 1) << "all points are on the line, so it fits perfectly";

    const double nearLine[] = {1, 3, 2, 5};
    const auto trend = Util::LinearRegression(x, nearLine);
    // The means are 2.5 and 2.75. The products of the deviations add up to 5.5 and the squares of
    // those of x to 5, so the slope is 5.5 / 5 = 1.1, and the intercept is 2.75 - 1.1 * 2.5 = 0.
    EXPECT_NEAR(trend.Slope, 1.1, 1e-9);
    EXPECT_NEAR(trend.YIntercept, 0, 1e-9);
    EXPECT_NEAR(trend.RSquared, 0.691428, 1e-5);
}

TEST_F(UtilTest, LinearRegressionFindsNoLineIfAllPointsHaveTheSameX) {
    const double x[] = {1, 1, 1, 1};
    const double y[] = {2, 4, 6, 8};
    // The x values have no spread, so a slope is undefined. There is no exception, and callers
    // have to check whether the result is finite.
    EXPECT_FALSE(std::isfinite(Util::LinearRegression(x, y).Slope));
}

TEST_F(UtilTest, DatesAreStoredAsDaysSince1970InTwoBytes) {
    constexpr quint16 MaxDays = 0xFFFF;
    const DateTime lastDate(2149, 6, 6);
    // The time of day doesn't count: one minute before midnight, this is still day 1.
    EXPECT_EQ(Util::DateToEpochDays(DateTime(1970, 1, 2, 23, 59)), 1);
    EXPECT_EQ(Util::DateToEpochDays(lastDate), MaxDays);
    EXPECT_EQ(Util::EpochDaysToDate(MaxDays), lastDate);
}

TEST_F(UtilTest, DatesThatDoNotFitIntoTwoBytesAreStoredAsNoDate) {
    constexpr quint16 NoDate = 0;
    EXPECT_EQ(Util::EpochDaysToDate(NoDate), std::nullopt);
    EXPECT_EQ(Util::DateToEpochDays(std::nullopt), NoDate);
    // This would be day -2, and the date in 2149 below would be day 65,536, one more than two
    // bytes can hold.
    EXPECT_EQ(Util::DateToEpochDays(DateTime(1969, 12, 30)), NoDate);
    EXPECT_EQ(Util::DateToEpochDays(DateTime(1970, 1, 1)), NoDate) << "the first day has the number 0, too";
    EXPECT_EQ(Util::DateToEpochDays(DateTime(2149, 6, 7)), NoDate);
}

TEST_F(UtilTest, MonthsAreCountedFromJanuary2000) {
    // One year and one month give 12 + 1 = 13. The way back leads to the first of the month,
    // because the day isn't stored.
    EXPECT_EQ(Util::MonthsSince2000(DateTime(2001, 2, 15)), 13);
    EXPECT_EQ(Util::DateSince2000(13), DateTime(2001, 2, 1));
    EXPECT_EQ(Util::MonthsSince2000(DateTime(1999, 12, 31)), 0) << "earlier dates must count as January 2000";
    EXPECT_EQ(Util::DateSince2000(-5), DateTime(2000, 1, 1));
}

TEST_F(UtilTest, ADateBeforeThePortalOpenedIsReplacedByTheDayOfItsOpening) {
    const DateTime portalOpened(2016, 11, 1);
    EXPECT_EQ(Util::DateSinceKRT(DateTime(2010, 5, 5)), portalOpened);
    EXPECT_EQ(Util::DateSinceKRT(DateTime(2020, 1, 1)), DateTime(2020, 1, 1));
    // A missing date stays missing and doesn't become the day of the opening.
    EXPECT_EQ(Util::DateSinceKRT(std::nullopt), std::nullopt);
}

TEST_F(UtilTest, AMonthlyAverageIsCalculatedFromTheTimeThatHasPassed) {
    // Exactly two months would give 50.00. 61 days are slightly longer than two average months, so
    // the result is slightly lower.
    constexpr int TotalSales = 100;
    const DateTime now = DateTime::UtcNow();
    // 61 days are about two months.
    EXPECT_EQ(Util::As2DecimalString(Util::ValuePerMonth(TotalSales, now.AddDays(-61))), "49.90");
    // Dividing by a tiny part of a month would give a huge average, and a negative time a negative
    // one.
    EXPECT_EQ(Util::ValuePerMonth(TotalSales, now), 0) << "less than a day has passed";
    EXPECT_EQ(Util::ValuePerMonth(TotalSales, now.AddDays(3)), 0) << "the date is in the future";
    EXPECT_EQ(Util::ValuePerMonth(TotalSales, std::nullopt), 0);
}

TEST_F(UtilTest, ATimeIsShownInTheUsersTimeZoneButADayWithoutATimeStaysTheSame) {
    QLocale::setDefault(QLocale("en_US"));
    // The tests run in the time zone of Amsterdam, where this is 1:30 on August 1.
    const DateTime evening(2021, 7, 31, 23, 30, 0, 0, DateTime::Kind::Utc);
    EXPECT_EQ(Util::GetSmartDateString(evening), "8/1/2021");
    EXPECT_TRUE(Util::GetSmartDateTimeString(evening).startsWith("8/1/2021 1:30"));
    // The month must be counted in local time too. In UTC, it would still be July.
    EXPECT_EQ(Util::MonthsSince2000(evening), Util::MonthsSince2000(DateTime(2021, 8, 1)));
    // This value isn't marked as UTC, so it must not be shifted. A shift to a zone west of
    // Greenwich would turn midnight into the day before.
    const DateTime dayWithoutTime(2021, 7, 31);
    EXPECT_EQ(Util::GetSmartDateString(dayWithoutTime), "7/31/2021");
}

TEST_F(UtilTest, TheDatePatternOfEachLocaleIsUsedWithoutItsWeekday) {
    // The weekday can be at the beginning, as in en_US, or at the end, as in ja_JP, and its
    // separator must go with it. The quoted 'de' is plain text, so its letter d doesn't stand for
    // a day.
    const std::pair<const char*, const char*> cases[] = {
        {"en_US", "MMMM d, yyyy"}, {"en_GB", "d MMMM yyyy"},           {"de_DE", "d. MMMM yyyy"},
        {"nl_NL", "d MMMM yyyy"},  {"es_ES", "d 'de' MMMM 'de' yyyy"}, {"ja_JP", "yyyy年M月d日"},
        {"tr_TR", "d MMMM yyyy"},  {"pt_BR", "d 'de' MMMM 'de' yyyy"},
    };
    for (const auto& [locale, pattern] : cases)
        EXPECT_EQ(Util::GetDatePatternWithoutWeekday(QLocale(locale)), pattern) << locale;
}

TEST_F(UtilTest, DatesAreReadWithTheYearFirstOrLast) {
    const DateTime day(2021, 7, 31);
    EXPECT_EQ(Util::ParseDateType_YYYY_MM_DD("2021-07-31", u'-'), day);
    EXPECT_EQ(Util::ParseDateType_YYYY_MM_DD("2021-07-31-rest", u'-'), day) << "a text after the date must not matter";
    EXPECT_EQ(Util::ParseDateType_MM_DD_YYYY("07/31/2021", u'/'), day);
}

TEST_F(UtilTest, ATextThatIsNoDateThrows) {
    EXPECT_THROW(Util::ParseDateType_YYYY_MM_DD("", u'-'), Exception);
    EXPECT_THROW(Util::ParseDateType_YYYY_MM_DD("2021-07", u'-'), Exception);
    // A part that is missing, isn't a number or doesn't exist in the calendar leads to an
    // exception, not to an empty date.
    EXPECT_THROW(Util::ParseDateType_YYYY_MM_DD("2021-x-31", u'-'), Exception);
    EXPECT_THROW(Util::ParseDateType_YYYY_MM_DD("2021-06-31", u'-'), Exception) << "June has 30 days";
}

TEST_F(UtilTest, ATimeInAVideoIsShownAsHoursMinutesSecondsAndFrames) {
    // Frames are rounded down: 500 ms at 25 frames per second are 12.5 frames, shown as 12, and
    // 990 ms are 24.75, shown as 24. The second case lasts 25 hours, 2 minutes and 3 seconds. Its
    // hours start again after a day, so it shows 01.
    const struct {
        qint64 milliseconds;
        double framesPerSecond;
        const char* text;
    } cases[] = {
        {.milliseconds = 500, .framesPerSecond = 25, .text = "00:00:00:12"},
        {.milliseconds = ((25 * 60 + 2) * 60 + 3) * 1000, .framesPerSecond = 25, .text = "01:02:03:00"},
        // The last of 25 frames has the number 24, even at the end of a second.
        {.milliseconds = 990, .framesPerSecond = 25, .text = "00:00:00:24"},
        {.milliseconds = 999, .framesPerSecond = 30000. / 1001, .text = "00:00:00:29"},
        {.milliseconds = 999, .framesPerSecond = 30.02, .text = "00:00:00:29"},
        // The frame rate is unknown.
        {.milliseconds = 999, .framesPerSecond = 0, .text = "00:00:00:00"},
    };

    for (const auto& [milliseconds, framesPerSecond, text] : cases)
        EXPECT_EQ(Util::TimeSpanWithFrames(milliseconds, framesPerSecond), text)
            << milliseconds << " ms, " << framesPerSecond << " frames per second";
}

TEST_F(UtilTest, APosterFrameIsKeptAwayFromTheEndsOfAVideoBecauseTheyAreOftenBlack) {
    constexpr qint64 VideoMs = 10'000;
    // The margin is 200 ms at both ends, so the range is 200 to 9,800. Times within it stay as
    // they are.
    EXPECT_EQ(Util::BringTimecodeWithinBounds(0, VideoMs), 200);
    EXPECT_EQ(Util::BringTimecodeWithinBounds(5'000, VideoMs), 5'000);
    EXPECT_EQ(Util::BringTimecodeWithinBounds(9'900, VideoMs), 9'800);
    constexpr qint64 VeryShortVideoMs = 900;
    EXPECT_EQ(Util::BringTimecodeWithinBounds(0, VeryShortVideoMs), 0) << "in such a video, any frame must be allowed";
}

TEST_F(UtilTest, TheDigestOfAFileIsThatOfItsContent) {
    const QString digestOfNothing = "d41d8cd98f00b204e9800998ecf8427e";
    EXPECT_EQ(Util::CalcMD5FileString(Write("empty", "")), digestOfNothing);
    EXPECT_EQ(Util::CalcMD5FileString(Write("a", "a")), QString::fromLatin1(Util::CalcMD5StringHash("a").toHex()));
}

TEST_F(UtilTest, AMissingOrUnreadableFileHasNoDigestAndOnlyTheUnreadableOneIsReported) {
    // An empty file has a digest, as the test before shows, so an empty result always means that
    // there was nothing to read.
    EXPECT_EQ(Util::CalcMD5FileString(GetTempPath("missing")), "");
    EXPECT_TRUE(Events().empty()) << "a missing file was reported";
    const QString folder = GetTempPath();
    EXPECT_EQ(Util::CalcMD5FileString(folder), "") << "a folder can't be read like a file";
    EXPECT_EQ(Events(), std::vector{AppEvent::FileNotHashed});
}

TEST_F(UtilTest, DeletingAFolderKeepsTheFilesBehindItsLinks) {
    Util::CreateDirIfNotExists(GetTempPath("kept"));
    const QString photo = Write("kept/photo", "x");
    Util::CreateDirIfNotExists(GetTempPath("old"));
    // The link leads to a whole folder. Deletion must remove the link itself, because following it
    // would delete the photo in "kept".
    ASSERT_TRUE(QFile::link(GetTempPath("kept"), GetTempPath("old/link")));
    constexpr bool WithFolderItself = true;
    Util::DeleteDirectoryRecursive(GetTempPath("old"), WithFolderItself);
    EXPECT_FALSE(QFile::exists(GetTempPath("old")));
    EXPECT_TRUE(QFile::exists(photo));
}

TEST_F(UtilTest, AFolderCanBeEmptiedWithItsSubfoldersAndReadOnlyFiles) {
    Util::CreateDirIfNotExists(GetTempPath("old/deep/deeper"));
    QFile::setPermissions(Write("old/deep/locked", "x"), QFile::ReadOwner);
    constexpr bool WithFolderItself = true;
    // With false as the second argument, only the content is deleted and the folder remains.
    Util::DeleteDirectoryRecursive(GetTempPath("old"), !WithFolderItself);
    EXPECT_TRUE(QFile::exists(GetTempPath("old")));
    EXPECT_TRUE(QDir(GetTempPath("old")).isEmpty());
}

TEST_F(UtilTest, ACopyReplacesAReadOnlyFileAndCanBeWritten) {
    const QString source = Write("source", "new"), target = Write("target", "old");
    // Both files are read-only: the target must still be replaced, and the copy must not take over
    // the protection of the source.
    for (const QString& path : {source, target})
        QFile::setPermissions(path, QFile::ReadOwner);
    Util::CopyFileAndClearReadOnly(source, target);
    EXPECT_EQ(Util::FileReadAllText(target), "new");
    EXPECT_TRUE(QFile::permissions(target) & QFile::WriteOwner);
}

TEST_F(UtilTest, ACopyOfAMissingFileThrowsAndLeavesTheTargetUnchanged) {
    const QString target = Write("target", "old");
    EXPECT_THROW(Util::CopyFileAndClearReadOnly(GetTempPath("missing"), target), Exception);
    // This fails if the old target is deleted before it is clear that the source can be read.
    EXPECT_EQ(Util::FileReadAllText(target), "old");
}

TEST_F(UtilTest, TheSizeOfAFolderIsThatOfAllItsFiles) {
    Write("a", "123");
    Write("b", "1234");
    // The function returns the size, here 3 + 4 bytes, and passes the number of files back through
    // this variable.
    int fileCount = 0;
    EXPECT_EQ(Util::CalcDirectorySize(GetTempPath(), fileCount), 7);
    EXPECT_EQ(fileCount, 2);
}

TEST_F(UtilTest, TextFilesAreReadInUtf16Utf8AndTheOldEncodingOfWindows) {
    // These two files begin with a byte order mark, which identifies their encoding.
    EXPECT_EQ(ReadBytesAsText(QByteArray("\xFF\xFE\xE9\0", 4)), "é") << "UTF-16";
    EXPECT_EQ(ReadBytesAsText("\xEF\xBB\xBF\xC3\xA9"), "é") << "UTF-8";
    // There is no byte order mark here, and a UTF-8 character can't begin with the byte 80, so the
    // old encoding is the fallback.
    EXPECT_EQ(ReadBytesAsText("\x80 5, caf\xE9 \x93 \x9F"), "€ 5, café “ Ÿ") << "the encoding of Windows";
}

TEST_F(UtilTest, TheSystemsLanguageDecidesInWhichOldEncodingALineIsRead) {
    // Spreadsheet programs use these encodings. The other line of the file is in UTF-8.
    const struct {
        const char* language;
        // In the Polish bytes, the letter d is written as \x64. A plain d after \xF3 would be
        // taken as another digit of that escape.
        QByteArray bytes;
        QString text;
    } cases[] = {{.language = "ru", .bytes = "\xCC\xEE\xF1\xEA\xE2\xE0", .text = "Москва"},
                 {.language = "pl", .bytes = "\xA3\xF3\x64\x9F", .text = "Łódź"},
                 {.language = "ja", .bytes = "\x93\x8C\x8B\x9E", .text = "東京"}};

    for (const auto& [language, bytes, text] : cases) {
        QLocale::setDefault(QLocale(language));
        // The encoding is chosen for each line. "Köln" must survive as UTF-8 although the next
        // line is in an old encoding.
        EXPECT_EQ(ReadBytesAsText("Köln\r\n" + bytes + "\r\n"), "Köln\r\n" + text + "\r\n");
    }
}

TEST_F(UtilTest, TheLanguageOfTheProgramDecidesAboutOldEncodingsUnlessItIsEnglish) {
    // The bytes are in the encoding that Windows programs used for Russian before Unicode.
    QLocale::setDefault(QLocale("en"));
    // The system's locale is English here, so the Russian reading can only come from the language
    // of the program. In the test before, it is the other way round.
    Phrases::Current().Load("ru");
    EXPECT_EQ(ReadBytesAsText("\xCC\xEE\xF1\xEA\xE2\xE0"), "Москва");
}

TEST_F(UtilTest, LinesThatAreUtf8OnlyByAccidentAreReadInTheOldEncodingOfTheOtherLines) {
    // In the old encoding of Windows, the bytes of "ß…" and "é…”" are also valid UTF-8: an African letter and a Chinese
    // one. But neither makes sense in a word of Latin letters. So in a file with other lines in the old encoding, these
    // lines are read in it, too. "Düne" is in UTF-8 and makes sense, so it stays as it is.
    QLocale::setDefault(QLocale("en"));
    EXPECT_EQ(ReadBytesAsText("Spa\xDF\x85\nCaf\xE9\x85\x94\nT\xFCr\nM\xFCnchen\nK\xF6ln\nDüne"),
              "Spaß…\nCafé…”\nTür\nMünchen\nKöln\nDüne");
    // Two lines look like valid UTF-8 and only the last one doesn't, so a vote of the majority
    // would give the wrong result.
    EXPECT_EQ(ReadBytesAsText("Spa\xDF\x85\nSpa\xDF\x85\nT\xFCr"), "Spaß…\nSpaß…\nTür")
        << "one line that is clearly in the old encoding must be enough";
}

TEST_F(UtilTest, AWordOfTwoScriptsStaysAsItIsBesideLinesInAnOldEncoding) {
    // If other lines are in an old encoding, a word that ends with a single letter of another script is usually
    // misread. But here, the unit kΩ and the Japanese word for a T-shirt are in UTF-8 and must stay.
    const QByteArray tokyoInOldJapaneseEncoding = "\x93\x8C\x8B\x9E", doorInOldGermanEncoding = "T\xFCr";
    QLocale::setDefault(QLocale("en"));
    Phrases::Current().Load("ja");
    EXPECT_EQ(ReadBytesAsText(tokyoInOldJapaneseEncoding + '\n' + tokyoInOldJapaneseEncoding + "\n東京の桜\n5 kΩ"),
              "東京\n東京\n東京の桜\n5 kΩ");
    // Now the same must hold with a Western encoding as the old one, so the program goes back to
    // English.
    Phrases::Current().Load("en");
    EXPECT_EQ(ReadBytesAsText("Tシャツ\n" + doorInOldGermanEncoding), "Tシャツ\nTür");
}

TEST_F(UtilTest, OneDamagedLetterDoesNotChangeTheEncodingOfItsLine) {
    QLocale::setDefault(QLocale("en"));
    constexpr QChar ReplacementCharacter = u'\uFFFD';
    // The byte C3 begins a character of two bytes, but an n follows. The two correct umlauts in
    // the line speak for UTF-8, so only this byte is replaced.
    EXPECT_EQ(ReadBytesAsText("Zürich, Köln, M\xC3nster\nDüne"),
              QString("Zürich, Köln, M") + ReplacementCharacter + "nster\nDüne");
}

TEST_F(UtilTest, ATextFileIsReadAsLinesOrAsAWhole) {
    const QString file = Write("lines", "a\nb\n");
    EXPECT_EQ(WaitFor(Util::FileReadAllTextAsync(file)), "a\nb\n");
    // The text after the last line break counts as a line, even if it is empty.
    EXPECT_EQ(WaitFor(Util::FileReadAllLinesAsync(file)), QStringList({"a", "b", ""}));
    EXPECT_THROW(WaitFor(Util::FileReadAllTextAsync(GetTempPath("missing"))), Exception);
}

TEST_F(UtilTest, ATextIsWrittenInUtf8) {
    WaitFor(Util::FileWriteAllTextAsync(GetTempPath("text"), "é"));
    QFile file(GetTempPath("text"));
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    // The raw bytes are compared, so a byte order mark at the beginning would be noticed.
    EXPECT_EQ(file.readAll(), "\xC3\xA9");
}

TEST_F(UtilTest, WritingATextIntoAFolderThatDoesNotExistThrows) {
    EXPECT_THROW(WaitFor(Util::FileWriteAllTextAsync(GetTempPath("no/such/folder"), "")), Exception);
}

TEST_F(UtilTest, IfTheDiskIsFullATextFileKeepsItsOldContent) {
    const QString file = Write("text", "old");
    // The system writes a short text only when the file is closed, and a long one at once. Neither fits on the disk.
    for (const int size : {100, 100'000}) {
        constexpr int FreeBytes = 50;
        // The disk is full only until the end of each round, so the file can be read normally
        // afterwards.
        const FullDisk disk(FreeBytes);
        EXPECT_THROW(WaitFor(Util::FileWriteAllTextAsync(file, QString(size, 'x'))), Exception) << size;
    }
    EXPECT_EQ(WaitFor(Util::FileReadAllTextAsync(file)), "old");
}

TEST_F(UtilTest, TheSizeOfAFileIsShownInASuitableUnit) {
    // Units are steps of 1024: 1536 / 1024 = 1.5, and 5,000,000 / 1,048,576 is about 4.8. Below
    // 1024, the exact number is shown, with the separators of the locale.
    const std::pair<qint64, const char*> cases[] = {
        {0, "0 bytes"}, {1023, "1,023 bytes"}, {1024, "1.0 kB"}, {1536, "1.5 kB"}, {5'000'000, "4.8 MB"}};
    QLocale::setDefault(QLocale("en_US"));
    for (const auto& [bytes, text] : cases)
        EXPECT_EQ(Util::ReadableFileSize(bytes), text);
}

TEST_F(UtilTest, SpecialCharactersAreEscapedInTheAddressOfAFile) {
    // An unescaped # would end the path and begin a fragment. The é becomes two escapes because it
    // has two bytes in UTF-8, and the slashes stay.
    EXPECT_EQ(Util::LocalFileURL("/a b/#1 \"é\".jpg"), "file:///a%20b/%231%20%22%C3%A9%22.jpg");
}

TEST_F(UtilTest, APdfFileIsRecognizedByItsEndingInCapitalLettersToo) {
    EXPECT_TRUE(Util::FilePathIsPDF("/x/Release.PDF"));
}

TEST_F(UtilTest, AProgramIsStartedWithItsArguments) {
    // The space in the name shows whether the path arrives as one argument. If it were split,
    // touch would create other files.
    const QString createdFile = GetTempPath("a file");
    Util::ExecProcess("/usr/bin/touch", {createdFile});
    EXPECT_TRUE(RunUntil([&] { return QFile::exists(createdFile); }));
    EXPECT_TRUE(Events().empty());
}

TEST_F(UtilTest, AProgramThatDoesNotStartIsReported) {
    Util::ExecProcess(GetTempPath("missing"), {});
    EXPECT_EQ(Events(), std::vector{AppEvent::ProgramNotStarted});
}

TEST_F(UtilTest, TheNextRequestWaitsSoThatNoMoreThanTheAllowedNumberStartInASecond) {
    // Five requests in a second are 200 ms apart.
    constexpr int RequestsPerSecond = 5;
    // 200 - 50 = 150 ms are left to wait. After 250 ms the difference would be negative, and the
    // result is 0 instead.
    EXPECT_EQ(Util::MSToWaitForMaxRate(RequestsPerSecond, 50), 150) << "the last request was 50 ms ago";
    EXPECT_EQ(Util::MSToWaitForMaxRate(RequestsPerSecond, 250), 0) << "the last request was 250 ms ago";
}

TEST_F(UtilTest, AListIsSplitIntoGroupsOfTheSameSizeAndARest) {
    using Groups = std::vector<QList<int>>;
    EXPECT_EQ(Util::SplitInGroups(QList{1, 2, 3, 4, 5, 6, 7}, 3), (Groups{{1, 2, 3}, {4, 5, 6}, {7}}));
    // An empty list gives no groups at all, not one empty group.
    EXPECT_EQ(Util::SplitInGroups(QList<int>(), 3), Groups());
}

TEST_F(UtilTest, TheLicenseTextNamesTheVersionOfTheProgram) {
    // The text shows three of the four numbers. A phrase that can't be found would be recorded as
    // an event, so the last check covers that too.
    Env::Current().SoftVersion = {4, 2, 1, 9};
    EXPECT_TRUE(Env::LicenseText().startsWith("Welcome to version 4.2.1.\n\nThis software"));
    EXPECT_TRUE(Events().empty());
}

TEST_F(UtilTest, TheTextAboutBackupsNamesTheDataFolder) {
    // The folder must be on a line of its own, with a line break on both sides.
    EXPECT_TRUE(Env::BackupInfo().contains('\n' + Env::DataPath() + '\n'));
    EXPECT_TRUE(Events().empty());
}

} // namespace

} // namespace Velmora
