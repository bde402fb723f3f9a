#pragma once

#include "previews/PreviewMode.h"
#include "viewmodels/ControlInterfaces.h"
#include "viewmodels/VM.h"

#include <span>

namespace Velmora {

enum class Phrase;

/// Holds what a preview pane shows, and keeps the segments above the pane in step with it.
class PreviewModeSelectorVM : public VM {
public:
    struct Segment {
        PreviewMode mode;
        Phrase label;
    };

    /// The modes that a section offers, from the left. Its control has as many segments.
    static std::span<const Segment> GetSegments(ViewSectionID section);

    PreviewModeSelectorVM(ViewSectionID section, IChoiceVM& choice);

    /// Both are raised at every choice, even of the mode that there is.
    Event<> WillChange;
    Event<> Changed;

    PreviewMode Mode() const { return mode_; }

    /// What the user reads on the mode's segment.
    Phrase Label() const;

    /// As if the user had chosen it.
    void SetMode(PreviewMode mode);

    // The asset list alone has a form.

    void SetEditMode();
    /// From the information to the form, and from anywhere else to the information.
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
