#pragma once

#include "submission/Reason.h"

namespace Velmora {

/// All reasons of the account's reviews.
class Reasons final : public PersistableRootCollection<Reason> {
public:
    PersistID FileFormat() const override { return PersistID::Of(10); }

    QString NameForFile() const override { return QStringLiteral("Reasons"); }
};

} // namespace Velmora
