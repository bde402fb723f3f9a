/*
 * Builds the information page for the selected releases. A single release gets its details, any
 * errors and a picture of the document, while several get only the buttons. The parts are appended
 * in the order in which they appear on the page.
 */
#include "previews/ReleasePreview.h"

#include "grids/Icons.h"
#include "grids/ReleaseGrid.h"
#include "media/Img.h"
#include "previews/Preview.h"
#include "runtime/Util.h"
#include "submission/Ethnicity.h"

namespace Velmora {

namespace {

// Serves both cases: AppendSingleInfo wraps its release in a list of one, and AppendMultiInfo
// passes the whole selection.
Html ActionBar(const ReleaseGrid::Selection& releases) {
    return Preview::ActionBar(
        Preview::ActionButton<ReleaseGrid>(ReleaseGridCommand::Edit, releases, Phrase::Edit)
        << Preview::ActionButton<ReleaseGrid>(ReleaseGridCommand::Delete, releases, Phrase::Delete));
}

// Questions without an answer get no row, but the row for the date of birth is always added.
Html ModelDetailRows(const Release& release) {
    Html detailRows;
    if (release.Enhanced() != ReleaseEnhanced::NotAnswered)
        detailRows << Preview::DetailRow(Phrase::DigitallyEnhanced, release.EnhancedStr());
    detailRows << Preview::DetailRow(Phrase::DateOfBirth, Util::GetSmartDateString(release.BirthDate()));
    if (release.Gender() != ReleaseGender::NotGiven)
        detailRows << Preview::DetailRow(Phrase::Gender, release.GenderStr());
    const auto& ethnicities = release.Data().Ethnicities;
    // Only the first entry is shown, even if several are stored. The check for an empty list must
    // come before front(), and an index that yields no entry adds no row.
    if (const auto* first = ethnicities.empty() ? nullptr : Ethnicity::GetForDbsIdx(ethnicities.front()))
        detailRows << Preview::DetailRow(Phrase::Ethnicity, first->Phrase);
    return detailRows;
}

} // namespace

void ReleasePreview::AppendSingleInfo(Html& page, const std::shared_ptr<Release>& release) {
    Html detailRows = release->Type() == ReleaseType::Model ? ModelDetailRows(*release) : Html();
    // Adds to the same rows, so it must run before DetailList below. For releases of other types
    // than Model, the list is still empty here.
    Preview::AppendFilePath(detailRows, release->FilePath(), release->FileName(), Phrase::File);
    page << Preview::Title(release->Name()) << ActionBar({release})
         << Preview::StatusLine(
                {}, Preview::Badge(u"plain", Preview::Icon(Icons::ForType(release->Type())) << release->TypeStr()))
         << Preview::DetailList(detailRows);
    if (const ReleaseErrors errors = release->Errors(); errors.HasErrors())
        page << Preview::Panel(u"bad", u"Warning", Phrase::Errors, Html::Trusted(errors.ErrorStringHtml()));
    if (Util::FilePathIsPDF(release->FilePath()))
        Preview::AppendSmallPrint(page, Phrase::ReleaseIsPdf);
    // If a sync has fetched the release from the portal, there may be only its thumbnails. Then show the large one.
    const ImgSize size =
        Img::ImageExists(ImgSize::Release, release->ID(), ImgType::jpg) ? ImgSize::Release : ImgSize::Large;
    // A release without a date of change uses the date when it was added. The large size hasn't
    // been checked above: if that file is missing too, Picture returns its icon.
    page << Html::Format(
        R"(<div class="document">{}</div>)",
        Preview::Picture(size, release->ID(), release->Data().UpdatedAt.value_or(release->Data().AddedAt)));
}

void ReleasePreview::AppendMultiInfo(Html& page, const SharedList<Release>& releases) {
    page << ActionBar(*releases);
}

} // namespace Velmora
