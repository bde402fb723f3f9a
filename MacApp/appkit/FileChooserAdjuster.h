#pragma once

#include <QObject>

namespace Velmora {

/// Enlarges Qt's own file chooser, which appears on desktops that have none of their own. Its default size is too small
/// for the fonts and rows of our theme. This event filter changes the size when the dialog is shown, because Qt sets
/// its own size until then.
///
/// If the dialog has the property AutosaveName, it opens with the size and position that it had last time.
class FileChooserAdjuster final : public QObject {
public:
    /// The property of the dialog that contains the name under which its size and position are saved.
    static constexpr const char* AutosaveName = "autosaveName";

    using QObject::QObject;

    bool eventFilter(QObject* watched, QEvent* event) override;
};

} // namespace Velmora
