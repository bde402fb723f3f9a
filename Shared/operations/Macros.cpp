#include "operations/Macros.h"

namespace Velmora {

std::vector<std::unique_ptr<Macro>>& Macros::All() {
    // Never destroyed by the end of the process, when half of Qt is gone already.
    static auto* all = new std::vector<std::unique_ptr<Macro>>;
    return *all;
}

template <typename M>
void Macros::Add() {
    All().push_back(std::make_unique<M>());
    one_<M> = All().back().get();
}

void Macros::Init() {
    Close();
}

void Macros::CancelAll() {
    for (const auto& macro : All())
        macro->Cancel();
}

void Macros::Close() {
    while (!All().empty())
        All().pop_back();
}

} // namespace Velmora
