#pragma once

#include "agency/Statement.h"

namespace Velmora {

/// All royalty statements of the account.
class Statements final : public PersistableRootCollection<Statement> {
public:
    PersistID FileFormat() const override { return PersistID::Of(11); }

    QString NameForFile() const override { return QStringLiteral("Statements"); }

    /// The statement of that contract and month, or none.
    Item GetForPeriod(const QString& contractID, const DateTime& period, StatementType type) const;

    /// Stores a new statement, or gives the stored one the values of an edited copy. Returns the stored one.
    Item AddOrUpdate(const Item& statement);

    /// Takes the statement out, but not its sales; see Statement::Delete.
    void Remove(const Item& statement);
};

} // namespace Velmora
