#pragma once

#include "grids/SharedList.h"
#include "previews/Html.h"
#include "runtime/Phrase.h"

namespace Velmora {

class Board;

/// Builds the pages beside the board list. Main thread only.
class BoardPreview {
public:
    /// Returns the text that tells the user why the board list is empty.
    static Phrase GetNoBoardsReason();

    static Task<Html> SingleInfo(std::shared_ptr<Board> board);
    static Task<Html> SingleStats(std::shared_ptr<Board> board);
    static Task<Html> MultiStats(SharedList<Board> boards);
};

} // namespace Velmora
