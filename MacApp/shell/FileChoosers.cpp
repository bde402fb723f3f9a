#include "shell/FileChoosers.h"

#include "appkit/FileChooserAdjuster.h"
#include "base/PathCheck.h"
#include "base/ThreadPool.h"
#include "catalogue/AssetTexts.h"
#include "catalogue/PendingUserDecision.h"
#include "media/FileKind.h"
#include "operations/DroppedAssets.h"
#include "operations/Macro_AddAssets.h"
#include "operations/Macro_AddReleases.h"
#include "operations/Macro_AddStatements.h"
#include "operations/Macro_ReImportAsset.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "runtime/RunAndReportAs.h"
#include "settings/Admin.h"
#include "shell/MainWindowController.h"

#include <QCompleter>
#include <QFileDialog>
#include <QFileIconProvider>
#include <QFileSystemModel>
#include <QLineEdit>
#include <QListView>
#include <QMimeDatabase>
#include <QStandardPaths>
#include <QTimer>

namespace Velmora {

namespace {

struct FileDialogOptions {
    QString title;
    /// The title of the button that confirms the choice.
    Phrase buttonTitle;
    QString folder;
    /// The name of the file filter, which the dialog shows.
    QString filterName;
    std::vector<FileKind> kinds;
    QFileDialog::FileMode mode = QFileDialog::ExistingFiles;
};

/// True if this folder exists and its drive responds. On a drive that doesn't respond, the file dialog itself would
/// freeze.
bool IsFolderReachable(const QString& folder) {
    constexpr qint64 MaxWaitMs = 300;
    auto check = CheckPath(folder, MaxWaitMs);
    // Keep updating the windows, but let clicks and keys wait: the user means them for the file dialog that is about to
    // open.
    while (!check.isReady())
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents | QEventLoop::WaitForMoreEvents);
    return QCoro::waitFor(std::move(check)).IsFolder;
}

QString GetStartingFolder(const QString& lastFolder,
                          QStandardPaths::StandardLocation defaultLocation = QStandardPaths::PicturesLocation) {
    for (const QString& folder : {lastFolder, QStandardPaths::writableLocation(defaultLocation)})
        if (IsFolderReachable(folder))
            return folder;
    return QDir::homePath();
}

/// Chooses the icon and type of a file by its name. Qt's own class also reads the content of listed files, which would
/// freeze the window on a slow drive.
class FileNameIconProvider final : public QFileIconProvider {
public:
    QIcon icon(const QFileInfo& file) const override {
        if (file.isDir())
            return QFileIconProvider::icon(Folder);
        return QIcon::fromTheme(GetMimeType(file).iconName(), QFileIconProvider::icon(File));
    }

    QString type(const QFileInfo& file) const override {
        return file.isDir() ? QFileIconProvider::type(file) : GetMimeType(file).comment();
    }

private:
    static QMimeType GetMimeType(const QFileInfo& file) {
        return QMimeDatabase().mimeTypeForFile(file.fileName(), QMimeDatabase::MatchExtension);
    }
};

/// Qt's file dialog accesses all selected files whenever the selection changes, and again when the user confirms it. On
/// a slow drive, this would freeze the window. This dialog uses the data in its list instead, and accesses the drive
/// only when the user opens a folder or types a name.
class NonBlockingFileDialog final : public QFileDialog {
public:
    NonBlockingFileDialog(QWidget* parent, const QString& title, const QString& folder, const QString& filter)
        : QFileDialog(parent, title, folder, filter) {
        const auto* nameField = findChild<QLineEdit*>();
        const auto* list = findChild<QListView*>(QStringLiteral("listView"));
        if (!nameField || !list)
            return;
        // Since Qt 6.8, the slot below can't be replaced, and Qt still accesses the selected files whenever the name
        // field changes. So only deselect the files when the user types a name. Otherwise the dialog might open a
        // selected folder instead of choosing the typed file.
        if (metaObject()->indexOfSlot("_q_autoCompleteFileName(QString)") < 0) {
            connect(nameField, &QLineEdit::textEdited, list->selectionModel(), &QItemSelectionModel::clearSelection);
            return;
        }
        // Replace this slot, because it accesses all selected files whenever the name field changes. On a slow drive,
        // the window would freeze.
        disconnect(nameField, SIGNAL(textChanged(QString)), this, SLOT(_q_autoCompleteFileName(QString)));
        connect(nameField, &QLineEdit::textChanged, this, [this, nameField, list](const QString& text) {
            // If the field doesn't have the focus, the user hasn't typed this text. It is the name of the selected
            // file, which must stay selected.
            if (!nameField->hasFocus() && nameField->isVisible() && !text.isEmpty())
                return;
            // If the user types a path, one of its folders may still be selected. Deselect it, or Qt would open this
            // folder instead of choosing the typed file.
            list->selectionModel()->clearSelection();
            QMetaObject::invokeMethod(this, "_q_autoCompleteFileName", Q_ARG(QString, text));
        });
    }

