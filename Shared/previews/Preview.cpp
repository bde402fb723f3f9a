/*
 * Formats values as small pieces of HTML, which callers nest into larger blocks until
 * WrapInHtmlBody adds the frame of the page. Functions that return Html or text leave their
 * arguments alone, while the Append functions add to the page or rows passed in. Icon keeps its
 * drawings in a cache per thread. The size slider, the interface language, the date of the last
 * activity fetch and the cached path checks come from elsewhere in the program, so the same
 * arguments can give different HTML later.
 */
#include "previews/Preview.h"

#include "base/PathCheck.h"
#include "previews/SetupStep.h"
#include "runtime/Util.h"
#include "settings/Admin.h"
#include "settings/Options.h"

#include <QFileInfo>

#include <cmath>

namespace Velmora {

QString Preview::WrapInHtmlBody(const Html& title, const Html& body, ViewSectionID section, PreviewSizeID size) {
    const double slider = Dbs::Options().View(section).GetPreviewSize(size);
    // Scales with the slider and adds the size at slider 0. With a slider of 100, a picture gets 5
    // * 100 + 50 = 550 pixels and a thumbnail 1.5 * 100 + 60 = 210. The font grows far less, from
    // 11 to 17 pixels.
    const auto pixels = [&](double factor, int minimum) { return int(std::nearbyint(factor * slider)) + minimum; };
    // The placeholders are filled in order: the language, the five sizes, the title and the body.
    // The sizes become CSS variables on the root element, so style sheets can use them anywhere on
    // the page.
    return Html::Format(R"(<!DOCTYPE html>
<html lang="{}" style="--font:{}px;--picture:{}px;--thumb:{}px;--card:{}px;--badge:{}px"><head><meta charset="utf-8">
<title>{}</title><link rel="stylesheet" href="/theme.css"><link rel="stylesheet" href="/pages/page.css">
</head><body><main>{}</main></body></html>)",
                        Dbs::Options().Data().UILanguage, int(std::nearbyint(11 + 6 * slider / 100)), pixels(5, 50),
                        pixels(1.5, 60), pixels(1.5, 20), pixels(0.15, 15), title, body)
        .ToString();
}

Html Preview::Title(const Html& text) {
    return Html::Format("<h1>{}</h1>", text);
}

// A heading keeps the section even if the content is empty. Without a heading, empty content gives
// no section, so no empty block takes up space.
Html Preview::Section(const Html& heading, const Html& content) {
    if (!heading.IsEmpty())
        return Html::Format("<section><h2>{}</h2>{}</section>", heading, content);
    return content.IsEmpty() ? Html() : Html::Format("<section>{}</section>", content);
}

Html Preview::Paragraph(const Html& text) {
    return Html::Format(R"(<p class="text">{}</p>)", text);
}

Html Preview::DetailList(const Html& detailRows) {
    return detailRows.IsEmpty() ? Html() : Html::Format(R"(<dl class="facts">{}</dl>)", detailRows);
}

// The tooltip belongs to the label, not the value, and fills the first placeholder although it's
// the last parameter.
Html Preview::DetailRow(const Html& label, const Html& value, const Html& toolTip) {
    return Html::Format(R"(<div><dt title="{}">{}</dt><dd>{}</dd></div>)", toolTip, label, value);
}

Html Preview::ChipList(const Html& chips) {
    if (chips.IsEmpty())
        return Html::Format(R"(<p class="note">{}</p>)", Literals::MissingValue);
    return Html::Format(R"(<ul class="chips">{}</ul>)", chips);
}

Html Preview::Chip(const Html& text, QStringView style) {
    return Html::Format(R"(<li class="{}">{}</li>)", style, text);
}

Html Preview::Badge(QStringView style, const Html& text) {
    return Html::Format(R"(<span class="badge {}">{}</span>)", style, text);
}

Html Preview::StatusLine(const QString& id, const Html& status, const QString& remark) {
    return Html::Format(R"(<div class="status"><span class="id">{}</span>{}<small>{}</small></div>)", id, status,
                        remark);
}

// An empty icon name or heading leaves out its element, so a panel can consist of content alone.
Html Preview::Panel(QStringView style, QStringView icon, const Html& heading, const Html& content) {
    return Html::Format(R"(<div class="panel {}">{}<div>{}{}</div></div>)", style, Icon(icon),
                        heading.IsEmpty() ? Html() : Html::Format("<h2>{}</h2>", heading), content);
}

Html Preview::WrapSummaryNumbersInList(const Html& numberItems) {
    return Html::Format(R"(<dl class="figures">{}</dl>)", numberItems);
}

