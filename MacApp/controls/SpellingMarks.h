#pragma once

#include "base/Event.h"
#include "base/Task.h"

#include <QPlainTextEdit>
#include <QPointer>

namespace Velmora {

/// Underlines the misspelled words of a text area, by the keyword language, and offers what may have been meant. The
/// area owns it.
class SpellingMarks final : public QObject {
public:
    static constexpr QKeyCombination SelectNextKeys = Qt::CTRL | Qt::Key_Semicolon;
    static constexpr QKeyCombination ShowGuessesKeys = Qt::Key_F7;

    explicit SpellingMarks(QPlainTextEdit& area);

    /// The marks of the text area that has the keyboard, or none.
    static SpellingMarks* InFocus();

    /// Selects the first misspelled word behind the cursor, or else the first of all. False if there is none.
    bool SelectNext();

    /// Offers guesses for the misspelled word at the cursor, or for the next one.
    void ShowGuesses();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    std::vector<QTextCursor> Misspelled() const;
    /// A null cursor where there is none.
    QTextCursor MisspelledAt(int position) const;
    bool OpenMenuForWordAt(const QPoint& place);
    static Task<> OpenMenuAsync(QPointer<QPlainTextEdit> area, QTextCursor word, QPoint place);
    void Update();

    QPlainTextEdit& area_;
    /// Where the last change left the cursor: a word that ends there may not be finished.
    int typedAt_ = -1;
    Connection onSpelling_;
    Connection onTheme_;
};

} // namespace Velmora
