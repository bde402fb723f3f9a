#pragma once

#include "editing/UIField.h"
#include "settings/FieldRestrictions.h"
#include "viewmodels/VM.h"

#include <map>
#include <span>

namespace Velmora {

/// The pane of the asset form with titles, dates, places and whatever else the portal wants to know.
class AssetsGeneralPaneVM final : public VM {
public:
    struct Row {
        enum class Editor { Combo, Text, Date, Country, EventID, Choice, CheckBox };
        enum class Place { Below, Beside };

        FieldDef field;
        /// Of its control.
        const char* name;
        Editor editor;
        /// Where it stands, seen from the one before.
        Place place;
        /// Every account has it.
        bool isCore = false;
    };

    /// All fields that the pane can have, in their order on the screen.
    static std::span<const Row> Rows();

    /// The controls of all fields that the pane can have, and a text for assets that have no fields at all.
    AssetsGeneralPaneVM(std::map<FieldDef, FieldControls> controls, ILabelVM& noFieldsReason);
    ~AssetsGeneralPaneVM() override;

    void ModelToView(ThrottleReason reason, const std::shared_ptr<const AssetDigest>& digest);
    void EnableFields(bool enabled);

    /// In their order on the screen. Decided anew by each Load, and when the portal's rules have changed.
    const std::vector<std::unique_ptr<UIField>>& Fields() const { return fields_; }

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    Task<> ShowFieldsAsync(std::shared_ptr<const AssetDigest> digest, std::stop_token stop);

    const std::map<FieldDef, FieldControls> controls_;
    ILabelVM& noFieldsReason_;
    /// The rules that the fields were made for.
    FieldRestrictions rules_;
    std::vector<std::unique_ptr<UIField>> fields_;
    bool enabled_ = true;
    std::stop_source showFieldsStop_;
};

} // namespace Velmora
