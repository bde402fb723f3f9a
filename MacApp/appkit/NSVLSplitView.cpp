#include "appkit/NSVLSplitView.h"

#include "runtime/Env.h"

#include <QSettings>

namespace Velmora {

NSVLSplitView::NSVLSplitView(QWidget* parent) : QSplitter(parent) {
    setChildrenCollapsible(false);
    connect(this, &QSplitter::splitterMoved, this, [this] {
        const QList<int> both = sizes();
        movedTo_ = double(both[0]) / std::max(both[0] + both[1], 1);
    });
}

void NSVLSplitView::SetLimits(int leastFirst, int leastSecond) {
    const auto setLeast = orientation() == Qt::Horizontal ? &QWidget::setMinimumWidth : &QWidget::setMinimumHeight;
    (widget(0)->*setLeast)(leastFirst);
    (widget(1)->*setLeast)(leastSecond);
}

void NSVLSplitView::SetAutosaveName(const QString& name, double firstShare) {
    path_ = Env::DataPath() + "/Dividers.ini";
    name_ = name;
    const double stored = QSettings(path_, QSettings::IniFormat).value(name).toDouble();
    // Far larger than any screen, so that both are scaled down alike.
    constexpr int Whole = 100'000;
    const int first = int(Whole * (stored > 0 && stored < 1 ? stored : firstShare));
    setSizes({first, Whole - first});
}

void NSVLSplitView::hideEvent(QHideEvent* event) {
    Save();
    QSplitter::hideEvent(event);
}

void NSVLSplitView::Save() {
    if (const auto share = std::exchange(movedTo_, {}); share && !name_.isEmpty())
        QSettings(path_, QSettings::IniFormat).setValue(name_, *share);
}

} // namespace Velmora
