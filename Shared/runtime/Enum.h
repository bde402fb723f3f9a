#pragma once

#include <QStringView>

#include <algorithm>
#include <array>
#include <initializer_list>
#include <type_traits>
#include <utility>

namespace Velmora {

/// The values of an enumeration with their names. Define this table for each enumeration that is stored or received:
///
///     template <> inline constexpr auto EnumMembers<Colour> = EnumTable<Colour>({{Colour::Red, u"Red"}, …});
template <typename E>
inline constexpr auto EnumMembers = nullptr;

template <typename E, size_t N>
constexpr std::array<std::pair<E, QStringView>, N> EnumTable(const std::pair<E, QStringView> (&members)[N]) {
    return std::to_array(members);
}

/// True if the list contains the value: `IsOneOf(status, {AssetStatus::New, AssetStatus::Ready})`
template <typename E>
    requires std::is_enum_v<E>
constexpr bool IsOneOf(E value, std::initializer_list<E> values) {
    return std::ranges::find(values, value) != values.end();
}

/// Converts stored numbers and received names to values of an enumeration. The result is always a value that the
/// enumeration has:
///
///     const auto status = Enum<AssetStatus>::CastOrDefault(storedNumber, AssetStatus::New);
template <typename E>
struct Enum {
    static constexpr E CastOrDefault(qint64 value, E fallback) {
        for (const auto& [member, name] : EnumMembers<E>)
            if (qint64(member) == value)
                return member;
        return fallback;
    }

    /// The text may be a name, in upper or lower case, or a number.
    static E CastOrDefault(QStringView text, E fallback) {
        for (const auto& [member, name] : EnumMembers<E>)
            if (name.compare(text, Qt::CaseInsensitive) == 0)
                return member;
        bool isNumber = false;
        const qint64 value = text.toLongLong(&isNumber);
        return isNumber ? CastOrDefault(value, fallback) : fallback;
    }

    static QStringView GetName(E value) {
        for (const auto& [member, name] : EnumMembers<E>)
            if (member == value)
                return name;
        return {};
    }
};

} // namespace Velmora
