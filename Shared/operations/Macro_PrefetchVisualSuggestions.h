#pragma once

#include "operations/QueueMacro.h"
#include "runtime/AppEvent.h"

#include <QUuid>

namespace Velmora {

/// Requests keyword suggestions for new assets in advance, so that the user needn't wait for them. They are the
/// keywords of published pictures that look similar.
class Macro_PrefetchVisualSuggestions final : public QueueMacro<QUuid> {
public:
    Macro_PrefetchVisualSuggestions() : QueueMacro(AppEvent::VisualSuggestionsNotPrefetched) {}

    void Request(const QUuid& assetID);

protected:
    Task<> HandleAsync(QUuid assetID) override;
};

} // namespace Velmora
