#pragma once

#include "appkit/AccessibleParts.h"
#include "editing/FlowPanelVM.h"
#include "editing/KeywordRowPainter.h"

#include <QAbstractScrollArea>
#include <QTimer>

namespace Velmora {

/// One of the two panels in the keyword pane: a column of boxes that can be scrolled. The panel draws the boxes itself,
/// and only the visible ones.
///
/// When the user removes a box with a click, its space stays empty until the mouse leaves the panel. Otherwise the next
/// box would move under the mouse, and a second click would hit it.
///
/// The arrow keys move the focus from row to row. Space and Return click the focused row, and Delete closes its box.
class KeywordPanel final : public QAbstractScrollArea, public AccessibleParts {
    Q_OBJECT
    Q_INTERFACES(Velmora::AccessibleParts)

public:
    using Box = std::shared_ptr<FlowPanelItem>;

    explicit KeywordPanel(QWidget* parent = nullptr);

    /// Shows these boxes. `action` tells what has changed since the last call.
    void ShowBoxes(std::vector<Box> boxes, KeywordAction action, bool scrollToTop);
    void SetPlaceholder(const QString& text);
    /// Sets the font size in pixels.
    void SetFontSize(double size);

    /// The index of a box, and the index of a row in this box.
    struct RowIndex {
        size_t box = 0;
        size_t row = 0;

        auto operator<=>(const RowIndex&) const = default;
    };

    /// A row and its position. Don't keep it: it is invalid as soon as the panel changes.
    struct PlacedRow {
        RowIndex index;
        const KeywordRow* row;
        /// In coordinates of the viewport.
        QRect frame;
    };

    /// Returns all rows between these y coordinates, even if they are scrolled out of view. 0 is the top of the visible
    /// part.
    std::vector<PlacedRow> RowsBetween(int top, int bottom);

    // Screen readers read the panel row by row. If the panel is empty, they read its placeholder text.
    int PartCount() override;
    AccessiblePart PartAt(int number) override;
    QRect FrameOfPart(int number) override;
    int FocusedPart() override;
    void PressPart(int number) override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    /// A box with its position in the column. Scrolling doesn't change this position.
    struct PlacedBox {
        /// Null for the More button.
        Box box;
        int top = 0;
        int height = 0;
        /// The number of the box's first row. The rows of all boxes are numbered together, because screen readers read
        /// the panel as one list.
        int rowsBefore = 0;
        /// The content of the box. For a term, it is created when the box becomes visible.
        std::optional<KeywordCard> card = {};
    };

    /// Tags are keywords whose meaning the user hasn't chosen yet. The panel first shows this many pages of them, and
    /// then a More button. A page is as high as the panel.
    static constexpr int InitialPageCount = 2;

    /// Finds the box that is missing in the new list. If the user has removed it with a click, its space stays empty.
    void KeepGapUntilMouseLeaves(const std::vector<Box>& remainingBoxes);
    void ArrangeBoxes();
    void AppendBox(PlacedBox placedBox, int& top);
    void ShowBoxesBehindMoreButton();
    const KeywordCard& GetBoxContent(PlacedBox& placedBox);
    QRect GetFrame(const PlacedBox& placedBox) const;
    std::vector<PlacedRow> GetRows(size_t boxIndex);
    int RowCount() const;
    RowIndex FindBoxAndRow(int rowNumberInPanel) const;
    std::optional<PlacedRow> RowAt(const QPoint& point);
    /// Returns the nearest row that can have the focus, or nothing if there is none. The search begins with the row
    /// `start`, or after it if `skipStart` is true.
    std::optional<PlacedRow> FindNearestFocusableRow(RowIndex start, bool forwards, bool skipStart);
    void MoveFocus(const std::optional<PlacedRow>& placedRow);
    void ScrollIntoView(const QRect& frame);

    KeywordRowPainter rowPainter_;
    QString placeholder_;
    std::vector<Box> boxes_;
    std::vector<PlacedBox> placedBoxes_;
    /// The height of the empty space that removed boxes have left above a box. The key null stands for the space below
    /// the last box.
    QHash<const FlowPanelItem*, int> reservedSpace_;
    /// How many pages of boxes the panel shows above the More button. 0 if it shows all boxes and no such button.
    int pageCount_ = 0;
    std::optional<QPoint> pointerPosition_;
    std::optional<RowIndex> pressedRow_;
    /// True while the panel handles a mouse click.
    bool isClicking_ = false;
    RowIndex focusedRow_;
    QTimer spinnerTimer_;
};

/// The adapter that shows the boxes of the view-model in a KeywordPanel.
template <typename T>
class ScrollPanelVM final : public FlowPanelVM<T> {
public:
    explicit ScrollPanelVM(KeywordPanel& panel) : panel_(panel) {}

    void Update(KeywordAction action, bool scrollToTop) override {
        panel_.ShowBoxes({this->Items().begin(), this->Items().end()}, action, scrollToTop);
    }

    void SetVisible(bool visible) override { panel_.setVisible(visible); }

    void SetPlaceholder(const QString& text) override { panel_.SetPlaceholder(text); }

private:
    KeywordPanel& panel_;
};

} // namespace Velmora
