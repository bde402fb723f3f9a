/*
 * Raises SelectionChanged for the view-model whenever a tab widget's current tab changes.
 */
#include "controls/ContainerVMs.h"

#include "appkit/Guard.h"

namespace Velmora {

TabContainerVM::TabContainerVM(QTabWidget& tabs) : ControlAdapter(tabs) {
    ConnectCatchingExceptions(&tabs, &QTabWidget::currentChanged, &tabs, [this] { DoEvent(SelectionChanged); });
}

} // namespace Velmora
