#pragma once

#include "runtime/Enum.h"

#include <QString>
#include <QUuid>

namespace Velmora {

class DateTime;
enum class ImgSize;

/// Builds addresses for the links and pictures on the HTML pages that the program shows. Addresses that begin with a
/// slash belong to the program's own URL scheme, velmora:.
class PageLinks {
public:
    static constexpr QStringView ActionPrefix = u"#vl:";
    /// The address of a link whose command is not allowed.
    static constexpr QStringView DisabledLink = u"#";

    /// Returns the address of a link that runs a command of the list beside the page.
    static QString GetActionLink(QStringView command, const QString& argument = {});

    template <typename Command>
        requires std::is_enum_v<Command>
    static QString GetActionLink(Command command, const QString& argument = {}) {
        return GetActionLink(Enum<Command>::GetName(command), argument);
    }

    /// Returns the address of a link that shows an asset in its batch. It works on the pages of all lists.
    static QString GetLinkToAssetInBatch(const QUuid& assetID);

    /// Returns the address if it's an http or https address, and otherwise an empty text.
    static QString GetIfWebAddress(const QString& address);

    /// Returns the address of a link that opens a file or folder in the system's default program.
    static QString GetFileLink(const QString& path);

    /// Returns the address of a record's cached picture. The address changes when the record or the file changes.
    /// Otherwise the web engine would show the old picture from its cache.
    static QString GetPictureAddress(ImgSize size, const QUuid& recordID, const DateTime& changedAt);

    /// Returns the local file that the program sends when a page requests this path of the program's own URL scheme.
    /// Only cached pictures and the resources in pages/, charts/ and icons/ are available. Returns an empty text for
    /// all other paths.
    static QString GetLocalFileForUrlPath(const QString& urlPath);
};

} // namespace Velmora
