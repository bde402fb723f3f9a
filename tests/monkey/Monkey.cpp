#include "monkey/Monkey.h"

#include "appkit/NSAlert.h"
#include "desktop/FileDrag.h"
#include "desktop/User.h"
#include "shell/MainWindowController.h"

#include <QAbstractItemView>
#include <QFileDialog>
#include <QFileInfo>
#include <QHeaderView>
#include <QLineEdit>
#include <QMenuBar>
#include <QPointer>
#include <QPushButton>
#include <QSessionManager>
#include <QTableView>
#include <QTest>
#include <QTimer>
#include <QWebEngineView>
#include <QWindow>

#include <csignal>
#include <iostream>
#include <unistd.h>

namespace Velmora {

namespace {

/// If a step takes longer, an alarm ends the process.
constexpr int MaxStepSeconds = 120;

/// The keys that the monkey presses. It presses those more often that are listed several times.
constexpr char Keys[] = "Esc Esc Return Return Return Space Space Tab Tab Shift+Backtab Up Down Down Left Right Home "
                        "End PgDown Shift+Down Del Backspace Ctrl+A Ctrl+A Ctrl+C Ctrl+C Ctrl+V Ctrl+V Ctrl+X Ctrl+Z "
                        "Ctrl+Z Ctrl+Shift+Z Ctrl+U Ctrl+B Ctrl+E Ctrl+E Ctrl+K Ctrl+F Ctrl+N Ctrl+O Ctrl+, "
                        "Ctrl+Return Ctrl+Alt+C Alt+G Alt+K Alt+R Alt+Left Alt+Right Ctrl+; Ctrl+:";

QWidget& GetMainWindow() {
    return MainWindowController::Instance()->Window();
}

bool IsFileDialog(const QWidget* window) {
    return qobject_cast<const QFileDialog*>(window) != nullptr;
}

/// Makes this the active window. The tests run without a window manager, which would do that otherwise.
void Activate(QWidget& window) {
    if (QApplication::activePopupWidget() || QApplication::activeWindow() == &window)
        return;
    window.activateWindow();
    QApplication::setActiveWindow(&window);
}

/// Hides buttons that would start another program or switch this computer off.
void HideDangerousButtons(const QWidget& window) {
    for (const char* name : {"restart", "shutdownAfterUpload", "updateOpenDownloadPage"})
        if (auto* button = window.findChild<QWidget*>(name))
            button->hide();
}

/// Does what the desktop does at a logout: it asks the program to save, and then to quit.
void LogOut() {
    Q_EMIT qApp->commitDataRequest(*qApp->findChild<QSessionManager*>());
    QEvent quit(QEvent::Quit);
    QApplication::sendEvent(qApp, &quit);
}

QString Describe(const QWidget& widget, QPoint position) {
    QStringList words{widget.metaObject()->className(), widget.objectName(), widget.property("text").toString()};
    if (const auto* list = qobject_cast<const QAbstractItemView*>(&widget)) {
        const QModelIndex item = list->indexAt(position);
        words << item.data().toString() << "row" << QString::number(item.row());
    }
    return words.join(' ');
}

} // namespace

Monkey::Monkey(int seed, int steps, QStringList files) : random_(seed), steps_(steps), files_(std::move(files)) {}

void Monkey::Tick() {
    QTimer::singleShot(pendingInput_.empty() ? PickOne<int>({0, 0, 0, 2, 10, 60}) : 0, this, &Monkey::Tick);
    if (pendingInput_.empty() && step_ <= steps_) {
        Step();
    } else if (auto* alert = dynamic_cast<NSAlert*>(QApplication::activeModalWidget());
               alert && !GetMainWindow().isVisible()) {
        // While the program quits, it closes its dialogs itself. But it may still show an alert, for example about a
        // failed import, and only the user can close that one.
        EXPECT_EQ(alert->findChildren<QPushButton*>().size(), 1)
            << "The program asks a question while it quits, although it can save everything";
        Close(*alert);
    }
    // Sometimes send several events at once, as if the program had been busy for a while.
    for (bool more = true; more && !pendingInput_.empty(); more = RandomBelow(2)) {
        const auto event = std::move(pendingInput_.front());
        pendingInput_.pop_front();
        event();
    }
}

void Monkey::Step() {
    alarm(MaxStepSeconds);
    BeforeEachStep();
    if (RandomBelow(prefersMain_ ? 15 : 40) == 0)
        prefersMain_ = !prefersMain_;
    QWidget& front = *GetFrontWindow();
    Activate(front);
    HideDangerousButtons(front);

    if (++step_ > steps_ || !GetMainWindow().isVisible())
        QuitProgram();
    else if (auto* menu = qobject_cast<QMenu*>(&front); menu && RandomBelow(8))
        ChooseMenuEntry(*menu);
    else if (IsFileDialog(&front))
        AnswerFileDialog(static_cast<QFileDialog&>(front));
    else if (const int roll = RandomBelow(100); roll < 70)
        UseRandomWidget(front);
    else if (roll < 91)
        Press(PickOne(QString(Keys).split(' ')));
    else if (roll < 95)
        Type();
    else if (&front != &GetMainWindow())
        Close(front);
    else if (roll < 97)
        DropFiles();
    else
        GetMainWindow().resize(900 + RandomBelow(900), 600 + RandomBelow(400));
}

void Monkey::QuitProgram() {
    step_ = steps_ + 1;
    const int kind = RandomBelow(3);
    LogStep(kind == 0 ? "log out" : "quit");
    if (kind == 0)
        pendingInput_.emplace_back(LogOut);
    else if (kind == 1 || IsFileDialog(GetFrontWindow()))
        std::raise(SIGTERM);
    else
        Press("Ctrl+Q");
}

QWidget* Monkey::GetFrontWindow() const {
    if (auto* popup = QApplication::activePopupWidget())
        return popup;
    return prefersMain_ && !QApplication::activeModalWidget() ? &GetMainWindow() : User::GetFrontWindow();
}

void Monkey::LogStep(const QString& what) const {
    const QString window =
        GetFrontWindow()->objectName().isEmpty() ? GetFrontWindow()->windowTitle() : GetFrontWindow()->objectName();
    std::cout << step_ << " [" << qPrintable(window) << "] " << qPrintable(what.simplified()) << std::endl;
}

void Monkey::ChooseMenuEntry(QMenu& menu) {
    auto entries = menu.actions();
    entries.removeIf([](const QAction* it) {
        return !it->isEnabled() || it->isSeparator() || !it->isVisible() || it->menuRole() == QAction::QuitRole
               || it->shortcut() == QKeySequence("Ctrl+M");
    });
    if (entries.isEmpty())
        return Press("Esc");
    // Pick two entries at random, and choose the one that the monkey has chosen less often.
    auto* entry = std::ranges::min({PickOne(entries), PickOne(entries)}, {},
                                   [&](const QAction* it) { return choiceCounts_[it->text()]; });
    ++choiceCounts_[entry->text()];
    LogStep("choose " + entry->text());
    Click(menu, menu.actionGeometry(entry).center());
}

/// Answers a file dialog by typing a path. Clicks in the dialog's list might rename or delete files.
void Monkey::AnswerFileDialog(QFileDialog& dialog) {
    const bool saves = dialog.acceptMode() == QFileDialog::AcceptSave;
    const QString path = saves ? QFileInfo(files_[0]).path() + "/export.csv" : PickOne(files_);
    LogStep("answer " + path);
    pendingInput_.emplace_back([&dialog, path, cancels = RandomBelow(5) == 0] {
        auto* name = dialog.findChild<QLineEdit*>("fileNameEdit");
        name->setText(path);
        QTest::keyClick(name, cancels ? Qt::Key_Escape : Qt::Key_Return);
    });
}

void Monkey::UseRandomWidget(QWidget& front) {
    QWidgetList weightedWidgets;
    for (auto* candidate : front.findChildren<QWidget*>())
        if (candidate->window() == &front && candidate->isVisible() && candidate->isEnabled())
            weightedWidgets << QWidgetList(GetWeight(*candidate), candidate);
    QWidget* chosen = PickOne(weightedWidgets);
    if (!chosen)
        return Press("Esc");
    if (auto* view = qobject_cast<QWebEngineView*>(chosen); view && RandomBelow(4))
        return ClickRandomLink(*view);

    const auto* area = qobject_cast<QAbstractScrollArea*>(chosen);
    QWidget& surface = area ? *area->viewport() : *chosen;
    const QRect clickableArea = surface.visibleRegion().boundingRect() & GetClickableArea(*chosen);
    const QPoint position =
        clickableArea.topLeft() + QPoint(RandomBelow(clickableArea.width()), RandomBelow(clickableArea.height()));
    const QString description = Describe(*chosen, position);

    const bool hasMenu = area && chosen->objectName() != "sourceList";
    const auto modifiers = PickOne<Qt::KeyboardModifier>({{}, {}, {}, {}, {}, Qt::ShiftModifier, Qt::ControlModifier});
    if (const int roll = RandomBelow(100); roll < (hasMenu ? 40 : 4)) {
        LogStep("right click " + description);
        Click(surface, position, Qt::RightButton);
    } else if (roll >= 82) {
        LogStep("double click " + description);
        Click(surface, position);
        Click(surface, position);
    } else if (roll >= 75) {
        LogStep("drag " + description);
        Click(surface, position, Qt::LeftButton, modifiers, {RandomBelow(600) - 300, RandomBelow(400) - 200});
    } else {
        LogStep("click " + description + (modifiers ? " with a key" : ""));
        Click(surface, position, Qt::LeftButton, modifiers);
        if (chosen->testAttribute(Qt::WA_InputMethodEnabled) && RandomBelow(2))
            Type();
        else if (chosen->inherits("QTableView") && RandomBelow(3) == 0)
            Press("Ctrl+A");
    }
}

/// Returns how likely the monkey is to choose this widget. It uses buttons that delete data, or sign in again, only in
/// the last third of the run.
int Monkey::GetWeight(const QWidget& widget) const {
    const QString name = widget.objectName();
    if (name == "clearPreferences" || name == "clearLocalDbs" || name == "verifyCredentialsKRT")
        return step_ > steps_ * 2 / 3 ? 4 : 0;
    if (name == "upload" || name == "sync" || name == "moveToQueue" || name == "ok" || name == "toolShowAllBatches")
        return 16;
    if (name.startsWith("tool") || name == "account")
        return 1;
    if (const auto* table = qobject_cast<const QTableView*>(&widget))
        return table->verticalHeader()->count() > 0 ? 40 : 2;
    // The weight of a widget is that of the first class in this table to which it belongs.
    constexpr std::pair<const char*, int> Kinds[] = {
        {"QHeaderView", 4},     {"QMenuBar", 4},  {"QAbstractScrollArea", 14},
        {"QWebEngineView", 14}, {"QTabBar", 14},  {"QAbstractButton", 3},
        {"QComboBox", 3},       {"QLineEdit", 3}, {"QAbstractSlider", 3},
        {"QSplitterHandle", 3},
    };
    for (const auto& [kind, weight] : Kinds)
        if (widget.inherits(kind))
            return weight;
    return 0;
}

/// Returns an area of the widget in which most clicks have an effect.
QRect Monkey::GetClickableArea(const QWidget& widget) {
    if (const auto* table = qobject_cast<const QTableView*>(&widget); table && RandomBelow(10))
        return {0, 0, table->horizontalHeader()->length(), table->verticalHeader()->length()};
    if (const auto* bar = qobject_cast<const QMenuBar*>(&widget))
        return bar->actionGeometry(PickOne(bar->actions()));
    // In the sidebar, this is the row of Assets or Upload.
    if (const auto* tree = qobject_cast<const QTreeView*>(&widget); tree && RandomBelow(2))
        return tree->visualRect(tree->model()->index(1, 0, tree->model()->index(RandomBelow(3) / 2, 0)));
    if (widget.inherits("QCheckBox"))
        return {0, 0, 16, widget.height()};
    return widget.rect();
}

/// Clicks a random link, button or chart of the page.
void Monkey::ClickRandomLink(QWebEngineView& view) {
    const auto script = QStringLiteral(R"({ const all = document.querySelectorAll('a[href], button, canvas, svg');
        const it = all[%1 % all.length]; it?.scrollIntoView({block: 'nearest'});
        const box = it?.getClientRects()[0];
        box ? [box.x + box.width / 2, box.y + box.height / 2, it.getAttribute('href')] : [] })");
    view.page()->runJavaScript(script.arg(RandomBelow(1000)), [this, &view](const QVariant& answer) {
        const QVariantList found = answer.toList();
        if (found.size() == 3 && step_ < steps_ && pendingInput_.empty() && view.isVisible()
            && GetFrontWindow() == view.window()) {
            LogStep("link " + found[2].toString().left(60));
            Click(view, {found[0].toInt(), found[1].toInt()});
        }
    });
}

