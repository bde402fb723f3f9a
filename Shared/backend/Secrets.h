#pragma once

#include <QString>

namespace Velmora {

/// Replaces passwords, tokens, keys and cookies by "…", so that the text can be sent in a report. Finds them in
/// headers, JSON, forms, web pages and the queries of web addresses. Also replaces the personal data of models in
/// releases.
QString RedactSecrets(QString text);

} // namespace Velmora
