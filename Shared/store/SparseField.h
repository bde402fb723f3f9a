#pragma once

#include <QSharedData>

namespace Velmora {

/// A value that most records leave at its default, such as a group of fields. Until somebody changes it, it needs only
/// the memory of a pointer. Copies of the record share the value until one of them changes it.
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

    /// Replaces the whole value. If the new one is the default, its memory is freed.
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
