#pragma once

#include "runtime/Enum.h"

#include <QString>
#include <QUuid>

namespace Velmora {

class DateTime;
enum class ImgSize;

/// The addresses in pages. Those that begin with a slash lead to the program's own URL scheme.
class PageLinks {
public:
    static constexpr QStringView ActionPrefix = u"#vl:";
    /// The target of a command that is not allowed.
    static constexpr QStringView DisabledLink = u"#";

    /// Runs a command of the pane's list.
    static QString Action(QStringView command, const QString& argument = {});

    template <typename Command>
        requires std::is_enum_v<Command>
    static QString Action(Command command, const QString& argument = {}) {
        return Action(Enum<Command>::GetName(command), argument);
    }

    /// Shows an asset in its batch, whichever list the page belongs to.
    static QString GoToBatch(const QUuid& assetID);

    /// The address if it is one of http or https, and else nothing.
    static QString ToWebAddress(const QString& address);

    /// Opens a file or folder with the program that the system has for it.
    static QString File(const QString& path);

    /// A record's cached picture. Its address changes with the record and with the file.
    static QString Picture(ImgSize size, const QUuid& recordID, const DateTime& changedAt);

    /// The file behind the path of an address of ours: a picture, or a resource below pages/, charts/ or icons/. Empty
    /// for anything else.
    static QString FindServedFile(const QString& path);
};

} // namespace Velmora
