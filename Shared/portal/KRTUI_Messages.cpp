#include "portal/KRTUI_Messages.h"

#include "catalogue/Asset.h"
#include "portal/PortalProtocol.h"
#include "runtime/AppEvent.h"
#include "runtime/Util.h"
#include "runtime/VL.h"

namespace Velmora {

qint64 KRTUI_asset::LumbreID() const {
    return Asset::MasterIDAsNumber(lumbre_id);
}

bool KRTUI_asset::IsTalliskPlus() const {
    return collection == PortalProtocol::Collection::TalliskPlus;
}

AssetLumbreCollection KRTUI_asset::Collection() const {
    if (IsTalliskPlus() || collection == PortalProtocol::Collection::Tallisk)
        return AssetLumbreCollection::Tallisk;
    if (collection == PortalProtocol::Collection::Brisel)
        return AssetLumbreCollection::Brisel;
    VL::ReportAppEvent(AppEvent::UnknownActivityCollection, nullptr, "Collection " + collection);
    return AssetLumbreCollection::None;
}

AssetType KRTUI_asset::AssetType() const {
    namespace Site = PortalProtocol::Site;
    using enum Velmora::AssetType;
    if (kind == Site::Creative)
        return media == Site::Photo ? Photo : media == Site::Video ? Video : Illustration;
    if (kind == Site::Editorial)
        return media == Site::Video ? EditorialVideo : EditorialPhoto;
    VL::ReportAppEvent(AppEvent::UnknownRecentAssetType, nullptr, "Kind " + kind + ", media " + media);
    return Photo;
}

QByteArray KRTUI_RecentActivity::CalcHash() {
    std::ranges::sort(assets, {}, [](const KRTUI_asset& a) { return std::tie(a.interactions, a.views, a.master_id); });
    QString text = QStringLiteral("%1|%2|%3").arg(views).arg(interactions).arg(total);
    for (const KRTUI_asset& asset : assets)
        text += QStringLiteral(";%1|%2|").arg(asset.interactions).arg(asset.views) + asset.master_id;
    return Util::CalcMD5StringHash(text);
}

} // namespace Velmora
