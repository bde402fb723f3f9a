/*
 * Chooses the page for the selected records by their number: a placeholder for none, the full page
 * for one, and a heading with a summary for several. RecordPages leads from the type of record to
 * the class that builds its pages, and `requires` checks at compile time which functions that
 * class has. A kind of page that a class doesn't offer is thus left out without an error.
 * Exceptions from these classes are reported and don't reach the caller, who still gets a page,
 * though perhaps an empty or partial one.
 */
#include "previews/ListPages.h"

#include "agency/Boards.h"
#include "base/PathCheck.h"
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

/// Connects each kind of record with the class that builds its pages, and with the icon of its list. For the page of a
/// single record, this class has the function AppendSingleInfo or, if building the page takes time, the coroutine
/// SingleInfo.
template <typename T>
struct RecordPages;

// clang-format off
template <> struct RecordPages<Asset> : AssetPreview { static constexpr QStringView Icon = u"Assets"; };
// Each specialization inherits the static functions of its class, so the templates below reach
// them and the icon through one name. They find the functions by name: a renamed function would
// silently drop out of the page instead of failing to compile.
template <> struct RecordPages<Batch> : BatchPreview { static constexpr QStringView Icon = u"Batches"; };
template <> struct RecordPages<Board> : BoardPreview { static constexpr QStringView Icon = u"Boards"; };
template <> struct RecordPages<Brief> : BriefPreview { static constexpr QStringView Icon = u"Briefs"; };
// The `const` is part of the key, because the list of the history has const elements. A
// specialization for plain HistoryItem wouldn't match it.
template <> struct RecordPages<const HistoryItem> : HistoryPreview { static constexpr QStringView Icon = u"History"; };
template <> struct RecordPages<Release> : ReleasePreview { static constexpr QStringView Icon = u"Releases"; };
template <> struct RecordPages<Review> : ReviewPreview { static constexpr QStringView Icon = u"Reviews"; };
template <> struct RecordPages<Sale> : SalePreview { static constexpr QStringView Icon = u"Sales"; };
template <> struct RecordPages<Statement> : StatementPreview { static constexpr QStringView Icon = u"Statements"; };
template <> struct RecordPages<Term> : TermPreview { static constexpr QStringView Icon = u"Keywords"; };

// clang-format on

Html BuildEmptyPage(ViewSectionID section, QStringView icon) {
    // An empty address means that the user isn't a newcomer to this section, so the page only says
    // that nothing is selected. Otherwise boards get the reason why their list is empty, and the
    // other sections get the welcome text with the program's own icon instead of the list's.
    const QString help = GetNewcomerHelpURL(section);
    if (help.isEmpty())
        return Preview::Placeholder(icon, {}, Phrase::NothingIsSelected);
    const Html link = Html::Format(R"(<a href="{}">{}</a>)", PageLinks::GetIfWebAddress(help), Phrase::MoreInformation);
    if (section == ViewSectionID::Boards)
        return Preview::Placeholder(icon, BoardPreview::GetNoBoardsReason(), link);
    return Preview::Placeholder(u"Velmora", Phrase::Welcome, Html::Format("{}<br>{}", Phrase::FirstStepsAdvice, link));
}

/// Returns the files to which the record's page links.
QStringList GetLinkedFiles(const Asset& asset) {
    // BuildSinglePage tests whether an overload exists for its type of record. A type without one
    // skips the file checks.
    return {asset.FileOrigPath(), asset.RasterOrigPath()};
}

QStringList GetLinkedFiles(const Release& release) {
    return {release.FilePath()};
}

