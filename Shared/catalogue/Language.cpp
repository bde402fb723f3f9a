/*
 * Builds the fixed list of keyword languages in the constructor and finds them by index or locale.
 * Both lookups fall back to English, the first entry, so callers get a valid reference for any
 * input.
 */
#include "catalogue/Language.h"

#include <algorithm>

namespace Velmora {

Languages::Languages() {
    const auto add = [this](const char* locale, const char* name) {
        // The size before the insertion becomes the index: 0 for English, 15 for Turkish. A new
        // language therefore belongs at the end.
        list_.push_back({qint32(list_.size()), locale, QString::fromUtf8(name)});
    };
    add("en", "English");
    add("en-GB", "English (UK)");
    add("fr", "Français");
    add("de", "Deutsch");
    add("pt", "Português");
    add("es", "Español");
    add("pt-BR", "Português (Brasil)");
    add("zh-CN", "简体中文");
    add("ko", "한국어");
    add("ja", "日本語");
    add("zh-TW", "繁體中文");
    add("it", "Italiano");
    add("sv", "Svenska");
    add("da", "Dansk");
    add("nl", "Nederlands");
    add("tr", "Türkçe");
}

const Language& Languages::operator[](qint32 index) const {
    return index >= 0 && size_t(index) < list_.size() ? list_[size_t(index)] : DefaultLanguage();
}

// Only the exact text matches: "pt-PT" gives English, not Portuguese.
const Language& Languages::GetForLocale(const QString& locale) const {
    const auto found = std::ranges::find(list_, locale, &Language::Locale);
    return found == list_.end() ? DefaultLanguage() : *found;
}

} // namespace Velmora
