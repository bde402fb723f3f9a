#pragma once

#include "base/Task.h"
#include "catalogue/Language.h"

namespace Velmora {

/// The second brand's web site. It needs no sign-in. It stands ready for what only that site tells.
class LBRCmd {
public:
    enum class Kind { Photo = 0, Video = 1 };

    /// The data of an asset's page. Failures are reported, and thrown as ServiceClient::SendAndParseAsync does.
    static Task<QByteArray> GetADPAsync(Kind kind, qint64 lumbreID, const Language& language, std::stop_token stop);
};

} // namespace Velmora