template <typename T>
Task<Html> BuildSinglePage(std::shared_ptr<T> record, PreviewMode mode) {
    using Pages = RecordPages<T>;
    Html page;
    try {
        // The linked files are checked one after the other, and the page is built only when all
        // checks have finished. An exception from a check means that the page isn't built at all.
        if (mode == PreviewMode::Info) {
            if constexpr (requires { GetLinkedFiles(*record); })
                for (const QString& path : GetLinkedFiles(*record))
                    co_await CachedPathCheck::RefreshAsync(path);
            // The coroutine takes precedence if a class has it. The other form writes directly
            // into `page`, so what it has appended before an exception remains.
            if constexpr (requires { &Pages::SingleInfo; })
                page = co_await Pages::SingleInfo(record);
            else
                Pages::AppendSingleInfo(page, record);
        } else if constexpr (requires { &Pages::SingleStats; }) {
            // In any mode other than Info and Stats, the page stays empty. The same applies to
            // Stats if the class has no SingleStats.
            if (mode == PreviewMode::Stats)
                page = co_await Pages::SingleStats(record);
        }
    } catch (...) {
        VL::ReportAppEvent(AppEvent::PreviewFailed, std::current_exception());
    }
    co_return page;
}

template <typename T>
Task<Html> BuildMultiPage(SharedList<T> records, PreviewMode mode) {
    using Pages = RecordPages<T>;
    // QLocale adds the separators of the user's region, such as "1,234" in American English.
    // Converting the number straight to Html would leave them out.
    Html heading = Env::rsc(Phrase::CountSelected, QLocale().toString(std::ssize(*records)));
    // The pages of several assets or batches show at most MaxThumbs thumbnails. If there are more, the heading says so.
    if (mode == PreviewMode::Info && (std::same_as<T, Asset> || std::same_as<T, Batch>))
        heading << Preview::OnlyFirstXShown(std::ssize(*records));
    // The title is written before the `try`, so it remains if building the rest fails.
    Html page = Preview::Title(heading);
    try {
        if (mode == PreviewMode::Info) {
            // MultiInfo returns a piece that is appended here, while AppendMultiInfo writes into
            // the page itself. If a class has neither, as with boards and briefs, the page
            // consists of the heading alone.
            if constexpr (requires { &Pages::MultiInfo; })
                page << co_await Pages::MultiInfo(records);
            else if constexpr (requires { &Pages::AppendMultiInfo; })
                Pages::AppendMultiInfo(page, records);
        } else if constexpr (requires { &Pages::MultiStats; }) {
            if (mode == PreviewMode::Stats)
                page << co_await Pages::MultiStats(records);
        }
    } catch (...) {
        // Reports the same event for every type of record, not just for assets.
        VL::ReportAppEvent(AppEvent::AssetsPreviewFailed, std::current_exception());
    }
    co_return page;
}

} // namespace

QString GetNewcomerHelpURL(ViewSectionID section) {
    // Batches count as new until an upload is recorded, and only with accounts on this domain.
    if (section == ViewSectionID::Batches && Dbs::Admin().DomainIsQUARRIN() && !Dbs::Admin().Data().LastUploadOn)
        return Deployment::Current().pages.GettingStarted;
    // Counts all stored boards, not the selected ones. With boards in the database, an empty
    // selection gets no help address.
    if (section == ViewSectionID::Boards && Dbs::Boards().Count() == 0)
        return Deployment::Current().pages.Help;
    return {};
}

// The list is passed by value, so the coroutine keeps its own handle while it is suspended. The
// test for an empty list must come first, because `front` needs a record.
template <typename T>
Task<Html> CreateListHTML(SharedList<T> records, ViewSectionID section, PreviewMode mode) {
    if (records->empty())
        co_return BuildEmptyPage(section, RecordPages<T>::Icon);
    if (records->size() == 1)
        co_return co_await BuildSinglePage(records->front(), mode);
    co_return co_await BuildMultiPage(records, mode);
}

// The template's body is visible only here, so each type needs a line in this list. A new type of
// record also needs a specialization of RecordPages; without the line here, its callers wouldn't
// link.
template Task<Html> CreateListHTML(SharedList<Asset>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(SharedList<Batch>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(SharedList<Board>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(SharedList<Brief>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(SharedList<const HistoryItem>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(SharedList<Release>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(SharedList<Review>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(SharedList<Sale>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(SharedList<Statement>, ViewSectionID, PreviewMode);
template Task<Html> CreateListHTML(SharedList<Term>, ViewSectionID, PreviewMode);

} // namespace Velmora
