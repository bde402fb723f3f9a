/*
 * Shows a hint during a drag: a dashed frame, an image and texts that depend on the kind of files.
 * The constructor classifies the paths once, MakeView creates the view, and Localize fills in the
 * texts. Localize uses the view without a null check, so MakeView must run first.
 */
#include "shell/FileDropController.h"

#include "appkit/EmptyState.h"
#include "appkit/ThemePainting.h"
#include "media/FileKind.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batch.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

/// Draws a dashed frame, to show that files can be dropped here.
class FileDrop final : public EmptyState {
protected:
    void paintEvent(QPaintEvent*) override {
        constexpr int Radius = 12;
        const auto& colors = Theme::Current();
        QPainter painter(this);
        painter.fillRect(rect(), colors.Content);
        painter.setRenderHint(QPainter::Antialiasing);
        QColor background = colors.AccentText;
        background.setAlphaF(0.06F);
        painter.setBrush(background);
        QPen pen(colors.AccentText, 2);
        // Qt measures dashes in pen widths: with a width of 2, the dashes and gaps are 8 pixels
        // long.
        pen.setDashPattern({4, 4});
        painter.setPen(pen);
        painter.drawRoundedRect(QRectF(rect()).marginsRemoved(QMarginsF(24, 24, 24, 24)), Radius, Radius);
    }
};

} // namespace

// A single file of another kind makes this false. For an empty list, all_of returns true.
FileDropController::FileDropController(const QStringList& paths)
    : areStatements_(
          std::ranges::all_of(paths, [](const QString& path) { return GetFileKind(path) == FileKind::Statement; })) {}

QWidget* FileDropController::MakeView() {
    emptyState_ = new FileDrop;
    emptyState_->SetImage(QStringLiteral("AddFiles"), NSImage::Color::Accent);
    return emptyState_;
}

void FileDropController::Localize() {
    if (areStatements_)
        return emptyState_->SetTexts(Env::rsc(Phrase::ImportStatements), {});
    // ActiveBatch() is asked only once the databases are loaded. Until then, the view shows the
    // same advice as without an active batch.
    const auto batch = Dbs::Loaded() ? Dbs::Admin().ActiveBatch() : nullptr;
    emptyState_->SetTexts(Env::rsc(Phrase::AddFiles),
                          batch ? Env::rsc(Phrase::Batch) % Literals::LabelSeparator % batch->Name()
                                : Env::rsc(Phrase::FirstStepsAdvice));
}

} // namespace Velmora
