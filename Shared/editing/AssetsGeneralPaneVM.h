#pragma once

#include "editing/UIField.h"
#include "settings/FieldRestrictions.h"
#include "viewmodels/VM.h"

#include <map>
#include <span>

namespace Velmora {

/// The pane of the asset form with the general fields, such as the title, the date and the country. Which fields it has
/// depends on the user's account. Keywords and releases have panes of their own.
class AssetsGeneralPaneVM final : public VM {
public:
    struct Row {
        enum class Editor { Combo, Text, Date, Country, EventID, Choice, CheckBox };
        enum class Place { Below, Beside };

        FieldDef field;
        /// The Qt object name of the field's control.
        const char* name;
        Editor editor;
        /// The position of the field, relative to the previous one.
        Place place;
        /// True if every account has this field. The other fields depend on the portal's rules for the account.
        bool isCore = false;
    };

    /// Returns all fields that the pane can have, in their order on the screen.
    static std::span<const Row> Rows();

    /// `controls` contains the controls of all fields in Rows(). `noFieldsReason` is the label that explains why the
    /// selected assets have no fields.
    AssetsGeneralPaneVM(std::map<FieldDef, FieldControls> controls, ILabelVM& noFieldsReason);
    ~AssetsGeneralPaneVM() override;

    void ModelToView(ThrottleReason reason, const std::shared_ptr<const AssetDigest>& digest);
    void EnableFields(bool enabled);

    /// Returns the fields that the account has, in their order on the screen. They are created again by each Load, and
    /// when the portal's rules have changed.
    const std::vector<std::unique_ptr<UIField>>& Fields() const { return fields_; }

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    Task<> ShowFieldsAsync(std::shared_ptr<const AssetDigest> digest, std::stop_token stop);

    const std::map<FieldDef, FieldControls> controls_;
    ILabelVM& noFieldsReason_;
    /// The portal's rules at the time when the fields were created. They decide which fields the pane has. If they have
    /// changed since, ModelToView creates the fields again.
    FieldRestrictions rules_;
    std::vector<std::unique_ptr<UIField>> fields_;
    bool enabled_ = true;
    std::stop_source showFieldsStop_;
};

} // namespace Velmora
