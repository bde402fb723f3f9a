#pragma once

#include "agency/EditableCollection.h"
#include "agency/Statement.h"

namespace Velmora {

/// All royalty statements of the account. To delete one with its sales, use Statement::Delete.
class Statements final : public EditableCollection<Statement> {
public:
    PersistID FileFormat() const override { return PersistID::Of(11); }

    QString NameForFile() const override { return QStringLiteral("Statements"); }

    /// The statement of that contract and month, or none.
    Item GetForPeriod(const QString& contractID, const DateTime& period, StatementType type) const;
};

} // namespace Velmora
