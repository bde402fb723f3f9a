#pragma once

#include <QObject>

namespace Velmora {

/// Qt's own file chooser, which desktops without one get, is measured for a smaller type and tighter rows. This filter
/// gives it room as it is shown: until then Qt restores its old measures.
class FileChooserFit final : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* watched, QEvent* event) override;
};

} // namespace Velmora
