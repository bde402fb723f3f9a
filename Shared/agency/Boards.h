#pragma once

#include "agency/Board.h"

namespace Velmora {

/// All boards of the account.
class Boards final : public PersistableRootCollection<Board> {
public:
    PersistID FileFormat() const override { return PersistID::Of(14); }

    QString NameForFile() const override { return QStringLiteral("Boards"); }

    /// The board with this ID at the agency, or none.
    Item GetForAPIID(const QString& id) const;

    /// Stores a new board, or gives the stored one the values of an edited copy. Returns the stored one.
    Item AddOrUpdate(const Item& board);
    void Remove(const Item& board);
};

} // namespace Velmora
