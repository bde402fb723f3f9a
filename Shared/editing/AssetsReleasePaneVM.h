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

/// The releases of the selected assets: which of them all, some or none of the editable ones have. A click puts one on
/// all of them or takes it off. Documents that are added here go on the assets that were shown then.
///
/// The desktop derives from it, and lists what ReleaseMayShowInList lets through.
class AssetsReleasePaneVM : public VM, public ISelectionHandler<Release> {
public:
    struct Controls {
        ICheckBoxVM& showAll;
        IFieldStatusVM& status;
        ITextBoxVM& search;
        /// Only some hosts have these.
        IButtonVM* addModelReleases = nullptr;
        IButtonVM* addPropertyReleases = nullptr;
    };

    /// The section is where the layout of the list is kept. Each remembers for itself whether it shows all releases.
    AssetsReleasePaneVM(ViewSectionID section, const Controls& controls) : section_(section), controls_(controls) {}

    /// Shows the releases of another selection, or of one that has changed. Without editable assets there is nothing to
    /// choose.
    void ModelToView(ThrottleReason reason, std::shared_ptr<const AssetDigest> digest);

    std::optional<bool> IsSelected(const Release& release) const override;
    void ToggleSelection(const std::shared_ptr<Release>& release) override;

    bool AllowToggle() const override { return digest_->EditableAssetCount() > 0; }

    bool ReleaseMayShowInList(const Release& release) const;

protected:
    void OnLoad() override;
    void OnUnload() override;

    /// Lists the releases anew. The list follows the catalogue's own changes by itself.
    virtual void RefreshList() = 0;

    /// Lists those that the assets have by now, too. All others stay where they are: the next click may be on its way
    /// to one.
    virtual void AddMissingToList() = 0;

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
    /// Those whose releases are listed: the assets themselves tell where they are by now.
    QSet<QUuid> listedBatchIDs_;
    FilterData filter_;
    bool showingAll_ = false;
    /// Ticked or unticked since the assets were shown. If one left the list for that, the next click would hit another.
    QSet<QUuid> toggledReleaseIDs_;
    std::vector<Connection> connections_;
};

} // namespace Velmora
