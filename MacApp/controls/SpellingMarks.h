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
    static SpellingMarks* FindFocused();

    /// Selects the first misspelled word behind the cursor, or else the first of all. False if there is none.
    bool SelectNextMisspelled();

    /// Offers guesses for the misspelled word at the cursor, or for the next one.
    void ShowGuesses();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    std::vector<QTextCursor> FindMisspelledWords() const;
    /// A null cursor where there is none.
    QTextCursor FindMisspelledWordAt(int position) const;
    bool OpenMenuForWordAt(const QPoint& point);
    static Task<> OpenGuessesMenuAsync(QPointer<QPlainTextEdit> area, QTextCursor word, QPoint point);
    void UpdateUnderlines();

    QPlainTextEdit& area_;
    /// Where the last change left the cursor: a word that ends there may not be finished.
    int lastEditPosition_ = -1;
    Connection onSpelling_;
    Connection onTheme_;
};

} // namespace Velmora
