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

/// The commands for the selected assets of a list. Links in HTML pages run these commands by their names.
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

/// The columns and commands of all lists of assets. Main thread only.
class AssetGrid {
public:
    using Selection = std::vector<std::shared_ptr<Asset>>;

    /// Returns the columns that the user can add to a list. Accounts at Lumbre, one of the agency's sites, have other
    /// columns than accounts at Quarrin.
    static ColumnMenu PossibleColumns();
    static GridMenu ContextMenu();

    static CommandState CommandAllow(AssetGridCommand command, const Selection& assets);
    /// Does the same as CommandAllow, but in time slices, so that many assets don't block the main thread.
    static Task<CommandState> CommandAllowAsync(AssetGridCommand command, SharedList<Asset> assets);

    /// Runs a command for the selected assets. If the user has clicked an asset on the page beside the list,
    /// `linkedAssetID` is its ID. The command GoToBatch then shows this asset instead of the selected ones.
    static void CommandExec(AssetGridCommand command, const Selection& assets, const QString& linkedAssetID = {});
    /// Runs a command for the selected assets of this list. The command Copy copies the columns that the list shows.
    static void CommandExec(AssetGridCommand command, const Selection& assets, ViewSectionID list);
    /// Opens a window where the user can edit these assets. With `list`, the user can step through the assets of that
    /// list.
    static void ExecEdit(const Selection& assets, const std::weak_ptr<IDataGridVM<Asset>>& list = {});

    /// Adds assets to the upload queue, in the order of the selection. An alert says if files are missing, or why
    /// nothing could be added.
    static Task<> ExecQueueUpload(SharedList<Asset> assets);

    /// Opens the browser with a web search for the asset's published picture. If that fails, an alert says why.
    static void ExecGoogleSearch(const Selection& assets);

    /// Removes assets from the upload queue, unless they are being uploaded.
    static Task<> ExecUnqueueUpload(SharedList<Asset> assets);
};

} // namespace Velmora
