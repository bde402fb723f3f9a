#pragma once

#include "catalogue/AssetDigest.h"
#include "catalogue/FilterData.h"
#include "settings/ViewSections.h"
#include "store/PersistableRootCollection.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

class Release;
enum class ReleaseType;
enum class ThrottleReason;

/// The release pane of the asset form. Shows which releases all, some or none of the selected assets have. A click adds
/// a release to all editable assets, or removes it from them. New release documents that the user imports in this pane
/// are also added to these assets.
///
/// The list itself is in the derived class ReleaseListPaneVM in MacApp/. ReleaseMayShowInList decides which releases it
/// contains.
class AssetsReleasePaneVM : public VM, public ISelectionHandler<Release> {
public:
    struct Controls {
        ICheckBoxVM& showAll;
        IFieldStatusVM& status;
        ITextBoxVM& search;
        /// Both are null if the form has no buttons for importing releases.
        IButtonVM* addModelReleases = nullptr;
        IButtonVM* addPropertyReleases = nullptr;
    };

    /// `section` is the ID under which the settings store the layout of the list, and whether it shows all releases.
    AssetsReleasePaneVM(ViewSectionID section, const Controls& controls) : section_(section), controls_(controls) {}

    /// Shows the releases of the selected assets. If none of the assets can be edited, hides the controls for choosing
    /// releases.
    void ModelToView(ThrottleReason reason, std::shared_ptr<const AssetDigest> digest);

    std::optional<bool> IsSelected(const Release& release) const override;
    void ToggleSelection(const std::shared_ptr<Release>& release) override;

    bool CanUserToggleCheckBoxes() const override { return digest_->EditableAssetCount() > 0; }

    bool ReleaseMayShowInList(const Release& release) const;

protected:
    void OnLoad() override;
    void OnUnload() override;

    /// Fills the list again. This isn't needed when releases are added or changed, since the list follows the catalogue
    /// by itself.
    virtual void RefreshList() = 0;

    /// Adds the releases that the assets have received since the list was filled. All other rows must stay in place,
    /// because the user may be about to click one.
    virtual void ShowNewlyAssignedReleases() = 0;

    bool IsShowingAll() const { return showingAll_; }

    ViewSectionID Section() const { return section_; }

private:
    void OnShowAllChanged();
    void OnSearchChanged();
    void UpdateSearchInfo();
    void UpdateStatusInfo();

    const ViewSectionID section_;
    const Controls controls_;
    std::shared_ptr<const AssetDigest> digest_ = std::make_shared<AssetDigest>();
    /// The batches of the selected assets when the list was last updated. The list shows the releases of all assets in
    /// these batches. So if a selected asset moves to another batch, the list must be filled again.
    QSet<QUuid> listedBatchIDs_;
    FilterData filter_;
    bool showingAll_ = false;
    /// The releases that the user has clicked since the assets were selected or the search was changed. They stay in
    /// the list even if no asset has them any more. Otherwise the rows would move, and the next click would hit another
    /// release.
    QSet<QUuid> toggledReleaseIDs_;
    std::vector<Connection> connections_;
};

} // namespace Velmora
