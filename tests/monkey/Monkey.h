#pragma once

#include <QHash>
#include <QObject>
#include <QStringList>
#include <QWidget>

#include <deque>
#include <functional>
#include <random>

class QFileDialog;
class QMenu;
class QWebEngineView;

namespace Velmora {

/// Simulates a hasty user, who uses mouse and keyboard at random and finally quits the program. A timer sends one event
/// at a time, just as the window system does. So a modal dialog blocks the windows behind it, and the monkey continues
/// in the dialog's event loop.
///
/// The monkey prints each step, because a run can't be repeated exactly: it also depends on the speed of the computer.
/// If a step takes more than two minutes, the program hangs, and an alarm ends the process.
class Monkey final : public QObject {
public:
    /// `files` are the files that the monkey drops on the window and chooses in file dialogs.
    Monkey(int seed, int steps, QStringList files);

    void Start() { Tick(); }

    /// Is called before each step, for example to make a request fail.
    std::function<void()> BeforeEachStep;

    /// Returns a random number that is at least 0 and less than `limit`.
    int RandomBelow(qsizetype limit) { return int(random_() % quint32(std::max<qsizetype>(limit, 1))); }

private:
    template <typename T>
    T PickOne(const QList<T>& all) {
        return all.isEmpty() ? T() : all[RandomBelow(all.size())];
    }

    void Tick();
    void Step();
    void QuitProgram();

    QWidget* GetFrontWindow() const;
    void LogStep(const QString& what) const;

    void ChooseMenuEntry(QMenu& menu);
    void AnswerFileDialog(QFileDialog& dialog);
    void UseRandomWidget(QWidget& front);
    void ClickRandomLink(QWebEngineView& view);
    void Press(const QString& keys);
    void Type();
    void Close(QWidget& window);
    void DropFiles();

    int GetWeight(const QWidget& widget) const;
    QRect GetClickableArea(const QWidget& widget);

    /// Clicks at this position of the widget. If there is a `dragOffset`, moves the mouse that far before releasing the
    /// button.
    void Click(QWidget& widget, QPoint position, Qt::MouseButton button = Qt::LeftButton,
               Qt::KeyboardModifiers modifiers = {}, QPoint dragOffset = {});
    void Key(int key, Qt::KeyboardModifiers modifiers, const QString& text);

    std::mt19937 random_;
    int step_ = 0;
    const int steps_;
    const QStringList files_;
    /// True while the monkey uses the main window even if the editor is open.
    bool prefersMain_ = false;
    QHash<QString, int> choiceCounts_;
    /// Events that the monkey will send next.
    std::deque<std::function<void()>> pendingInput_;
};

} // namespace Velmora
