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

/// The frame of every page, and the fragments that pages are made of. Their looks are in resources/pages/page.css.
/// What reads records or settings belongs to the main thread, and says so.
class Preview {
public:
    /// How many thumbnails a page shows of a selection.
    static constexpr int MaxThumbs = 100;

    /// The whole page around a body, as large as the section's slider says. Only screen readers tell its title. Main
    /// thread.
    static QString WrapInHtmlBody(const Html& title, const Html& body, ViewSectionID section, PreviewSizeID size);

    // Blocks.

    static Html Title(const Html& text);
    /// Content with a heading above it, unless that is empty. Nothing at all when both are.
    static Html Section(const Html& heading, const Html& content);
    static Html Paragraph(const Html& text);
    /// Pairs of a label and a value, one below the other. Nothing when there are none.
    static Html DetailList(const Html& detailRows);
    static Html DetailRow(const Html& label, const Html& value, const Html& toolTip = {});
    /// Words in a row, each in a frame. Styles are "term", "candidate" and "free".
    static Html ChipList(const Html& chips);
    static Html Chip(const Html& text, QStringView style = u"term");
    /// Styles are "good", "warning", "bad", "accent" and "plain".
    static Html Badge(QStringView style, const Html& text);
    /// An ID if there is one, a status, and a remark on that.
    static Html StatusLine(const QString& id, const Html& status, const QString& remark = {});
    static Html Panel(QStringView style, QStringView icon, const Html& heading, const Html& content);
    /// Large numbers side by side.
    static Html SummaryList(const Html& numbers);
    static Html SummaryNumber(const Html& label, const Html& value, const Html& toolTip = {});
    /// What stands in the middle of a page that has nothing to show. The step is a button below the text.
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

    // Notes.

    /// " (only the first 100 are shown)" behind a heading, if there are more.
    static Html OnlyFirstXShown(qsizetype count, int max = MaxThumbs);
    static void AppendOnlyFirstXShown(Html& page, int max);
    static void AppendSmallPrint(Html& page, const Html& text);
    static void AppendNoStatsData(Html& page);
    static void AppendInfoPanel(Html& page, const Html& text);

    // Values.

    /// "Label: value"
    static Html Labeled(const Html& label, const Html& value);
    /// An amount with its sign of currency in front.
    static QString AddDollarSign(const QString& number);
    /// An amount with five places, as statements have them. Those behind the cents stand back.
    static Html ExactAmount(const Decimal& amount);
    /// A number with the groups of the user's locale.
    static QString FormatNumber(qint64 number);
    /// In local time. A dash for none.
    static QString ConstructDateOnly(const std::optional<DateTime>& date);
    static QString ConstructDate(const std::optional<DateTime>& date);

    /// A drawing of resources/icons, in the color of the text around it. Nothing for the empty name.
    static Html Icon(QStringView name, const Html& title = {});
    static Html OkorNotIcon(bool ok);
    /// An icon and a text: a line of its own, or a `compact` piece of a card.
    static Html ConstructGenericSnippet(QStringView icon, const Html& text, const Html& toolTip = {},
                                        bool compact = false, bool marked = false);

    // Commands.

    static Html ActionBar(const Html& buttons);
    /// Without a hover text the label is that too.
    static void AppendActionButton(Html& page, const QString& target, const Html& label, const Html& toolTip);

    template <typename Command>
    static Html ActionButton(Command command, const CommandState& state, const Html& label) {
        Html button;
        AppendActionButton(button, state.IsAllowed ? PageLinks::Action(command) : PageLinks::DisabledLink.toString(),
                           label, state.Title);
        return button;
    }

    /// For a command of a list's Grid, which says whether it is allowed. Main thread.
    template <typename Grid, typename Command>
    static Html ActionButton(Command command, const typename Grid::Selection& selection, const Html& label) {
        return ActionButton(command, Grid::CommandAllow(command, selection), label);
    }

    /// A button whose label is short, and the same in every language.
    template <typename Grid, typename Command>
    static Html PortalButton(Command command, const typename Grid::Selection& selection) {
        return ActionButton(command, {Grid::CommandAllow(command, selection).IsAllowed, Env::rsc(Phrase::ViewOnPortal)},
                            QStringView(u"Web"));
    }

    // Records.

    /// A Fact that opens the file, if a Glance has found it. Nothing for the empty path. Main thread.
    static void AppendFilePath(Html& detailRows, const QString& path, const QString& name, const Html& caption);

    /// Views and interactions are left out until the agency told any. Main thread.
    static void AppendSalesSummaryTable(Html& page, qint64 downloads, const QString& royalty,
                                        const QString& royaltyPerDownload, qint64 recentViews,
                                        qint64 recentInteractions, const std::optional<QString>& royaltyPerAsset = {},
                                        const std::optional<QString>& sellThroughRate = {});

    /// A record's cached picture, or a placeholder while there is none.
    static Html Picture(ImgSize size, const QUuid& recordID, const DateTime& changedAt, const Html& toolTip = {});
    /// Shows a Picture large. The small form is for pages on which something below the picture matters more.
    static Html MainPicture(const Html& picture, bool isSmall = false);

    static Html Thumb(const Asset& asset, bool withCaption, bool markDeleted = true);
    static Html ThumbList(const Html& thumbs);

    /// The first `max` of the assets; a caption leads to the asset's batch. Main thread.
    static void AppendThumbs(Html& page, std::span<const std::shared_ptr<Asset>> assets, bool withCaption, int max,
                             bool markDeleted = true);
    /// Uncropped and without captions, in rows that fill the width. Their page needs JustifiedImgGridCSSStyle.
    static void AppendJustifiedThumbs(Html& page, std::span<const std::shared_ptr<Asset>> assets, int max);
    static Html JustifiedImgGridCSSStyle();
    /// Pictures of the web.
    static void AppendForeignThumbs(Html& page, const QStringList& addresses, int max);
};

} // namespace Velmora
