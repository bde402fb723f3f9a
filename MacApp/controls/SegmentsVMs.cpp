#include "controls/SegmentsVMs.h"

namespace Velmora {

namespace {

int Mapped(const std::vector<int>& map, int index) {
    if (map.empty())
        return index;
    return index >= 0 && index < int(map.size()) ? map[index] : -1;
}

} // namespace

SegmentsSingleVM::SegmentsSingleVM(NSSegmentedControl& control) : ControlAdapter(control) {
    control.SetTracking(NSSegmentedControl::Tracking::One);
    onActivated_ = control.Activated.connect([this] { DoEvent(SelectionChanged); });
}

int SegmentsSingleVM::SelectedIndex() const {
    return Mapped(SegmentToItem, Control().SelectedSegment());
}

void SegmentsSingleVM::SetSelectedIndex(int index) {
    Control().SelectSegment(Mapped(ItemToSegment, index));
}

SegmentsMultiVM::SegmentsMultiVM(NSSegmentedControl& control) : ControlAdapter(control) {
    control.SetTracking(NSSegmentedControl::Tracking::Any);
    onActivated_ = control.Activated.connect([this] { DoEvent(SelectionChanged); });
}

} // namespace Velmora
