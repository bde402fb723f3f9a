#pragma once

#include "catalogue/Tag.h"

namespace Velmora {

/// All tags of the account, by their text. A tag stores which terms of the agency's vocabulary a keyword may mean.
/// Changes of tags raise no event.
class Tags final : public PersistableRootCollection<Tag> {
public:
    QString NameForFile() const override { return QStringLiteral("Tags"); }

    PersistID FileFormat() const override { return PersistID::Make(5); }

    /// Returns the tag for a text in the current keyword language. Null if the text hasn't been looked up in this
    /// language yet.
    Item operator[](const QString& text) const;

    bool ContainsKey(const QString& text) const { return (*this)[text] != nullptr; }

    /// Stores a new tag, or copies its values to the stored tag with the same text. Returns the stored tag.
    Item AddOrUpdate(const Item& tag);

    /// Returns the text of the tag that had this ID in an old file, or an empty text. Newer files identify tags by
    /// their text.
    QString TextForV36ID(const QUuid& id) const { return v36Texts_.value(id); }

protected:
    std::function<ApplyFunction(BinaryReader&)> MakeParser() override;

private:
    QHash<QUuid, QString> v36Texts_;
};

} // namespace Velmora
