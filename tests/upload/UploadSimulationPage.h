#pragma once

#include "viewmodels/UploadControlVM.h"

namespace Velmora {

/// The program's Upload page with its real view-model, but without widgets.
class SimulatedUploadPage {
public:
    /// `onWarnings` gets the warnings that the page shows, whenever it shows them again. Each is a line of its own.
    explicit SimulatedUploadPage(std::function<void(const QString&)> onWarnings) {
        button_.onWarnings = std::move(onWarnings);
        viewModel_.Load();
    }

    void ClickStartUpload() { button_.Clicked(); }

private:
    /// The tooltip of the button contains all warnings. The text beside the button may be shortened.
    struct Button final : IButtonVM {
        void SetText(const QString&) override {}

        void SetToolTip(const QString& text) override { onWarnings(text); }

        std::function<void(const QString&)> onWarnings;
    };

    struct Image final : IImageVM {
        void SetName(const QString&) override {}

        void SetPath(const QString&) override {}
    };

    struct ProgressBar final : IProgressBarVM {
        void SetVisible(bool) override {}

        void SetValue(int) override {}

        void SetIndeterminate(bool) override {}
    };

    struct Label final : ILabelVM {
        void SetText(const QString&) override {}

        void SetColor(const QString&) override {}
    };

    struct CheckBox final : ICheckBoxVM {
        void SetText(const QString&) override {}

        bool Checked() const override { return false; }

        void SetChecked(bool) override {}

        std::optional<bool> CheckedState() const override { return false; }

        void SetCheckedState(std::optional<bool>) override {}

        void SetSilentCheckedState(std::optional<bool>) override {}
    };

    Button button_;
    Image image_;
    ProgressBar progress_;
    Label text_;
    CheckBox shutdownBox_;
    UploadControlVM viewModel_{{button_, image_, progress_, text_, shutdownBox_}};
};

} // namespace Velmora
