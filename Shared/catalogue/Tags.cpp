#include "catalogue/Tags.h"

#include "catalogue/KeywordText.h"

namespace Velmora {

auto Tags::operator[](const QString& text) const -> Item {
    const auto tag = PersistableRootCollection::operator[](text);
    return tag && tag->Data().Locale == KeywordText::Language().Locale ? tag : nullptr;
}

auto Tags::AddOrUpdate(const Item& tag) -> Item {
    Item stored = tag;
    if (AddOrUpdateWithoutEvent(stored) != AddOrUpdateResult::Unchanged)
        NotifyChanged();
    return stored;
}

std::function<Tags::ApplyFunction(BinaryReader&)> Tags::MakeParser() {
    return [this, parse = PersistableRootCollection::MakeParser()](BinaryReader& from) -> ApplyFunction {
        const bool isOldLayout = from.MinorVersion() < 10;
        BinaryReader secondReader = from;
        const ApplyFunction applyTags = parse(from);
        // Before format 10, two tags could have the same text. The collection keeps only one of them, but old assets
        // may refer to both by their IDs. So remember the text for each ID.
        QHash<QUuid, QString> textsByOldID;
        if (isOldLayout && secondReader.ReadInt32() == -1)
            UnpersistCollection<TagFields>(
                secondReader, [&](TagFields&& tag) { textsByOldID.insert(tag.V36ID, tag.Text.toLower()); });
        return [this, applyTags, textsByOldID] {
            applyTags();
            v36Texts_ = textsByOldID;
        };
    };
}

} // namespace Velmora
