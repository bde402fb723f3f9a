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

    /// Returns the statement of this contract, month and type, or null. So far, only tests use this.
    Item GetForPeriod(const QString& contractID, const DateTime& period, StatementType type) const;

    /// Deletes these statements and their sales, and saves the catalogue. Then deletes the program's copies of the
    /// statement files.
    Task<> Delete(QSet<QUuid> ids);
};

} // namespace Velmora
