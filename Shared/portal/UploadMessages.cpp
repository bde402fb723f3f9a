#include "portal/UploadMessages.h"

#include "catalogue/Asset.h"

namespace Velmora {

KRT_ContributionFiles::KRT_ContributionFiles(const Asset& asset) {
    if (!asset.FileOrigPath().isEmpty()) {
        file_name = asset.FileOrigName();
        mime_type = asset.MimeType();
    }
    if (!asset.RasterOrigPath().isEmpty()) {
        raster_file_name = asset.RasterOrigName();
        raster_mime_type = QStringLiteral("image/jpeg");
    }
}

} // namespace Velmora
