#pragma once

#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "upload/FileTracker.h"
#include "viewmodels/UploadControlVM.h"

namespace Velmora {

/// The program's Upload page with its real view-model, but without widgets.
class SimulatedUploadPage {
public:
    /// What the page says about files, by their names without folders.
    using NamedFiles = QHash<QString, FileState>;

    /// The page calls `onWarnings` whenever it shows its warnings again.
    explicit SimulatedUploadPage(std::function<void(const NamedFiles&)> onWarnings) {
        button_.onWarnings = std::move(onWarnings);
        viewModel_.Load();
    }

    /// Tells the page that the user returns from another program. The page then checks the files again.
    void ReturnToPage() { viewModel_.UpdateQueueWarningsSoon(); }

    void ClickStartUpload() { button_.Clicked(); }

    /// True if this entry of the history says that the upload has refused a file, because it is missing or has changed.
    static bool IsRefusalOfFile(const QString& result) {
        using enum Phrase;
        return std::ranges::any_of(
            std::array{ChangedFileNotSubmitted, NotTheAddedFile, OtherFileHasThisName, UploadFileNotReadable},
            [&](Phrase phrase) {
                // Compare only the text behind the name of the file.
                return result.contains(Env::rsc(phrase, QStringLiteral("|")).section('|', -1));
            });
    }

private:
    /// Finds the files in the page's warnings. Each warning is a line that ends with the titles and file names of
    /// assets: "p3-027 (p3-005.jpg), p4-008 (p4-006.jpg)".
    static NamedFiles FindFiles(const QString& warnings) {
        using enum Phrase;
        using enum FileState;
        NamedFiles files;
        for (const auto& [phrase, state] : {std::pair{OneFileChanged, OtherVersion},
                                            {ManyFilesChanged, OtherVersion},
                                            {OneFileChangedBeforeResubmission, OtherVersion},
                                            {ManyFilesChangedBeforeResubmission, OtherVersion},
                                            {OneOtherPhotoOrClip, OtherPhotoOrClip},
                                            {ManyOtherPhotosOrClips, OtherPhotoOrClip},
                                            {OneFileMissing, Missing},
                                            {ManyFilesMissing, Missing}})
            for (const QString& warning : warnings.split('\n'))
                if (const QString text = Env::rsc(phrase, QString()); warning.startsWith(text))
                    for (const QString& asset : warning.mid(text.size()).split(", "))
                        files[asset.section('(', -1).remove(')')] = state;
        return files;
    }

    /// The tooltip of the button contains all warnings. The text beside the button may be shortened.
    struct Button final : IButtonVM {
        void SetText(const QString&) override {}

        void SetToolTip(const QString& text) override { onWarnings(FindFiles(text)); }

        std::function<void(const NamedFiles&)> onWarnings;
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
