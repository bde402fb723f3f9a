#include "support/TestWorld.h"
#include "viewmodels/DateBaseVM.h"

#include <QLocale>

namespace Velmora {

namespace {

/// The user's country for the time of a test.
class Locale {
public:
    explicit Locale(const QLocale& locale) { QLocale::setDefault(locale); }

    ~Locale() { QLocale::setDefault(before_); }

    Q_DISABLE_COPY_MOVE(Locale)

private:
    const QLocale before_;
};

TEST(DateEntryTest, ADateFieldUnderstandsItsOwnTextInEveryLocale) {
    const DateTime date(2021, 4, 5);
    for (const QLocale& locale :
         QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript, QLocale::AnyCountry)) {
        const Locale here(locale);
        const QString shown = DateBaseVM::GetValueAsDateStr(date);
        EXPECT_EQ(DateBaseVM::Parse(shown), date) << locale.name().toStdString() << ": " << shown.toStdString();
    }
}

TEST(DateEntryTest, OnlyCompleteAndValidDatesAreUnderstood) {
    struct Case {
        const char* locale;
        const char* text;
        /// None where there is nothing to understand.
        std::optional<DateTime> expected;
    };

    const DateTime may4(2021, 5, 4);
    const Case cases[] = {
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
        // On the way to a date, or none at all.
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
    for (const Case& c : cases) {
        const Locale here{QLocale(c.locale)};
        EXPECT_EQ(DateBaseVM::Parse(QString::fromUtf8(c.text)), c.expected) << c.locale << ": " << c.text;
    }
}

} // namespace

} // namespace Velmora
