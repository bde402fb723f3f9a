#pragma once

#include "base/Decimal.h"
#include "base/Event.h"

namespace Velmora {

/// The base of AssetAggr and ReleaseAggr, which add up figures over some records. It doesn't remember the records: if
/// one changes after it was added, the sums are wrong until they are calculated again. So far, only tests use it.
class Aggr {
public:
    virtual ~Aggr() = default;

    /// Raised when the sums may have changed.
    Event<> PropertyChanged;

    /// Returns how often AddItem was called since the last Clear, less the calls of RemoveItem. CalcAverage divides by
    /// this number.
    int Count() const { return count_; }

    void AddItem() { ++count_; }

    void RemoveItem() { --count_; }

    virtual void Clear() { count_ = 0; }

    Decimal CalcAverage(const Decimal& total) const { return count_ == 0 ? Decimal() : total / count_; }

protected:
    /// Calculates the sums anew from these records. Listeners of PropertyChanged get two events: one when all sums have
    /// been set to 0, and one with the result.
    template <typename Records, typename Add>
    void RecalculateSums(const Records& records, Add addRecord) {
        Clear();
        for (const auto& record : records)
            addRecord(*record);
        PropertyChanged();
    }

private:
    int count_ = 0;
};

} // namespace Velmora
