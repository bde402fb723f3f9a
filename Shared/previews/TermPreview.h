#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"

namespace Velmora {

class Term;

/// The pages of the list of terms. One that no asset has gets none. Main thread.
class TermPreview {
public:
    static Task<Html> SingleInfo(std::shared_ptr<Term> term);
    static Task<Html> SingleStats(std::shared_ptr<Term> term);
};

} // namespace Velmora
