/*
 * Serves the product's web pages out of README.md, which is read again for each request, so an
 * edit shows at the next reload. Answer looks at the path and either converts the whole text, cuts
 * one part out of it, or hands out a picture or document file. ConvertMarkdown splits the text at
 * blank lines and picks a formatter by the first characters of each block. MakePage then puts the
 * style sheet in front. Requests share no changing state, so their order doesn't matter.
 */
#include "StandIn/SimulatedProductSite.h"

#include <QFile>
#include <QRegularExpression>

namespace Velmora {

namespace {

// README.md must contain this text with a colon behind it, because Answer cuts the page out there.
// Otherwise the page has nothing but its heading.
constexpr char FirstSteps[] = "Your first ten minutes";

/// The program links to these anchors of the help page. They lead to the sections of README.md with these headings.
const std::map<QString, QString> AnchorsOfProgram = {{"Upload and sync", "digitally-enhanced"},
                                                     {"What sells", "statements"}};

constexpr char PageStart[] = R"(<!doctype html><html lang="en"><meta charset="utf-8"><title>Velmora</title><style>
:root { color-scheme: light dark; }
body { max-width: 46em; margin: 3em auto; padding: 0 1.5em; font: 17px/1.55 sans-serif; }
img { max-width: 100%; }
h2 { margin-top: 2em; }
li { margin: 0.4em 0; }
table { border-collapse: collapse; }
th, td { padding: 0.4em 0.8em; border: 1px solid #8886; text-align: left; vertical-align: top; }
code { padding: 0.1em 0.3em; border-radius: 4px; background: #8883; font-size: 0.9em; overflow-wrap: anywhere; }
pre { padding: 0.8em 1em; border-radius: 6px; background: #8883; overflow-x: auto; }
blockquote { margin: 1em 0; padding-left: 1em; border-left: 3px solid #8886; }
</style>)";

// Escaping must come first: later it would also destroy the tags that the replacements insert. For
// example, "**Save** `a<b`" becomes "<b>Save</b> <code>a&lt;b</code>".
QString FormatText(const QString& markdown) {
    static const QRegularExpression code("`([^`]+)`"), bold(R"(\*\*(.+?)\*\*)"), link(R"(\[([^\]]+)\]\(([^)]+)\))");
    return markdown.toHtmlEscaped()
        .replace(code, R"(<code>\1</code>)")
        .replace(bold, R"(<b>\1</b>)")
        .replace(link, R"(<a href="\2">\1</a>)");
}

/// Returns a heading with the same ID as on GitHub, such as "metadata-sheets".
QString FormatHeading(const QString& markdown) {
    const QString text = markdown.section(' ', 1);
    // Removes punctuation before it turns spaces into hyphens, so "What's new?" gets the ID
    // "whats-new".
    const QString id = text.toLower().remove(QRegularExpression("[^\\w -]")).replace(' ', '-');
    const auto anchor = AnchorsOfProgram.find(text);
    // The position of the first space is the number of # signs, so "## What sells" becomes an h2.
    // A heading that the program links to gets a second ID in an empty element, so both links
    // work.
    return QStringLiteral("<h%1 id=\"%2\">%3%4</h%1>")
        .arg(QString::number(markdown.indexOf(' ')), id,
             anchor == AnchorsOfProgram.end() ? QString() : "<a id=\"" + anchor->second + "\"></a>", FormatText(text));
}

// The first line becomes the header row, and the line that starts with "|-" is dropped. Each line
// must begin and end with a bar, because both ends are cut off: "|a|b|" becomes "a|b", then
// "<th>a<th>b". HTML allows the missing end tags.
QString FormatTable(const QStringList& lines) {
    QString rows;
    for (const QString& line : lines)
        if (!line.startsWith("|-")) {
            const QString cells = FormatText(line.sliced(1, line.size() - 2));
            rows += rows.isEmpty() ? "<tr><th>" + QString(cells).replace('|', "<th>")
                                   : "<tr><td>" + QString(cells).replace('|', "<td>");
        }
    return "<table>" + rows + "</table>";
}

// Drops everything up to the first space, so "- " and "12. " both work. An item must stay on one
// line, since each line becomes an item of its own.
QString FormatList(const QStringList& lines, const QString& tag) {
    QString items;
    for (const QString& line : lines)
        items += "<li>" + FormatText(line.section(' ', 1));
    return QStringLiteral("<%1>%2</%1>").arg(tag, items);
}

/// Converts Markdown to HTML. This function knows only what README.md uses. Qt's own converter can't replace it: it
/// drops everything behind the first picture.
QString ConvertMarkdown(const QString& markdown) {
    QString html;
    // A code block must not contain a blank line, because it would be split here, before its
    // fences are looked at.
    for (const QString& block : markdown.split("\n\n", Qt::SkipEmptyParts)) {
        const QStringList lines = block.split('\n', Qt::SkipEmptyParts);
        if (block.startsWith('#'))
            html += FormatHeading(lines.join(' '));
        else if (block.startsWith('<'))
            html += block;
        else if (block.startsWith("```"))
            html += "<pre>" + lines.mid(1, lines.size() - 2).join('\n').toHtmlEscaped() + "</pre>";
        else if (block.startsWith('|'))
            html += FormatTable(lines);
        else if (block.startsWith("- "))
            html += FormatList(lines, "ul");
        else if (block.startsWith("1. "))
            html += FormatList(lines, "ol");
        else if (block.startsWith("> "))
            html += "<blockquote>" + FormatText(block.sliced(2)) + "</blockquote>";
        else
            html += "<p>" + FormatText(block) + "</p>";
    }
    return html;
}

/// Returns the content of a file of this project.
QByteArray ReadFile(const QString& path) {
    QFile file(QStringLiteral(VELMORA_SOURCE "/") + path);
    // A file that can't be opened gives an empty page instead of an error.
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

AgencyAnswer MakePage(const QString& content) {
    return AgencyAnswer::Html(PageStart + content.toUtf8());
}

} // namespace

AgencyAnswer SimulatedProductSite::Answer(const AgencyRequest& request) {
    const QString page = request.path.section('/', 1);
    const QString readme = ReadFile("README.md");
    if (page == "help")
        return MakePage(ConvertMarkdown(readme));
    if (page == "getting-started") {
        // Takes the text behind the colon up to the next second-level heading. A blank line must
        // follow the colon, or the first lines would become part of the new heading.
        const QString steps = readme.section(QString(FirstSteps) + ':', 1).section("\n## ", 0, 0);
        return MakePage(ConvertMarkdown("# " + QString(FirstSteps) + steps));
    }
    // README.md shows these pictures, and links to these documents.
    static const QRegularExpression picture("^pictures/[\\w-]+\\.png$"), document("^[A-Z]+\\.md$");
    // The patterns allow no further slash or dot in the name, so a path such as
    // "pictures/../x.png" doesn't match and gets the general page below.
    if (picture.match(page).hasMatch())
        return {.body = ReadFile(page), .headers = {{"Content-Type", "image/png"}}};
    if (document.match(page).hasMatch())
        return {.body = ReadFile(page), .headers = {{"Content-Type", "text/plain; charset=utf-8"}}};
    return MakePage(
        QStringLiteral("<h1>Velmora</h1><p>This is where the product's page “%1” will be found. The "
                       "stand-in for the outside services shows it on this machine.</p>")
            .arg(page.isEmpty() ? QStringLiteral("home") : QString(page).replace('-', ' ').toHtmlEscaped()));
}

} // namespace Velmora
