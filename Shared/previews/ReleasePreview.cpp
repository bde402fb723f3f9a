#include "previews/ReleasePreview.h"

#include "grids/Icons.h"
#include "grids/ReleaseGrid.h"
#include "media/Img.h"
#include "previews/Preview.h"
#include "runtime/Util.h"
#include "submission/Ethnicity.h"

namespace Velmora {

namespace {

Html ActionBar(const ReleaseGrid::Selection& releases) {
    return Preview::ActionBar(
        Preview::ActionButton<ReleaseGrid>(ReleaseGridCommand::Edit, releases, Phrase::Edit)
        << Preview::ActionButton<ReleaseGrid>(ReleaseGridCommand::Delete, releases, Phrase::Delete));
}

Html AboutModel(const Release& release) {
    Html facts;
    if (release.Enhanced() != ReleaseEnhanced::NotAnswered)
        facts << Preview::Fact(Phrase::DigitallyEnhanced, release.EnhancedStr());
    facts << Preview::Fact(Phrase::DateOfBirth, Util::GetSmartDateString(release.BirthDate()));
    if (release.Gender() != ReleaseGender::NotGiven)
        facts << Preview::Fact(Phrase::Gender, release.GenderStr());
    const auto& ethnicities = release.Data().Ethnicities;
    if (const auto* first = ethnicities.empty() ? nullptr : Ethnicity::ForDbsIdx(ethnicities.front()))
        facts << Preview::Fact(Phrase::Ethnicity, first->Phrase);
    return facts;
}

} // namespace

void ReleasePreview::AppendSingleInfo(Html& page, const std::shared_ptr<Release>& release) {
    Html facts = release->Type() == ReleaseType::Model ? AboutModel(*release) : Html();
    Preview::AppendFilePath(facts, release->FilePath(), release->FileName(), Phrase::File);
    page << Preview::Title(release->Name()) << ActionBar({release})
         << Preview::StatusLine(
                {}, Preview::Badge(u"plain", Preview::Icon(Icons::ForType(release->Type())) << release->TypeStr()))
         << Preview::Facts(facts);
    if (const ReleaseErrors errors = release->Errors(); errors.HasErrors())
        page << Preview::Panel(u"bad", u"Warning", Phrase::Errors, Html::Trusted(errors.ErrorStringHtml()));
    if (Util::FilePathIsPDF(release->FilePath()))
        Preview::AppendSmallPrint(page, Phrase::ReleaseIsPdf);
    // Of one that came with a sync there may be only the thumbnails.
    const ImgSize size =
        Img::ImageExists(ImgSize::Release, release->ID(), ImgType::jpg) ? ImgSize::Release : ImgSize::Large;
    page << Html::Of(
        R"(<div class="document">{}</div>)",
        Preview::Picture(size, release->ID(), release->Data().UpdatedAt.value_or(release->Data().AddedAt)));
}

void ReleasePreview::AppendMultiInfo(Html& page, const Selected<Release>& releases) {
    page << ActionBar(*releases);
}

} // namespace Velmora
