/*
 * Keeps a list of releases and its controls in step with the selected assets, and turns clicks
 * into undoable edits. ModelToView stores the newest digest, works out what the user may do, and
 * then either refills the list or only adds rows. ReleaseMayShowInList decides from `digest_`,
 * `filter_`, `showingAll_` and `toggledReleaseIDs_`, so the handlers of the check box and the
 * search box change this state first and call RefreshList last.
 */
#include "editing/AssetsReleasePaneVM.h"

#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/Throttles.h"
#include "settings/Options.h"
#include "submission/Releases.h"
#include "undo/UndoAssetReleases.h"
#include "undo/UndoHandler.h"

namespace Velmora {

namespace {

// One hour in ticks, the unit in which ReleaseMayShowInList compares times.
constexpr qint64 MaxAgeOfNewReleaseTicks = 3600 * DateTime::TicksPerSecond;

// Returns a pointer to a member, so that the same choice serves for reading the option in
// ModelToView and for writing it in OnShowAllChanged.
auto GetShowAllOption(ViewSectionID section) {
    return section == ViewSectionID::AssetsWindowReleases ? &OptionsFields::ShowAllReleasesInEditor
                                                          : &OptionsFields::ShowAllReleasesInListForm;
}

} // namespace

void AssetsReleasePaneVM::OnLoad() {
    controls_.status.SetRevealError(true);
    controls_.showAll.SetText(Env::rsc(Phrase::ShowAll));
    controls_.search.SetPlaceholder(Env::rsc(Phrase::SearchReleases));
    const auto addButton = [this](IButtonVM* button, Phrase phrase, ReleaseType type) {
        if (!button)
            return;
        button->SetToolTip(Env::rsc(phrase));
        // The handler reads `digest_` at the time of the click, so the releases go to the assets
        // that are selected then, not to those selected while loading.
        connections_.emplace_back(
            button->Clicked.connect([this, type] { Env::Platform().DoAddReleases(type, digest_->EditableAssets()); }));
    };
    addButton(controls_.addModelReleases, Phrase::AddModelReleases, ReleaseType::Model);
    addButton(controls_.addPropertyReleases, Phrase::AddPropertyReleases, ReleaseType::Property);
    connections_.emplace_back(controls_.showAll.Changed.connect([this] { OnShowAllChanged(); }));
    connections_.emplace_back(controls_.search.Changed.connect([this] { OnSearchChanged(); }));
    connections_.emplace_back(Dbs::Releases().CollectionChanged.connect([this](const auto&) { UpdateStatusInfo(); }));
}

void AssetsReleasePaneVM::OnUnload() {
    connections_.clear();
}

void AssetsReleasePaneVM::ModelToView(ThrottleReason reason, std::shared_ptr<const AssetDigest> digest) {
    // Read both values before `digest_` and `showingAll_` are replaced below. They are needed at
    // the end to tell whether the list can keep its rows.
    const bool couldEdit = CanUserToggleCheckBoxes(), wasShowingAll = showingAll_;
    digest_ = std::move(digest);
    if (reason != ThrottleReason::DataChanged)
        toggledReleaseIDs_.clear();
    const bool canEdit = CanUserToggleCheckBoxes();
    const bool showAll = Dbs::Options().Data().*GetShowAllOption(section_);
    controls_.status.SetVisible(canEdit);
    for (IButtonVM* button : {controls_.addModelReleases, controls_.addPropertyReleases})
        if (button)
            button->SetVisible(canEdit);
    controls_.showAll.SetVisible(canEdit);
    controls_.showAll.SetSilentCheckedState(showAll);
    // Without editable assets the list is restricted even if the option is on. The stored option
    // stays as it is and applies again once an asset can be edited.
    showingAll_ = canEdit && showAll;
    UpdateSearchInfo();
    UpdateStatusInfo();
    // The exchange stands to the left of `&&`, so `listedBatchIDs_` is updated even while all
    // releases are shown. In that mode a change of batch needs no refill, because
    // ReleaseMayShowInList doesn't look at batches then.
    const bool haveBatchesChanged =
        std::exchange(listedBatchIDs_, digest_->BatchIDs()) != digest_->BatchIDs() && !showingAll_;
    if (reason == ThrottleReason::DataChanged && canEdit == couldEdit && showingAll_ == wasShowingAll
        && !haveBatchesChanged)
        ShowNewlyAssignedReleases();
    else
        RefreshList();
}

std::optional<bool> AssetsReleasePaneVM::IsSelected(const Release& release) const {
    return digest_->GetReleaseSelection(release.ID());
}

void AssetsReleasePaneVM::ToggleSelection(const std::shared_ptr<Release>& release) {
    if (!CanUserToggleCheckBoxes())
        return;
    // Recorded before the edit, so that a release which loses its last asset still passes
    // ReleaseMayShowInList if the list is checked during the edit.
    toggledReleaseIDs_ << release->ID();
    // If only some assets have the release, IsSelected returns nullopt, which differs from true.
    // So the first click adds it to all editable assets.
    const UndoAssetReleases::Edit edit{.releases = {release->ID()}, .add = IsSelected(*release) != true};
    Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAssetReleases>(digest_->EditableAssets(), edit));
    // The form updates `digest_`, the summary of the assets, only a moment later. The user may click again before that,
    // so update it now.
    auto assets = digest_->EditableAssets();
    assets.insert(assets.end(), digest_->IgnoredAssets().begin(), digest_->IgnoredAssets().end());
    digest_ = std::make_shared<AssetDigest>(assets);
    UpdateStatusInfo();
}

bool AssetsReleasePaneVM::ReleaseMayShowInList(const Release& release) const {
    if (toggledReleaseIDs_.contains(release.ID()))
        return true;
    // A nullopt also differs from false. So a release that all or some of the assets have is
    // listed even if it doesn't match the search.
    if (showingAll_)
        return release.PassesFilter(filter_) || IsSelected(release) != false;
    // For example, a release added 59 minutes ago is listed for any selection, but after 61
    // minutes only if it belongs to a batch of the selected assets.
    return digest_->ReleaseIsInBatch(release.ID())
           || DateTime::Now().Ticks() - release.Data().AddedAt.Ticks() < MaxAgeOfNewReleaseTicks;
}

void AssetsReleasePaneVM::OnShowAllChanged() {
    const bool showAll = controls_.showAll.Checked();
    // The search box was hidden until now. Clear the box and the filter together, or an old search
    // would restrict the list.
    if (!showingAll_ && showAll) {
        filter_.SetRawText({});
        controls_.search.SetSilentText({});
    }
    showingAll_ = showAll;
    Dbs::Options().Change([&](OptionsFields& f) { f.*GetShowAllOption(section_) = showAll; });
    UpdateSearchInfo();
    RefreshList();
}

void AssetsReleasePaneVM::OnSearchChanged() {
    filter_.SetRawText(controls_.search.Text());
    // A new search ends the special treatment of clicked releases, so that the results match the
    // text again.
    toggledReleaseIDs_.clear();
    RefreshList();
}

void AssetsReleasePaneVM::UpdateSearchInfo() {
    controls_.search.SetVisible(showingAll_);
}

void AssetsReleasePaneVM::UpdateStatusInfo() {
    controls_.status.SetError(digest_->GetReleaseErrorCount() > 0 ? Env::rsc(Phrase::ReleaseErrorAdvice) : QString());
}

} // namespace Velmora
