#include "appkit/NSVLSplitView.h"

#include "runtime/Env.h"

#include <QSettings>

namespace Velmora {

NSVLSplitView::NSVLSplitView(QWidget* parent) : QSplitter(parent) {
    setChildrenCollapsible(false);
    connect(this, &QSplitter::splitterMoved, this, [this] {
        const QList<int> both = sizes();
        unsavedFirstShare_ = double(both[0]) / std::max(both[0] + both[1], 1);
    });
}

void NSVLSplitView::SetMinSizes(int leastFirst, int leastSecond) {
    const auto setLeast = orientation() == Qt::Horizontal ? &QWidget::setMinimumWidth : &QWidget::setMinimumHeight;
    (widget(0)->*setLeast)(leastFirst);
    (widget(1)->*setLeast)(leastSecond);
}

void NSVLSplitView::SetAutosaveName(const QString& name, double firstShare) {
    settingsPath_ = Env::DataPath() + "/Dividers.ini";
    autosaveName_ = name;
    const double stored = QSettings(settingsPath_, QSettings::IniFormat).value(name).toDouble();
    // Far larger than any screen, so that both are scaled down alike.
    constexpr int Whole = 100'000;
    const int first = int(Whole * (stored > 0 && stored < 1 ? stored : firstShare));
    setSizes({first, Whole - first});
}

void NSVLSplitView::hideEvent(QHideEvent* event) {
    SavePosition();
    QSplitter::hideEvent(event);
}

void NSVLSplitView::SavePosition() {
    if (const auto share = std::exchange(unsavedFirstShare_, {}); share && !autosaveName_.isEmpty())
        QSettings(settingsPath_, QSettings::IniFormat).setValue(autosaveName_, *share);
}

} // namespace Velmora
