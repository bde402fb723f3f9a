#pragma once

#include "grids/GridCommand.h"
#include "grids/SharedList.h"
#include "runtime/Enum.h"

#include <memory>

namespace Velmora {

class Asset;
enum class ViewSectionID;
template <typename T>
class IDataGridVM;

/// What can be done with the selected assets of a list. Links in pages name a command by its member.
enum class AssetGridCommand {
    Edit = 0,
    ToggleEditMode = 1,
    Delete = 2,
    Undelete = 3,
    ReImport = 4,
    QueueUpload = 5,
    Copy = 6,
    CopyKeywords = 7,
    Paste = 8,
    Move = 9,
    GoToBatch = 10,
    ViewOnKRTSite = 11,
    ViewOnWebsite = 12,
    ViewBrief = 13,
    Download = 14,
    GoogleSearch = 15,
    Export = 16,
};

template <>
inline constexpr auto EnumMembers<AssetGridCommand> = EnumTable<AssetGridCommand>({
    {AssetGridCommand::Edit, u"Edit"},
    {AssetGridCommand::ToggleEditMode, u"ToggleEditMode"},
    {AssetGridCommand::Delete, u"Delete"},
    {AssetGridCommand::Undelete, u"Undelete"},
    {AssetGridCommand::ReImport, u"ReImport"},
    {AssetGridCommand::QueueUpload, u"QueueUpload"},
    {AssetGridCommand::Copy, u"Copy"},
    {AssetGridCommand::CopyKeywords, u"CopyKeywords"},
    {AssetGridCommand::Paste, u"Paste"},
    {AssetGridCommand::Move, u"Move"},
    {AssetGridCommand::GoToBatch, u"GoToBatch"},
    {AssetGridCommand::ViewOnKRTSite, u"ViewOnKRTSite"},
    {AssetGridCommand::ViewOnWebsite, u"ViewOnWebsite"},
    {AssetGridCommand::ViewBrief, u"ViewBrief"},
    {AssetGridCommand::Download, u"Download"},
    {AssetGridCommand::GoogleSearch, u"GoogleSearch"},
    {AssetGridCommand::Export, u"Export"},
});

/// The columns and commands of every list of assets. Main thread.
class AssetGrid {
public:
    using Selection = std::vector<std::shared_ptr<Asset>>;

    /// The columns that mean something on the account's site.
    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(AssetGridCommand command, const Selection& assets);
    /// CommandAllow for very many assets, without holding the window.
    static Task<CommandState> CommandAllowAsync(AssetGridCommand command, SharedList<Asset> assets);

    /// `argument` is what a link in a page adds: the ID of the asset to go to.
    static void CommandExec(AssetGridCommand command, const Selection& assets, const QString& linkedAssetID = {});
    /// Several panes list assets, each with columns of its own to copy.
    static void CommandExec(AssetGridCommand command, const Selection& assets, ViewSectionID list);
    /// Opens the window that edits assets. It can step through the list that they are selected in.
    static void ExecEdit(const Selection& assets, const std::weak_ptr<IDataGridVM<Asset>>& list = {});

    /// Puts what may be uploaded into the queue, in the order of the selection, and says what cannot.
    static Task<> ExecQueueUpload(SharedList<Asset> assets);

    /// Has the browser search the web for the published picture of one asset. Says so when that can't be done.
    static void ExecGoogleSearch(const Selection& assets);

    /// Takes assets out of the queue again.
    static Task<> ExecUnqueueUpload(SharedList<Asset> assets);
};

} // namespace Velmora
