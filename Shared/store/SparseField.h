#pragma once

#include <QSharedData>

namespace Velmora {

/// A group of fields that most records leave alone. It takes a pointer's room until one of them is set, and copies
/// share it until one of them changes.
///
///     record.Video->FrameRate          reads
///     record.Video.Edit().FrameRate    writes
template <typename T>
class SparseField {
public:
    SparseField() = default;

    SparseField(T value) { *this = std::move(value); }

    const T& operator*() const { return box_ ? box_->value : GetDefault(); }

    const T* operator->() const { return &**this; }

    T& Edit() {
        if (!box_)
            box_ = new Box;
        else
            box_.detach();
        return box_->value;
    }

    /// Takes the whole group over, and keeps nothing where all of it is at its defaults.
    SparseField& operator=(T&& value) {
        bool isDefault = value == GetDefault();
        if constexpr (requires { value.UnreadTail; })
            isDefault = isDefault && value.UnreadTail->isEmpty();
        if (isDefault)
            box_.reset();
        else
            Edit() = std::move(value);
        return *this;
    }

    friend bool operator==(const SparseField& a, const SparseField& b) { return a.box_ == b.box_ || *a == *b; }

private:
    struct Box : QSharedData {
        T value;
    };

    static const T& GetDefault() {
        static const T defaultValue;
        return defaultValue;
    }

    QExplicitlySharedDataPointer<Box> box_;
};

} // namespace Velmora
