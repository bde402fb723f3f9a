#pragma once

namespace Velmora {

/// Reports to the backend which files are in the account's database and backup folders. This helps to understand why a
/// file couldn't be read. Only the first call in a run of the program does anything.
void ReportDbsFolderContents();

} // namespace Velmora
