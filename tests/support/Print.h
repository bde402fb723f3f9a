#pragma once

#include "base/DateTime.h"
#include "runtime/Enum.h"

#include <QDebug>
#include <QUuid>

#include <concepts>
#include <ostream>

/// How GoogleTest tells values that it would else print as bytes.
inline void PrintTo(const QString& text, std::ostream* to) {
    *to << (text.isNull() ? "a null text" : '"' + text.toStdString() + '"');
}

template <typename T>
    requires std::same_as<T, QByteArray> || std::same_as<T, QStringView> || std::same_as<T, QUuid>
             || std::same_as<T, QDate>
void PrintTo(const T& value, std::ostream* to) {
    *to << QDebug::toString(value).toStdString();
}

namespace Velmora {

inline void PrintTo(const DateTime& time, std::ostream* to) {
    constexpr const char* Kinds[] = {"", " UTC", " local"};
    *to << time.ToQDateTime().toString(u"yyyy-MM-dd hh:mm:ss.zzz").toStdString() << Kinds[int(time.GetKind())];
}

/// By name where it has a table of names.
template <typename E>
    requires std::is_enum_v<E>
void PrintTo(const E& value, std::ostream* to) {
    if constexpr (!std::is_null_pointer_v<std::remove_cv_t<decltype(EnumMembers<E>)>>)
        *to << Enum<E>::NameOf(value).toString().toStdString() << ' ';
    *to << qint64(value);
}

} // namespace Velmora
