#pragma once

#include "base/DateTime.h"
#include "grids/GridCommand.h"
#include "previews/Html.h"
#include "previews/PageLinks.h"

#include <memory>

namespace Velmora {

class Asset;
class Decimal;
enum class SetupStep;
enum class ImgSize;
enum class PreviewSizeID;
enum class ViewSectionID;

/// Builds the parts of the HTML pages that the main window shows, for example beside a list.
/// MacApp/resources/pages/page.css defines their looks. Functions that read records or settings are marked "Main thread
/// only".
class Preview {
public:
    /// The maximum number of thumbnails on a page.
    static constexpr int MaxThumbs = 100;

    /// Returns a complete HTML page with this body. The size slider of the section sets the size of fonts and pictures.
    /// The title isn't visible, but screen readers read it. Main thread only.
    static QString WrapInHtmlBody(const Html& title, const Html& body, ViewSectionID section, PreviewSizeID size);

    // Blocks of a page.

    static Html Title(const Html& text);
    /// Returns a section with a heading, or without one if `heading` is empty. Returns nothing if both are empty.
    static Html Section(const Html& heading, const Html& content);
    static Html Paragraph(const Html& text);
    /// Returns a list of detail rows, or nothing if there are none. DetailRow makes a row from a label and a value.
    static Html DetailList(const Html& detailRows);
    static Html DetailRow(const Html& label, const Html& value, const Html& toolTip = {});
    /// Returns a list of keywords, or a dash if there are none. Chip makes a keyword with a frame. Its style is "term",
    /// "candidate" (a text that the user proposes as a new term) or "free" (a keyword without a term).
    static Html ChipList(const Html& chips);
    static Html Chip(const Html& text, QStringView style = u"term");
    /// Returns a colored label. `style` is "good", "warning", "bad", "accent" or "plain".
    static Html Badge(QStringView style, const Html& text);
    /// Returns a line with an ID, a status and a remark about the status. ID and remark may be empty.
    static Html StatusLine(const QString& id, const Html& status, const QString& remark = {});
    static Html Panel(QStringView style, QStringView icon, const Html& heading, const Html& content);
    /// Returns a summary: a row of numbers in large print. SummaryNumber makes each of them.
    static Html WrapSummaryNumbersInList(const Html& numberItems);
    static Html SummaryNumber(const Html& label, const Html& value, const Html& toolTip = {});
    /// Returns the text for the middle of a page that has nothing to show. If `step` is given, a button below the text
    /// starts this step, such as the import of royalty statements.
    static Html Placeholder(QStringView icon, const Html& heading, const Html& text = {},
                            std::optional<SetupStep> step = {});

    struct TableColumn {
        Html Caption;
        Html ToolTip = {};
        bool IsNumber = false;
    };

    static Html Table(const std::vector<TableColumn>& columns, const Html& rows);
    static Html Row(std::initializer_list<Html> cells);
    static Html Cell(const Html& content);
    static Html NumberCell(const Html& content);

    // Short notes.

    /// Returns " (only the first 100 are shown)" for the end of a heading, or nothing if `count` isn't greater than
    /// `max`.
    static Html OnlyFirstXShown(qsizetype count, int max = MaxThumbs);
    static void AppendOnlyFirstXShown(Html& page, int max);
    static void AppendSmallPrint(Html& page, const Html& text);
    static void AppendNoStatsData(Html& page);
    static void AppendInfoPanel(Html& page, const Html& text);

    // These functions format amounts, numbers and dates as text.

    /// Returns "Label: value".
    static Html Labeled(const Html& label, const Html& value);
    /// Returns the amount with a dollar sign, such as "$5.00" or "-$5.00".
    static QString AddDollarSign(const QString& number);
    /// Returns an amount with five decimal places, as statements have them. The last three are gray, because they are
    /// less important.
    static Html ExactAmount(const Decimal& amount);
    /// Returns a number with the thousands separators of the user's locale.
    static QString FormatNumber(qint64 number);
    /// Returns the date in local time, or a dash if there is none. ConstructDate adds the time of day.
    static QString ConstructDateOnly(const std::optional<DateTime>& date);
    static QString ConstructDate(const std::optional<DateTime>& date);

