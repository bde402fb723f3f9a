#include "previews/Preview.h"

#include "base/LookAt.h"
#include "previews/FirstStep.h"
#include "runtime/Util.h"
#include "settings/Admin.h"
#include "settings/Options.h"

#include <QFileInfo>

#include <cmath>

namespace Velmora {

QString Preview::WrapInHtmlBody(const Html& title, const Html& body, ViewSectionID section, PreviewSizeID size) {
    const double slider = Dbs::Options().View(section).GetPreviewSize(size);
    const auto pixels = [&](double factor, int least) { return int(std::nearbyint(factor * slider)) + least; };
    return Html::Of(R"(<!DOCTYPE html>
<html lang="{}" style="--font:{}px;--picture:{}px;--thumb:{}px;--card:{}px;--badge:{}px"><head><meta charset="utf-8">
<title>{}</title><link rel="stylesheet" href="/theme.css"><link rel="stylesheet" href="/pages/page.css">
</head><body><main>{}</main></body></html>)",
                    Dbs::Options().Data().UILanguage, int(std::nearbyint(11 + 6 * slider / 100)), pixels(5, 50),
                    pixels(1.5, 60), pixels(1.5, 20), pixels(0.15, 15), title, body)
        .ToString();
}

Html Preview::Title(const Html& text) {
    return Html::Of("<h1>{}</h1>", text);
}

Html Preview::Section(const Html& heading, const Html& content) {
    if (!heading.IsEmpty())
        return Html::Of("<section><h2>{}</h2>{}</section>", heading, content);
    return content.IsEmpty() ? Html() : Html::Of("<section>{}</section>", content);
}

Html Preview::Paragraph(const Html& text) {
    return Html::Of(R"(<p class="text">{}</p>)", text);
}

Html Preview::Facts(const Html& facts) {
    return facts.IsEmpty() ? Html() : Html::Of(R"(<dl class="facts">{}</dl>)", facts);
}

Html Preview::Fact(const Html& label, const Html& value, const Html& hover) {
    return Html::Of(R"(<div><dt title="{}">{}</dt><dd>{}</dd></div>)", hover, label, value);
}

Html Preview::Chips(const Html& chips) {
    if (chips.IsEmpty())
        return Html::Of(R"(<p class="note">{}</p>)", Literals::MissingValue);
    return Html::Of(R"(<ul class="chips">{}</ul>)", chips);
}

Html Preview::Chip(const Html& text, QStringView style) {
    return Html::Of(R"(<li class="{}">{}</li>)", style, text);
}

Html Preview::Badge(QStringView style, const Html& text) {
    return Html::Of(R"(<span class="badge {}">{}</span>)", style, text);
}

Html Preview::StatusLine(const QString& id, const Html& status, const QString& remark) {
    return Html::Of(R"(<div class="status"><span class="id">{}</span>{}<small>{}</small></div>)", id, status, remark);
}

Html Preview::Panel(QStringView style, QStringView icon, const Html& heading, const Html& content) {
    return Html::Of(R"(<div class="panel {}">{}<div>{}{}</div></div>)", style, Icon(icon),
                    heading.IsEmpty() ? Html() : Html::Of("<h2>{}</h2>", heading), content);
}

Html Preview::Figures(const Html& figures) {
    return Html::Of(R"(<dl class="figures">{}</dl>)", figures);
}

Html Preview::Figure(const Html& label, const Html& value, const Html& hover) {
    return Html::Of(R"(<div title="{}"><dt>{}</dt><dd>{}</dd></div>)", hover, label, value);
}

Html Preview::Placeholder(QStringView icon, const Html& heading, const Html& text, std::optional<FirstStep> step) {
    const Html button =
        step ? Html::Of(R"(<a class="button" role="button" href="{}">{}</a>)", PageLinks::Action(*step), TitleOf(*step))
             : Html();
    return Html::Of(R"(<div class="placeholder">{}<p class="lead">{}</p><p>{}</p>{}</div>)", Icon(icon), heading, text,
                    button);
}

Html Preview::Table(const std::vector<TableColumn>& columns, const Html& rows) {
    Html header;
    for (const auto& column : columns)
        header << Html::Of(R"(<th class="{}" title="{}">{}</th>)", QStringView(column.IsNumber ? u"number" : u""),
                           column.Hover, column.Caption);
    return Html::Of(R"(<div class="table"><table><thead><tr>{}</tr></thead><tbody>{}</tbody></table></div>)", header,
                    rows);
}

Html Preview::Row(std::initializer_list<Html> cells) {
    Html row = Html::Of("<tr>");
    for (const Html& cell : cells)
        row << cell;
    return row << Html::Of("</tr>");
}

Html Preview::Cell(const Html& content) {
    return Html::Of("<td>{}</td>", content);
}

Html Preview::NumberCell(const Html& content) {
    return Html::Of(R"(<td class="number">{}</td>)", content);
}

Html Preview::OnlyFirstXShown(qsizetype count, int x) {
    return count > x ? Html::Of(" <small>({})</small>", Env::rsc(Phrase::OnlyFirstShown, x)) : Html();
}

void Preview::AppendOnlyFirstXShown(Html& page, int x) {
    page << Html::Of(R"(<p class="note">({})</p>)", Env::rsc(Phrase::OnlyFirstShown, x));
}

