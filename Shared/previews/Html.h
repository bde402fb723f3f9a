#pragma once

#include <QString>

#include <array>
#include <concepts>
#include <span>
#include <string_view>

namespace Velmora {

enum class Phrase;

/// A piece of a page. Whatever becomes one is escaped on the way, fit for a text and for an attribute in double quotes.
/// Mark-up comes from literals alone, so no text gets into a page unescaped by mistake. Any thread may use it.
///
///     page << Html::Of(R"(<h2 title="{}">{}</h2>)", Phrase::DateOfSale, asset.Title()) << Preview::Icon(u"Sales");
class Html {
public:
    /// A literal with one {} for each value. Another number of them doesn't compile.
    template <size_t Values>
    struct Markup {
        consteval Markup(const char* literal) : Text(literal) {
            size_t placeholders = 0;
            for (size_t position = Text.find("{}"); position != Text.npos; position = Text.find("{}", position + 2))
                ++placeholders;
            if (placeholders != Values)
                throw "one {} for each value";
        }

        std::string_view Text;
    };

    Html() = default;
    Html(QStringView text);

    Html(const QString& text) : Html(QStringView(text)) {}

    /// In the user's language.
    Html(Phrase phrase);

    /// Plain digits.
    template <std::integral Integer>
        requires(sizeof(Integer) >= sizeof(int))
    Html(Integer number) : markup_(QString::number(number)) {}

    template <typename... Values>
    static Html Format(Markup<sizeof...(Values)> markup, const Values&... values) {
        return FillPlaceholders(markup.Text, std::array<Html, sizeof...(Values)>{Html(values)...});
    }

    /// For mark-up that the program made or brought along itself.
    static Html Trusted(QString markup);

    /// Mark-up from outside, of which only paragraphs, lists, emphasis, web links and web pictures stay.
    static Html Sanitized(const QString& markup);

    Html& operator<<(const Html& other) {
        markup_ += other.markup_;
        return *this;
    }

    bool IsEmpty() const { return markup_.isEmpty(); }

    const QString& ToString() const { return markup_; }

private:
    static Html FillPlaceholders(std::string_view markup, std::span<const Html> values);

    QString markup_;
};

} // namespace Velmora
