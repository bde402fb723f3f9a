#pragma once

#include <QObject>

namespace Velmora {

/// Qt's own file chooser, which desktops without one get, is measured for a smaller type and tighter rows. This filter
/// gives it room as it is shown: until then Qt restores its old measures. One with an AutosaveName comes back
/// where the user left it.
class FileChooserAdjuster final : public QObject {
public:
    /// A property of the dialog.
    static constexpr const char* AutosaveName = "autosaveName";

    using QObject::QObject;

    bool eventFilter(QObject* watched, QEvent* event) override;
};

} // namespace Velmora
