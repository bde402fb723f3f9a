#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"

namespace Velmora {

class Term;

/// Builds the pages beside the list of terms. If no asset has the term, the page is empty. Main thread only.
class TermPreview {
public:
    static Task<Html> SingleInfo(std::shared_ptr<Term> term);
    static Task<Html> SingleStats(std::shared_ptr<Term> term);
};

} // namespace Velmora
