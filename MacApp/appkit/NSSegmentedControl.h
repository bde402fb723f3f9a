#pragma once

#include "appkit/AccessibleParts.h"
#include "base/Event.h"

#include <QAbstractButton>
#include <QWidget>

#include <vector>

namespace Velmora {

/// A row of buttons that form one control. The user can select either one of them or any number.
class NSSegmentedControl : public QWidget, public AccessibleParts {
    Q_OBJECT
    Q_INTERFACES(Velmora::AccessibleParts)

public:
    enum class SelectionMode { Single, Multiple };

    explicit NSSegmentedControl(QWidget* parent = nullptr);

    void SetSelectionMode(SelectionMode mode) { selectionMode_ = mode; }

    int SegmentCount() const { return int(segments_.size()); }

    void SetSegmentCount(int count);

    /// Sets the segment's text. A segment has a text, an icon, or both.
    void SetLabel(int segment, const QString& label);
    /// Sets the icon with this name (see NSImage).
    void SetImage(int segment, const QString& name);
    void SetToolTip(int segment, const QString& text);

    bool IsSelected(int segment) const;
    void SetSelected(int segment, bool selected);

    /// Returns the first selected segment, or -1.
    int SelectedSegment() const;

    /// Selects only this segment, or none for -1.
    void SelectSegment(int segment);

    /// The user clicked a segment.
    Event<> Activated;

    int PartCount() override { return SegmentCount(); }

    AccessiblePart PartAt(int segment) override;
    QRect FrameOfPart(int segment) override;

    /// Returns the first segment if none is selected. Screen readers then read this segment and say that it isn't
    /// selected. Space selects it, and an arrow key moves from it to another one.
    int FocusedPart() override { return std::max(0, GetFocusedSegment()); }

    void PressPart(int segment) override;

protected:
    /// Tab focuses the control as a whole. The arrow keys move between its segments, and Space presses the focused one.
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    class Segment;

    void OnSegmentClicked(Segment* segment);
    /// Returns the segment that the next key press is for. If only one can be selected, this is the selected one, or -1
    /// if there is none.
    int GetFocusedSegment() const;

    SelectionMode selectionMode_ = SelectionMode::Single;
    std::vector<Segment*> segments_;
    /// The segment with the keyboard focus in SelectionMode::Multiple. In SelectionMode::Single, the selected segment
    /// has the focus.
    int focusedSegment_ = 0;
};

} // namespace Velmora
