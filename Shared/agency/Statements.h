#pragma once

#include "agency/EditableCollection.h"
#include "agency/Statement.h"

#include <QSet>

namespace Velmora {

/// All royalty statements of the account.
class Statements final : public EditableCollection<Statement> {
public:
    PersistID FileFormat() const override { return PersistID::Make(11); }

    QString NameForFile() const override { return QStringLiteral("Statements"); }

    /// The statement of that contract and month, or none.
    Item GetForPeriod(const QString& contractID, const DateTime& period, StatementType type) const;

    /// Deletes them at once, then their sales, and the copies of their files once that is saved.
    Task<> Delete(QSet<QUuid> ids);
};

} // namespace Velmora
