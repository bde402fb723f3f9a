#pragma once

#include "base/Event.h"

#include <QTranslator>

namespace Velmora {

/// Has Qt's own texts, those of file choosers, of the menus of text fields and of keys, follow the program's language
/// for as long as it lives.
class QtTranslation {
public:
    QtTranslation();

private:
    void LoadTranslation();

    QTranslator translator_;
    Connection onLanguage_;
};

} // namespace Velmora
