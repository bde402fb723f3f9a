#include "previews/ListPages.h"

#include "agency/Boards.h"
#include "base/LookAt.h"
#include "catalogue/Asset.h"
#include "previews/AssetPreview.h"
#include "previews/BatchPreview.h"
#include "previews/BoardPreview.h"
#include "previews/BriefPreview.h"
#include "previews/HistoryPreview.h"
#include "previews/ReleasePreview.h"
#include "previews/ReviewPreview.h"
#include "previews/SalePreview.h"
#include "previews/StatementPreview.h"
#include "previews/TermPreview.h"
#include "runtime/AppEvent.h"
#include "runtime/Deployment.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/ViewSections.h"
#include "submission/Release.h"

#include <QLocale>

namespace Velmora {

namespace {

/// The pages of a kind of record, and the icon of its list. A page that is there at once is appended; one that takes
/// time is a task.
template <typename T>
struct PagesOf;

// clang-format off
template <> struct PagesOf<Asset> : AssetPreview { static constexpr QStringView Icon = u"Assets"; };
template <> struct PagesOf<Batch> : BatchPreview { static constexpr QStringView Icon = u"Batches"; };
template <> struct PagesOf<Board> : BoardPreview { static constexpr QStringView Icon = u"Boards"; };
template <> struct PagesOf<Brief> : BriefPreview { static constexpr QStringView Icon = u"Briefs"; };
template <> struct PagesOf<const HistoryItem> : HistoryPreview { static constexpr QStringView Icon = u"History"; };
template <> struct PagesOf<Release> : ReleasePreview { static constexpr QStringView Icon = u"Releases"; };
template <> struct PagesOf<Review> : ReviewPreview { static constexpr QStringView Icon = u"Reviews"; };
template <> struct PagesOf<Sale> : SalePreview { static constexpr QStringView Icon = u"Sales"; };
template <> struct PagesOf<Statement> : StatementPreview { static constexpr QStringView Icon = u"Statements"; };
template <> struct PagesOf<Term> : TermPreview { static constexpr QStringView Icon = u"Keywords"; };

// clang-format on

Html Empty(ViewSectionID section, QStringView icon) {
    const QString help = HelpForNewcomer(section);
    if (help.isEmpty())
        return Preview::Placeholder(icon, {}, Phrase::NothingIsSelected);
    const Html more = Html::Of(R"(<a href="{}">{}</a>)", PageLinks::Web(help), Phrase::MoreInformation);
    if (section == ViewSectionID::Boards)
        return Preview::Placeholder(icon, BoardPreview::WhyThereAreNone(), more);
    return Preview::Placeholder(u"Velmora", Phrase::Welcome, Html::Of("{}<br>{}", Phrase::FirstStepsAdvice, more));
}

/// The files that a page leads to.
QStringList FilesOf(const Asset& asset) {
    return {asset.FileOrigPath(), asset.RasterOrigPath()};
}

QStringList FilesOf(const Release& release) {
    return {release.FilePath()};
}

template <typename T>
Task<Html> Single(std::shared_ptr<T> record, PreviewMode mode) {
    using Pages = PagesOf<T>;
    Html page;
    try {
        if (mode == PreviewMode::Info) {
            if constexpr (requires { FilesOf(*record); })
                for (const QString& path : FilesOf(*record))
                    co_await Glance::At(path);
            if constexpr (requires { &Pages::SingleInfo; })
                page = co_await Pages::SingleInfo(record);
            else
                Pages::AppendSingleInfo(page, record);
        } else if constexpr (requires { &Pages::SingleStats; }) {
            if (mode == PreviewMode::Stats)
                page = co_await Pages::SingleStats(record);
        }
    } catch (...) {
        VL::ReportAppEvent(AppEvent::PreviewFailed, std::current_exception());
    }
    co_return page;
}

template <typename T>
Task<Html> Multi(Selected<T> records, PreviewMode mode) {
    using Pages = PagesOf<T>;
    Html heading = Env::rsc(Phrase::CountSelected, QLocale().toString(std::ssize(*records)));
    // The pages of several assets or batches show a thumbnail of each, up to a number.
    if (mode == PreviewMode::Info && (std::same_as<T, Asset> || std::same_as<T, Batch>))
        heading << Preview::OnlyFirstXShown(std::ssize(*records));
    Html page = Preview::Title(heading);
    try {
        if (mode == PreviewMode::Info) {
            if constexpr (requires { &Pages::MultiInfo; })
                page << co_await Pages::MultiInfo(records);
            else if constexpr (requires { &Pages::AppendMultiInfo; })
                Pages::AppendMultiInfo(page, records);
        } else if constexpr (requires { &Pages::MultiStats; }) {
            if (mode == PreviewMode::Stats)
                page << co_await Pages::MultiStats(records);
        }
    } catch (...) {
        VL::ReportAppEvent(AppEvent::AssetsPreviewFailed, std::current_exception());
    }
    co_return page;
}

} // namespace

QString HelpForNewcomer(ViewSectionID section) {
    if (section == ViewSectionID::Batches && Dbs::Admin().DomainIsQUARRIN() && !Dbs::Admin().Data().LastUploadOn)
        return Deployment::Current().pages.GettingStarted;
    if (section == ViewSectionID::Boards && Dbs::Boards().Count() == 0)
        return Deployment::Current().pages.Help;
    return {};
}

template <typename T>
Task<Html> CreateListHTML(Selected<T> records, ViewSectionID section, PreviewMode mode) {
    if (records->empty())
        co_return Empty(section, PagesOf<T>::Icon);
    if (records->size() == 1)
        co_return co_await Single(records->front(), mode);
    co_return co_await Multi(records, mode);
}

template Task<Html> CreateListHTML(Selected<Asset>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(Selected<Batch>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(Selected<Board>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(Selected<Brief>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(Selected<const HistoryItem>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(Selected<Release>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(Selected<Review>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(Selected<Sale>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(Selected<Statement>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(Selected<Term>, ViewSectionID, PreviewMode);

} // namespace Velmora
