#include "viewmodels/PasteFormVM.h"

#include "base/Failure.h"
#include "runtime/Dbs.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "settings/Options.h"
#include "undo/UndoHandler.h"

namespace Velmora {

namespace {

/// A check box for a field that the portal allows only for some assets. It is enabled if the user may edit this field
/// of the source asset.
struct RestrictedBox {
    PasteFlag flag;
    Phrase text;
    FieldDef field;
    bool isQuarrinOnly;
};

constexpr RestrictedBox RestrictedBoxes[] = {
    {PasteFlag::VisualColor, Phrase::Color, FieldDef::VisualColor, false},
    {PasteFlag::Copyright, Phrase::CopyrightField, FieldDef::Copyright, true},
    {PasteFlag::ProvinceState, Phrase::StateOrProvince, FieldDef::ProvinceState, true},
    {PasteFlag::City, Phrase::City, FieldDef::City, true},
    {PasteFlag::IptcCategory, Phrase::IPTCCategory, FieldDef::IptcCategory, true},
    {PasteFlag::ShotSpeed, Phrase::ShotSpeed, FieldDef::ShotSpeed, false},
};

/// Pairs of check boxes. If only the first one is checked, the source's value is added to that of the target. If both
/// are checked, it replaces the target's value.
constexpr std::pair<PasteFlag, PasteFlag> ReplaceOptions[] = {
    {PasteFlag::Description, PasteFlag::ReplaceDescription},
    {PasteFlag::Keywords, PasteFlag::ReplaceKeywords},
    {PasteFlag::Releases, PasteFlag::ReplaceReleases},
};

} // namespace

void PasteFormVM::OnLoad() {
    ShowBusy(false);
    listeners_.emplace_back(controls_.ok.Clicked.connect([this] { Forget(PasteMetadataIntoAssetsAsync()); }));
    for (const auto& [paste, replace] : ReplaceOptions)
        listeners_.emplace_back(Box(paste).Changed.connect([this] { SetClearEnableStates(); }));
}

void PasteFormVM::ModelToView(std::shared_ptr<Asset> source, AssetList targets) {
    source_ = std::move(source);
    targets_ = std::move(targets);
    Localize();
    for (const auto& [flag, box] : controls_.boxes)
        box->SetSilentCheckedState(Dbs::Options().IsFlagSet(FlagBank::Paste, qint32(flag)));
    for (const RestrictedBox& restricted : RestrictedBoxes) {
        ICheckBoxVM& box = Box(restricted.flag);
        const bool isAllowed = Dbs::Admin().Data().FieldRestrictions.FieldIsUIAllowed(*source_, restricted.field);
        box.SetVisible(!restricted.isQuarrinOnly || Dbs::Admin().DomainIsQUARRIN());
        box.SetSilentCheckedState(isAllowed && box.Checked());
        box.SetEnabled(isAllowed);
    }
    SetClearEnableStates();
    controls_.source.Show(*source_);
    if (targets_.size() == 1)
        controls_.target.Show(*targets_.front());
    else
        controls_.target.ShowSeveral(Env::rsc(Phrase::AssetsWithCount, targets_.size()));
    ShowSentBackCount();
}

void PasteFormVM::ShowSentBackCount() {
    // The user may have selected the source, too, but pasting doesn't change it.
    const auto count = std::ranges::count_if(
        targets_, [this](const auto& asset) { return asset != source_ && asset->AllowEdit() && asset->IsSentBack(); });
    controls_.sentBack.SetVisible(count > 0 && targets_.size() > 1);
    controls_.sentBack.SetText(Env::rsc(Phrase::AssetsSentBackToRevise, count));
    controls_.sentBack.SetColor(ColorName::Warning.toString());
}

void PasteFormVM::Localize() {
    controls_.window.SetText(Env::rsc(Phrase::Paste));
    controls_.source.caption.SetText(Env::rsc(Phrase::CopyFrom));
    controls_.target.caption.SetText(Env::rsc(Phrase::CopyTo));
    controls_.whatToCopy.SetText(Env::rsc(Phrase::WhatToCopy));
    controls_.cancel.SetText(Env::rsc(Phrase::Cancel));
    controls_.ok.SetText(Env::rsc(Phrase::OK));
    Box(PasteFlag::Title).SetText(Env::rsc(Phrase::Title));
    Box(PasteFlag::Description).SetText(Env::rsc(Phrase::DescriptionWithLength, source_->Description().size()));
    Box(PasteFlag::Keywords).SetText(Env::rsc(Phrase::KeywordsWithCount, source_->SmartTermCount()));
    Box(PasteFlag::Releases).SetText(Env::rsc(Phrase::ReleasesWithCount, source_->ReleaseCount()));
    Box(PasteFlag::ShootCountry).SetText(Env::rsc(Phrase::Country));
    Box(PasteFlag::ShootDate).SetText(Env::rsc(Phrase::Date));
    Box(PasteFlag::EventID).SetText(Env::rsc(source_->IsEditorial() ? Phrase::EventID : Phrase::BriefID));
    for (const RestrictedBox& restricted : RestrictedBoxes)
        Box(restricted.flag).SetText(Env::rsc(restricted.text));
    for (const auto& [paste, replace] : ReplaceOptions)
        Box(replace).SetText(Env::rsc(Phrase::Replace));
}

/// Enables the "Replace" boxes of the fields that are copied.
void PasteFormVM::SetClearEnableStates() {
    for (const auto& [paste, replace] : ReplaceOptions)
        Box(replace).SetEnabled(Box(paste).Checked());
}

void PasteFormVM::ShowBusy(bool busy) {
    controls_.progress.SetVisible(busy);
    controls_.cancel.SetEnabled(!busy);
    controls_.ok.SetEnabled(!busy);
}

Task<> PasteFormVM::PasteMetadataIntoAssetsAsync() {
    Dbs::Admin().CountUse(UIEvent::PasteMetadata);
    PasteFlags flags;
    for (const auto& [flag, box] : controls_.boxes)
        flags.setFlag(flag, box->Checked());
    try {
        Dbs::UndoHandler().PushAndDo(std::make_unique<UndoAsset>(targets_, *source_, flags));
    } catch (...) {
        VL::ReportFailureToBackend(std::current_exception());
        Env::Platform().ShowAlertDialog(Env::rsc(Phrase::PasteFailed, GetUserReason(std::current_exception())),
                                        AlertStyle::Warning);
        co_return;
    }
    for (const auto& [flag, box] : controls_.boxes)
        Dbs::Options().SetFlag(FlagBank::Paste, flags.testFlag(flag), qint32(flag));

    // An edit of many assets runs in time slices, so wait until it is finished. It continues even if the user closes
    // the window.
    ShowBusy(true);
    const auto closed = alive_.get_token();
    while (Dbs::UndoHandler().IsBusy()) {
        co_await Yield();
        if (closed.stop_requested())
            co_return;
    }
    ShowBusy(false);
    Done();
}

} // namespace Velmora
