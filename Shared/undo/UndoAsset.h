#pragma once

#include "undo/UndoEntry.h"

#include <QFlags>

namespace Velmora {

/// What a paste copies, and how. The settings remember the user's choice by these bits.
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

/// Copies metadata of one asset, as it is now, onto others. Each target is stored once, however many fields it gets.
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
    bool RunForEachEntry(Asset& copy, Edit edit);

    /// One for each group of fields. They have no assets of their own, and only lend their rules.
    std::vector<std::unique_ptr<UndoAssetsEntry>> fieldEntries_;
    /// The entries that changed the asset at hand.
    std::vector<UndoAssetsEntry*> entriesWithChanges_;
};

} // namespace Velmora
