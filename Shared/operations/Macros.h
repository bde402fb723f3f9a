#pragma once

#include "operations/Macro.h"

#include <memory>
#include <vector>

namespace Velmora {

/// The background operations, one object of each: `Macros::AddAssets()`.
///
/// To add one, give it its function here and its line in Macros.cpp.
class Macros {
public:
    /// Makes them all. Settings and account need not be loaded yet.
    static void Init();

    /// Asks each operation to stop its current run. Does nothing before Init.
    static void CancelAll();

    /// Drops them all. For the program's very end and for tests.
    static void Close();

private:
    template <typename M>
    static M& The() {
        return *static_cast<M*>(one_<M>);
    }

    template <typename M>
    static void Add();

    template <typename M>
    static inline Macro* one_ = nullptr;

    static std::vector<std::unique_ptr<Macro>>& All();
};

} // namespace Velmora
