#include "viewmodels/AboutVM.h"

#include "runtime/Dbs.h"
#include "runtime/Deployment.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/Util.h"
#include "settings/Admin.h"

namespace Velmora {

void AboutVM::OnLoad() {
    const auto link = [this](IButtonVM& button, UIEvent event, const QString& address) {
        listeners_.emplace_back(button.Clicked.connect([this, event, address] {
            Dbs::Admin().CountUse(event);
            Env::Platform().ShowInBrowser(address);
            Done();
        }));
    };
    link(controls_.goToVLSite, UIEvent::AboutProductSite, Deployment::Current().pages.Product);
    if (controls_.goToPrivacy)
        link(*controls_.goToPrivacy, UIEvent::AboutPrivacy, Deployment::Current().pages.Privacy);
    listeners_.emplace_back(controls_.close.Clicked.connect([this] { Done(); }));
}

void AboutVM::ModelToView() {
    controls_.window.SetText(Env::rsc(Phrase::About));
    controls_.version.SetText(Env::rsc(Phrase::VersionLabel) + ' '
                              + Util::VersionAsVerboseString(Env::Current().SoftVersion));
    controls_.company.SetText(Env::Company());
    controls_.copyright.SetText(Env::Copyright());
    controls_.lumbreLegal.SetText(Env::rsc(Phrase::AgencyTrademarks));
    controls_.vlLegal.SetText(Env::rsc(Phrase::NoWarranty));
    controls_.goToVLSite.SetText(Env::rsc(Phrase::VisitWebsite));
    controls_.close.SetText(Env::rsc(Phrase::Close));
    if (controls_.legalNoteA)
        controls_.legalNoteA->SetText(Env::rsc(Phrase::LegalNotes));
    if (controls_.legalNoteB)
        controls_.legalNoteB->SetText(Env::rsc(Phrase::OtherTrademarks));
    if (controls_.goToPrivacy)
        controls_.goToPrivacy->SetText(Env::rsc(Phrase::PrivacyPolicy));
}

} // namespace Velmora
