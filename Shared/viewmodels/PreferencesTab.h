/*
 * Identifies the tabs of the preferences by fixed, consecutive numbers.
 */
#pragma once

namespace Velmora {

enum class PreferencesTab { General = 0, Advanced = 1, Keywords = 2, Updates = 3 };

} // namespace Velmora
