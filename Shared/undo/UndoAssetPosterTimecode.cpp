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
    return Set(copy, timecode_);
}

bool UndoAssetPosterTimecode::Restore(Asset& copy, const Asset& before) {
    return Set(copy, before.PosterTimecodeAsSpan());
}

bool UndoAssetPosterTimecode::Set(Asset& copy, std::optional<qint64> timecode) {
    if (copy.PosterTimecodeAsSpan() == timecode
        || !Dbs::Admin().Data().FieldRestrictions.FieldIsUIAllowed(copy, FieldDef::PosterTimecode))
        return false;
    copy.SetPosterTimecodeAsSpan(timecode);
    return true;
}

void UndoAssetPosterTimecode::PostDo(const Asset& asset) {
    FrameChosen(asset);
}

void UndoAssetPosterTimecode::PostUndo(const Asset& asset) {
    PostDo(asset);
}

QString UndoAssetPosterTimecode::TextOf(bool undone) const {
    return FieldText(undone, Env::rsc(Phrase::PosterTimecode));
}

} // namespace Velmora