void Preview::AppendSmallPrint(Html& page, const Html& text) {
    page << Html::Of(R"(<p class="note">{}</p>)", text);
}

void Preview::AppendNoStatsData(Html& page) {
    page << Placeholder(u"Sales", Phrase::ThereAreNoSalesYet, Phrase::ImportStatementsAdvice,
                        FirstStep::ImportStatements);
}

void Preview::AppendInfoPanel(Html& page, const Html& text) {
    page << Panel(u"accent", u"Information", {}, Html::Of("<div>{}</div>", text));
}

Html Preview::Labeled(const Html& label, const Html& value) {
    return Html::Of(R"(<span class="label">{}{}</span>{})", label, Literals::LabelSeparator, value);
}

QString Preview::Amount(const QString& number) {
    return number.startsWith('-') ? "-$" + number.sliced(1) : '$' + number;
}

Html Preview::ExactAmount(const Decimal& amount) {
    const QString text = Amount(Util::As5DecimalString(amount));
    return Html::Of(R"({}<span class="fine">{}</span>)", text.chopped(3), text.right(3));
}

QString Preview::Count(qint64 number) {
    return QLocale().toString(number);
}

QString Preview::ConstructDateOnly(const std::optional<DateTime>& date) {
    return date ? Util::GetSmartDateString(date) : Literals::MissingValue.toString();
}

QString Preview::ConstructDate(const std::optional<DateTime>& date) {
    return date ? Util::GetSmartDateTimeString(date) : Literals::MissingValue.toString();
}

Html Preview::Icon(QStringView name, const Html& title) {
    // The drawing itself and not its address: only so does it take the color of the text.
    thread_local QHash<QString, Html> drawings;
    if (name.isEmpty())
        return {};
    Html& drawing = drawings[name.toString()];
    if (drawing.IsEmpty())
        drawing = Html::Trusted(Util::GetData("icons/" + name.toString() + ".svg").simplified());
    if (title.IsEmpty())
        return Html::Of(R"(<span class="icon" data-icon="{}">{}</span>)", name, drawing);
    return Html::Of(R"(<span class="icon" data-icon="{}" title="{}">{}</span>)", name, title, drawing);
}

Html Preview::OkorNotIcon(bool ok) {
    return ok ? Icon(u"FieldCorrect", Phrase::Yes) : Icon(u"Close", Phrase::No);
}

Html Preview::ConstructGenericSnippet(QStringView icon, const Html& text, const Html& hover, bool compact,
                                      bool marked) {
    return Html::Of(R"(<div class="snippet{}{}" title="{}">{}<span>{}</span></div>)",
                    QStringView(compact ? u" compact" : u""), QStringView(marked ? u" marked" : u""), hover, Icon(icon),
                    text);
}

Html Preview::ActionBar(const Html& buttons) {
    return Html::Of(R"(<nav class="actions">{}</nav>)", buttons);
}

void Preview::AppendActionButton(Html& page, const QString& target, const Html& label, const Html& hover) {
    // The keyboard passes a refused one by.
    page << Html::Of(R"(<a class="button" role="button" href="{}" title="{}"{}>{}</a>)", target,
                     hover.IsEmpty() ? label : hover,
                     target == PageLinks::Refused ? Html::Of(R"( tabindex="-1" aria-disabled="true")") : Html(), label);
}

void Preview::AppendFilePath(Html& facts, const QString& path, const QString& name, const Html& caption) {
    if (path.isEmpty())
        return;
    if (!Glance::IsThere(path)) {
        facts << Fact(caption, Html::Of(R"(<span title="{}">{}</span>)", path, name));
        return;
    }
    Html links = Html::Of(R"(<a href="{}" title="{}">{}</a>)", PageLinks::File(path), path, name);
    if (!Env::IsMacOS())
        links << Html::Of(R"( <a class="quiet" role="button" href="{}">{}</a>)",
                          PageLinks::File(QFileInfo(path).path()), Icon(u"ImgFolder", Phrase::ShowFolder));
    facts << Fact(caption, links);
}

void Preview::AppendSalesSummaryTable(Html& page, qint64 downloads, const QString& royalty,
                                      const QString& royaltyPerDownload, qint64 recentViews, qint64 recentInteractions,
                                      const std::optional<QString>& royaltyPerAsset,
                                      const std::optional<QString>& sellThroughRate) {
    Html figures;
    figures << Figure(Phrase::Downloads, Count(downloads), Phrase::NumberOfDownloads)
            << Figure(Phrase::Royalty, Amount(royalty), Phrase::TotalRoyalty)
            << Figure(Phrase::RPD, Amount(royaltyPerDownload), Phrase::RoyaltyPerDownload);
    if (royaltyPerAsset)
        figures << Figure(Phrase::RPA, Amount(*royaltyPerAsset), Phrase::RoyaltyPerAsset);
    if (sellThroughRate)
        figures << Figure(Phrase::STR, *sellThroughRate, Phrase::SellThroughRate);
    if (Dbs::Admin().Data().ActivityFetchedOn)
        figures << Figure(Icon(u"Views"), Count(recentViews), Phrase::RecentViews)
                << Figure(Icon(u"Interactions"), Count(recentInteractions), Phrase::RecentInteractions);
    page << Section(Phrase::Summary, Figures(figures));
}

} // namespace Velmora
