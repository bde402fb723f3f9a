#include "lists/ListController.h"

#include "grids/Icons.h"

namespace Velmora {

void ShowMediaKinds(NSSegmentedControl& control) {
    const auto fourth = Dbs::Admin().DomainIsQUARRIN() ? AssetType::EditorialVideo : AssetType::Illustration;
    const AssetType kinds[] = {AssetType::Photo, AssetType::EditorialPhoto, AssetType::Video, fourth};
    for (int i = 0; i < int(std::size(kinds)); ++i)
        control.SetImage(i, Icons::ForType(kinds[i]).toString());
}

} // namespace Velmora
