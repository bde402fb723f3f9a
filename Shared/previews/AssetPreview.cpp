/*
 * Builds the information page beside the asset list, for one asset or for several. For one asset,
 * AppendSingleInfo puts the title and the buttons first and then fills a single block from the
 * helpers above it, from the status line down to the keywords and, for an active asset, the
 * publication data. Most detail rows go through FieldRows, which asks the field restrictions
 * before GetFieldValue reads the value. For several assets, MultiInfo shows buttons and
 * thumbnails. The helpers read the shared tables in Dbs directly and keep no state of their own.
 */
#include "previews/AssetPreview.h"

#include "agency/Brief.h"
#include "catalogue/Asset.h"
#include "catalogue/AssetTexts.h"
#include "catalogue/Terms.h"
#include "grids/AssetGrid.h"
#include "grids/Icons.h"
#include "previews/ReviewPreview.h"
#include "runtime/Util.h"
#include "settings/Admin.h"
#include "submission/Reviews.h"
#include "upload/AssetMetadataWriter.h"

namespace Velmora {

namespace {

using Command = AssetGridCommand;

/// Returns the button that queues the asset. If it is disabled, its tooltip explains why, unless the asset is already
/// queued.
Html QueueButton(const std::shared_ptr<Asset>& asset) {
    CommandState state = AssetGrid::CommandAllow(Command::QueueUpload, {asset});
    if (!state.IsAllowed && !asset->IsInQueue())
        state.Title = Env::rsc(asset->GetUploadQueueObstacle());
    return Preview::ActionButton(Command::QueueUpload, state, Phrase::QueueForUploadLink);
}

// The buttons appear in the order of this chain. The last one depends on the asset: a deleted
// asset gets Restore in the place of Delete, so the two are not offered together.
Html ActionBar(const std::shared_ptr<Asset>& asset) {
    const auto button = [&](Command command, const Html& label) {
        return Preview::ActionButton<AssetGrid>(command, AssetGrid::Selection{asset}, label);
    };
    return Preview::ActionBar(
        button(Command::Edit, Phrase::Edit)
        << button(Command::Move, Phrase::Move) << button(Command::ReImport, Phrase::ReplaceFileLink)
        << QueueButton(asset) << Preview::PortalButton<AssetGrid>(Command::ViewOnKRTSite, AssetGrid::Selection{asset})
        << (asset->IsDeleted() ? button(Command::Undelete, Phrase::Restore) : button(Command::Delete, Phrase::Delete)));
}

Html StatusLine(const Asset& asset) {
    // An asset that the reviewers have sent back (Revise) belongs to the same status group as new assets. But here it
    // gets the color of a warning, like its batch and its review, because the user has to revise it.
    const QStringView style = asset.Status() == AssetStatus::Revise
                                  ? QStringView(u"warning")
                                  : AssetPreview::GetStatusGroupStyle(asset.StatusGroup());
    // For a deleted asset, the text beside the badge is the stored status, and the brief notes are
    // left out.
    return Preview::StatusLine(asset.MasterID(), Preview::Badge(style, asset.StatusStr()),
                               asset.IsDeleted() ? Asset::StatusAsStr(asset.StoredStatus(), false)
                                                 : asset.BriefNotes());
}

// Fields whose text comes from an accessor of their own are handled in the switch. The others are
// read with GetField and formatted by the type they hold: bool, qint32 or QString. std::get throws
// for a further type, so a field with such a value needs its own case here.
Html GetFieldValue(const Asset& asset, FieldDef field) {
    switch (field) {
    // Both fields show the same shoot date. Metadata asks for both, and the field restrictions
    // decide which of the rows appear.
    case FieldDef::CameraShotDate:
    case FieldDef::RecordedDate:
        return Util::GetSmartDateString(asset.ShootDate());
    case FieldDef::ShootCountry:
        return asset.ShootCountryName();
    case FieldDef::SiteDestination:
        return AssetTexts::GetNamesOfSitesToSellOn(asset).join(", ");
    case FieldDef::Collection:
        return asset.QuarrinCollectionName();
    default:
        break;
    }
    const FieldValue value = asset.GetField(field);
    // This tests whether the value is a bool, not whether it is true, so false also ends here and
    // goes to OkorNotIcon.
    if (const auto* on = std::get_if<bool>(&value))
        return Preview::OkorNotIcon(*on);
    return std::holds_alternative<qint32>(value) ? AssetTexts::GetTextOfFieldWithValueList(asset, field)
                                                 : std::get<QString>(value);
}

/// Returns a detail row for each field that the portal has for this type of asset and doesn't hide. Empty fields get a
/// row, too.
Html FieldRows(const Asset& asset, std::initializer_list<FieldDef> fields) {
    const auto& rules = Dbs::Admin().Data().FieldRestrictions;
    Html detailRows;
    for (const FieldDef field : fields)
        if (!rules.FieldIsNullOrHidden(asset.APIType(), field))
            detailRows << Preview::DetailRow(FieldRestriction::FieldLabel(field), GetFieldValue(asset, field));
    return detailRows;
}

// Collects rows from three sources: file properties read straight from the asset, fields that
// FieldRows filters by the restrictions, and the nomination and brief rows, which need more than
// plain text. They go into one list, so the order of the statements is the order on the page.
Html Metadata(const Asset& asset) {
    using enum FieldDef;
    Html detailRows;
    Preview::AppendFilePath(detailRows, asset.FileOrigPath(), asset.FileOrigName(), Phrase::OriginalFile);
    Preview::AppendFilePath(detailRows, asset.RasterOrigPath(), asset.RasterOrigName(), Phrase::JPEGFile);
    detailRows << FieldRows(asset, {AlternateId});
    if (const qint64 size = asset.FileOrRasterOrigSize(); size > 0)
        detailRows << Preview::DetailRow(
            Phrase::FileSizeLabel,
            Html::Format("{} <small>({})</small>", Util::ReadableFileSize(size), Preview::FormatNumber(size)));
    if (asset.ImageWidth() > 0)
        detailRows << Preview::DetailRow(Phrase::Width, asset.ImageWidth());
    if (asset.ImageHeight() > 0)
        detailRows << Preview::DetailRow(Phrase::Height, asset.ImageHeight());
    // A clip length of zero is passed on as empty text, so the row doesn't show a duration of
    // zero.
    if (asset.AssetMediaType() == MediaType::Video)
        detailRows << Preview::DetailRow(Phrase::Length, asset.ClipLength() > 0 ? asset.ClipLengthStr() : QString())
                   << Preview::DetailRow(Phrase::PosterTimecode, asset.PosterTimecode())
                   << Preview::DetailRow(Phrase::Format, asset.Format())
                   << Preview::DetailRow(Phrase::FrameRate, AssetTexts::VideoFramerateStr(asset))
                   << Preview::DetailRow(Phrase::VideoCodec, asset.VideoCodec())
                   << Preview::DetailRow(Phrase::PixelFormat, asset.VideoPixelFormat())
                   << Preview::DetailRow(Phrase::AudioCodec, asset.AudioCodec())
                   << FieldRows(asset, {ShotSpeed, Audio});
    detailRows << FieldRows(asset, {CameraShotDate, RecordedDate, ShootCountry, City, ProvinceState});
    if (asset.TPlusAccepted())
        detailRows << Preview::DetailRow(
            asset.NominationStr(), Preview::Icon(Icons::ForNomination(asset.Nomination()), asset.NominationStr()));
    detailRows << FieldRows(asset, {VisualColor});
    // This row can't come from FieldRows, because its label depends on whether the asset is
    // editorial, and its value may be a link.
    if (Dbs::Admin().Data().FieldRestrictions.GetForTypeAndDef(asset.APIType(), EventID))
        detailRows << AssetPreview::BriefCodeWithLink(asset.IsEditorial(), asset.EventID(), asset.Brief());
    return Preview::DetailList(detailRows);
}

// AppendSingleInfo adds this list just for the QUARRIN domain. The position of a field here is the
// position of its row. The restrictions still decide whether the row appears, and GetFieldValue
// must be able to format a field that is added.
Html AgencyFields(const Asset& asset) {
    using enum FieldDef;
    // clang-format off
    return Preview::DetailList(FieldRows(asset, {
        RawMediaType, OriginalMediaFormat, OriginalFrameComposition, OriginalFrameRate, OriginalFrameSize, MediaFormat,
        FrameComposition, FrameRate, FrameSize, MasteredToCompression, ClipType, CreditLine, Copyright,
        ContentProviderTitle, ContentProviderName, Source, ParentSource, PreferredLicenseModel, SourceCode,
        RiskCategory, IptcCategory, IptcCaptionWriter, SiteDestination, Collection, ReleaseInformation, PulledReason,
        Rank, SpecialInstructions, EditorialUseOnly, ExclusiveToQuarrin, ReadyForSale, ExclusiveCoverage}));
    // clang-format on
}

/// Returns a panel for the review, unless it has accepted the asset, and a panel for the asset's errors.
Html ReviewAndErrors(const Asset& asset, const Review* review) {
    Html panels;
    if (review && review->Status() != ReviewStatus::Accepted)
        panels << ReviewPreview::ReviewPanel(*review, Phrase::Review, false);
    if (asset.HasErrors())
        panels << Preview::Panel(u"bad", u"Warning", Phrase::Errors, Html::Trusted(asset.ErrorStringHtml()));
    return panels;
}

Html ReleaseNames(const Asset& asset) {
    Html names;
    for (const auto& release : asset.ReleaseRefs().Releases())
        names << Preview::ConstructGenericSnippet(Icons::ForType(release->Type()), release->Name());
    // The names come from the release references, but HasLocalReleases decides whether the section
    // appears. If it returns false, the collected names are dropped.
    return asset.HasLocalReleases() ? Preview::Section(Phrase::ReleasesSection, names) : Html();
}

// Shows the keywords in two groups: first the terms that the asset refers to, then the keywords
// that the metadata writer reports as having no term. If the asset has "boat" and "sea" and just
// "sea" is reported, the chips of the terms come first, and one "free" chip with "sea" follows.
Html KeywordChips(const Asset& asset) {
    Html chips;
    for (const qint32 id : asset.TermRefs().AsSortedList()) {
        // The result is dereferenced at once, so the IDs in TermRefs must exist in Dbs::Terms().
        const auto term = Dbs::Terms()[id];
        chips << Preview::Chip(term->Text(), term->IsCandidate() ? QStringView(u"candidate") : u"term");
    }
    const QStringList withoutTerm = AssetMetadataWriter::KeywordsWithoutTerm(asset);
    // Go through the sorted keywords and filter them, instead of going through `withoutTerm`, so
    // that the free chips are sorted whatever the order of that list.
    for (const QString& text : asset.Keywords().AsSortedList())
        if (withoutTerm.contains(text))
            chips << Preview::Chip(text, u"free");
    return Preview::Section(Phrase::Keywords, Preview::ChipList(chips));
}

Html PublicationSection(const Asset& asset) {
    Html lines;
    const auto line = [&](QStringView icon, Phrase label, const QString& value, const Html& toolTip = {}) {
        lines << Preview::ConstructGenericSnippet(icon, Preview::Labeled(label, value), toolTip);
    };
    const auto date = [&](const std::optional<DateTime>& value, Phrase label, Phrase toolTip) {
        if (value)
            line(u"Date", label, Preview::ConstructDate(value), toolTip);
    };
    date(asset.ShootDate(), Phrase::Created, Phrase::DateWhenAssetWasCreated);
    date(asset.UploadedAt(), Phrase::Uploaded, Phrase::UploadDate);
    date(asset.UpdatedAt(), Phrase::Updated, Phrase::DateOfLastUpdate);
    if (Dbs::Admin().UserHasLumbrePortfolio()) {
        if (asset.PublishedLUMBRE())
            lines << Preview::ConstructGenericSnippet(u"LBR", Env::rsc(Phrase::PublishedOn, "Lumbre"));
        // As long as the collection has its default value, no line is added. The popularity below
        // follows the same rule.
        if (asset.LumbreCollection() != AssetLumbreCollection{})
            line(u"LBR", Phrase::CollectionName, asset.LumbreCollectionStr());
    }
    if (Dbs::Admin().UserHasQuarrinPortfolio()) {
        if (asset.PublishedQUARRIN())
            lines << Preview::ConstructGenericSnippet(u"QRN", Env::rsc(Phrase::PublishedOn, "Quarrin"));
        if (!asset.CollectionCode().isEmpty())
            line(u"QRN", Phrase::QuarrinCollection, asset.QuarrinCollectionName());
    }
    if (asset.ViewsIndication() != AssetViewsIndication{})
        line(Icons::ForPopularity(asset.ViewsIndication()), Phrase::Popularity, asset.ViewsIndicationStr());
    return Preview::Section(Phrase::MoreInformation, lines);
}

} // namespace

void AssetPreview::AppendSingleInfo(Html& page, const std::shared_ptr<Asset>& sharedAsset) {
    const Asset& asset = *sharedAsset;
    page << Preview::Title(asset.Title()) << ActionBar(sharedAsset);

    const bool isPublished = asset.Status() == AssetStatus::Active;
    // The review of a published asset isn't looked up. `review` is then null, and errors are the
    // one remaining reason for `hasProblems`.
    const auto review = isPublished ? nullptr : Dbs::Reviews().GetForAsset(asset);
    const bool hasProblems =
        asset.HasErrors() || (review && IsOneOf(review->Status(), {ReviewStatus::ToRevise, ReviewStatus::Rejected}));

    Html block = StatusLine(asset);
    // If there are problems, show a small picture. This leaves space for the problems, which the user must see.
    block << Preview::MainPicture(ConstructImageTag(asset, ImgSize::Large, true), hasProblems);
    if (!asset.Description().isEmpty())
        block << Preview::Paragraph(asset.Description());
    block << Metadata(asset);
    if (Dbs::Admin().DomainIsQUARRIN())
        block << AgencyFields(asset);
    // If `hasProblems` is true, `panels` has content, because errors give a panel, and so does a
    // review that is to be revised or rejected. The reverse doesn't hold: an asset without errors
    // whose review is in some other state, but not accepted, gets its review panel without the
    // "problems" element.
    const Html panels = ReviewAndErrors(asset, review.get());
    block << (hasProblems ? Html::Format(R"(<div class="problems">{}</div>)", panels) : panels) << ReleaseNames(asset)
          << KeywordChips(asset);
    if (isPublished)
        block << PublicationSection(asset);
    page << Html::Format(R"(<div class="stack{}">{}</div>)", QStringView(asset.IsDeleted() ? u" deleted" : u""), block);
}

Task<Html> AssetPreview::MultiInfo(SharedList<Asset> assets) {
    static constexpr std::pair<Command, Phrase> commands[] = {{Command::Edit, Phrase::Edit},
                                                              {Command::Move, Phrase::Move},
                                                              {Command::QueueUpload, Phrase::QueueForUploadLink},
                                                              {Command::Delete, Phrase::Delete}};
    Html buttons;
    // The checks run one after another, because each is awaited before its button is made. The
    // buttons therefore keep the order of the table, however long a check takes.
    for (const auto& [command, label] : commands)
        buttons << Preview::ActionButton(command, co_await AssetGrid::CommandAllowAsync(command, assets), label);
    Html page = Preview::ActionBar(buttons);
    Preview::AppendThumbs(page, *assets, true, Preview::MaxThumbs);
    co_return page;
}

// Without a brief, the code appears as plain text. With one, the link carries the code, and the
// brief's title is the tooltip.
Html AssetPreview::BriefCodeWithLink(bool isEditorial, const QString& code, const std::shared_ptr<Brief>& brief) {
    return Preview::DetailRow(isEditorial ? Phrase::EventID : Phrase::BriefID,
                              brief ? Html::Format(R"(<a href="{}" title="{}">{}</a>)",
                                                   PageLinks::GetActionLink(Command::ViewBrief, code),
                                                   brief->Data().Title, code)
                                    : code);
}

// `group` is used as an index without a range check, so it must be from 0 to 4. Group 2, for
// example, gives "warning". StatusSummary in BatchPreview.cpp lists its names in the same order,
// so a new group needs an entry in both lists.
QStringView AssetPreview::GetStatusGroupStyle(int group) {
    static constexpr QStringView styles[] = {u"plain", u"accent", u"warning", u"good", u"bad"};
    return styles[group];
}

} // namespace Velmora
