#pragma once

#include "catalogue/Asset.h"
#include "viewmodels/ControlInterfaces.h"

namespace Velmora {

/// Shows which assets a dialog is about. A single asset is shown with its picture, ID and title. Several assets are
/// shown with a general icon and two lines of text.
struct AssetSummaryVM {
    ILabelVM& caption;
    IImageVM& image;
    ILabelVM& id;
    ILabelVM& title;

    void Show(const Asset& asset) const {
        image.SetPath(asset.GetImagePath(ImgSize::Large));
        id.SetText(asset.KRTID());
        title.SetText(asset.Title());
    }

    void ShowSeveral(const QString& count, const QString& note = {}) const {
        image.SetName(QStringLiteral("ImgMultiple"));
        id.SetText(count);
        title.SetText(note);
    }
};

} // namespace Velmora
