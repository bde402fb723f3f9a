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

} // namespace

/// Lies over the window, and lets the mouse through.
class UndoStrip::Note final : public NSLabel {
public:
    explicit Note(QWidget* window) : NSLabel(window) {
        setObjectName(QStringLiteral("undoText"));
        setAttribute(Qt::WA_TransparentForMouseEvents);
        setContentsMargins(Padding, 0, Padding, 0);
    }

    QColor Ground;

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        Painting::Box(&painter, rect(), Theme::IsDark() ? Ground.darker(190) : Ground, {});
        painter.setPen(Theme::Current().Text);
        painter.drawText(contentsRect(), Qt::AlignVCenter | Qt::TextSingleLine,
                         fontMetrics().elidedText(text(), Qt::ElideRight, contentsRect().width()));
    }
};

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
    // Until there is something to tell, the strip may not have found its window.
    if (!note_ && text.isEmpty())
        return;
    QWidget& window = *this->window();
    if (!note_)
        note_ = new Note(&window);
    note_->Ground = hovered_ ? HoverColor : DoneColor;
    note_->setText(text);
    const QSize size(std::min(note_->sizeHint().width(), window.width() - 2 * Padding),
                     Theme::ControlHeight - Theme::Grid);
    const QRect beside(room_->mapTo(&window, QPoint()), room_->size());
    const QRect foot = window.rect().adjusted(0, 0, 0, -Theme::DialogMargin);
    note_->setGeometry(size.width() <= beside.width()
                           ? QStyle::alignedRect(layoutDirection(), Qt::AlignLeft | Qt::AlignVCenter, size, beside)
                           : QStyle::alignedRect(layoutDirection(), Qt::AlignHCenter | Qt::AlignBottom, size, foot));
    note_->setVisible(!text.isEmpty());
    note_->raise();
    note_->update();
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
