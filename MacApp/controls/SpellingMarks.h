#pragma once

#include "base/Event.h"
#include "base/Task.h"

#include <QPlainTextEdit>
#include <QPointer>

namespace Velmora {

/// Underlines misspelled words in a text area, and suggests corrections. The text area owns this object. The dictionary
/// is that of the keyword language.
class SpellingMarks final : public QObject {
public:
    static constexpr QKeyCombination SelectNextKeys = Qt::CTRL | Qt::Key_Semicolon;
    static constexpr QKeyCombination ShowGuessesKeys = Qt::Key_F7;

    explicit SpellingMarks(QPlainTextEdit& area);

    /// Returns the object that checks the text area with the keyboard focus, or null if no such area has it.
    static SpellingMarks* FindFocused();

    /// Selects the next misspelled word after the cursor. If there is none, selects the first one of the whole text.
    /// Returns false if no word is misspelled.
    bool SelectNextMisspelled();

    /// Opens a menu with corrections for the misspelled word at the cursor, or else for the next misspelled word.
    void ShowGuesses();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    std::vector<QTextCursor> FindMisspelledWords() const;
    /// Returns a null cursor if the word at this position isn't misspelled.
    QTextCursor FindMisspelledWordAt(int position) const;
    bool OpenMenuForWordAt(const QPoint& point);
    static Task<> OpenGuessesMenuAsync(QPointer<QPlainTextEdit> area, QTextCursor word, QPoint point);
    void UpdateUnderlines();

    QPlainTextEdit& area_;
    /// The position of the cursor after the last edit, or -1 after the cursor has moved away. The user may still be
    /// typing the word that ends there, so this word isn't underlined.
    int lastEditPosition_ = -1;
    Connection onSpelling_;
    Connection onTheme_;
};

} // namespace Velmora