    void accept() override {
        // Close the list of suggested file names before the dialog. With a screen reader, it would otherwise stay open.
        // Then Qt wouldn't notice that the main window gets the focus, and the main window would ignore all keys.
        if (const auto* nameField = findChild<QLineEdit*>(); nameField && nameField->completer())
            nameField->completer()->popup()->hide();
        const auto* fileModel = findChild<QFileSystemModel*>();
        const auto* list = findChild<QListView*>(QStringLiteral("listView"));
        const auto selectedRows = fileModel && list ? list->selectionModel()->selectedRows() : QModelIndexList();
        const auto isFolder = [&](const QModelIndex& row) { return fileModel->isDir(row); };
        if (acceptMode() == AcceptSave || selectedRows.isEmpty() || std::ranges::any_of(selectedRows, isFolder))
            QFileDialog::accept();
        else
            QDialog::accept();
    }
};

/// Deletes a file dialog, but deletes its file model on a thread of the pool. The model's destructor waits for a thread
/// that may be reading from a drive that doesn't respond. On the main thread, it could freeze the program forever.
struct FileDialogDeleter {
    void operator()(QFileDialog* dialog) const {
        // There is no such model if the desktop supplies the file dialog.
        auto* fileModel = dialog->findChild<QFileSystemModel*>();
        if (fileModel) {
            fileModel->setOption(QFileSystemModel::DontWatchForChanges);
            fileModel->setParent(nullptr);
        }
        delete dialog;
        if (!fileModel)
            return;
        fileModel->moveToThread(nullptr);
        // Delete the model 1 ms later. It may have just started a timer without delay, which first has to fire on the
        // main thread. Deleting the model on another thread while this timer is active would crash the program.
        QTimer::singleShot(1,
                           [fileModel] { ThreadPool::StartFileAccessThatMayHang([fileModel] { delete fileModel; }); });
    }
};

using FileDialogPtr = std::unique_ptr<QFileDialog, FileDialogDeleter>;

FileDialogPtr MakeFileDialog(const QString& title, const QString& folder, const QString& filter) {
    return FileDialogPtr(new NonBlockingFileDialog(MainWindowController::GetDialogParent(), title, folder, filter));
}

/// Shows the dialog and returns the chosen files. Each kind of dialog has its own saved size and position. The title of
/// the button identifies the kind.
QStringList RunFileDialog(QFileDialog& dialog, Phrase buttonTitle) {
    // These icons are static, because a thread of the file dialog may still use them after the dialog has closed.
    static FileNameIconProvider icons;
    dialog.setIconProvider(&icons);
    dialog.setOption(QFileDialog::HideNameFilterDetails);
    dialog.setLabelText(QFileDialog::Accept, Env::rsc(buttonTitle));
    dialog.setProperty(FileChooserAdjuster::AutosaveName, QStringLiteral("Chooser%1").arg(int(buttonTitle)));
    return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles() : QStringList();
}

QStringList ChooseFiles(const FileDialogOptions& options) {
    QStringList patterns;
    for (const FileKind kind : options.kinds)
        for (const QString& extension : GetExtensions(kind))
            // Cameras write extensions in capitals, and in some desktops' file dialogs the filter is case-sensitive.
            patterns << '*' + extension << '*' + extension.toUpper();
    const auto dialog = MakeFileDialog(options.title, GetStartingFolder(options.folder),
                                       options.filterName + " (" + patterns.join(' ') + ')');
    dialog->setFileMode(options.mode);
    return RunFileDialog(*dialog, options.buttonTitle);
}

/// Returns the suffixes that a file name may have for an export in this format.
QStringList GetSuffixes(ExportFormat format) {
    return format == ExportFormat::Comma ? QStringList{"csv", "txt"} : QStringList{"tsv", "tab", "txt"};
}

QString GetFolder(const QStringList& paths) {
    return QFileInfo(paths.first()).absolutePath();
}

std::vector<FileKind> GetFileKinds(MediaType type) {
    switch (type) {
    case MediaType::Illustration:
        return {FileKind::Vector, FileKind::Photo};
    case MediaType::Video:
        return {FileKind::Video};
    default:
        return {FileKind::Photo};
    }
}

void ShowWarning(Phrase phrase) {
    Env::Platform().ShowAlertDialog(Env::rsc(phrase), AlertStyle::Warning);
}

} // namespace

