#pragma once

#include "submission/Release.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// The dialog that edits the name and type of a release, and what it says about the model. Shows errors, but stores the
/// release anyway. Only an incomplete date of birth disables the OK button.
class ReleaseFormVM final : public VM {
public:
    struct Controls {
        IViewVM& window;
        IImageVM& previewImage;

        ILabelVM& nameLabel;
        ITextBoxVM& name;
        ILabelVM& typeLabel;
        IChoiceVM& type;

        // The form shows the following controls only for releases of models.
        ILabelVM& genderLabel;
        IChoiceVM& gender;
        ILabelVM& ethnicitiesLabel;
        IChoiceVM& ethnicities;
        ILabelVM& birthDateLabel;
        IDateVM& birthDate;
        IFieldStatusVM& birthDateStatus;
        ILabelVM& enhancedLabel;
        IChoiceVM& enhanced;
        IFieldStatusVM& enhancedStatus;
        IButtonVM& enhancedHelp;

        /// Says when the agency gets the changes. Hidden if no asset with this release is at the agency yet.
        ILabelVM& consequence;

        IButtonVM& cancel;
        IButtonVM& ok;
    };

    explicit ReleaseFormVM(const Controls& controls) : controls_(controls) {}

    /// Raised when the release was stored.
    Event<> Done;

    /// Shows the release. Changes are stored only when the user clicks OK.
    void ModelToView(std::shared_ptr<const Release> release);

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    ReleaseType SelectedType() const;
    ReleaseEnhanced GetDigitalEnhancementAnswer() const;

    void Localize();
    void SetVisibleStates();
    void ShowErrors();
    void ViewToModel(ReleaseFields& fields) const;
    void OnOkClicked();

    Controls controls_;
    std::shared_ptr<const Release> release_;
    /// The ethnicity that the list showed when the dialog was opened. A release may have several, but the list shows
    /// only one. So keep them all unless the user chooses another one.
    int shownEthnicityIndex_ = -1;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
