#pragma once

#include "previews/Html.h"
#include "previews/Selected.h"

namespace Velmora {

class Board;

/// The pages of the board list. Main thread.
class BoardPreview {
public:
    static Task<Html> SingleInfo(std::shared_ptr<Board> board);
    static Task<Html> SingleStats(std::shared_ptr<Board> board);
    static Task<Html> MultiStats(Selected<Board> boards);
};

} // namespace Velmora
