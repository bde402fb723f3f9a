#pragma once

#include "runtime/UISection.h"

namespace Velmora {

class EmptyState;

/// Tells in a list's place what belongs in the section, and how it gets there.
void DescribeEmptySection(EmptyState& state, UISection section);

} // namespace Velmora
