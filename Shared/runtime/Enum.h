#pragma once

#include <QStringView>

#include <algorithm>
#include <array>
#include <initializer_list>
#include <type_traits>
#include <utility>

namespace Velmora {

/// The members of an enumeration with their names. Specialise it beside each enumeration that is stored or received:
///
///     template <> inline constexpr auto EnumMembers<Colour> = EnumTable<Colour>({{Colour::Red, u"Red"}, …});
template <typename E>
inline constexpr auto EnumMembers = nullptr;

template <typename E, size_t N>
constexpr std::array<std::pair<E, QStringView>, N> EnumTable(const std::pair<E, QStringView> (&members)[N]) {
    return std::to_array(members);
}

/// `IsOneOf(status, {AssetStatus::New, AssetStatus::Ready})`
template <typename E>
    requires std::is_enum_v<E>
constexpr bool IsOneOf(E value, std::initializer_list<E> values) {
    return std::ranges::find(values, value) != values.end();
}

/// Turns stored numbers and received names into members, and never into a value that the enumeration lacks.
template <typename E>
struct Enum {
    static constexpr E CastOrDefault(qint64 value, E fallback) {
        for (const auto& [member, name] : EnumMembers<E>)
            if (qint64(member) == value)
                return member;
        return fallback;
    }

    /// By name, whatever its case, or by a number as text.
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
