/*
 * Turns the chosen paste flags into one edit per field and runs all of these edits on the same
 * copy of a target, so that the base class stores the copy once. Each Apply or Restore records
 * which edits changed that copy. PostDo, PostUndo and EditsReleases read this record, so their
 * answers hold only for the asset that was handled last. An asset must therefore go through all
 * its calls before the next one begins.
 */
#include "undo/UndoAsset.h"

#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "undo/UndoAssetField.h"
#include "undo/UndoAssetPosterTimecode.h"
#include "undo/UndoAssetReleases.h"
#include "undo/UndoAssetTagTerms.h"

namespace Velmora {

namespace {

// The fields that a plain UndoAssetField can paste. The constructor handles the other fields
// itself, since their edits have a class of their own.
constexpr std::pair<PasteFlag, FieldDef> FieldsByPasteFlag[] = {
    {PasteFlag::Title, FieldDef::Title},         {PasteFlag::ShootDate, FieldDef::CameraShotDate},
    {PasteFlag::EventID, FieldDef::EventID},     {PasteFlag::VisualColor, FieldDef::VisualColor},
    {PasteFlag::Copyright, FieldDef::Copyright}, {PasteFlag::ProvinceState, FieldDef::ProvinceState},
    {PasteFlag::City, FieldDef::City},           {PasteFlag::IptcCategory, FieldDef::IptcCategory},
    {PasteFlag::ShotSpeed, FieldDef::ShotSpeed},
};

} // namespace

// The Replace flags only modify the edit of their field and create none themselves. For example,
// Title with ReplaceKeywords but without Keywords gives a single entry, for the title.
UndoAsset::UndoAsset(const AssetList& targets, const Asset& source, PasteFlags flags) : UndoAssetsEntry(targets) {
    const AssetList noAssets;
    for (const auto& [flag, field] : FieldsByPasteFlag)
        if (flags.testFlag(flag))
            fieldEntries_.push_back(std::make_unique<UndoAssetField>(noAssets, field, source.GetField(field)));
    if (flags.testFlag(PasteFlag::Description))
        fieldEntries_.push_back(std::make_unique<UndoAssetDescription>(noAssets, source.Description(),
                                                                       flags.testFlag(PasteFlag::ReplaceDescription)));
    // Because `autoMatch` is set, the entry takes the source's list of tags to look up, instead of
    // working out its own.
    if (flags.testFlag(PasteFlag::Keywords))
        fieldEntries_.push_back(std::make_unique<UndoAssetTagTerms>(
            noAssets, UndoAssetTagTerms::Edit{.tagsToAdd = source.Keywords().Texts,
                                              .termsToAdd = source.TermRefs().IDs,
                                              .replaceAll = flags.testFlag(PasteFlag::ReplaceKeywords),
                                              .autoMatch = source.Keywords().AutoMatch}));
    if (flags.testFlag(PasteFlag::Releases))
        fieldEntries_.push_back(std::make_unique<UndoAssetReleases>(
            noAssets, UndoAssetReleases::Edit{.releases = source.ReleaseRefs().IDs(),
                                              .replaceAll = flags.testFlag(PasteFlag::ReplaceReleases)}));
    if (flags.testFlag(PasteFlag::ShootCountry))
        fieldEntries_.push_back(std::make_unique<UndoAssetShootCountry>(noAssets, source.ShootCountry()));
    if (flags.testFlag(PasteFlag::PosterTimecode))
        fieldEntries_.push_back(std::make_unique<UndoAssetPosterTimecode>(noAssets, source.PosterTimecodeAsSpan()));
}

template <typename Edit>
bool UndoAsset::RunForEachPastedField(Asset& copy, Edit applyOrRestore) {
    // The pointers stay valid because only the constructor fills `fieldEntries_`, which owns the
    // entries.
    entriesWithChanges_.clear();
    for (const auto& entry : fieldEntries_)
        if (applyOrRestore(*entry))
            entriesWithChanges_.push_back(entry.get());
    // If releases were pasted, the caller updates the status with CalcStatusAfterEdit(true). For an asset that is ready
    // to be submitted, this doesn't check for errors. But the other pasted fields may have errors, so check for them
    // first.
    if (entriesWithChanges_.size() > 1 && EditsReleases())
        copy.SetStatus(copy.CalcStatusAfterEdit(false));
    return !entriesWithChanges_.empty();
}

bool UndoAsset::Apply(Asset& copy) {
    return RunForEachPastedField(copy, [&](UndoAssetsEntry& entry) { return entry.Apply(copy); });
}

bool UndoAsset::Restore(Asset& copy, const Asset& before) {
    return RunForEachPastedField(copy, [&](UndoAssetsEntry& entry) { return entry.Restore(copy, before); });
}

void UndoAsset::PostDo(const Asset& asset) {
    // Entries that left this asset unchanged are skipped. Otherwise, pasting only a new title over
    // an equal time code would still announce a new poster frame.
    for (auto* entry : entriesWithChanges_)
        entry->PostDo(asset);
}

void UndoAsset::PostUndo(const Asset& asset) {
    for (auto* entry : entriesWithChanges_)
        entry->PostUndo(asset);
}

bool UndoAsset::EditsReleases() const {
    // False if releases were pasted but this asset had the same ones already. Its status is then
    // calculated as for an edit of other fields.
    return std::ranges::any_of(entriesWithChanges_, &UndoAssetsEntry::EditsReleases);
}

QString UndoAsset::DescribeEdit(bool undone) const {
    return Env::rsc(undone ? Phrase::RestoredMetadata : Phrase::PastedMetadata, changedIDs_.size());
}

} // namespace Velmora
