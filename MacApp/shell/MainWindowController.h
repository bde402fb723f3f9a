#pragma once

#include "base/Clock.h"
#include "base/Event.h"
#include "catalogue/FilterData.h"
#include "runtime/UISection.h"
#include "shell/MainMenu.h"
#include "shell/MainWindow.h"

#include <QUuid>

#include <map>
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

    /// Returns the only object of this class, or null if the program hasn't created it yet.
    static MainWindowController* Instance();

    /// Returns the window above which a new dialog must appear: an open dialog, the active window or the main window.
    /// After the user has dropped files from another program, that program may still be active, and none of our windows
    /// is. A dialog without a parent could then open behind other windows.
    static QWidget* GetDialogParent();

    MainWindow& Window() { return *window_; }

    MainMenu& Menu() { return *menu_; }

    /// Creates the web views for previews and charts, which stay empty otherwise. Call this before ShowWindow, because
    /// Qt recreates a visible window when it gets its first web view.
    void MakeWebViews();

    /// Shows the window where it was when the program was last closed.
    void ShowWindow();
    void StoreWindowGeometry();

    /// Enables the toolbar and shows the first section. Call this after the catalogue is loaded.
    void Activate();

    /// Shows the license at the first start of a new version if the program's language is English, and opens the
    /// preferences if nobody has signed in yet.
    void EvaluateStartupResult();

    /// Shows a text for a few seconds at the bottom of the window, such as "1 release added".
    void ShowNoteInMainWindow(const QString& text);

    /// Updates all texts after a change of the language.
    void Localize();

    /// Shows a section, and selects this record in its list if `item` isn't null.
    void GoToUISection(UISection section, const QUuid& item = {});

    std::optional<UISection> CurrentSection() const { return section_; }

    NSVLViewController* CurrentPane() { return pane_.get(); }

    /// Returns the search text and the active batch, which filter the lists.
    FilterData GetFilterData() const;
    void FocusSearchField();
    void FocusSidebar();

private:
    struct ViewModels;

    void InitSourceList();
    void AttachToolbar();
    void SelectTab(UISection section);
    void ClosePane();
    void LocalizeSidebarButtons();
    void LocalizeSearchField();
    void OnSearchRequested();
    /// Makes screen readers say how many records a search has found.
    void AnnounceSearchResultCount() const;
    void FocusList();
    void ShowSaveError();
    /// Colours the batch selector if the active batch limits or changes what the section shows.
    void UpdateBatchSelectorColor();
    void ReloadSectionIfAccountSiteChanged();

    std::unique_ptr<MainWindow> window_;
    std::unique_ptr<Ui::MainWindow> ui_;
    std::unique_ptr<MainMenu> menu_;
    /// Belongs to the window, which deletes it.
    WindowNote* note_;
    /// Null until the catalogue is loaded.
    std::unique_ptr<ViewModels> viewModels_;
    std::unique_ptr<WebViews> webViews_;
    std::optional<UISection> section_;
    /// The section from which GoToUISection has led to the current one, and the search text there. If the user goes
    /// straight back, the text is restored.
    std::pair<std::optional<UISection>, QString> previousSearch_;
    /// The agency has two sites. True if the current pane was created for an account of Quarrin, false for one of
    /// Lumbre.
    bool isPaneForQuarrin_ = false;
    std::unique_ptr<NSVLViewController> pane_;
    /// The selection and the scroll position that the list of each closed section had.
    std::map<UISection, std::shared_ptr<const void>> listStates_;
    Timer announceCount_{[this] { AnnounceSearchResultCount(); }};
    Connection onLanguage_;
    Connection onSaveError_;
    Connection onBusy_;
    Connection onSignedIn_;
    Connection onActiveBatch_;
    Connection onSyncAnnounced_;
    Connection onUploadAnnounced_;
};

} // namespace Velmora
