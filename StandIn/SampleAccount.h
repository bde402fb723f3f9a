#pragma once

namespace Velmora {

/// Creates an account in a data folder that has none. The account isn't signed in yet, but it has user names and
/// passwords for both of the agency's sites. Users can't enter these any more, and without them the program doesn't
/// fetch boards.
void MakeSampleAccount();

} // namespace Velmora
