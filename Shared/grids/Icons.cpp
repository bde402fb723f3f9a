/*
 * Maps the state of an asset, a release or a check box to the name of an icon. The functions are
 * plain lookups that share no state. The names are string literals, which live as long as the
 * program, so a caller may keep the returned views. Enum values without an icon leave their switch
 * and reach the empty name at the end.
 */
#include "grids/Icons.h"

namespace Velmora {

QStringView Icons::ForType(AssetType type) {
    switch (type) {
    case AssetType::Photo:
        return u"TypeCreativeStill";
    case AssetType::EditorialPhoto:
        return u"TypeEditorialStill";
    case AssetType::Illustration:
        return u"TypeCreativeIllustration";
    case AssetType::Video:
        return u"TypeCreativeVideo";
    case AssetType::EditorialVideo:
        return u"TypeEditorialVideo";
    case AssetType::None:
        break;
    }
    return {};
}

QStringView Icons::ForType(ReleaseType type) {
    // Any type other than Model gets the icon for property releases.
    return type == ReleaseType::Model ? u"TypeModelRelease" : u"TypePropertyRelease";
}

// Limits the count to the length of the table and subtracts 1 for the index: 3 gives names[2], and
// 12 gives names[9]. Zero and negative counts give an empty name.
QStringView Icons::ForErrorCount(int count) {
    static constexpr QStringView names[] = {u"Errors1", u"Errors2", u"Errors3", u"Errors4", u"Errors5",
                                            u"Errors6", u"Errors7", u"Errors8", u"Errors9", u"Errors10"};
    // The last icon also stands for all higher numbers.
    return count >= 1 ? names[std::min(count, int(std::size(names))) - 1] : QStringView();
}

QStringView Icons::ForRating(int rating) {
    static constexpr QStringView names[] = {u"Rating0", u"Rating1", u"Rating2", u"Rating3", u"Rating4", u"Rating5"};
    // Index 0 is also the fallback, so -1 and 6 both give Rating0, while 5 gives Rating5.
    return names[rating >= 0 && rating < int(std::size(names)) ? rating : 0];
}

QStringView Icons::ForNomination(AssetTPlusNomination nomination) {
    switch (nomination) {
    case AssetTPlusNomination::Nominated:
        return u"StarBlackOutline";
    case AssetTPlusNomination::Submitted:
        return u"StarBlackHalf";
    case AssetTPlusNomination::Accepted:
    case AssetTPlusNomination::AcceptedUnasked:
        return u"StarBlackFilled";
    case AssetTPlusNomination::None:
        break;
    }
    return {};
}

QStringView Icons::ForCollection(AssetLumbreCollection collection) {
    switch (collection) {
    case AssetLumbreCollection::Tallisk:
        return u"CollectionTallisk";
    case AssetLumbreCollection::TalliskPlus:
        return u"CollectionTalliskPlus";
    case AssetLumbreCollection::None:
    case AssetLumbreCollection::Brisel:
        break;
    }
    return {};
}

QStringView Icons::ForPopularity(AssetViewsIndication indication) {
    switch (indication) {
    case AssetViewsIndication::Low:
        return u"ImgTrafficRed";
    case AssetViewsIndication::Medium:
        return u"ImgTrafficOrange";
    case AssetViewsIndication::High:
        return u"ImgTrafficGreen";
    case AssetViewsIndication::None:
        break;
    }
    return {};
}

// The order of the checks matters: the two site flags count only once the asset is published and
// its sites are known. A published asset whose known sites include neither of the two gets an
// empty name.
QStringView Icons::ForSellingSites(bool published, bool areSitesKnown, bool onLumbre, bool onQuarrin) {
    if (!published)
        return {};
    if (!areSitesKnown)
        return u"Unknown";
    if (onLumbre)
        return onQuarrin ? u"LBR_QRN" : u"LBR";
    return NameIf(onQuarrin, u"QRN");
}

QStringView Icons::ForCheckBox(std::optional<bool> isChecked) {
    if (!isChecked)
        return u"SwitchThreestate";
    return *isChecked ? u"SwitchOn" : u"SwitchOff";
}

} // namespace Velmora
