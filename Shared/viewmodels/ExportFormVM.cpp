/*
 * Takes an export from the user's choices to the files on the drive. ModelToView fills the
 * controls from the stored settings, and later changes go through UpdateEnableStates, which brings
 * the dependent controls into line. OK starts WriteExportFiles, which stores the choices, asks for
 * a path, checks for existing files and writes one file after another. This coroutine can outlive
 * the dialog, so it works on local copies and checks a stop token before it uses members again.
 */
#include "viewmodels/ExportFormVM.h"

#include "base/PathCheck.h"
#include "export/ExportFile.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"

#include <QDir>
#include <QRegularExpression>

#include <deque>

namespace Velmora {

namespace {

using Kinds = std::vector<const ExportKind*>;

struct File {
    const ExportKind* kind;
    QString path;
};

// Casts 1 before the shift, so that bits above 31 work too. Bit 33, for instance, would overflow a
// 32-bit int.
qint64 GetBitMask(int bit) {
    return qint64(1) << bit;
}

QString MakeSuggestedFileName(const Kinds& kinds, ExportFormat format) {
    return QStringLiteral("VL-%1-%2.%3")
        .arg(DateTime::Now().Date().toString(u"yyyyMMdd"), kinds.size() == 1 ? kinds.front()->UntranslatedName : "All",
             Enum<ExportFormat>::GetName(format));
}

/// Returns a file for each kind of record. If there are several kinds, the name of the kind replaces "All" in the
/// chosen file name, or is added at its end.
std::vector<File> GetExportFiles(const Kinds& kinds, const QString& chosenPath) {
    const QFileInfo chosen(chosenPath);
    QString name = chosen.completeBaseName();
    if (kinds.size() > 1) {
        // The asterisk marks the place for the name of each kind. "VL-20240131-All" becomes
        // "VL-20240131-*", and "2024" becomes "2024-*". The lookahead leaves longer words alone,
        // such as "-Alloy".
        name.replace(QRegularExpression(R"(-All(?!\p{L}))"), "-*");
        if (!name.contains('*'))
            name += "-*";
    }
    name += chosen.fileName().mid(chosen.completeBaseName().size());
    std::vector<File> files;
    for (const auto* kind : kinds)
        files.push_back({kind, chosen.dir().filePath(QString(name).replace('*', kind->UntranslatedName))});
    // Write the vocabulary terms last. Then the other files needn't wait until the sales of each term are added up.
    std::ranges::stable_partition(files, [](const File& file) { return file.kind->Type != ExportType::Terms; });
    return files;
}

// Takes copies, because the coroutine may be suspended while a slow drive answers. Returns false
// if the dialog was closed meanwhile, and true without a question if none of the files exists.
Task<bool> ConfirmOverwrite(std::vector<File> files, std::stop_token stop) {
    std::vector<Task<PathInfo>> pathChecks;
    for (const File& file : files)
        pathChecks.push_back(CheckPath(file.path));
    QStringList existing;
    for (size_t i = 0; i < files.size(); ++i)
        if ((co_await pathChecks[i]).Exists)
            existing << QFileInfo(files[i].path).fileName();
    if (stop.stop_requested())
        co_return false;
    co_return existing.isEmpty()
        || Env::Platform().UserConfirmsDialog(Env::rsc(Phrase::AskReplaceFiles) + "\n\n" + existing.join('\n'),
                                              Phrase::Replace, Phrase::Cancel, Phrase::Attention);
}

} // namespace

void ExportFormVM::OnLoad() {
    const auto update = [this] { UpdateEnableStates(); };
    for (const KindControls& row : controls_.kinds)
        listeners_.emplace_back(row.box->Changed.connect(update));
    listeners_.emplace_back(controls_.what.SelectionChanged.connect(update));
    listeners_.emplace_back(controls_.ok.Clicked.connect([this] { Forget(WriteExportFiles()); }));
}

void ExportFormVM::ModelToView(ExportItems items) {
    // Localize needs the new items, since it shows their number. It also refills the list of
    // formats, so the format is selected only afterwards.
    items_ = std::move(items);
    Localize();
    const Export& choices = Dbs::Admin().Data().Export;
    // Index 0 means the passed records and 1 means all. Without records the choice is hidden but
    // must still be 1, because ExportsOnlySelection reads it.
    controls_.what.SetSilentSelectedIndex(HasItems() ? 0 : 1);
    controls_.what.SetEnabled(HasItems());
    controls_.what.SetVisible(HasItems());
    // The stored value is used as an index, so the enum must keep the order in which Localize adds
    // the formats.
    controls_.format.SetSilentSelectedIndex(int(choices.FileFormat));
    for (const KindControls& row : controls_.kinds) {
        row.box->SetSilentCheckedState(choices.IsGroupWanted(GetBitMask(row.kind->Bit)));
        for (size_t i = 0; i < row.groups.size(); ++i)
            row.groups[i]->SetSilentCheckedState(choices.IsGroupWanted(GetBitMask(row.kind->Groups[i].Bit)));
    }
    UpdateEnableStates();
}

void ExportFormVM::Localize() {
    controls_.window.SetText(Env::rsc(Phrase::Export));
    controls_.whatToExport.SetText(Env::rsc(Phrase::WhatToExport));
    controls_.what.SetText(0, Env::rsc(Phrase::ExportSelected) + " (" + QLocale().toString(items_.Count()) + ')');
    controls_.what.SetText(1, Env::rsc(Phrase::All));
    controls_.formatLabel.SetText(Env::rsc(Phrase::ExportFileFormat) + Literals::LabelColon.toString());
    controls_.format.Clear();
    controls_.format.AddItem("CSV (" + Env::rsc(Phrase::SeparatedByCommas) + ')');
    controls_.format.AddItem("TSV (" + Env::rsc(Phrase::SeparatedByTabs) + ')');
    controls_.ok.SetText(Env::rsc(Phrase::OK));
    for (const KindControls& row : controls_.kinds) {
        row.box->SetText(Env::rsc(row.kind->Title));
        for (size_t i = 0; i < row.groups.size(); ++i)
            row.groups[i]->SetText(Env::rsc(row.kind->Groups[i].Title));
    }
}

ExportFormat ExportFormVM::SelectedFormat() const {
    return controls_.format.SelectedIndex() == 0 ? ExportFormat::Comma : ExportFormat::Tab;
}

Kinds ExportFormVM::CheckedKinds() const {
    Kinds kinds;
    for (const KindControls& row : controls_.kinds)
        if (row.box->Checked())
            kinds.push_back(row.kind);
    return kinds;
}

void ExportFormVM::UpdateEnableStates() {
    for (const KindControls& row : controls_.kinds) {
        // Only the box that matches the passed records stays checked. This must come before the
        // icon and the groups, whose visibility follows the box.
        if (ExportsOnlySelection())
            row.box->SetSilentCheckedState(row.kind->Type == items_.Type());
        if (row.kind->Type != ExportType::Activities)
            row.box->SetEnabled(!ExportsOnlySelection());
        if (row.icon)
            row.icon->SetVisible(row.box->Checked());
        for (auto* group : row.groups)
            group->SetVisible(row.box->Checked());
    }
    const size_t count = CheckedKinds().size();
    controls_.filesWritten.SetText(Env::rsc(Phrase::FilesToWrite, count));
    controls_.progress.SetVisible(isWriting_);
    controls_.cancel.SetText(Env::rsc(isWriting_ ? Phrase::Close : Phrase::Cancel));
    // Without the two flags, a second click could start WriteExportFiles again during a wait.
    controls_.ok.SetEnabled(count > 0 && !isWriting_ && !isCheckingFiles_);
}

void ExportFormVM::StoreChoices() const {
    Dbs::Admin().Change([this](AdminFields& f) {
        f.Export.FileFormat = SelectedFormat();
        for (const KindControls& row : controls_.kinds) {
            // If records were passed, UpdateEnableStates may have set the boxes, so they don't
            // show what the user wants next time. The format and the groups are stored in either
            // case.
            if (!HasItems())
                f.Export.SetGroupWanted(GetBitMask(row.kind->Bit), row.box->Checked());
            for (size_t i = 0; i < row.groups.size(); ++i)
                f.Export.SetGroupWanted(GetBitMask(row.kind->Groups[i].Bit), row.groups[i]->Checked());
        }
    });
}

Task<> ExportFormVM::WriteExportFiles() {
    Dbs::Admin().CountUse(UIEvent::Export);
    StoreChoices();
    const Kinds kinds = CheckedKinds();
    const QString path =
        Env::Platform().ChooseExportFilePath(SelectedFormat(), MakeSuggestedFileName(kinds, SelectedFormat()));
    if (path.isEmpty())
        co_return Done();
    const auto files = GetExportFiles(kinds, path);
    const ExportItems items = ExportsOnlySelection() ? items_ : ExportItems();
    // The token stays usable after the destructor of the dialog has requested a stop. After a
    // wait, check it before using a member.
    const auto closed = alive_.get_token();
    // The drive may take a long time to respond. Meanwhile, the OK button is disabled, but the user can still cancel.
    isCheckingFiles_ = true;
    UpdateEnableStates();
    const bool mayWrite = co_await ConfirmOverwrite(files, closed);
    if (closed.stop_requested())
        co_return;
    isCheckingFiles_ = false;
    UpdateEnableStates();
    if (!mayWrite)
        co_return;

    // Once the export has begun, it continues even if the user closes the window. The drive may stop responding for a
    // while, and the user may have other work to do.
    isWriting_ = true;
    UpdateEnableStates();
    std::deque<PendingExport> pending;
    for (const File& file : files)
        pending.emplace_back(file.path);
    // Shared by all export dialogs, so a second export waits until the first has ended.
    static AsyncMutex exportMutex;
    const auto guard = co_await exportMutex.LockAsync();
    bool areWritten = true;
    for (const File& file : files) {
        // With &= the next file is awaited even after a failure, whereas && would skip it. One
        // failure is enough to suppress the note below.
        areWritten &= co_await file.kind->Write(file.path, items);
        pending.pop_front();
    }
    if (areWritten)
        Env::Platform().ShowNoteInMainWindow(
            Env::rsc(Phrase::ExportedTo, files.size() == 1 ? files.front().path : QFileInfo(path).path()));
    // The note above needs no member, so it appears even if the dialog has been closed. The lines
    // below do need the dialog.
    if (closed.stop_requested())
        co_return;
    isWriting_ = false;
    UpdateEnableStates();
    Done();
}

} // namespace Velmora
