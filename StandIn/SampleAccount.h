#pragma once

namespace Velmora {

/// Gives a data folder without an account the one of a contributor from the days when the preferences took the sites'
/// user names and passwords. Only such an account gets boards. In all else it is new, and not signed in.
void MakeSampleAccount();

} // namespace Velmora
