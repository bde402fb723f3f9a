#pragma once

#include "appkit/AccessibleParts.h"
#include "editing/FlowPanelVM.h"
#include "editing/KeywordRowPainter.h"

#include <QAbstractScrollArea>
#include <QTimer>

namespace Velmora {

/// A column of the keyword pane's boxes. It draws them itself, and only those in sight.
///
/// A box that is clicked away leaves its room empty until the pointer has left, so that no other one slides under it.
/// The arrow keys go from row to row, Space or Return clicks one, and Delete closes its box.
class KeywordPanel final : public QAbstractScrollArea, public AccessibleParts {
    Q_OBJECT
    Q_INTERFACES(Velmora::AccessibleParts)

public:
    using Box = std::shared_ptr<FlowPanelItem>;

    explicit KeywordPanel(QWidget* parent = nullptr);

    void ShowBoxes(std::vector<Box> boxes, KeywordAction action, bool scrollToTop);
    void SetPlaceholder(const QString& text);
    /// In pixels.
    void SetFontSize(double size);

    /// A row by the number of its box and its own.
    using RowIndex = std::pair<size_t, size_t>;

    /// Good until the panel changes.
    struct PlacedRow {
        RowIndex index;
        const KeywordRow* row;
        /// In the viewport.
        QRect frame;
    };

    /// The rows between two heights of the viewport, which may lie outside of it.
    std::vector<PlacedRow> RowsBetween(int top, int bottom);

    // To a screen reader, each row is a part. So is the placeholder while the panel shows it.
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
    /// A box with its place in the whole column.
    struct PlacedBox {
        /// None for the More button.
        Box box;
        int top = 0;
        int height = 0;
        /// The number of rows in the boxes before this one.
        int rowsBefore = 0;
        /// The card of a term is made when it comes into sight.
        std::optional<KeywordCard> card = {};
    };

    /// So many heights of the panel are filled with tags before the More button.
    static constexpr int InitialPageCount = 2;

    void ReserveSpaceOfRemovedBox(const std::vector<Box>& boxes);
    void ArrangeBoxes();
    void AppendBox(PlacedBox placedBox, int& top);
    void ShowAllBoxes();
    const KeywordCard& GetCard(PlacedBox& placedBox);
    QRect GetFrame(const PlacedBox& placedBox) const;
    std::vector<PlacedRow> GetRows(size_t boxIndex);
    int RowCount() const;
    RowIndex GetRowIndex(int number) const;
    std::optional<PlacedRow> RowAt(const QPoint& point);
    /// The nearest row from this one on, forwards or backwards, that has something to do.
    std::optional<PlacedRow> FindActiveRow(RowIndex start, bool forwards, bool skipStart);
    void MoveFocus(const std::optional<PlacedRow>& placedRow);
    void ScrollIntoView(const QRect& frame);

    KeywordRowPainter rowPainter_;
    QString placeholder_;
    std::vector<Box> boxes_;
    std::vector<PlacedBox> placedBoxes_;
    /// The room that is kept before a box, or at the end.
    QHash<const FlowPanelItem*, int> reservedSpace_;
    /// 0 once all are shown.
    int pageCount_ = 0;
    std::optional<QPoint> pointerPosition_;
    std::optional<RowIndex> pressedRow_;
    bool isClicking_ = false;
    RowIndex focusedRow_;
    QTimer spinnerTimer_;
};

/// Has a panel draw the boxes of the core.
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
