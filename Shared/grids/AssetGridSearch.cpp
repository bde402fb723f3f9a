/*
 * Looks up the selected asset on the agency's site and opens a web image search for its thumbnail
 * address in the browser. ExecGoogleSearch checks the selection and starts the coroutine without
 * waiting for it, so SearchWebByImage has to report its failures itself.
 */
#include "base/Failure.h"
#include "catalogue/Asset.h"
#include "grids/AssetGrid.h"
#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "services/Addresses.h"
#include "services/QRNCmd.h"
#include "settings/Admin.h"

namespace Velmora {

namespace {

// Takes the ID by value, because the coroutine outlives the caller's temporary string.
Task<> SearchWebByImage(QString masterID, bool isVideo) {
    QString reason;
    try {
        const QRN_Assets found = co_await QRNCmd::ParseAssetsFromAnswerAsync(co_await QRNCmd::GetAssetsAsync(
            QRNKey::AccountSite, isVideo, {masterID}, QRNCmd::FieldsThumbs, Refs::Languages().DefaultLanguage(), {}));
        // Treats a missing list and an empty one alike: both give null.
        const auto getFirst = [](const auto& hits) -> const QRN_Asset* {
            return hits && !hits->empty() ? &hits->front() : nullptr;
        };
        if (const QRN_Asset* hit = isVideo ? getFirst(found.videos) : getFirst(found.images)) {
            Env::Platform().ShowInBrowser(Deployment::Current().pages.ImageSearch
                                          + EncodeQueryValue(hit->Thumb612Url()));
            co_return;
        }
        reason = Env::rsc(Phrase::AssetNotOnWebsite, 1);
    } catch (const Exception&) {
        reason = GetUserReason(std::current_exception());
    }
    // Reached both when nothing was found and after an exception; success has already returned.
    Env::Platform().ShowAlertDialog(Env::rsc(Phrase::WebSearchFailed) + "\n\n" + reason, AlertStyle::Warning);
}

} // namespace

void AssetGrid::ExecGoogleSearch(const Selection& assets) {
    Dbs::Admin().CountUse(UIEvent::SearchImageOnWeb);
    if (CommandAllow(AssetGridCommand::GoogleSearch, assets).IsAllowed)
        Forget(SearchWebByImage(assets.front()->MasterID(), assets.front()->AssetMediaType() == MediaType::Video));
}

} // namespace Velmora
