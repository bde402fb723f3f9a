/*
 * Turns texts into escaped mark-up, fills values into literals and cleans HTML from outside.
 * Sanitized doesn't edit its input but writes a new text: it copies the escaped text between the
 * tags and writes the permitted tags anew. Original attributes are dropped, apart from the web
 * addresses of links and pictures.
 */
#include "previews/Html.h"

#include "previews/PageLinks.h"
#include "runtime/Env.h"

#include <QRegularExpression>

namespace Velmora {

namespace {

/// Escapes the text between the tags of HTML that comes from outside the program, such as the text of a brief. Doesn't
/// escape "&", because this text already contains entities such as "&amp;".
QString EscapeExceptEntities(QStringView text) {
    return text.toString().replace(u'<', "&lt;").replace(u'>', "&gt;").replace(u'"', "&quot;");
}

/// Returns the address in this attribute, or an empty text if it isn't a web address.
QString FindWebAddress(const QString& attributes, const QString& name) {
    // The group `(?|` gives the value number 1 whether it has double, single or no quotes. The
    // start or space before the name keeps "src" from matching inside "data-src".
    const QRegularExpression attribute(R"re((?:^|\s))re" + name + R"re(\s*=\s*(?|"([^"]*)"|'([^']*)'|(\S+)))re",
                                       QRegularExpression::CaseInsensitiveOption);
    // Format escapes the address again later. Without decoding it here, "?a=1&amp;b=2" would end
    // up with "&amp;amp;".
    return PageLinks::GetIfWebAddress(attribute.match(attributes).captured(1).replace("&amp;", "&"));
}

} // namespace

Html::Html(QStringView text) : markup_(text.toString().toHtmlEscaped()) {}

Html::Html(Phrase phrase) : Html(Env::rsc(phrase)) {}

Html Html::Trusted(QString markup) {
    Html html;
    html.markup_ = std::move(markup);
    return html;
}

// Markup has checked at compile time that there is one {} for each value, so `find` succeeds each
// time. Only the literal is searched, so a {} inside a value stays as text.
Html Html::FillPlaceholders(std::string_view markup, std::span<const Html> values) {
    Html html;
    for (const Html& value : values) {
        const size_t position = markup.find("{}");
        html.markup_ += QString::fromUtf8(markup.data(), qsizetype(position));
        html << value;
        markup.remove_prefix(position + 2);
    }
    html.markup_ += QString::fromUtf8(markup.data(), qsizetype(markup.size()));
    return html;
}

Html Html::Sanitized(const QString& markup) {
    static const QRegularExpression tag(R"(<(/?)([A-Za-z][A-Za-z0-9]*)((?:[\s/][^<>]*)?)>)");
    static const QStringList keptTags{"p",  "ul", "ol", "li", "b",  "strong", "i",          "em",     "u",
                                      "h1", "h2", "h3", "h4", "h5", "h6",     "blockquote", "figure", "figcaption"};
    static const QStringList layoutTags{"div",   "span", "font", "center", "section", "table", "thead",
                                        "tbody", "tr",   "td",   "th",     "hr",      "sup",   "sub"};
    Html html;
    // Contains the tags that were written but not yet closed, the innermost last.
    QStringList openTags;
    const auto closeTagsAbove = [&](qsizetype depth) {
        while (openTags.size() > depth)
            html.markup_ += "</" + openTags.takeLast() + '>';
    };
    qsizetype textStart = 0;
    for (const auto& match : tag.globalMatch(markup)) {
        html.markup_ += EscapeExceptEntities(QStringView(markup).sliced(textStart, match.capturedStart() - textStart));
        textStart = match.capturedEnd();
        const QString name = match.captured(2).toLower();
        const bool isClosing = match.capturedLength(1) > 0;
        if (name == "br") {
            html << Format("<br>");
        } else if (name == "img") {
            if (const QString address = FindWebAddress(match.captured(3), "src"); !address.isEmpty())
                html << Format(R"(<img src="{}" alt="">)", address);
        } else if (layoutTags.contains(name)) {
            // The space keeps words apart that only the layout separated, such as the texts of two
            // neighbouring table cells.
            html << Format(" ");
        } else if (name != "a" && !keptTags.contains(name)) {
            // The conversion to Html escapes the whole tag, so the reader sees it as text.
            html << match.captured();
        } else if (isClosing) {
            // Also closes what was opened inside: "<b><i>x</b>" becomes "<b><i>x</i></b>". A
            // closing tag without an open partner is dropped.
            if (openTags.contains(name))
                closeTagsAbove(openTags.lastIndexOf(name));
        } else if (name != "a") {
            html.markup_ += '<' + name + '>';
            // A link without a web address never gets onto this list, so only its text remains.
            openTags << name;
        } else if (const QString address = FindWebAddress(match.captured(3), "href"); !address.isEmpty()) {
            html << Format(R"(<a href="{}">)", address);
            openTags << name;
        }
    }
    html.markup_ += EscapeExceptEntities(QStringView(markup).sliced(textStart));
    // Closes the remaining tags, so that they don't affect the rest of the page.
    closeTagsAbove(0);
    return html;
}

} // namespace Velmora
