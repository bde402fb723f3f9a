#pragma once

#include <QStringView>

#include <algorithm>

namespace Velmora {

/// A language into which the program is translated.
struct InterfaceLanguage {
    /// The code in the settings and in the names of files, such as "de".
    QStringView code;
    /// The name in the language itself, so that users find theirs even if they can't read the current one.
    QStringView name;
    /// The key under which our file store lists the file with the texts.
    QStringView storeKey;
    /// True if zero counts as one, as in French: "0 média".
    bool isZeroSingular = false;
    /// True if there is a space before a colon, as in French: "Titre : Mer".
    bool hasSpaceBeforeColon = false;
};

/// All languages of the program, in the order in which users see them.
inline constexpr InterfaceLanguage InterfaceLanguages[] = {
    {.code = u"en", .name = u"English", .storeKey = u"txt02"},
    {.code = u"de", .name = u"Deutsch", .storeKey = u"txt01"},
    {.code = u"es", .name = u"Español", .storeKey = u"txt03"},
    {.code = u"fr", .name = u"Français", .storeKey = u"txt04", .isZeroSingular = true, .hasSpaceBeforeColon = true},
    {.code = u"it", .name = u"Italiano", .storeKey = u"txt05"},
    {.code = u"ja", .name = u"日本語", .storeKey = u"txt06"},
    {.code = u"nl", .name = u"Nederlands", .storeKey = u"txt07"},
    {.code = u"pt", .name = u"Português", .storeKey = u"txt08", .isZeroSingular = true},
    {.code = u"ru", .name = u"Русский", .storeKey = u"txt09"},
    {.code = u"tr", .name = u"Türkçe", .storeKey = u"txt10"},
};

/// Returns English if the program isn't translated into the language with this code.
inline const InterfaceLanguage& GetInterfaceLanguage(QStringView code) {
    const auto* language = std::ranges::find(InterfaceLanguages, code, &InterfaceLanguage::code);
    return language == std::end(InterfaceLanguages) ? GetInterfaceLanguage(u"en") : *language;
}

} // namespace Velmora
