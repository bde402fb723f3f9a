#include "shell/FileChoosers.h"

#include "appkit/FileChooserAdjuster.h"
#include "base/PathCheck.h"
#include "base/Pool.h"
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
    Phrase title;
    /// Of the button that takes the choice.
    Phrase buttonTitle;
    QString folder;
    /// What the files are together.
    QString filterName;
    std::vector<FileKind> kinds;
    QFileDialog::FileMode mode = QFileDialog::ExistingFiles;
};

/// A chooser that opens on a drive that doesn't answer would not answer either.
bool IsFolderReachable(const QString& folder) {
    constexpr qint64 MaxWaitMs = 300;
    auto check = CheckPath(folder, MaxWaitMs);
    // The window goes on. Only what the user does next waits, as it is meant for the chooser.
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

/// Tells a file's type and icon by its name. Qt's own would look into each listed file, and hold the window for it.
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

/// Qt's chooser looks at each selected file again with every change of the selection, and twice more as it takes them.
/// For a drive that thinks the window would have to wait. This one takes them as its list knows them, and looks only on
/// its way into a folder, and at names that are typed.
class NonBlockingFileDialog final : public QFileDialog {
public:
    NonBlockingFileDialog(QWidget* parent, const QString& title, const QString& folder, const QString& filter)
        : QFileDialog(parent, title, folder, filter) {
        const auto* nameField = findChild<QLineEdit*>();
        const auto* list = findChild<QListView*>(QStringLiteral("listView"));
        if (!nameField || !list)
            return;
        // Qt 6.8 lets nobody take its place, and looks at all selected files. Only a folder on the way to a typed one
        // can be let go beforehand.
        if (metaObject()->indexOfSlot("_q_autoCompleteFileName(QString)") < 0) {
            connect(nameField, &QLineEdit::textEdited, list->selectionModel(), &QItemSelectionModel::clearSelection);
            return;
        }
        disconnect(nameField, SIGNAL(textChanged(QString)), this, SLOT(_q_autoCompleteFileName(QString)));
        connect(nameField, &QLineEdit::textChanged, this, [this, nameField, list](const QString& text) {
            // Otherwise the text is what the selection has just made it.
            if (!nameField->hasFocus() && nameField->isVisible() && !text.isEmpty())
                return;
            // Qt itself may leave a folder selected that is on the way to the typed file, and go there instead.
            list->selectionModel()->clearSelection();
            QMetaObject::invokeMethod(this, "_q_autoCompleteFileName", Q_ARG(QString, text));
        });
    }

    void accept() override {
        // Qt doesn't notice that another window gets the keyboard while a popup is open. With a screen reader, the list
        // of proposals would still be open then, and the main window would take no keys.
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

/// At its end the list of a chooser waits for its own thread, and that one may be looking at something on a drive that
/// doesn't answer. So the list ends apart from the windows, where it may wait for good.
struct FileDialogDeleter {
    void operator()(QFileDialog* dialog) const {
        // A desktop's own chooser has none.
        auto* fileModel = dialog->findChild<QFileSystemModel*>();
        if (fileModel) {
            fileModel->setOption(QFileSystemModel::DontWatchForChanges);
            fileModel->setParent(nullptr);
        }
        delete dialog;
        if (!fileModel)
            return;
        fileModel->moveToThread(nullptr);
        // It may just have set a timer without delay, which only this thread can end.
        QTimer::singleShot(1, [fileModel] { Pool::StartPathCheck([fileModel] { delete fileModel; }); });
    }
};

using FileDialogPtr = std::unique_ptr<QFileDialog, FileDialogDeleter>;

FileDialogPtr MakeFileDialog(Phrase title, const QString& folder, const QString& filter) {
    return FileDialogPtr(
        new NonBlockingFileDialog(MainWindowController::GetDialogParent(), Env::rsc(title), folder, filter));
}

/// Each kind of chooser has its own button, and its own size and place on the screen.
QStringList RunFileDialog(QFileDialog& dialog, Phrase buttonTitle) {
    // A thread of the chooser uses them until its end.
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
            // Cameras write them in capitals, and not every desktop's chooser sees through that.
            patterns << '*' + extension << '*' + extension.toUpper();
    const auto dialog = MakeFileDialog(options.title, GetStartingFolder(options.folder),
                                       options.filterName + " (" + patterns.join(' ') + ')');
    dialog->setFileMode(options.mode);
    return RunFileDialog(*dialog, options.buttonTitle);
}

/// The ends that a name can have for an export of this format.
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
    const AssetType type = Asset::TypeForBatchType(batch->Type());
    auto kinds = GetFileKinds(batch->BatchMediaType());
    kinds.push_back(FileKind::MetadataCsv);
    const QStringList paths = ChooseFiles(
        {Phrase::ChooseFilesToAdd, Phrase::AddFiles, Dbs::Admin().GetLastPathAsset(type), batch->TypeStr(), kinds});
    if (paths.isEmpty())
        return;
    Dbs::Admin().SetLastPathAsset(type, GetFolder(paths));
    // The list shows only files that the batch accepts, but the user can type the name of any file.
    if (TestAndReportFileKinds(*batch, paths))
        Forget(RunAndReportAs(AppEvent::AddAssetsFailed, Macros::AddAssets().ImportAsync(batch, paths)));
}

void FileChoosers::AddReleases(ReleaseType type, std::vector<std::shared_ptr<Asset>> assets) {
    // An upload that is under way would submit the assets before the user could try again.
    if (assets.empty() && Macros::AddReleases().Running())
        return ShowWarning(Phrase::ReleasesStillImporting);
    // Nor does it begin with them, or go on to their submission, while the user chooses.
    const PendingUserDecision pendingDecision(assets);
    const QStringList paths = ChooseFiles({Phrase::ChooseReleaseDocuments,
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
    // An upload goes on only when the user has decided.
    const PendingUserDecision pendingDecision(asset->ID());
    const AssetType type = asset->Type();
    const MediaType media = asset->AssetMediaType();
    const Phrase title = media == MediaType::Illustration ? Phrase::ChooseNewIllustrationFile
                         : media == MediaType::Video      ? Phrase::ChooseNewVideoFile
                                                          : Phrase::ChooseNewPhotoFile;
    const QStringList paths = ChooseFiles({title, Phrase::ReplaceFile, Dbs::Admin().GetLastPathAsset(type),
                                           Asset::TypeAsStr(type), GetFileKinds(media), QFileDialog::ExistingFile});
    if (paths.isEmpty())
        return;
    Dbs::Admin().SetLastPathAsset(type, GetFolder(paths));
    Macros::ReImportAsset().Request(asset->ID(), paths.first());
}

void FileChoosers::AddStatements() {
    const QStringList paths = ChooseFiles({Phrase::ChooseRoyaltyStatementFiles,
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
    // The chooser gives any name the suffix that its filter begins with.
    const auto dialog = MakeFileDialog(
        Phrase::SaveExportAs, GetStartingFolder(Dbs::Admin().Data().LastPathExport, QStandardPaths::DocumentsLocation),
        suffix.toUpper() + " (*." + suffix + ')');
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    // The export asks, since it alone knows all the files that it will write.
    dialog->setOption(QFileDialog::DontConfirmOverwrite);
    dialog->setDefaultSuffix(suffix);
    dialog->selectFile(suggestedName);
    const QStringList paths = RunFileDialog(*dialog, Phrase::Export);
    if (paths.isEmpty())
        return {};
    Dbs::Admin().Change([&](AdminFields& f) { f.LastPathExport = GetFolder(paths); });
    // A date in the name looks like a suffix to the chooser.
    const QString path = paths.first();
    return GetSuffixes(format).contains(QFileInfo(path).suffix(), Qt::CaseInsensitive) ? path : path + '.' + suffix;
}

} // namespace Velmora
