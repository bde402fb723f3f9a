#include "lists/ListController.h"

#include "appkit/ControlText.h"
#include "appkit/EmptyState.h"
#include "appkit/NSButton.h"
#include "grids/Icons.h"
#include "previews/ListPages.h"
#include "runtime/IPlatform.h"
#include "shell/Sections.h"

namespace Velmora {

namespace {

/// Returns the share of the width that the list gets until the user moves the divider. Four lists get more, so that
/// their most important column is visible: the status of assets, the royalty of sales, the title of briefs and the
/// result in the history.
double GetInitialListShare(ViewSectionID section) {
    switch (section) {
    case ViewSectionID::Assets:
        return 0.69;
    case ViewSectionID::Sales:
    case ViewSectionID::Briefs:
    case ViewSectionID::History:
        return 0.67;
    default:
        return 0.6;
    }
}

} // namespace

void SetMediaTypeIcons(NSSegmentedControl& control) {
    const auto fourthType = Dbs::Admin().DomainIsQUARRIN() ? AssetType::EditorialVideo : AssetType::Illustration;
    const AssetType types[] = {AssetType::Photo, AssetType::EditorialPhoto, AssetType::Video, fourthType};
    for (int i = 0; i < int(std::size(types)); ++i)
        control.SetImage(i, Icons::ForType(types[i]).toString());
}

PreviewPane& AddPreviewPane(NSVLSplitView& splitter, ViewSectionID section) {
    auto* pane = new PreviewPane(section);
    splitter.addWidget(pane);
    if (section == ViewSectionID::Assets)
        splitter.SetMinSizes(300, 280);
    else
        splitter.SetMinSizes(100, section == ViewSectionID::History ? 25 : 50);
    splitter.SetAutosaveName(QStringLiteral("List%1").arg(int(section)), GetInitialListShare(section));
    return *pane;
}

bool IsFiltered(const Ui::RecordList& list, UISection section) {
    for (const auto* filter : {list.status, list.type})
        for (int segment = 0; segment < filter->SegmentCount(); ++segment)
            if (!filter->IsSelected(segment))
                return true;
    return IsShowingOnlyActiveBatch(section);
}

void UpdateHelpButton(EmptyState& state, ViewSectionID section) {
    const QString page = GetNewcomerHelpURL(section);
    auto* button = static_cast<NSButton*>(state.findChild<QWidget*>("moreInformation"));
    if (page.isEmpty()) {
        delete button;
        return;
    }
    if (!button) {
        state.AddActions(button = new NSButton);
        button->setObjectName("moreInformation");
        button->Activated.connect([page] { Env::Platform().ShowInBrowser(page); });
    }
    button->setText(EscapeAmpersands(Env::rsc(Phrase::MoreInformation)));
}

} // namespace Velmora
