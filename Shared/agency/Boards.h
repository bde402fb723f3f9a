#pragma once

#include "agency/Board.h"
#include "agency/EditableCollection.h"

namespace Velmora {

/// All boards of the account.
class Boards final : public EditableCollection<Board> {
public:
    PersistID FileFormat() const override { return PersistID::Make(14); }

    QString NameForFile() const override { return QStringLiteral("Boards"); }

    /// Returns the board with this ID at the agency, or null.
    Item GetForAPIID(const QString& id) const;

protected:
    void UpdateTimestamp(Board& board) const override;
};

} // namespace Velmora
