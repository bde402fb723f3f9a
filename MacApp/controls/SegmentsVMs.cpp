/*
 * Raises SelectionChanged when a segment is activated, and translates between segment and item
 * numbers, in both directions, through optional maps.
 */
#include "controls/SegmentsVMs.h"

namespace Velmora {

namespace {

// With the map {0, -1, 1}, index 2 becomes 1. Index 1 becomes -1, as do -1 and 3, which lie
// outside the map.
int MapIndex(const std::vector<int>& map, int index) {
    if (map.empty())
        return index;
    return index >= 0 && index < int(map.size()) ? map[index] : -1;
}

} // namespace

SegmentsSingleVM::SegmentsSingleVM(NSSegmentedControl& control) : ControlAdapter(control) {
    control.SetSelectionMode(NSSegmentedControl::SelectionMode::Single);
    onActivated_ = control.Activated.connect([this] { DoEvent(SelectionChanged); });
}

int SegmentsSingleVM::SelectedIndex() const {
    return MapIndex(SegmentToItem, Control().SelectedSegment());
}

void SegmentsSingleVM::SetSelectedIndex(int index) {
    Control().SelectSegment(MapIndex(ItemToSegment, index));
}

SegmentsMultiVM::SegmentsMultiVM(NSSegmentedControl& control) : ControlAdapter(control) {
    control.SetSelectionMode(NSSegmentedControl::SelectionMode::Multiple);
    onActivated_ = control.Activated.connect([this] { DoEvent(SelectionChanged); });
}

} // namespace Velmora