void Monkey::Press(const QString& keys) {
    LogStep("press " + keys);
    const QKeyCombination combination = QKeySequence(keys)[0];
    Key(combination.key(), combination.keyboardModifiers(), keys == "Space" ? " " : "");
}

void Monkey::Type() {
    const auto text = PickOne<QString>({"harbor", "beach, sunset, family", "orange, bank,", "Nor", "6/21/2020", "0",
                                        "speling mistaek ", "<b>&\"%1", "ß 日本", "Shoot"});
    LogStep("type " + text);
    for (const QChar letter : text)
        Key(letter.toUpper().unicode(), {}, letter);
    if (RandomBelow(2))
        Key(Qt::Key_Return, {}, "\r");
}

void Monkey::Close(QWidget& window) {
    LogStep("close");
    pendingInput_.emplace_back([&window] { window.close(); });
}

void Monkey::DropFiles() {
    const QStringList paths{PickOne(files_), PickOne(files_)};
    LogStep("drop " + paths.join(' '));
    pendingInput_.emplace_back([paths] {
        if (FileDrag drag(GetMainWindow(), paths); drag.Enter())
            drag.Drop();
    });
}

void Monkey::Click(QWidget& widget, QPoint position, Qt::MouseButton button, Qt::KeyboardModifiers modifiers,
                   QPoint dragOffset) {
    const auto send = [&, window = QPointer(widget.window())](QEvent::Type type, QPoint globalPosition,
                                                              Qt::MouseButtons buttons) {
        // Clicks of different steps are so far apart in time that they can't form a double click.
        pendingInput_.emplace_back([=, this, time = step_ * 1000 + int(pendingInput_.size())] {
            QWidget* target = window && window->isVisible() ? window.data() : GetFrontWindow();
            if (!IsFileDialog(target) || type == QEvent::MouseButtonRelease)
                qt_handleMouseEvent(target->windowHandle(), target->mapFromGlobal(globalPosition), globalPosition,
                                    buttons, type == QEvent::MouseMove ? Qt::NoButton : button, type, modifiers, time);
        });
    };
    const QPoint from = widget.mapToGlobal(position);
    send(QEvent::MouseMove, from, {});
    send(QEvent::MouseButtonPress, from, button);
    if (!dragOffset.isNull())
        send(QEvent::MouseMove, from + dragOffset, button);
    send(QEvent::MouseButtonRelease, from + dragOffset, {});
}

void Monkey::Key(int key, Qt::KeyboardModifiers modifiers, const QString& text) {
    for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease})
        pendingInput_.emplace_back([=, this] {
            if (!IsFileDialog(GetFrontWindow()))
                qt_handleKeyEvent(GetFrontWindow()->windowHandle(), type, key, modifiers, text);
        });
}

} // namespace Velmora
