#pragma once

#include "base/Clock.h"
#include "base/Event.h"
#include "catalogue/FilterData.h"
#include "runtime/UISection.h"
#include "shell/MainMenu.h"
#include "shell/MainWindow.h"

#include <QUuid>

#include <memory>
#include <optional>

namespace Ui {
class MainWindow;
}

namespace Velmora {

class NSVLViewController;
class WebViews;
class WindowNote;

/// The main window: its toolbar, its sidebar and the pane of the current section.
class MainWindowController {
public:
    MainWindowController();
    ~MainWindowController();

    /// The one there is, or none before the start-up has made it.
    static MainWindowController* Instance();

    /// The window that a dialog lies over. While the user is in another program, from which files were dropped, none of
    /// ours is active, and a dialog of its own might stay behind the others.
    static QWidget* GetDialogParent();

    MainWindow& Window() { return *window_; }

    MainMenu& Menu() { return *menu_; }

    /// Starts the web engine, before the window is shown. Without it the previews stay empty.
    void MakeWebViews();

    /// Where it stood when the program ran last.
    void ShowWindow();
    void StoreWindowGeometry();

    /// Fills the window once the account's records are loaded.
    void Activate();

    /// Tells what the user has to know or do first.
    void EvaluateStartupResult();

    /// Says for a few seconds, at the foot of the window, what has been done.
    void ShowNote(const QString& text);

    /// Takes all texts from the phrases of the current language.
    void Localize();

    /// Selects the section in the sidebar, which shows its pane, and then the record in the pane.
    void GoToUISection(UISection section, const QUuid& item = {});

    std::optional<UISection> CurrentSection() const { return section_; }

    NSVLViewController* CurrentPane() { return pane_.get(); }

    /// What the lists show just now, by the search field and the active batch.
    FilterData GetFilterData() const;
    void FocusSearchField();
    void FocusSidebar();

private:
    struct ViewModels;

    void InitSourceList();
    void AttachToolbar();
    void SelectTab(UISection section);
    void LocalizeSidebarButtons();
    void LocalizeSearchField();
    void OnSearchFieldActivated();
    /// Lets screen readers say how many records a search has found.
    void AnnounceCount() const;
    void FocusList();
    void ShowSaveError();
    /// The chooser of the batch is tinted where the batch hides records.
    void UpdateBatchSelectorColor();
    void ReloadSectionIfSiteChanged();

    std::unique_ptr<MainWindow> window_;
    std::unique_ptr<Ui::MainWindow> ui_;
    std::unique_ptr<MainMenu> menu_;
    /// The window owns it.
    WindowNote* note_;
    /// None before the account's records are loaded.
    std::unique_ptr<ViewModels> viewModels_;
    std::unique_ptr<WebViews> webViews_;
    std::optional<UISection> section_;
    /// Where a command led away from, and what was searched for there: the user may come straight back.
    std::pair<std::optional<UISection>, QString> previousSearch_;
    /// What the section was made for.
    bool isPaneForQuarrin_ = false;
    std::unique_ptr<NSVLViewController> pane_;
    Timer announceCount_{[this] { AnnounceCount(); }};
    Connection onLanguage_;
    Connection onSaveError_;
    Connection onBusy_;
    Connection onSignedIn_;
    Connection onActiveBatch_;
    Connection onSyncEnded_;
    Connection onUploadEnded_;
};

} // namespace Velmora
