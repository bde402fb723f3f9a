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
      undo_(new QToolButton(this)),
      redo_(new QToolButton(this)),
      room_(new QWidget(this)),
      clear_([this] {
          lastAction_.clear();
          if (!hovered_)
              ShowText({});
      }) {
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(4);
    undo_->setIcon(NSImage::Named(QStringLiteral("Undo")));
    redo_->setIcon(NSImage::Named(QStringLiteral("Redo")));
    for (auto* button : {undo_, redo_}) {
        button->setAutoRaise(true);
        button->setFocusPolicy(Qt::NoFocus);
        button->installEventFilter(this);
        // The first edit and the first undo move nothing in the bar around them.
        QSizePolicy fixed = button->sizePolicy();
        fixed.setRetainSizeWhenHidden(true);
        button->setSizePolicy(fixed);
        row->addWidget(button);
    }
    row->addWidget(room_, 1);
    ConnectGuarded(undo_, &QToolButton::clicked, this, [] { Dbs::UndoHandler().Undo(); });
    ConnectGuarded(redo_, &QToolButton::clicked, this, [] { Dbs::UndoHandler().Redo(); });
    onEdit_ = Dbs::UndoHandler().StatusChanged.connect([this](const QString& text) { ShowState(text); });
    Localize();
    ShowState({});
}

void UndoStrip::Localize() {
    undo_->setAccessibleName(Env::rsc(Phrase::Undo));
    redo_->setAccessibleName(Env::rsc(Phrase::Redo));
}

void UndoStrip::ShowState(const QString& lastAction) {
    undo_->setVisible(Dbs::UndoHandler().UndoIsPossible());
    redo_->setVisible(Dbs::UndoHandler().RedoIsPossible());
    // Each pause while the user types stores the same edit again.
    const bool isRepeated = lastAction == lastAction_ && !Dbs::UndoHandler().RedoIsPossible();
    lastAction_ = lastAction;
    hovered_ = false;
    ShowText(lastAction);
    // The main window and the editor both have such a strip.
    if (isActiveWindow() && !isRepeated)
        Announce(lastAction);
    if (lastAction.isEmpty())
        clear_.Stop();
    else
        clear_.Start(WindowNote::ShownMilliseconds);
}

void UndoStrip::ShowText(const QString& text) {
    // Until there is something to tell, the strip may not have found its window.
    if (!note_ && text.isEmpty())
        return;
    if (!note_) {
        note_ = new WindowNote(*window(), room_);
        note_->setObjectName(QStringLiteral("undoText"));
    }
    note_->ShowText(text, hovered_ ? HoverColor : WindowNote::DoneColor);
}

bool UndoStrip::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Enter) {
        const auto& undo = Dbs::UndoHandler();
        const bool isUndo = watched == undo_;
        hovered_ = true;
        ShowText(Env::rsc(isUndo ? Phrase::Undo : Phrase::Redo) + Literals::LabelSeparator.toString()
                 + (isUndo ? undo.TopUndoDescription() : undo.TopRedoDescription()));
    } else if (event->type() == QEvent::Leave) {
        hovered_ = false;
        ShowText(lastAction_);
    }
    return QWidget::eventFilter(watched, event);
}

} // namespace Velmora
