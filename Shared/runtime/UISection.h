#pragma once

namespace Velmora {

/// The sections of the main window, in the order of the sidebar.
enum class UISection {
    Batches = 0,
    Assets = 1,
    Releases = 2,
    Reviews = 3,
    Briefs = 4,
    Terms = 5,
    Boards = 6,
    Sync = 7,
    Upload = 8,
    Statements = 9,
    Sales = 10,
    Stats = 11,
    History = 12,
};

} // namespace Velmora
