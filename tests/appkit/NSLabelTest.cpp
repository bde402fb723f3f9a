/*
 * Checks that a label offers its full text as a tooltip exactly when some of it is cut off, and
 * that wrapped text leaves room for a second paragraph. The tooltip tests resize a label and then
 * ask for the tooltip at a fixed point, while the paragraph test compares pictures.
 */
#include "appkit/NSLabel.h"

#include "desktop/DesktopTest.h"

#include <QHelpEvent>
#include <QToolTip>

namespace Velmora {

namespace {

class NSLabelTest : public TestWorld {
protected:
    /// Returns the tooltip that appears when the mouse pointer stays over the label.
    static QString GetToolTip(NSLabel& label) {
        // A tooltip left over from an earlier call would otherwise be taken for the answer to this
        // one.
        QToolTip::hideText();
        // Qt hides a tooltip a moment later.
        EXPECT_TRUE(RunUntil([] { return QToolTip::text().isEmpty(); }));
        QHelpEvent event(QEvent::ToolTip, QPoint(5, 5), label.mapToGlobal(QPoint(5, 5)));
        QApplication::sendEvent(&label, &event);
        return QToolTip::text();
    }
};

TEST_F(NSLabelTest, AToolTipShowsTheFullTextIfTheLabelCutsItOff) {
    NSLabel label;
    label.setText("Changed since it was added: Harbor.jpg");
    label.resize(label.sizeHint());
    label.show();
    EXPECT_EQ(GetToolTip(label), "") << "a tooltip appeared although the label shows the whole text";
    const int tooNarrow = 80;
    label.resize(tooNarrow, label.height());
    EXPECT_EQ(GetToolTip(label), label.text());
    // The label is still one line high, so the short first line fits, but the second line doesn't.
    label.setText("Saved\nChanged since it was added: Harbor.jpg");
    EXPECT_EQ(GetToolTip(label), label.text()) << "only the first of two lines fits";

    label.setWordWrap(true);
    // This height is just enough for the wrapped text, so taking away one line below must cut off
    // its end.
    label.resize(tooNarrow, label.heightForWidth(tooNarrow));
    EXPECT_EQ(GetToolTip(label), "") << "a tooltip appeared although all lines of the wrapped text fit";
    label.resize(tooNarrow, label.height() - label.fontMetrics().height());
    EXPECT_EQ(GetToolTip(label), label.text()) << "the last line of the wrapped text doesn't fit";
}

TEST_F(NSLabelTest, ALongFirstParagraphDoesNotHideTheSecondOne) {
    NSLabel label;
    label.setWordWrap(true);
    const QString text = "Changed since they were added: Harbor.jpg, Lighthouse.jpg, Quay.jpg\nMissing: Dunes.jpg";
    label.setText(text);
    const int tooNarrow = 150, threeLines = 3 * label.fontMetrics().lineSpacing();
    label.resize(tooNarrow, threeLines);
    const QImage picture = label.grab().toImage();
    // If the picture stays the same without a word, the label didn't show that word. "Missing"
    // starts the second paragraph, so it fails if the first one fills all three lines.
    for (const char* shownWord : {"Harbor", "Missing"}) {
        label.setText(QString(text).remove(shownWord));
        EXPECT_NE(label.grab().toImage(), picture) << "the label doesn't show " << shownWord;
    }
}

TEST_F(NSLabelTest, ALabelWithAToolTipOfItsOwnShowsThisOne) {
    NSLabel label;
    label.setText("Changed since it was added: Harbor.jpg");
    label.setToolTip("Its own");
    const int tooNarrow = 80;
    label.resize(tooNarrow, 20);
    label.show();
    EXPECT_EQ(GetToolTip(label), "Its own");
}

} // namespace

} // namespace Velmora
