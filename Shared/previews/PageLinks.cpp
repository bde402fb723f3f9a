/*
 * Builds the addresses that pages contain and maps requested paths back to local files.
 * GetLocalFileForUrlPath reads what GetPictureAddress writes, so both must agree on the order:
 * size name, then record ID.
 */
#include "previews/PageLinks.h"

#include "base/DateTime.h"
#include "media/Img.h"
#include "runtime/Env.h"

#include <QFileInfo>
#include <QUrl>

namespace Velmora {

QString PageLinks::GetActionLink(QStringView command, const QString& argument) {
    // Encoding also covers colons, so the argument can't add a separator: "a:b" becomes "a%3Ab".
    // The colon after the command stays even without an argument.
    return ActionPrefix.toString() + command.toString() + ':' + QString::fromLatin1(QUrl::toPercentEncoding(argument));
}

QString PageLinks::GetLinkToAssetInBatch(const QUuid& assetID) {
    return GetActionLink(u"GoToBatch", assetID.toString(QUuid::WithoutBraces));
}

QString PageLinks::GetIfWebAddress(const QString& address) {
    const QUrl url(address.trimmed());
    const bool isWeb = url.isValid() && (url.scheme() == "https" || url.scheme() == "http") && !url.host().isEmpty();
    return isWeb ? url.toString(QUrl::FullyEncoded) : QString();
}

QString PageLinks::GetFileLink(const QString& path) {
    return QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded);
}

QString PageLinks::GetPictureAddress(ImgSize size, const QUuid& recordID, const DateTime& changedAt) {
    const QFileInfo file(Img::GetFilePathForImage(size, recordID, ImgType::jpg));
    return QStringLiteral("/pictures/%1/%2?%3-%4")
        .arg(Enum<ImgSize>::GetName(size), recordID.toString(QUuid::WithoutBraces))
        .arg(changedAt.Ticks())
        .arg(file.lastModified().toMSecsSinceEpoch());
}

QString PageLinks::GetLocalFileForUrlPath(const QString& urlPath) {
    const QStringList parts = urlPath.split(u'/', Qt::SkipEmptyParts);
    // Refuse "..", which could lead out of the resource folders.
    if (parts.size() < 2 || parts.contains(".."))
        return {};
    if (parts[0] == "pages" || parts[0] == "charts" || parts[0] == "icons")
        return Env::GetResourcePath(parts.join(u'/'));
    // If the third part is missing, value(2) is empty, the ID is null, and the path is rejected.
    if (const QUuid recordID = QUuid::fromString(parts.value(2)); parts[0] == "pictures" && !recordID.isNull())
        return Img::GetFilePathForImage(Enum<ImgSize>::CastOrDefault(parts[1], ImgSize::Small), recordID, ImgType::jpg);
    return {};
}

} // namespace Velmora
