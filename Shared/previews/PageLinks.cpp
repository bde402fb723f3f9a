#include "previews/PageLinks.h"

#include "base/DateTime.h"
#include "media/Img.h"
#include "runtime/Env.h"

#include <QFileInfo>
#include <QUrl>

namespace Velmora {

QString PageLinks::Action(QStringView command, const QString& argument) {
    return ActionPrefix.toString() + command.toString() + ':' + QString::fromLatin1(QUrl::toPercentEncoding(argument));
}

QString PageLinks::GoToBatch(const QUuid& assetID) {
    return Action(u"GoToBatch", assetID.toString(QUuid::WithoutBraces));
}

QString PageLinks::ToWebAddress(const QString& address) {
    const QUrl url(address.trimmed());
    const bool isWeb = url.isValid() && (url.scheme() == "https" || url.scheme() == "http") && !url.host().isEmpty();
    return isWeb ? url.toString(QUrl::FullyEncoded) : QString();
}

QString PageLinks::File(const QString& path) {
    return QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded);
}

QString PageLinks::Picture(ImgSize size, const QUuid& owner, const DateTime& changedAt) {
    const QFileInfo file(Img::GetFilePathForImage(size, owner, ImgType::jpg));
    return QStringLiteral("/pictures/%1/%2?%3-%4")
        .arg(Enum<ImgSize>::GetName(size), owner.toString(QUuid::WithoutBraces))
        .arg(changedAt.Ticks())
        .arg(file.lastModified().toMSecsSinceEpoch());
}

QString PageLinks::FindServedFile(const QString& path) {
    const QStringList steps = path.split(u'/', Qt::SkipEmptyParts);
    if (steps.size() < 2 || steps.contains(".."))
        return {};
    if (steps[0] == "pages" || steps[0] == "charts" || steps[0] == "icons")
        return Env::GetResourcePath(steps.join(u'/'));
    if (const QUuid owner = QUuid::fromString(steps.value(2)); steps[0] == "pictures" && !owner.isNull())
        return Img::GetFilePathForImage(Enum<ImgSize>::CastOrDefault(steps[1], ImgSize::Small), owner, ImgType::jpg);
    return {};
}

} // namespace Velmora
