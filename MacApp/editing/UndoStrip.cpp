#include "editing/UndoStrip.h"

#include "appkit/Guard.h"
#include "appkit/NSImage.h"
#include "appkit/ThemePainting.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "undo/UndoHandler.h"

#include <QEvent>
#include <QHBoxLayout>

namespace Velmora {

namespace {

constexpr int ShownMilliseconds = 5000;
constexpr QColor HoverColor(135, 206, 235);
constexpr QColor DoneColor(154, 205, 50);
constexpr int Padding = 8;
/// Half a word says nothing.
constexpr int LeastRoom = 80;

} // namespace

UndoStrip::UndoStrip(QWidget* parent)
    : QWidget(parent),
      undo_(new QToolButton(this)),
      redo_(new QToolButton(this)),
      label_(new NSLabel(this)),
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
        row->addWidget(button);
    }
    // The first edit moves nothing in the bar around it.
    QSizePolicy fixed = undo_->sizePolicy();
    fixed.setRetainSizeWhenHidden(true);
    undo_->setSizePolicy(fixed);
    label_->setContentsMargins(Padding, 0, Padding, 0);
    label_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    row->addWidget(label_, 1);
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
    lastAction_ = lastAction;
    hovered_ = false;
    ShowText(lastAction);
    if (lastAction.isEmpty())
        clear_.Stop();
    else
        clear_.Start(ShownMilliseconds);
}

void UndoStrip::ShowText(const QString& text) {
    text_ = text;
    const int room = label_->contentsRect().width();
    label_->setText(room < LeastRoom ? QString() : label_->fontMetrics().elidedText(text, Qt::ElideRight, room));
    update();
}

void UndoStrip::paintEvent(QPaintEvent*) {
    if (label_->text().isEmpty())
        return;
    QColor fill = hovered_ ? HoverColor : DoneColor;
    fill.setAlpha(Theme::IsDark() ? 160 : 255);
    const QSize size(label_->fontMetrics().horizontalAdvance(label_->text()) + 2 * Padding,
                     Theme::ControlHeight - Theme::Grid);
    QPainter painter(this);
    Painting::Box(&painter,
                  QStyle::alignedRect(layoutDirection(), Qt::AlignLeft | Qt::AlignVCenter, size, label_->geometry()),
                  fill, {});
}

void UndoStrip::resizeEvent(QResizeEvent* event) {
    QWidget::resizeEvent(event);
    ShowText(text_);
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
