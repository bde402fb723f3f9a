/*
 * Checks how DateBaseVM turns typed text into a date and back under different locales. Each case
 * sets the default locale for its own duration, since the formatting and parsing calls take no
 * locale as an argument.
 */
#include "support/TestWorld.h"
#include "viewmodels/DateBaseVM.h"

#include <QLocale>

namespace Velmora {

namespace {

/// Sets the user's locale, and restores the previous one when it is destroyed.
class ScopedLocale {
public:
    explicit ScopedLocale(const QLocale& locale) { QLocale::setDefault(locale); }

    ~ScopedLocale() { QLocale::setDefault(before_); }

    // A copy would restore the locale a second time, perhaps after another one has been set.
    Q_DISABLE_COPY_MOVE(ScopedLocale)

private:
    // A default-constructed QLocale takes over the current default. Members are initialized before
    // the constructor's body runs, so this still holds the locale from before the change.
    const QLocale before_;
};

TEST(DateEntryTest, ADateFieldUnderstandsItsOwnTextInEveryLocale) {
    // Day and month are both below 13, so mixing them up would give 4 May, a valid but different
    // date, and the comparison would fail.
    const DateTime date(2021, 4, 5);
    for (const QLocale& locale :
         QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript, QLocale::AnyCountry)) {
        const ScopedLocale scopedLocale(locale);
        const QString shown = DateBaseVM::GetValueAsDateStr(date);
        EXPECT_EQ(DateBaseVM::Parse(shown), date) << locale.name().toStdString() << ": " << shown.toStdString();
    }
}

TEST(DateEntryTest, OnlyCompleteAndValidDatesAreUnderstood) {
    // The locale decides whether the day or the month comes first.
    const DateTime may4(2021, 5, 4);

    const struct {
        const char* locale;
        const char* typedText;
        std::optional<DateTime> date;
    } cases[] = {
        {"en_US", "5/4/2021", may4},
        {"en_US", " 05 - 04 - 2021. ", may4},
        {"en_US", "May 4, 2021", may4},
        {"en_US", "4 may 2021", may4},
        {"en_US", "2021-05-04", may4},
        {"en_GB", "4/5/2021", may4},
        {"de_DE", "4.5.2021", may4},
        {"de_DE", "4. Mai 2021", may4},
        {"es_ES", "4 de mayo de 2021", may4},
        {"ar_EG", "٤/٥/٢٠٢١", may4},
        // These texts are incomplete or invalid, so they have no date.
        {"en_US", "", {}},
        {"en_US", "5/4", {}},
        {"en_US", "5/4/20", {}},
        {"en_US", "5/4/202", {}},
        {"en_US", "4 Ma 2021", {}},
        {"en_US", "2/30/2021", {}},
        {"en_US", "13/4/2021", {}},
        {"en_US", "5/4/2021 14:30", {}},
        {"en_US", "next summer", {}},
    };

    for (const auto& [locale, typedText, date] : cases) {
        // The braces matter: with parentheses, this line would declare a function and the locale
        // would stay unchanged.
        const ScopedLocale scopedLocale{QLocale(locale)};
        // The table holds UTF-8, which the Arabic digits need.
        EXPECT_EQ(DateBaseVM::Parse(QString::fromUtf8(typedText)), date) << locale << ": " << typedText;
    }
}

// With the option, two digits are completed to a nearby year: 26 becomes 2026 and 98 becomes 1998.
// Years of four digits still work.
TEST(DateEntryTest, AShortYearIsUnderstoodOnlyOnRequest) {
    const struct {
        const char* locale;
        const char* typedText;
        std::optional<DateTime> date;
    } cases[] = {
        {"es_ES", "5/6/26", DateTime(2026, 6, 5)},
        {"es_ES", "5 de junio de 98", DateTime(1998, 6, 5)},
        {"ja_JP", "26/6/5", DateTime(2026, 6, 5)},
        {"es_ES", "5/6/2026", DateTime(2026, 6, 5)},
        // A year of one or three digits is a typing mistake.
        {"es_ES", "5/6/2", {}},
        {"es_ES", "5/6/202", {}},
        {"es_ES", "5/6", {}},
        // These are times, without a year.
        {"en_US", "Jun 10:15", {}},
        {"en_US", "Jun 5 10:15", {}},
        {"en_US", "10:05:22", {}},
    };

    for (const auto& [locale, typedText, date] : cases) {
        const ScopedLocale scopedLocale{QLocale(locale)};
        EXPECT_EQ(DateBaseVM::Parse(QString::fromUtf8(typedText), /*allowShortYear*/ true), date) << typedText;
    }
}

} // namespace

} // namespace Velmora
