#include "operations/Macro_PrefetchVisualSuggestions.h"

#include "catalogue/Assets.h"
#include "operations/Macro_GetVisualSuggestions.h"
#include "runtime/Dbs.h"
#include "settings/Options.h"

namespace Velmora {

void Macro_PrefetchVisualSuggestions::Request(const QUuid& assetID) {
    if (Dbs::Options().Is(Switch::SkipVisualSuggestionPrefetch))
        return;
    Enqueue(assetID);
    Start();
}

Task<> Macro_PrefetchVisualSuggestions::HandleAsync(QUuid assetID) {
    // The asset may have its suggestions already, because the user has asked for them.
    if (const auto asset = Dbs::Assets()[assetID]; asset && !asset->VisualSuggestions())
        co_await Macro_GetVisualSuggestions::GetVisualSuggestionsAsync(assetID, NewStopToken());
}

} // namespace Velmora
