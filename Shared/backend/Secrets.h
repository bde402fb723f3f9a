#pragma once

#include <QString>

namespace Velmora {

/// The text of an event as it may leave this machine. Sign-ins, keys and cookies become "…" wherever they stand: in
/// headers, in JSON, in forms, in pages and in the queries of web addresses. So does what the members of a release tell
/// about the model.
QString RedactSecrets(QString text);

} // namespace Velmora
