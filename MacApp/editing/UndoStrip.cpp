#include "editing/UndoStrip.h"

#include "appkit/Announcement.h"
#include "appkit/Guard.h"
#include "appkit/NSImage.h"
#include "appkit/WindowNote.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "undo/UndoHandler.h"

#include <QEvent>
#include <QHBoxLayout>

namespace Velmora {

namespace {

constexpr QColor HoverColor(135, 206, 235);

} // namespace

UndoStrip::UndoStrip(QWidget* parent)
    : QWidget(parent),
      undoButton_(new QToolButton(this)),
      redoButton_(new QToolButton(this)),
      noteArea_(new QWidget(this)),
      clearTimer_([this] {
          lastAction_.clear();
          if (!isButtonHovered_)
              ShowText({});
      }) {
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(4);
    undoButton_->setIcon(NSImage::Named(QStringLiteral("Undo")));
    redoButton_->setIcon(NSImage::Named(QStringLiteral("Redo")));
    for (auto* button : {undoButton_, redoButton_}) {
        button->setAutoRaise(true);
        button->setFocusPolicy(Qt::NoFocus);
        button->installEventFilter(this);
        // Keep the space of a hidden button, so that the widgets beside it don't move when it appears.
        QSizePolicy sizePolicy = button->sizePolicy();
        sizePolicy.setRetainSizeWhenHidden(true);
        button->setSizePolicy(sizePolicy);
        layout->addWidget(button);
    }
    layout->addWidget(noteArea_, 1);
    ConnectCatchingExceptions(undoButton_, &QToolButton::clicked, this, [] { Dbs::UndoHandler().Undo(); });
    ConnectCatchingExceptions(redoButton_, &QToolButton::clicked, this, [] { Dbs::UndoHandler().Redo(); });
    onEdit_ = Dbs::UndoHandler().StatusChanged.connect([this](const QString& text) { ShowLastAction(text); });
    Localize();
    ShowLastAction({});
}

void UndoStrip::Localize() {
    undoButton_->setAccessibleName(Env::rsc(Phrase::Undo));
    redoButton_->setAccessibleName(Env::rsc(Phrase::Redo));
}

void UndoStrip::ShowLastAction(const QString& lastAction) {
    undoButton_->setVisible(Dbs::UndoHandler().UndoIsPossible());
    redoButton_->setVisible(Dbs::UndoHandler().RedoIsPossible());
    // While the user types, each pause stores the text and reports the same edit again. Screen readers announce it only
    // once.
    const bool isRepeated = lastAction == lastAction_ && !Dbs::UndoHandler().RedoIsPossible();
    lastAction_ = lastAction;
    isButtonHovered_ = false;
    ShowText(lastAction);
    // The main window and the editor window both have such a strip. Only the one in the active window announces the
    // edit.
    if (isActiveWindow() && !isRepeated)
        AnnounceToScreenReader(lastAction);
    if (lastAction.isEmpty())
        clearTimer_.Stop();
    else
        clearTimer_.Start(WindowNote::ShownMilliseconds);
}

void UndoStrip::ShowText(const QString& text) {
    // Create the note only when there is a text. The constructor of the strip can't create it, because the strip isn't
    // in its window yet.
    if (!note_ && text.isEmpty())
        return;
    if (!note_) {
        note_ = new WindowNote(*window(), noteArea_);
        note_->setObjectName(QStringLiteral("undoText"));
    }
    note_->ShowText(text, isButtonHovered_ ? HoverColor : WindowNote::DoneColor);
}

bool UndoStrip::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Enter) {
        const auto& undoHandler = Dbs::UndoHandler();
        const bool isUndo = watched == undoButton_;
        isButtonHovered_ = true;
        ShowText(Env::rsc(isUndo ? Phrase::Undo : Phrase::Redo) + Literals::LabelSeparator.toString()
                 + (isUndo ? undoHandler.TopUndoDescription() : undoHandler.TopRedoDescription()));
    } else if (event->type() == QEvent::Leave) {
        isButtonHovered_ = false;
        ShowText(lastAction_);
    }
    return QWidget::eventFilter(watched, event);
}

} // namespace Velmora
