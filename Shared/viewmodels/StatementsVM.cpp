#include "viewmodels/StatementsVM.h"

#include "catalogue/Refs.h"
#include "runtime/Deployment.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"

namespace Velmora {

void StatementsVM::OnLoad() {
    listeners_.push_back(
        help_.Clicked.connect([] { Env::Platform().ShowInBrowser(Deployment::Current().pages.Help + "#statements"); }));
    listeners_.push_back(import_.Clicked.connect([] { Env::Platform().DoAddStatements(); }));
    listeners_.push_back(Refs::Phrases().LanguageChanged.connect([this] { Localize(); }));
    Localize();
}

void StatementsVM::OnUnload() {
    listeners_.clear();
}

void StatementsVM::Localize() {
    import_.SetText(Env::rsc(Phrase::ImportStatements));
    // On the Mac, a help button shows a question mark instead of a text.
    if (!Env::IsMacOS())
        help_.SetText(Env::rsc(Phrase::Help));
}

} // namespace Velmora
