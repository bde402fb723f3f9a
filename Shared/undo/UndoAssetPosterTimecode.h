#pragma once

#include "base/Event.h"
#include "undo/UndoEntry.h"

namespace Velmora {

/// Chooses the poster frame of videos, which represents a video in lists. The time code is its position in
/// milliseconds.
class UndoAssetPosterTimecode final : public UndoAssetsEntry {
public:
    UndoAssetPosterTimecode(const AssetList& assets, std::optional<qint64> timecode)
        : UndoAssetsEntry(assets), timecode_(timecode) {}

    /// Raised for each video whose poster frame has changed, so that new previews can be made.
    static inline Event<const Asset&> PosterFrameChanged;

    bool IsEqual(const UndoEntry& next) const override;
    void Update(const UndoEntry& next) override;

protected:
    bool Apply(Asset& copy) override;
    bool Restore(Asset& copy, const Asset& before) override;
    void PostDo(const Asset& asset) override;
    void PostUndo(const Asset& asset) override;
    QString DescribeEdit(bool undone) const override;

private:
    static bool SetIfAllowed(Asset& copy, std::optional<qint64> timecode);

    std::optional<qint64> timecode_;
};

} // namespace Velmora
