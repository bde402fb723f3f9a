/*
 * Sets the optional poster position of assets and raises an event once the base class has stored
 * an asset, after an edit as well as after an undo. Apply and Restore share one check, which
 * leaves the copy alone if the position is the same or the settings don't allow the field.
 */
#include "undo/UndoAssetPosterTimecode.h"

#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/FieldRestrictions.h"

namespace Velmora {

bool UndoAssetPosterTimecode::IsEqual(const UndoEntry& next) const {
    const auto* other = dynamic_cast<const UndoAssetPosterTimecode*>(&next);
    return other && HasSameAssets(*other);
}

void UndoAssetPosterTimecode::Update(const UndoEntry& next) {
    timecode_ = dynamic_cast<const UndoAssetPosterTimecode&>(next).timecode_;
}

bool UndoAssetPosterTimecode::Apply(Asset& copy) {
    return SetIfAllowed(copy, timecode_);
}

bool UndoAssetPosterTimecode::Restore(Asset& copy, const Asset& before) {
    return SetIfAllowed(copy, before.PosterTimecodeAsSpan());
}

bool UndoAssetPosterTimecode::SetIfAllowed(Asset& copy, std::optional<qint64> timecode) {
    // Two empty time codes are equal, so nothing changes then. But an empty one differs from 0,
    // which is a real position.
    if (copy.PosterTimecodeAsSpan() == timecode
        || !Dbs::Admin().Data().FieldRestrictions.FieldIsUIAllowed(copy, FieldDef::PosterTimecode))
        return false;
    copy.SetPosterTimecodeAsSpan(timecode);
    return true;
}

void UndoAssetPosterTimecode::PostDo(const Asset& asset) {
    PosterFrameChanged(asset);
}

void UndoAssetPosterTimecode::PostUndo(const Asset& asset) {
    PostDo(asset);
}

QString UndoAssetPosterTimecode::DescribeEdit(bool undone) const {
    return DescribeFieldEdit(undone, Env::rsc(Phrase::PosterTimecode));
}

} // namespace Velmora
