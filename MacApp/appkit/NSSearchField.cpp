#include "appkit/NSSearchField.h"

#include "appkit/Guard.h"
#include "appkit/NSImage.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Phrases.h"

#include <QAction>
#include <QKeyEvent>
#include <QToolButton>

namespace Velmora {

namespace {

constexpr int PauseMs = 150;

} // namespace

NSSearchField::NSSearchField(QWidget* parent) : QLineEdit(parent), pauseTimer_([this] { OnTypingPaused(); }) {
    addAction(NSImage::Named(QStringLiteral("Search"), NSImage::Color::Secondary), LeadingPosition);
    setClearButtonEnabled(true);
    UpdateAccessibleNames();
    onLanguage_ = Phrases::Current().LanguageChanged.connect([this] { UpdateAccessibleNames(); });
    connect(this, &QLineEdit::textEdited, this, [this] { pauseTimer_.Start(PauseMs); });
    connect(this, &QLineEdit::returnPressed, this, [this] { SearchWithoutDelay(); });
}

void NSSearchField::UpdateAccessibleNames() {
    // Qt creates these two buttons: the search icon, and the button that clears the field.
    const auto buttons = findChildren<QToolButton*>();
    buttons[0]->setAccessibleName(Env::rsc(Phrase::Search));
    buttons[1]->setAccessibleName(Env::rsc(Phrase::Delete));
}

void NSSearchField::OnTypingPaused() {
    // While an input method composes a text, the field contains neither this text nor the words that it replaces. A
    // search would find too much, so wait until the user has confirmed the text.
    if (composition_.IsActive())
        pauseTimer_.Start(PauseMs);
    else
        SearchWithoutDelay();
}

void NSSearchField::SearchWithoutDelay() {
    pauseTimer_.Stop();
    RunCatchingExceptions([this] { Activated(); });
}

void NSSearchField::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape && !text().isEmpty()) {
        clear();
        Q_EMIT textEdited({});
        SearchWithoutDelay();
        return;
    }
    if (event->key() == Qt::Key_Down) {
        // Search first: the list still shows the results of the previous text.
        if (pauseTimer_.IsActive())
            SearchWithoutDelay();
        return RunCatchingExceptions([this] { DownKeyPressed(); });
    }
    QLineEdit::keyPressEvent(event);
}

} // namespace Velmora
