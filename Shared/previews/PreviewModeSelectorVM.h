#pragma once

#include "previews/PreviewMode.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <span>

namespace Velmora {

enum class Phrase;

/// Stores the mode of a preview pane. The segments above the pane show the mode, and the user changes it there.
class PreviewModeSelectorVM : public VM {
public:
    struct Segment {
        PreviewMode mode;
        Phrase label;
    };

    /// Returns the modes of a section in the order of their segments, from left to right.
    static std::span<const Segment> GetSegments(ViewSectionID section);

    PreviewModeSelectorVM(ViewSectionID section, IChoiceVM& choice);

    /// WillChange and Changed are raised whenever the user or the program chooses a mode, even if it's the current one.
    Event<> WillChange;
    Event<> Changed;

    PreviewMode Mode() const { return mode_; }

    /// Returns the text of the current mode's segment.
    Phrase Label() const;

    /// Changes the mode, as a click on its segment does.
    void SetMode(PreviewMode mode);

    // Only the asset list has an edit mode. In other sections, these functions do nothing.

    void SetEditMode();
    /// Switches from the information page to the form, and from any other mode to the information page.
    void ToggleEditMode();

protected:
    void OnLoad() override;
    void OnUnload() override;

private:
    void Localize();
    void ShowMode(PreviewMode mode);

    const ViewSectionID section_;
    IChoiceVM& choice_;
    PreviewMode mode_;
    Connection onSelection_;
    Connection onLanguage_;
};

} // namespace Velmora
