#pragma once

#include "undo/UndoEntry.h"

#include <QFlags>

namespace Velmora {

/// Which fields a paste copies, and whether it replaces the target's values. The settings store these numbers, so never
/// change them.
enum class PasteFlag {
    Title = 0x1,
    Description = 0x2,
    Keywords = 0x4,
    Releases = 0x8,
    ReplaceKeywords = 0x10,
    ReplaceReleases = 0x20,
    ReplaceDescription = 0x40,
    ShootCountry = 0x80,
    ShootDate = 0x100,
    PosterTimecode = 0x200,
    EventID = 0x400,
    VisualColor = 0x2000,
    Copyright = 0x4000,
    ProvinceState = 0x8000,
    City = 0x10000,
    IptcCategory = 0x20000,
    ShotSpeed = 0x40000,
};

using PasteFlags = QFlags<PasteFlag>;

/// Pastes metadata of one asset into others. The values are those that the source has when this entry is created.
/// However many fields are pasted, each target is stored only once.
class UndoAsset final : public UndoAssetsEntry {
public:
    UndoAsset(const AssetList& targets, const Asset& source, PasteFlags flags);

protected:
    bool Apply(Asset& copy) override;
    bool Restore(Asset& copy, const Asset& before) override;
    void PostDo(const Asset& asset) override;
    void PostUndo(const Asset& asset) override;
    QString DescribeEdit(bool undone) const override;
    bool EditsReleases() const override;

private:
    template <typename Edit>
    bool RunForEachPastedField(Asset& copy, Edit applyOrRestore);

    /// An edit for each pasted field. UndoAsset applies these edits to its own assets, so their own lists of assets are
    /// empty.
    std::vector<std::unique_ptr<UndoAssetsEntry>> fieldEntries_;
    /// The entries that have changed the asset in the last call of Apply or Restore.
    std::vector<UndoAssetsEntry*> entriesWithChanges_;
};

} // namespace Velmora
