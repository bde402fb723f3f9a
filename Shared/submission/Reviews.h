#pragma once

#include "submission/Review.h"

namespace Velmora {

/// All reviews of the account.
class Reviews final : public PersistableRootCollection<Review> {
public:
    PersistID FileFormat() const override { return PersistID::Of(9); }

    QString NameForFile() const override { return QStringLiteral("Reviews"); }
};

} // namespace Velmora
