/*
 * Compares a copy of an asset from before a sync with its present state and writes the differences
 * as one line of text. Without an earlier state, the text only reports a new asset with its
 * status.
 */
#include "catalogue/AssetChanges.h"

#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"

#include <QStringBuilder>

namespace Velmora {

AssetChanges::AssetChanges(const std::shared_ptr<Asset>& before) {
    if (before)
        before_.emplace(*before);
}

QString AssetChanges::WhatHasChanged(const Asset& now) const {
    const auto status = [](const Asset& asset) { return Asset::StatusAsStr(asset.Status(), false); };
    if (!before_)
        return Env::rsc(Phrase::NewDetail, status(now));

    QStringList changes;
    const auto add = [&](Phrase label, const QString& old, const QString& current) {
        changes << Env::rsc(label) % Literals::LabelSeparator % old % Literals::ChangeArrow % current;
    };
    if (before_->Status() != now.Status())
        add(Phrase::Status, status(*before_), status(now));
    if (before_->Title() != now.Title())
        add(Phrase::TitleColumn, before_->Title(), now.Title());
    if (before_->Description() != now.Description())
        add(Phrase::Description, before_->Description(), now.Description());
    if (before_->TermCount() != now.TermCount())
        add(Phrase::Keywords, QString::number(before_->TermCount()), QString::number(now.TermCount()));
    // TermCount and the number of keywords can differ. If only the latter has changed, a general
    // text is returned, so that the change isn't lost. The phrase gets empty arguments, and
    // trimming removes the spaces they leave.
    if (changes.isEmpty() && before_->Keywords().Count() != now.Keywords().Count())
        return Env::rsc(Phrase::UpdatedItem, QString(), QString()).trimmed();
    return changes.join(QStringLiteral(", "));
}

} // namespace Velmora
