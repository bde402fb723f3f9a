#pragma once

namespace Velmora {

/// Creates an account in a data folder that has none. The account isn't signed in yet, but it has user names and
/// passwords for both of the agency's sites. The program needs them to fetch boards, but no longer has a form in which
/// users can enter them.
void MakeSampleAccount();

} // namespace Velmora
