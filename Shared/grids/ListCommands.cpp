/*
 * Implements what the commands of several lists have in common: copying, exporting, titles for
 * deletion, and jumps to a batch or an asset. The Allow functions compute whether a command is
 * enabled and what its title is, and their counterparts carry it out. Jumps set the active batch
 * before they open the list of assets. Copying runs as a task that nobody waits for, and a counter
 * shared by all copies decides whose text reaches the clipboard.
 */
#include "grids/ListCommands.h"

#include "catalogue/Assets.h"
#include "runtime/BusyCursor.h"
#include "runtime/Dbs.h"
#include "runtime/IPlatform.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batch.h"

#include <QLocale>

namespace Velmora::ListCommands {

namespace {

QString AppendSelectedCount(Phrase phrase, size_t count) {
    return Env::rsc(phrase) + Literals::OpeningBracket.toString()
           + Env::rsc(Phrase::CountSelected, QLocale().toString(qsizetype(count)))
           + Literals::ClosingBracket.toString();
}

void ShowAssetInBatch(const Asset& asset) {
    Dbs::Admin().SetActiveBatch(asset.Batch());
    Env::Platform().GoToUISection(UISection::Assets, asset.ID());
}

// Gives each copy a number and stores its text only if nothing has raised the counter since. If
// copy 1 is still waiting when copy 2 starts, the counter is 2, so the text of copy 1 is dropped.
// The counter is a plain static int, so all copies must run on the same thread.
Task<> CopyUnlessOutdated(Task<QString> text) {
    static int lastCopyNumber = 0;
    const int copyNumber = ++lastCopyNumber;
    // Connected before the wait, so that a copy made elsewhere in the meantime also makes this one
    // outdated.
    const Connection onOtherCopy = Env::Platform().CopiedToClipboard.connect([] { ++lastCopyNumber; });
    const BusyCursor busy;
    const QString copied = co_await text;
    if (copyNumber == lastCopyNumber)
        Env::Platform().StoreToClipboard(copied);
}

} // namespace

void Copy(Task<QString> text) {
    Forget(CopyUnlessOutdated(std::move(text)));
}

CommandState AllowCopy(size_t selectedCount) {
    return {selectedCount > 0, AppendSelectedCount(Phrase::Copy, selectedCount)};
}

CommandState AllowExport(size_t selectedCount) {
    const QString ellipsis = Literals::Ellipsis.toString();
    // Zero also takes the branch with the number; exactly one record is the only case without it.
    return {selectedCount > 0, selectedCount == 1 ? Env::rsc(Phrase::Export) + ellipsis
                                                  : AppendSelectedCount(Phrase::Export, selectedCount) + ellipsis};
}

void ExecExport(UIEvent event, const ExportItems& selected) {
    Dbs::Admin().CountUse(event);
    Env::Platform().DoExport(selected);
}

QString GetDeleteTitle(size_t selectedCount) {
    return (selectedCount == 1 ? Env::rsc(Phrase::Delete) : Env::rsc(Phrase::DeleteItems, selectedCount))
           + Literals::Ellipsis.toString();
}

QString MakeNameLineForDeleteQuestion(const QString& name) {
    return name.isEmpty() ? name : name + '\n';
}

CommandState AllowGoToBatch(const std::shared_ptr<Batch>& batch) {
    // The title needs the name of the batch, so it stays empty for null.
    return {batch != nullptr,
            batch ? Env::rsc(Phrase::NamedCommand, Env::rsc(Phrase::GoToBatch), batch->Name()) : QString()};
}

CommandState AllowGoToBatch(const std::shared_ptr<Asset>& asset) {
    return AllowGoToBatch(asset ? asset->Batch() : nullptr);
}

// Unlike GoToAsset, ignores an asset that has no batch.
void GoToBatch(const std::shared_ptr<Asset>& asset) {
    if (asset && asset->Batch())
        ShowAssetInBatch(*asset);
}

void GoToBatch(const std::shared_ptr<Batch>& batch) {
    if (!batch)
        return;
    Dbs::Admin().SetActiveBatch(batch);
    Env::Platform().GoToUISection(UISection::Assets);
}

void GoToAsset(const QString& id) {
    if (const auto asset = Dbs::Assets().GetForID(id))
        ShowAssetInBatch(*asset);
}

} // namespace Velmora::ListCommands
