#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"
#include "runtime/Phrase.h"

namespace Velmora {

class Board;

/// The pages of the board list. Main thread.
class BoardPreview {
public:
    /// What an empty list says.
    static Phrase GetNoBoardsReason();

    static Task<Html> SingleInfo(std::shared_ptr<Board> board);
    static Task<Html> SingleStats(std::shared_ptr<Board> board);
    static Task<Html> MultiStats(SharedList<Board> boards);
};

} // namespace Velmora