Html Preview::SummaryNumber(const Html& label, const Html& value, const Html& toolTip) {
    return Html::Format(R"(<div title="{}"><dt>{}</dt><dd>{}</dd></div>)", toolTip, label, value);
}

// The button's link carries the name of the step as its command, in the same form as the links for
// list commands.
Html Preview::Placeholder(QStringView icon, const Html& heading, const Html& text, std::optional<SetupStep> step) {
    const Html button = step ? Html::Format(R"(<a class="button" role="button" href="{}">{}</a>)",
                                            PageLinks::GetActionLink(*step), GetSetupStepTitle(*step))
                             : Html();
    return Html::Format(R"(<div class="placeholder">{}<p class="lead">{}</p><p>{}</p>{}</div>)", Icon(icon), heading,
                        text, button);
}

// IsNumber affects the header cell alone. The cells below must come from NumberCell to get the
// same class.
Html Preview::Table(const std::vector<TableColumn>& columns, const Html& rows) {
    Html header;
    for (const auto& column : columns)
        header << Html::Format(R"(<th class="{}" title="{}">{}</th>)", QStringView(column.IsNumber ? u"number" : u""),
                               column.ToolTip, column.Caption);
    return Html::Format(R"(<div class="table"><table><thead><tr>{}</tr></thead><tbody>{}</tbody></table></div>)",
                        header, rows);
}

// Adds no <td> elements itself, so the cells must come from Cell or NumberCell.
Html Preview::Row(std::initializer_list<Html> cells) {
    Html row = Html::Format("<tr>");
    for (const Html& cell : cells)
        row << cell;
    return row << Html::Format("</tr>");
}

Html Preview::Cell(const Html& content) {
    return Html::Format("<td>{}</td>", content);
}

Html Preview::NumberCell(const Html& content) {
    return Html::Format(R"(<td class="number">{}</td>)", content);
}

Html Preview::OnlyFirstXShown(qsizetype count, int max) {
    return count > max ? Html::Format(" <small>({})</small>", Env::rsc(Phrase::OnlyFirstShown, max)) : Html();
}

// Doesn't compare any count, unlike OnlyFirstXShown. The caller must know that something was left
// out.
void Preview::AppendOnlyFirstXShown(Html& page, int max) {
    page << Html::Format(R"(<p class="note">({})</p>)", Env::rsc(Phrase::OnlyFirstShown, max));
}

void Preview::AppendSmallPrint(Html& page, const Html& text) {
    page << Html::Format(R"(<p class="note">{}</p>)", text);
}

void Preview::AppendNoStatsData(Html& page) {
    page << Placeholder(u"Sales", Phrase::ThereAreNoSalesYet, Phrase::ImportStatementsAdvice,
                        SetupStep::ImportStatements);
}

void Preview::AppendInfoPanel(Html& page, const Html& text) {
    page << Panel(u"accent", u"Information", {}, Html::Format("<div>{}</div>", text));
}

Html Preview::Labeled(const Html& label, const Html& value) {
    return Html::Format(R"(<span class="label">{}{}</span>{})", label, Literals::LabelSeparator, value);
}

// Works on text that is already formatted and moves a leading minus before the dollar sign:
// "-5.00" becomes "-$5.00".
QString Preview::AddDollarSign(const QString& number) {
    return number.startsWith('-') ? "-$" + number.sliced(1) : '$' + number;
}

// Splits the text by characters, which relies on exactly five decimal places: "$1.23456" becomes
// "$1.23" and a gray "456". The sign is added before the split, so it stays in the first part.
Html Preview::ExactAmount(const Decimal& amount) {
    const QString text = AddDollarSign(Util::As5DecimalString(amount));
    return Html::Format(R"({}<span class="fine">{}</span>)", text.chopped(3), text.right(3));
}

QString Preview::FormatNumber(qint64 number) {
    // QLocale() is the default locale of the program. In US English, 1234567 becomes "1,234,567".
    return QLocale().toString(number);
}

QString Preview::ConstructDateOnly(const std::optional<DateTime>& date) {
    return date ? Util::GetSmartDateString(date) : Literals::MissingValue.toString();
}

QString Preview::ConstructDate(const std::optional<DateTime>& date) {
    return date ? Util::GetSmartDateTimeString(date) : Literals::MissingValue.toString();
}

Html Preview::Icon(QStringView name, const Html& title) {
    // Insert the SVG code of the drawing. An <img> element wouldn't have the color of the text around it.
    thread_local QHash<QString, Html> drawings;
    // Return before the cache is touched, or an empty name would look for a file called ".svg".
    if (name.isEmpty())
        return {};
    // The reference stays valid because nothing else is inserted into the hash before the return.
    // A new name creates an empty entry, which the next line recognizes as not loaded yet. The
    // cache belongs to one thread, so it needs no lock.
    Html& drawing = drawings[name.toString()];
    if (drawing.IsEmpty())
        drawing = Html::Trusted(Util::GetData("icons/" + name.toString() + ".svg").simplified());
    if (title.IsEmpty())
        return Html::Format(R"(<span class="icon" data-icon="{}">{}</span>)", name, drawing);
    return Html::Format(R"(<span class="icon" data-icon="{}" title="{}">{}</span>)", name, title, drawing);
}

