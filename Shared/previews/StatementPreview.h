#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"

namespace Velmora {

class Statement;

/// Builds the pages beside the list of royalty statements. Main thread only.
class StatementPreview {
public:
    static void AppendSingleInfo(Html& page, const std::shared_ptr<Statement>& statement);
    static void AppendMultiInfo(Html& page, const SharedList<Statement>& statements);
};

} // namespace Velmora
