/*
 * Builds the page for one brief by appending pieces of Html to a page that the caller owns.
 * AppendSingleInfo sets the order of the pieces and calls the helpers above it, which only read
 * the brief and share no state. Plain fields are escaped when they become Html, but the body and
 * the example images contain mark-up of their own and therefore go through Html::Sanitized. The
 * buttons and the interest link carry grid commands as action links, so nothing is executed while
 * the page is built.
 */
#include "previews/BriefPreview.h"

#include "agency/Brief.h"
#include "grids/BriefGrid.h"
#include "grids/Icons.h"
#include "previews/Preview.h"

namespace Velmora {

namespace {

using Command = BriefGridCommand;

// Limits the icons, not the points: a brief with 40 points shows 12 stars, one with 5 shows 5.
constexpr int MaxRewardIcons = 12;

/// Returns four large buttons: three that create a batch for the brief, and one that opens the brief on the portal. A
/// button whose command isn't allowed is gray.
Html CommandTiles(const std::shared_ptr<Brief>& brief) {
    // Asks the grid about this one brief for each button, so some buttons can be gray while others
    // work. A gray button has only its icon, without a caption, and its tooltip gives the reason
    // instead of the command's own text.
    const auto tile = [&](Command command, QStringView icon, Phrase caption, Phrase toolTip) {
        if (!BriefGrid::CommandAllow(command, {brief}).IsAllowed)
            return Html::Format(
                R"(<a class="tile" role="button" href="{}" title="{}" tabindex="-1" aria-disabled="true">{}</a>)",
                PageLinks::DisabledLink, Phrase::BriefNotForYou, Preview::Icon(icon));
        return Html::Format(R"(<a class="tile" role="button" href="{}" title="{}">{}{}</a>)",
                            PageLinks::GetActionLink(command), toolTip, Preview::Icon(icon), caption);
    };
    return Html::Format(R"(<nav class="tiles">{}{}{}{}</nav>)",
                        tile(Command::CreatePhotoBatch, Icons::ForType(AssetType::Photo), Phrase::CreateBatchForPhotos,
                             Phrase::PhotosWanted),
                        tile(Command::CreateVideoBatch, Icons::ForType(AssetType::Video), Phrase::CreateBatchForVideos,
                             Phrase::VideosWanted),
                        tile(Command::CreateIllustrationBatch, Icons::ForType(AssetType::Illustration),
                             Phrase::CreateBatchForIllustrations, Phrase::IllustrationsWanted),
                        tile(Command::ViewOnKRTSite, u"Portal", Phrase::ViewOnPortal, Phrase::ViewOnPortal));
}

// The link offers the opposite of the current state. A brief marked as interesting shows the
// filled heart and links to NotInterested; otherwise the outline links to Interested.
Html InterestedSnippet(const Brief& brief) {
    const bool isInterested = brief.Is(BriefFlag::Interested);
    const QString text = brief.FlagStr(BriefFlag::Interested);
    return Preview::ConstructGenericSnippet(
        isInterested ? QStringView(u"ImgHeart") : u"HeartOutline",
        Html::Format(R"({} · <a href="{}">{}</a>)", text,
                     PageLinks::GetActionLink(isInterested ? Command::NotInterested : Command::Interested),
                     Phrase::Change),
        text);
}

Html BriefDetails(const Brief& brief) {
    const BriefFields& fields = brief.Data();
    // The operator returns its left operand, so `lines` starts with the interest row, followed by
    // the reward row. The rows below are appended in the order of the calls.
    Html lines = InterestedSnippet(brief) << BriefPreview::ConstructRewardSnippet(brief);
    // `marked` stays false unless a call sets it, which only the row with the end date does.
    const auto line = [&](QStringView icon, Phrase label, const QString& value, Phrase toolTip, bool marked = false) {
        lines << Preview::ConstructGenericSnippet(icon, Preview::Labeled(label, value), toolTip, false, marked);
    };
    line(u"Briefs", Phrase::Type, brief.TypeLongStr(), Phrase::Type);
    line(u"Globe", Phrase::Regions, fields.Regions, Phrase::Regions);
    line(u"Date", Phrase::Starts, Preview::ConstructDateOnly(fields.StartsAt), Phrase::FirstDayOfBrief);
    // The end date is marked by the brief's status, not by comparing the date with today.
    line(u"Date", Phrase::Ends, Preview::ConstructDateOnly(fields.ExpiresAt), Phrase::LastDayOfBrief,
         brief.Status() == BriefStatus::Ended);
    // From here on, rows appear only if the condition applies, while the rows above are added for
    // every brief.
    if (brief.Is(BriefFlag::AlwaysNeeded))
        lines << Preview::ConstructGenericSnippet(u"ImgInfinite", Phrase::AlwaysNeeded, Phrase::AlwaysNeeded);
    if (brief.Is(BriefFlag::ExclusivesOnly))
        lines << Preview::ConstructGenericSnippet(u"ImgCrown", Phrase::BriefExclusive,
                                                  Phrase::OnlyForExclusiveContributors);
    if (brief.ModelsRequired())
        lines << Preview::ConstructGenericSnippet(u"TypeModelRelease", Phrase::Models, Phrase::ModelsRequired);
    return Html::Format(R"(<div class="snippets">{}</div>)", lines);
}

} // namespace

void BriefPreview::AppendSingleInfo(Html& page, const std::shared_ptr<Brief>& brief) {
    const BriefFields& fields = brief->Data();
    // Only a running brief gets the "good" badge. Any other status, such as Ended, is shown in the
    // plain style.
    const QStringView style = brief->Status() == BriefStatus::Running ? QStringView(u"good") : u"plain";
    Html keywords;
    for (const QString& keyword : fields.Keywords.AsSortedList())
        keywords << Preview::Chip(keyword);
    // The picture is requested with the time of the last update, or with the time when the brief
    // was added if it has never been updated.
    page << Preview::Title(fields.Title)
         << Preview::MainPicture(Preview::Picture(ImgSize::Large, fields.ID, fields.UpdatedAt.value_or(fields.AddedAt)))
         << CommandTiles(brief)
         << Preview::StatusLine(Env::rsc(Phrase::Brief) + ' ' + fields.MEID, Preview::Badge(style, brief->StatusStr()))
         << Preview::Section(fields.Title, BriefDetails(*brief))
         << Html::Format(R"(<div class="prose">{}</div><div class="examples">{}</div>)", Html::Sanitized(fields.Body),
                         Html::Sanitized(fields.ExampleImages))
         << Preview::Section(Phrase::Keywords, Preview::ChipList(keywords));
}

Html BriefPreview::ConstructRewardSnippet(const Brief& brief) {
    Html stars;
    // With zero or negative points the loop doesn't run, `stars` stays empty, and the row shows
    // the text for a missing value instead of an empty span.
    for (int point = 0; point < std::min(brief.Data().RewardPoints, MaxRewardIcons); ++point)
        stars << Preview::Icon(u"StarBlackFilled");
    return Preview::ConstructGenericSnippet(
        u"StarBlackOutline",
        Preview::Labeled(Phrase::Points, stars.IsEmpty() ? Html(Literals::MissingValue)
                                                         : Html::Format(R"(<span class="reward">{}</span>)", stars)));
}

} // namespace Velmora
