#pragma once

#include "appkit/NSSegmentedControl.h"
#include "controls/ControlAdapter.h"

namespace Velmora {

/// The adapter of a row of segments of which one can be selected. The window defines the segments, so view-models can't
/// add or remove any.
class SegmentsSingleVM final : public ControlAdapter<NSSegmentedControl>, public IChoiceVM {
public:
    explicit SegmentsSingleVM(NSSegmentedControl& control);

    /// Set both maps if the control lacks segments for some of the view-model's items. For items A, B and C with
    /// segments for A and C, the maps are {0, 2} and {0, -1, 1}. If the maps are empty, the first segment stands for
    /// the first item, and so on.
    std::vector<int> SegmentToItem;
    std::vector<int> ItemToSegment;

    int SelectedIndex() const override;
    void SetSelectedIndex(int index) override;

    void SetSilentSelectedIndex(int index) override {
        DoSilent([&] { SetSelectedIndex(index); });
    }

    int ItemCount() const override { return 0; }

    void SetText(int segment, const QString& text) override { Control().SetLabel(segment, text); }

    void SetTooltip(int segment, const QString& text) override { Control().SetToolTip(segment, text); }

    void SetPlaceholder(const QString&) override {}

private:
    Connection onActivated_;
};

/// The adapter of a row of segments that the user turns on and off separately, such as the filters of a list.
class SegmentsMultiVM final : public ControlAdapter<NSSegmentedControl>, public ISegmentsMultiVM {
public:
    explicit SegmentsMultiVM(NSSegmentedControl& control);

    void SetState(int segment, bool on) override { Control().SetSelected(segment, on); }

    bool GetState(int segment) const override { return Control().IsSelected(segment); }

    void SetText(int segment, const QString& text) override { Control().SetLabel(segment, text); }

    void SetTooltip(int segment, const QString& text) override { Control().SetToolTip(segment, text); }

private:
    Connection onActivated_;
};

} // namespace Velmora
