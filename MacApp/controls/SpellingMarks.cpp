/*
 * Searches the current text of a text area for misspelled words whenever it needs them, and keeps
 * no list of them. Edits, cursor moves, focus changes and signals of the spell checker or the
 * theme lead to UpdateUnderlines(), while keys and context-menu events reach the event filter,
 * which selects a word or opens a menu with guesses. An edit stores the cursor's position in
 * lastEditPosition_, and the word that ends there stays without an underline until the cursor
 * moves elsewhere or the area loses the focus.
 */
#include "controls/SpellingMarks.h"

#include "appkit/Guard.h"
#include "appkit/NSMenu.h"
#include "appkit/NSSpellChecker.h"
#include "appkit/Theme.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Language.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"

#include <QApplication>
#include <QKeyEvent>

namespace Velmora {

namespace {

constexpr int MaxGuesses = 6;

} // namespace

SpellingMarks::SpellingMarks(QPlainTextEdit& area) : QObject(&area), area_(area) {
    area.installEventFilter(this);
    area.viewport()->installEventFilter(this);
    ConnectCatchingExceptions(&area, &QPlainTextEdit::textChanged, this, [this] {
        lastEditPosition_ = area_.textCursor().position();
        UpdateUnderlines();
    });
    ConnectCatchingExceptions(&area, &QPlainTextEdit::cursorPositionChanged, this, [this] {
        // If the cursor is where the last edit left it, nothing changes. Otherwise the position is
        // reset to -1, and the words are checked again only if it was set before. So moving the
        // cursor through the text costs one check at most, not one per move.
        if (lastEditPosition_ != area_.textCursor().position() && std::exchange(lastEditPosition_, -1) >= 0)
            UpdateUnderlines();
    });
    onSpelling_ = NSSpellChecker::Instance().Changed.connect([this] { UpdateUnderlines(); });
    onTheme_ = Theme::Changed.connect([this] { UpdateUnderlines(); });
}

// Relies on the constructor, which makes this object a direct child of its text area. The class
// has no Q_OBJECT macro, so qobject_cast can't be used to find it.
SpellingMarks* SpellingMarks::FindFocused() {
    if (const auto* focus = QApplication::focusWidget())
        for (auto* child : focus->children())
            if (auto* marks = dynamic_cast<SpellingMarks*>(child))
                return marks;
    return nullptr;
}

bool SpellingMarks::eventFilter(QObject* watched, QEvent* event) {
    // If a text area is destroyed while it has the keyboard focus, it loses the focus in the destructor of its base
    // class. By then, its text no longer exists, so ignore the event. The cast fails in this case.
    if (!qobject_cast<QPlainTextEdit*>(&area_))
        return false;
    switch (event->type()) {
    case QEvent::FocusIn:
        // Load the dictionary only if the user can type in this area: some users never do.
        if (!area_.isReadOnly())
            NSSpellChecker::Instance().SetLanguage(KeywordText::Language().Locale);
        return false;
    case QEvent::FocusOut:
    case QEvent::ReadOnlyChange:
        // No word ends at -1, so the word typed last is now underlined too if it is misspelled. If
        // the area has become read-only, FindMisspelledWords() returns nothing, and all underlines
        // disappear.
        lastEditPosition_ = -1;
        UpdateUnderlines();
        return false;
    case QEvent::KeyPress: {
        const QKeyCombination keys = static_cast<QKeyEvent*>(event)->keyCombination();
        if (keys == SelectNextKeys)
            SelectNextMisspelled();
        else if (keys == ShowGuessesKeys)
            ShowGuesses();
        // True keeps the text area from handling these two keys itself, even if no misspelled word
        // was found.
        return keys == SelectNextKeys || keys == ShowGuessesKeys;
    }
    case QEvent::ContextMenu:
        // The menu key sends this event to the area, but a right-click sends it to the area's viewport.
        return OpenMenuForWordAt(watched == &area_ ? area_.cursorRect().center()
                                                   : static_cast<QContextMenuEvent*>(event)->pos());
    default:
        return false;
    }
}

std::vector<QTextCursor> SpellingMarks::FindMisspelledWords() const {
    std::vector<QTextCursor> words;
    if (!area_.isReadOnly())
        for (const auto [start, end] : NSSpellChecker::Instance().FindMisspelledWords(area_.toPlainText())) {
            // The anchor is the start of the word and the position is its end. The methods below
            // rely on this. Qt adjusts these cursors when the document is edited, so a word can
            // still be replaced after a delay.
            QTextCursor& word = words.emplace_back(area_.document());
            word.setPosition(start);
            word.setPosition(end, QTextCursor::KeepAnchor);
        }
    return words;
}

// Both ends count as part of the word: for a word from 4 to 9, the positions 4 and 9 match too. So
// a cursor right behind a word finds it.
QTextCursor SpellingMarks::FindMisspelledWordAt(int position) const {
    for (const QTextCursor& word : FindMisspelledWords())
        if (word.anchor() <= position && position <= word.position())
            return word;
    return {};
}

bool SpellingMarks::SelectNextMisspelled() {
    const auto words = FindMisspelledWords();
    if (words.empty())
        return false;
    // Finds the first word that ends behind the selection, which requires words in the order of
    // the text. If words end at 9 and 20 and the first is selected, the search from 9 finds the
    // second. From 20 it finds none, and starts again with the first.
    const auto next = std::ranges::upper_bound(words, area_.textCursor().selectionEnd(), {}, &QTextCursor::position);
    area_.setTextCursor(next == words.end() ? words.front() : *next);
    return true;
}

void SpellingMarks::ShowGuesses() {
    // SelectNextMisspelled() runs only if there is no misspelled word at the cursor. It leaves the
    // cursor at the end of the word it selects, so the second search below finds that word.
    if (FindMisspelledWordAt(area_.textCursor().position()).isNull() && !SelectNextMisspelled())
        return;
    Forget(OpenGuessesMenuAsync(&area_, FindMisspelledWordAt(area_.textCursor().position()),
                                area_.cursorRect().bottomLeft()));
}

// Takes a point in the coordinates of the viewport. The result tells the event filter whether to
// stop the event: if it is true, Qt doesn't open its standard menu as well.
bool SpellingMarks::OpenMenuForWordAt(const QPoint& point) {
    const QTextCursor word = FindMisspelledWordAt(area_.cursorForPosition(point).position());
    if (!word.isNull())
        Forget(OpenGuessesMenuAsync(&area_, word, point));
    return !word.isNull();
}

// Takes its arguments by value and is static, because the text area and its SpellingMarks can be
// destroyed while the guesses are awaited. The QPointer is then null, and no menu opens.
Task<> SpellingMarks::OpenGuessesMenuAsync(QPointer<QPlainTextEdit> area, QTextCursor word, QPoint point) {
    const QString text = word.selectedText();
    const QStringList guesses = co_await NSSpellChecker::Instance().GetGuessesAsync(text);
    if (!area || !area->isVisible())
        co_return;
    QMenu* menu = area->createStandardContextMenu();
    menu->setAttribute(Qt::WA_DeleteOnClose);
    // Each new item goes directly above this separator, so items appear in the order of the calls:
    // the guesses, a second separator, the command to ignore the word, this separator, and then
    // the standard commands.
    QAction* separator = menu->insertSeparator(menu->actions().value(0));
    const auto addItem = [&](const QString& title, std::function<void()> action) {
        auto* item = new NSMenuItem(menu);
        item->SetTitle(title);
        item->SetAction(std::move(action));
        menu->insertAction(separator, item);
    };
    for (const QString& guess : guesses.mid(0, MaxGuesses))
        addItem(guess, [area, word, text, guess]() mutable {
            // While the menu was open, the program may have changed or locked the text.
            if (area && !area->isReadOnly() && word.selectedText() == text)
                word.insertText(guess);
        });
    if (guesses.isEmpty())
        addItem(Env::rsc(Phrase::NoGuessesFound), nullptr);
    menu->insertSeparator(separator);
    addItem(Env::rsc(Phrase::IgnoreSpelling), [text] { NSSpellChecker::Instance().IgnoreWord(text); });
    menu->popup(area->viewport()->mapToGlobal(point));
}

void SpellingMarks::UpdateUnderlines() {
    // Underline words with extra selections. A QSyntaxHighlighter would signal a change of the text, which would count
    // as an edit of the asset.
    QTextCharFormat underline;
    underline.setUnderlineStyle(QTextCharFormat::WaveUnderline);
    underline.setUnderlineColor(Theme::Current().Error);
    QList<QTextEdit::ExtraSelection> underlines;
    if (NSSpellChecker::Instance().ChecksWhileTyping())
        for (const QTextCursor& word : FindMisspelledWords())
            if (word.position() != lastEditPosition_)
                underlines.append({word, underline});
    // The new list replaces the previous one. So if checking while typing is turned off, the empty
    // list removes the old underlines.
    area_.setExtraSelections(underlines);
}

} // namespace Velmora