    /// Returns a drawing from MacApp/resources/icons in the color of the text around it. Returns nothing if the name is
    /// empty.
    static Html Icon(QStringView name, const Html& title = {});
    static Html OkorNotIcon(bool ok);
    /// Returns an icon with a text on a line of its own. With `compact`, several fit on one line. With `marked`, the
    /// text is red.
    static Html ConstructGenericSnippet(QStringView icon, const Html& text, const Html& toolTip = {},
                                        bool compact = false, bool marked = false);

    // Buttons.

    static Html ActionBar(const Html& buttons);
    /// Appends a button. If `toolTip` is empty, the tooltip repeats the label.
    static void AppendActionButton(Html& page, const QString& target, const Html& label, const Html& toolTip);

    template <typename Command>
    static Html ActionButton(Command command, const CommandState& state, const Html& label) {
        Html button;
        AppendActionButton(button,
                           state.IsAllowed ? PageLinks::GetActionLink(command) : PageLinks::DisabledLink.toString(),
                           label, state.Title);
        return button;
    }

    /// Returns a button for a list's command. Grid::CommandAllow decides whether the button is enabled. Main thread
    /// only.
    template <typename Grid, typename Command>
    static Html ActionButton(Command command, const typename Grid::Selection& selection, const Html& label) {
        return ActionButton(command, Grid::CommandAllow(command, selection), label);
    }

    /// Returns the button that shows the selected records on the portal. Its label "Web" is short and the same in every
    /// language.
    template <typename Grid, typename Command>
    static Html PortalButton(Command command, const typename Grid::Selection& selection) {
        return ActionButton(command, {Grid::CommandAllow(command, selection).IsAllowed, Env::rsc(Phrase::ViewOnPortal)},
                            QStringView(u"Web"));
    }

    // Files, sales and pictures.

    /// Appends a detail row with the name of a file. It links to the file if CachedPathCheck has found it. Appends
    /// nothing if the path is empty. Main thread only.
    static void AppendFilePath(Html& detailRows, const QString& path, const QString& name, const Html& caption);

    /// Appends a summary of downloads and royalties. Once a sync has fetched views and interactions from the agency,
    /// the summary includes them, too. Main thread only.
    static void AppendSalesSummaryTable(Html& page, qint64 downloads, const QString& royalty,
                                        const QString& royaltyPerDownload, qint64 recentViews,
                                        qint64 recentInteractions, const std::optional<QString>& royaltyPerAsset = {},
                                        const std::optional<QString>& sellThroughRate = {});

    /// Returns a record's cached picture, or an icon if there is none.
    static Html Picture(ImgSize size, const QUuid& recordID, const DateTime& changedAt, const Html& toolTip = {});
    /// Returns the main picture of a page in its frame. With `isSmall`, the frame has less height, for pages on which
    /// something below the picture is more important.
    static Html MainPicture(const Html& picture, bool isSmall = false);

    static Html Thumb(const Asset& asset, bool withCaption, bool markDeleted = true);
    static Html ThumbList(const Html& thumbs);

    /// Appends thumbnails of the first `max` assets. With `withCaption`, each links to the asset in its batch. Main
    /// thread only.
    static void AppendThumbs(Html& page, std::span<const std::shared_ptr<Asset>> assets, bool withCaption, int max,
                             bool markDeleted = true);
    /// Appends thumbnails without links, in rows that fill the width of the page. The page must contain
    /// JustifiedImgGridCSSStyle.
    static void AppendJustifiedThumbs(Html& page, std::span<const std::shared_ptr<Asset>> assets, int max);
    static Html JustifiedImgGridCSSStyle();
    /// Appends pictures from the web. Each links to its own address.
    static void AppendForeignThumbs(Html& page, const QStringList& addresses, int max);
};

} // namespace Velmora
