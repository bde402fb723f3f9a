#include "catalogue/AssetChanges.h"

#include "runtime/Env.h"
#include "runtime/Literals.h"

#include <QStringBuilder>

namespace Velmora {

AssetChanges::AssetChanges(const std::shared_ptr<Asset>& before) {
    if (before)
        before_.emplace(*before);
}

QString AssetChanges::WhatHasChanged(const Asset& now) const {
    const auto status = [](const Asset& asset) { return Asset::StatusAsStr(asset.Status(), false); };
    if (!before_)
        return Env::rsc(902, status(now));

    QStringList changes;
    const auto add = [&](int label, const QString& old, const QString& current) {
        changes << Env::rsc(label) % Literals::LabelSeparator % old % Literals::ChangeArrow % current;
    };
    if (before_->Status() != now.Status())
        add(33, status(*before_), status(now));
    if (before_->Title() != now.Title())
        add(31, before_->Title(), now.Title());
    if (before_->Description() != now.Description())
        add(149, before_->Description(), now.Description());
    if (before_->TermCount() != now.TermCount())
        add(13, QString::number(before_->TermCount()), QString::number(now.TermCount()));
    if (changes.isEmpty() && before_->Keywords().Count() != now.Keywords().Count())
        return Env::rsc(901, QString(), QString()).trimmed();
    return changes.join(QStringLiteral(", "));
}

} // namespace Velmora
