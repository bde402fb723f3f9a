/*
 * Lays out a picture with three labels beside it, and gives view-models access to them through
 * adapters. ViewModel() builds its result from the same adapters at each call, so the result is of
 * use only while this widget exists.
 */
#include "dialogs/AssetSummary.h"

#include "controls/ImageViewVM.h"
#include "controls/LabelVM.h"

#include <QBoxLayout>

namespace Velmora {

namespace {

constexpr QSize PictureSize(96, 72);
constexpr int TextWidth = 190;

/// The adapter of a label that is hidden while it has no text. A long text is cut off after about two lines.
class ShortLabelVM final : public ControlAdapter<NSLabel>, public ILabelVM {
public:
    explicit ShortLabelVM(NSLabel& label) : ControlAdapter(label) { label.setWordWrap(true); }

    void SetText(const QString& text) override {
        // Line breaks and repeated spaces become single spaces first. The limit is 190 * 5 / 3 =
        // 316 pixels rather than the 380 of two full lines, since word wrap leaves the ends of
        // lines partly empty.
        Control().setText(Control().fontMetrics().elidedText(text.simplified(), Qt::ElideRight, TextWidth * 5 / 3));
        Control().setVisible(!text.isEmpty());
    }
};

} // namespace

struct AssetSummary::Adapters {
    ImageViewVM image;
    LabelVM caption;
    ShortLabelVM id, title;

    Adapters(NSImageView& picture, NSLabel& captionLabel, NSLabel& idLabel, NSLabel& titleLabel)
        : image(picture), caption(captionLabel), id(idLabel), title(titleLabel) {}
};

AssetSummary::AssetSummary(QWidget* parent) : QWidget(parent) {
    auto* picture = new NSImageView;
    picture->setFixedSize(PictureSize);
    auto* caption = new NSLabel(Theme::TextStyle::Caption);
    caption->SetSecondary(true);
    caption->setMinimumWidth(TextWidth);
    auto* id = new NSLabel(Theme::TextStyle::Strong);
    id->setObjectName("id");
    auto* title = new NSLabel;
    title->setObjectName("title");

    auto* lines = new QVBoxLayout;
    lines->setSpacing(2);
    lines->addStretch();
    for (auto* label : {caption, id, title})
        lines->addWidget(label);
    lines->addStretch();
    // This layout belongs to the widget, so the picture and the labels, created without a parent,
    // become its children and are deleted with it.
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(12);
    row->addWidget(picture);
    row->addLayout(lines, 1);
    adapters_ = std::make_unique<Adapters>(*picture, *caption, *id, *title);
}

// Defined here because the unique_ptr can delete Adapters only where that type is complete.
AssetSummary::~AssetSummary() = default;

AssetSummaryVM AssetSummary::ViewModel() const {
    return {.caption = adapters_->caption, .image = adapters_->image, .id = adapters_->id, .title = adapters_->title};
}

} // namespace Velmora