// The titles say yes or no in words, so the meaning doesn't depend on the drawing alone.
Html Preview::OkorNotIcon(bool ok) {
    return ok ? Icon(u"FieldCorrect", Phrase::Yes) : Icon(u"Close", Phrase::No);
}

Html Preview::ConstructGenericSnippet(QStringView icon, const Html& text, const Html& toolTip, bool compact,
                                      bool marked) {
    // The optional class names bring their own leading space, so both together give "snippet
    // compact marked".
    return Html::Format(R"(<div class="snippet{}{}" title="{}">{}<span>{}</span></div>)",
                        QStringView(compact ? u" compact" : u""), QStringView(marked ? u" marked" : u""), toolTip,
                        Icon(icon), text);
}

Html Preview::ActionBar(const Html& buttons) {
    return Html::Format(R"(<nav class="actions">{}</nav>)", buttons);
}

// A button counts as disabled if its target equals DisabledLink, which ActionButton passes when
// the command isn't allowed. The extra attributes also tell screen readers about it.
void Preview::AppendActionButton(Html& page, const QString& target, const Html& label, const Html& toolTip) {
    // Remove disabled buttons from the Tab order.
    page << Html::Format(
        R"(<a class="button" role="button" href="{}" title="{}"{}>{}</a>)", target, toolTip.IsEmpty() ? label : toolTip,
        target == PageLinks::DisabledLink ? Html::Format(R"( tabindex="-1" aria-disabled="true")") : Html(), label);
}

void Preview::AppendFilePath(Html& detailRows, const QString& path, const QString& name, const Html& caption) {
    if (path.isEmpty())
        return;
    // Without a file to open, show the name as plain text and keep the path in the tooltip.
    // ListPreviewVM updates the pages of assets and releases when the result of this check
    // changes.
    if (!CachedPathCheck::Exists(path)) {
        detailRows << DetailRow(caption, Html::Format(R"(<span title="{}">{}</span>)", path, name));
        return;
    }
    Html links = Html::Format(R"(<a href="{}" title="{}">{}</a>)", PageLinks::GetFileLink(path), path, name);
    // Outside macOS, add a second link to the folder that contains the file: for "/a/b.jpg" it
    // opens "/a".
    if (!Env::IsMacOS())
        links << Html::Format(R"( <a class="quiet" role="button" href="{}">{}</a>)",
                              PageLinks::GetFileLink(QFileInfo(path).path()), Icon(u"ImgFolder", Phrase::ShowFolder));
    detailRows << DetailRow(caption, links);
}

// The royalty values arrive as finished text and get nothing but a dollar sign here. The counts
// are formatted for the locale.
void Preview::AppendSalesSummaryTable(Html& page, qint64 downloads, const QString& royalty,
                                      const QString& royaltyPerDownload, qint64 recentViews, qint64 recentInteractions,
                                      const std::optional<QString>& royaltyPerAsset,
                                      const std::optional<QString>& sellThroughRate) {
    Html numbers;
    numbers << SummaryNumber(Phrase::Downloads, FormatNumber(downloads), Phrase::NumberOfDownloads)
            << SummaryNumber(Phrase::Royalty, AddDollarSign(royalty), Phrase::TotalRoyalty)
            << SummaryNumber(Phrase::RPD, AddDollarSign(royaltyPerDownload), Phrase::RoyaltyPerDownload);
    // A missing value leaves out its number altogether, so pages for which it makes no sense can
    // omit it.
    if (royaltyPerAsset)
        numbers << SummaryNumber(Phrase::RPA, AddDollarSign(*royaltyPerAsset), Phrase::RoyaltyPerAsset);
    if (sellThroughRate)
        numbers << SummaryNumber(Phrase::STR, *sellThroughRate, Phrase::SellThroughRate);
    // Before the first fetch, leave out views and interactions, because a zero would look like a
    // real count.
    if (Dbs::Admin().Data().ActivityFetchedOn)
        numbers << SummaryNumber(Icon(u"Views"), FormatNumber(recentViews), Phrase::RecentViews)
                << SummaryNumber(Icon(u"Interactions"), FormatNumber(recentInteractions), Phrase::RecentInteractions);
    page << Section(Phrase::Summary, WrapSummaryNumbersInList(numbers));
}

} // namespace Velmora