void FileChoosers::AddAssets(std::shared_ptr<Batch> batch) {
    if (!batch)
        batch = Dbs::Admin().ActiveBatch();
    if (!batch)
        return ShowWarning(Phrase::NoActiveBatch);
    if (!Macro_AddAssets::TestAndReportBatchIsOpen(*batch))
        return;
    const AssetType type = Asset::TypeForBatchType(batch->Type());
    auto kinds = GetFileKinds(batch->BatchMediaType());
    kinds.push_back(FileKind::MetadataCsv);
    const QStringList paths = ChooseFiles({Env::rsc(Phrase::ChooseFilesToAdd), Phrase::AddFiles,
                                           Dbs::Admin().GetLastPathAsset(type), batch->TypeStr(), kinds});
    if (paths.isEmpty())
        return;
    Dbs::Admin().SetLastPathAsset(type, GetFolder(paths));
    // The dialog lists only files that the batch accepts, but the user can type the name of any file.
    if (TestAndReportFileKinds(*batch, paths))
        Forget(RunAndReportAs(AppEvent::AddAssetsFailed, Macros::AddAssets().ImportAsync(batch, paths)));
}

void FileChoosers::AddReleases(ReleaseType type, std::vector<std::shared_ptr<Asset>> assets) {
    // While releases are being imported, refuse further ones. But accept releases that the user adds to certain assets,
    // because a running upload might submit these assets before the user can try again.
    if (assets.empty() && Macros::AddReleases().Running())
        return ShowWarning(Phrase::ReleasesStillImporting);
    // While the user chooses, keep these assets from being uploaded or submitted without the new releases.
    const PendingUserDecision pendingDecision(assets);
    const QStringList paths = ChooseFiles({Env::rsc(Phrase::ChooseReleaseDocuments),
                                           Phrase::AddReleases,
                                           Dbs::Admin().Data().LastPathReleases,
                                           Env::rsc(Phrase::ReleasesSection),
                                           {FileKind::Photo, FileKind::Tiff, FileKind::Pdf}});
    if (paths.isEmpty())
        return;
    Dbs::Admin().Change([&](AdminFields& f) { f.LastPathReleases = GetFolder(paths); });
    Forget(RunAndReportAs(AppEvent::AddReleasesFailed, Macros::AddReleases().ImportAsync(paths, type, assets)));
}

void FileChoosers::ReImport(const std::shared_ptr<Asset>& asset) {
    // While the user chooses, keep the asset from being uploaded or submitted with its old file.
    const PendingUserDecision pendingDecision(asset->ID());
    const AssetType type = asset->Type();
    const MediaType media = asset->AssetMediaType();
    const Phrase action = media == MediaType::Illustration ? Phrase::ChooseNewIllustrationFile
                          : media == MediaType::Video      ? Phrase::ChooseNewVideoFile
                                                           : Phrase::ChooseNewPhotoFile;
    // Name the asset, because the list may have moved its rows just before the user opened the dialog.
    const QString title = AssetTexts::DescribeAction(action, *asset);
    const QStringList paths = ChooseFiles({title, Phrase::ReplaceFile, Dbs::Admin().GetLastPathAsset(type),
                                           Asset::TypeAsStr(type), GetFileKinds(media), QFileDialog::ExistingFile});
    if (paths.isEmpty())
        return;
    Dbs::Admin().SetLastPathAsset(type, GetFolder(paths));
    Macros::ReImportAsset().Request(asset->ID(), paths.first());
}

void FileChoosers::AddStatements() {
    const QStringList paths = ChooseFiles({Env::rsc(Phrase::ChooseRoyaltyStatementFiles),
                                           Phrase::Import,
                                           Dbs::Admin().Data().LastPathStatements,
                                           Env::rsc(Phrase::Statements),
                                           {FileKind::Statement}});
    if (paths.isEmpty())
        return;
    Dbs::Admin().Change([&](AdminFields& f) { f.LastPathStatements = GetFolder(paths); });
    Forget(RunAndReportAs(AppEvent::AddStatementsFailed, Macros::AddStatements().ImportAsync(paths)));
}

QString FileChoosers::ChooseExportFilePath(ExportFormat format, const QString& suggestedName) {
    const QString suffix = Enum<ExportFormat>::GetName(format).toString();
    // Name only the usual suffix in this filter. With several suffixes, the file dialog might add a wrong one to the
    // name.
    const auto dialog =
        MakeFileDialog(Env::rsc(Phrase::SaveExportAs),
                       GetStartingFolder(Dbs::Admin().Data().LastPathExport, QStandardPaths::DocumentsLocation),
                       suffix.toUpper() + " (*." + suffix + ')');
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    // Don't ask here whether to overwrite the file. The export asks, because only it knows the names of all files that
    // it will write.
    dialog->setOption(QFileDialog::DontConfirmOverwrite);
    dialog->setDefaultSuffix(suffix);
    dialog->selectFile(suggestedName);
    const QStringList paths = RunFileDialog(*dialog, Phrase::Export);
    if (paths.isEmpty())
        return {};
    Dbs::Admin().Change([&](AdminFields& f) { f.LastPathExport = GetFolder(paths); });
    // If the name ends with a date such as 27.12.2026, the file dialog takes the year for a suffix and adds none. So
    // add the suffix here.
    const QString path = paths.first();
    return GetSuffixes(format).contains(QFileInfo(path).suffix(), Qt::CaseInsensitive) ? path : path + '.' + suffix;
}

} // namespace Velmora
