#include "lists/ListController.h"

#include "appkit/ControlText.h"
#include "appkit/EmptyState.h"
#include "appkit/NSButton.h"
#include "grids/Icons.h"
#include "previews/ListPages.h"
#include "runtime/IPlatform.h"

namespace Velmora {

void ShowMediaKinds(NSSegmentedControl& control) {
    const auto fourth = Dbs::Admin().DomainIsQUARRIN() ? AssetType::EditorialVideo : AssetType::Illustration;
    const AssetType kinds[] = {AssetType::Photo, AssetType::EditorialPhoto, AssetType::Video, fourth};
    for (int i = 0; i < int(std::size(kinds)); ++i)
        control.SetImage(i, Icons::ForType(kinds[i]).toString());
}

PreviewPane& AddPreviewPane(NSVLSplitView& splitter, ViewSectionID section) {
    auto* pane = new PreviewPane(section);
    splitter.addWidget(pane);
    if (section == ViewSectionID::Assets)
        splitter.SetLimits(300, 280);
    else
        splitter.SetLimits(100, section == ViewSectionID::History ? 25 : 50);
    splitter.SetAutosaveName(QStringLiteral("List%1").arg(int(section)), section == ViewSectionID::Assets ? 0.5 : 0.56);
    return *pane;
}

void OfferHelp(EmptyState& state, ViewSectionID section) {
    const QString page = HelpForNewcomer(section);
    auto* button = static_cast<NSButton*>(state.findChild<QWidget*>("moreInformation"));
    if (page.isEmpty()) {
        delete button;
        return;
    }
    if (!button) {
        state.SetActions(button = new NSButton);
        button->setObjectName("moreInformation");
        button->Activated.connect([page] { Env::Platform().ShowInBrowser(page); });
    }
    button->setText(ControlText(Env::rsc(Phrase::MoreInformation)));
}

} // namespace Velmora
