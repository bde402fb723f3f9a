#pragma once

#include "base/Decimal.h"
#include "base/Event.h"

namespace Velmora {

/// Running sums over some records. It stands ready for the summary of a selection. It doesn't remember the records: one
/// that changes while it is counted in makes the sums drift until they are made anew.
class Aggr {
public:
    virtual ~Aggr() = default;

    /// Any of the figures may be another one.
    Event<> PropertyChanged;

    /// What averages are taken over. Only AddItem and RemoveItem count.
    int Count() const { return count_; }

    void AddItem() { ++count_; }

    void RemoveItem() { --count_; }

    virtual void Clear() { count_ = 0; }

    Decimal CalcAverage(const Decimal& total) const { return count_ == 0 ? Decimal() : total / count_; }

protected:
    /// Listeners hear of it twice: when all is zero, and when all is added up.
    template <typename Records, typename Add>
    void Recalculate(const Records& records, Add add) {
        Clear();
        for (const auto& record : records)
            add(*record);
        PropertyChanged();
    }

private:
    int count_ = 0;
};

} // namespace Velmora
