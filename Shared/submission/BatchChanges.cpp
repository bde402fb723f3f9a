/*
 * Compares two states of a batch, decides whether the difference is worth reporting, and describes
 * it for the user. The constructor keeps the earlier state, and SetNewAndHasChanged adds the later
 * one. WhatHasChanged reads both, so it must be called last.
 */
#include "submission/BatchChanges.h"

#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"

#include <QLocale>
#include <QStringBuilder>

namespace Velmora {

namespace {

QString DescribeChange(Phrase label, const QString& from, const QString& to) {
    return Env::rsc(label) % Literals::LabelSeparator % from % Literals::ChangeArrow % to;
}

// Of the flags, only GoneFromKRTFlag counts. Setting StockDirtyFlag, for example, isn't a change
// here, and neither is a new name or note.
auto GetComparedFields(const BatchFields& f) {
    return std::tuple(f.Status, f.Type, f.EventType, f.AssetCount, f.PendingCount, f.ReviewedCount, f.RevisableCount,
                      f.KRTUpdatedAt, f.Flags & BatchFields::GoneFromKRTFlag);
}

} // namespace

// The number of local assets is kept separately because it isn't part of the batch's fields.
BatchChanges::BatchChanges(const std::shared_ptr<Batch>& before)
    : before_(before ? before->SharedData() : nullptr), localAssetsBefore_(before ? before->LocalAssetCount() : 0) {}

// Can return true although all compared fields are equal: with 12 assets on the portal, 9 here and
// 2 left alone, 12 > 11.
bool BatchChanges::SetNewAndHasChanged(const Batch& now) {
    now_ = now.SharedData();
    // The last condition is true if the portal has assets that are still missing in the catalogue.
    return !before_ || GetComparedFields(*before_) != GetComparedFields(*now_)
           || now_->AssetCount > localAssetsBefore_ + now_->LeftAloneCount;
}

QString BatchChanges::WhatHasChanged() const {
    if (!before_)
        return Env::rsc(Phrase::NewBatchStatus, Batch::StatusAsStr(now_->Status));
    QStringList changes;
    if (now_->Status != before_->Status)
        changes << DescribeChange(Phrase::Status, Batch::StatusAsStr(before_->Status),
                                  Batch::StatusAsStr(now_->Status));
    if (now_->Type != before_->Type)
        changes << Env::rsc(Phrase::TypeChanged);
    if (now_->EventType != before_->EventType)
        changes << DescribeChange(Phrase::EventType, Batch::EventTypeAsStr(before_->EventType),
                                  Batch::EventTypeAsStr(now_->EventType));
    // Only increases are mentioned: from 5 to 8 gives 3, from 8 to 5 nothing. The 64-bit
    // difference can't overflow.
    if (const qint64 reviewed = qint64(now_->ReviewedCount) - before_->ReviewedCount; reviewed > 0)
        changes << Env::rsc(Phrase::NewlyReviewed, reviewed);
    if (const qint64 revisable = qint64(now_->RevisableCount) - before_->RevisableCount; revisable > 0)
        changes << Env::rsc(Phrase::NewToRevise, revisable);
    if (!changes.isEmpty())
        return changes.join(Literals::ListSeparator % QStringLiteral(" "));
    // Reached if only other values differ, such as AssetCount, or if assets are missing here.
    // Without KRTUpdatedAt, date and time become empty texts.
    const QDateTime updated = now_->KRTUpdatedAt ? now_->KRTUpdatedAt->ToLocal().ToQDateTime() : QDateTime();
    return Env::rsc(Phrase::UpdatedOnPortalAt, QLocale().toString(updated.date(), QLocale::ShortFormat),
                    QLocale().toString(updated.time(), QLocale::ShortFormat));
}

} // namespace Velmora
