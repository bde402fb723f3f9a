#pragma once

#include "store/Records.h"

namespace Velmora {

/// An earlier version of a record, stored in a field of the record itself. Example: AssetPortalState::PortalVersion.
/// The field needs only the memory of a pointer if there is no earlier version.
template <typename F>
class RecordSnapshot {
public:
    RecordSnapshot() = default;

    RecordSnapshot(std::shared_ptr<const F> value) : value_(std::move(value)) {}

    explicit operator bool() const { return value_ != nullptr; }

    const F& operator*() const { return *value_; }

    const F* operator->() const { return value_.get(); }

    const std::shared_ptr<const F>& SharedData() const { return value_; }

    void Write(BinaryWriter& to) const {
        to.WriteBool(value_ != nullptr);
        if (value_)
            Persist(to, *value_);
    }

    void Read(BinaryReader& from) {
        if (!from.ReadBool())
            return;
        const auto value = std::make_shared<F>();
        Unpersist(from, *value);
        value_ = value;
    }

    friend bool operator==(const RecordSnapshot& a, const RecordSnapshot& b) {
        return a.value_ == b.value_ || (a.value_ && b.value_ && *a.value_ == *b.value_);
    }

private:
    std::shared_ptr<const F> value_;
};

} // namespace Velmora
