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

/// A hasty user, who does at random what mouse and keyboard can do, and leaves the program in the end. Input enters
/// where the screen's own does, one event at a time and from a timer: so dialogs block what they would block, and the
/// monkey goes on inside their loops.
///
/// It prints each step, since the machine's speed plays along and no run repeats exactly. After two minutes without a
/// step the program hangs, and an alarm ends the process.
class Monkey final : public QObject {
public:
    /// The monkey drops and chooses these files.
    Monkey(int seed, int steps, QStringList files);

    void Start() { Tick(); }

    /// What goes on in the world between two steps.
    std::function<void()> BeforeEachStep;

    /// A random number from 0 to below the limit.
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

    /// With a way, it is a drag.
    void Click(QWidget& widget, QPoint position, Qt::MouseButton button = Qt::LeftButton,
               Qt::KeyboardModifiers modifiers = {}, QPoint dragOffset = {});
    void Key(int key, Qt::KeyboardModifiers modifiers, const QString& text);

    std::mt19937 random_;
    int step_ = 0;
    const int steps_;
    const QStringList files_;
    /// The editor is not modal: beside it the main window can be used.
    bool prefersMain_ = false;
    QHash<QString, int> choiceCounts_;
    /// What the fingers have done and the program has yet to see.
    std::deque<std::function<void()>> pendingInput_;
};

} // namespace Velmora
