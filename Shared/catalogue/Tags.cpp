#include "catalogue/Tags.h"

namespace Velmora {

auto Tags::AddOrUpdate(const Item& tag) -> Item {
    Item stored = tag;
    if (Merge(stored) != Merged::Same)
        NotifyChanged();
    return stored;
}

Task<> Tags::Loaded() {
    Values().ForEach([this](const auto& tag) {
        if (!tag->V36ID.isNull())
            v36Texts_.insert(tag->V36ID, tag->Text.toLower());
    });
    co_return;
}

} // namespace Velmora
