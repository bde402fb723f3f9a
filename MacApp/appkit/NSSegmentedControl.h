#pragma once

#include "appkit/AccessibleParts.h"
#include "base/Event.h"

#include <QAbstractButton>
#include <QWidget>

#include <vector>

namespace Velmora {

/// A row of segments, joined into one control. Either one of them is selected at a time, or any number.
class NSSegmentedControl : public QWidget, public AccessibleParts {
    Q_OBJECT
    Q_INTERFACES(Velmora::AccessibleParts)

public:
    enum class SelectionMode { Single, Multiple };

    explicit NSSegmentedControl(QWidget* parent = nullptr);

    void SetSelectionMode(SelectionMode mode) { selectionMode_ = mode; }

    int SegmentCount() const { return int(segments_.size()); }

    void SetSegmentCount(int count);

    /// A segment has a text, an icon, or both.
    void SetLabel(int segment, const QString& label);
    void SetImage(int segment, const QString& name);
    void SetToolTip(int segment, const QString& text);

    bool IsSelected(int segment) const;
    void SetSelected(int segment, bool selected);

    /// The first one that is selected; -1 for none.
    int SelectedSegment() const;

    /// Selects this one alone, or none.
    void SelectSegment(int segment);

    /// The user clicked a segment.
    Event<> Activated;

    int PartCount() override { return SegmentCount(); }

    AccessiblePart PartAt(int segment) override;
    QRect FrameOfPart(int segment) override;

    int FocusedPart() override { return GetFocusedSegment(); }

    void PressPart(int segment) override;

protected:
    /// The control is one stop for Tab. The arrow keys go from segment to segment, and Space clicks.
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    class Segment;

    void OnSegmentClicked(Segment* segment);
    /// Returns the segment that has the keyboard; -1 while none is chosen of which one can be.
    int GetFocusedSegment() const;

    SelectionMode selectionMode_ = SelectionMode::Single;
    std::vector<Segment*> segments_;
    /// Where the keyboard is, while any number may be selected.
    int focusedSegment_ = 0;
};

} // namespace Velmora
