#pragma once

namespace Velmora {

/// Reports which files there are in the account's database and backup folders, once a run: it helps to understand why
/// a file could not be read.
void ReportDbsFolderContents();

} // namespace Velmora
