#pragma once

#include "base/Event.h"

#include <QTranslator>

namespace Velmora {

/// Translates Qt's own texts into the program's language, for example those of file dialogs and of the context menus of
/// text fields. Also follows later changes of the language, as long as this object exists.
class QtTranslation {
public:
    QtTranslation();

private:
    void LoadTranslation();

    QTranslator translator_;
    Connection onLanguage_;
};

} // namespace Velmora
