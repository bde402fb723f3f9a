#pragma once

#include "catalogue/Tag.h"

namespace Velmora {

/// All tags of the account, by their text. It announces nothing.
class Tags final : public PersistableRootCollection<Tag> {
public:
    QString NameForFile() const override { return QStringLiteral("Tags"); }

    PersistID FileFormat() const override { return PersistID::Make(5); }

    /// What a text means in the keyword language, or none as long as nobody has looked it up.
    Item operator[](const QString& text) const;

    bool ContainsKey(const QString& text) const { return (*this)[text] != nullptr; }

    /// Stores a new tag, or gives the stored one the values of this one. Returns the stored one.
    Item AddOrUpdate(const Item& tag);

    /// The text that an asset in a file of the oldest format means by a tag's old ID, or an empty one.
    QString TextForV36ID(const QUuid& id) const { return v36Texts_.value(id); }

protected:
    std::function<ApplyFunction(BinaryReader&)> MakeParser() override;

private:
    QHash<QUuid, QString> v36Texts_;
};

} // namespace Velmora
