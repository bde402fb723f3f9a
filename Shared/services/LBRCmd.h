#pragma once

#include "base/Task.h"
#include "catalogue/Language.h"

namespace Velmora {

/// The client of Lumbre, the web site of the agency's second brand. It needs no sign-in. So far, only tests use this.
class LBRCmd {
public:
    enum class Kind { Photo = 0, Video = 1 };

    /// Returns the data that an asset's page on Lumbre shows. Reports a failure to our backend, and throws it as one of
    /// the exceptions in APIExceptions.h.
    static Task<QByteArray> GetADPAsync(Kind kind, qint64 lumbreID, const Language& language, std::stop_token stop);
};

} // namespace Velmora
