/*
 * Keeps the divider's position as the first view's share, not in pixels, and writes it to an INI
 * file when the splitter is hidden or destroyed, not during the drag.
 */
#include "appkit/NSVLSplitView.h"

#include "runtime/Env.h"

#include <QSettings>

namespace Velmora {

NSVLSplitView::NSVLSplitView(QWidget* parent) : QSplitter(parent) {
    setChildrenCollapsible(false);
    // setSizes doesn't emit this signal, so restoring a position leaves nothing to save.
    connect(this, &QSplitter::splitterMoved, this, [this] {
        const QList<int> viewSizes = sizes();
        // Sizes of 300 and 900 give 0.25. The 1 avoids dividing by zero.
        unsavedFirstShare_ = double(viewSizes[0]) / std::max(viewSizes[0] + viewSizes[1], 1);
    });
}

void NSVLSplitView::SetMinSizes(int minFirst, int minSecond) {
    const auto setMinimum = orientation() == Qt::Horizontal ? &QWidget::setMinimumWidth : &QWidget::setMinimumHeight;
    (widget(0)->*setMinimum)(minFirst);
    (widget(1)->*setMinimum)(minSecond);
}

void NSVLSplitView::SetAutosaveName(const QString& name, double firstShare) {
    settingsPath_ = Env::DataPath() + "/Dividers.ini";
    autosaveName_ = name;
    // A missing entry gives 0, so `firstShare` applies below.
    const double storedShare = QSettings(settingsPath_, QSettings::IniFormat).value(name).toDouble();
    // Qt scales these sizes to the available space. If their total is larger than any screen, both views shrink in
    // proportion.
    constexpr int TotalSize = 100'000;
    const int first = int(TotalSize * (storedShare > 0 && storedShare < 1 ? storedShare : firstShare));
    setSizes({first, TotalSize - first});
}

void NSVLSplitView::hideEvent(QHideEvent* event) {
    SavePosition();
    QSplitter::hideEvent(event);
}

void NSVLSplitView::SavePosition() {
    // The exchange empties the share, so the destructor doesn't repeat what hideEvent has saved.
    if (const auto share = std::exchange(unsavedFirstShare_, {}); share && !autosaveName_.isEmpty())
        QSettings(settingsPath_, QSettings::IniFormat).setValue(autosaveName_, *share);
}

} // namespace Velmora
