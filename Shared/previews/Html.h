#pragma once

#include <QString>

#include <array>
#include <concepts>
#include <span>
#include <string_view>

namespace Velmora {

enum class Phrase;

/// A piece of HTML. Texts, phrases and numbers are escaped when they are converted to Html. The result can be used
/// between tags and in attributes with double quotes. Mark-up itself comes from string literals. So no text gets into a
/// page unescaped by mistake. Any thread may use this class.
///
/// page << Html::Format(R"(<h2 title="{}">{}</h2>)", Phrase::DateOfSale, asset.Title()) << Preview::Icon(u"Sales");
class Html {
public:
    /// A string literal with one {} for each value. A literal with more or fewer {} doesn't compile.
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

    /// Writes the phrase in the user's language.
    Html(Phrase phrase);

    /// Writes the number without thousands separators.
    template <std::integral Integer>
        requires(sizeof(Integer) >= sizeof(int))
    Html(Integer number) : markup_(QString::number(number)) {}

    template <typename... Values>
    static Html Format(Markup<sizeof...(Values)> markup, const Values&... values) {
        return FillPlaceholders(markup.Text, std::array<Html, sizeof...(Values)>{Html(values)...});
    }

    /// Accepts mark-up without escaping it. Call this only for mark-up that the program has written itself or that is
    /// in its resources.
    static Html Trusted(QString markup);

    /// Cleans HTML that comes from outside the program, such as the text of a brief. Paragraphs, headings, lists,
    /// emphasis, web links and web pictures stay. Tags that only change the layout are removed, and all others appear
    /// as plain text.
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
