#include "appkit/NSLabel.h"

#include "desktop/DesktopTest.h"

#include <QHelpEvent>
#include <QToolTip>

namespace Velmora {

namespace {

class NSLabelTest : public TestWorld {};

TEST_F(NSLabelTest, AToolTipShowsTheFullTextIfTheLabelCutsItOff) {
    NSLabel label;
    label.setText("Changed since it was added: Harbor.jpg");
    const auto getToolTip = [&] {
        QToolTip::hideText();
        QHelpEvent event(QEvent::ToolTip, QPoint(5, 5), label.mapToGlobal(QPoint(5, 5)));
        QApplication::sendEvent(&label, &event);
        return QToolTip::text();
    };
    label.resize(label.sizeHint());
    label.show();
    EXPECT_EQ(getToolTip(), "") << "a tooltip appeared although the label shows the whole text";
    label.resize(80, label.height());
    EXPECT_EQ(getToolTip(), label.text());
    label.setText("Saved\nChanged since it was added: Harbor.jpg");
    EXPECT_EQ(getToolTip(), label.text());
    label.setToolTip("Its own");
    EXPECT_EQ(getToolTip(), "Its own");
}

} // namespace

} // namespace Velmora
