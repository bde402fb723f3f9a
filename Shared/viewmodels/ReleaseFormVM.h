#pragma once

#include "submission/Release.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

namespace Velmora {

/// The dialog in which the user says what a release is, and whom it is of. Errors are shown, and stored all the same.
/// Only a date that can't be read keeps OK waiting.
class ReleaseFormVM final : public VM {
public:
    struct Controls {
        IViewVM& window;
        IImageVM& previewImage;

        ILabelVM& nameLabel;
        ITextBoxVM& name;
        ILabelVM& typeLabel;
        IChoiceVM& type;

        // What only the release of a model has.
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

        IButtonVM& cancel;
        IButtonVM& ok;
    };

    explicit ReleaseFormVM(const Controls& controls) : controls_(controls) {}

    /// The release is stored.
    Event<> Done;

    /// The release stays as it is until OK.
    void ModelToView(std::shared_ptr<const Release> release);

protected:
    void OnLoad() override;

    void OnUnload() override { listeners_.clear(); }

private:
    ReleaseType SelectedType() const;
    ReleaseEnhanced SelectedEnhanced() const;

    void Localize();
    void SetVisibleStates();
    void ShowErrors();
    void ViewToModel(ReleaseFields& fields) const;
    void OnOkClicked();

    Controls controls_;
    std::shared_ptr<const Release> release_;
    /// The list has room for one ethnicity, a release may have several.
    int shownEthnicityIndex_ = -1;
    std::vector<Connection> listeners_;
};

} // namespace Velmora
