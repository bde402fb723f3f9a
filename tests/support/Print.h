#pragma once

#include "base/DateTime.h"
#include "base/Decimal.h"
#include "runtime/Enum.h"

#include <QDebug>
#include <QJsonArray>
#include <QJsonObject>
#include <QSize>
#include <QUuid>

#include <concepts>
#include <ostream>

/// GoogleTest uses these functions to print values in its messages. Without them, it would print their bytes.
inline void PrintTo(const QString& text, std::ostream* stream) {
    *stream << (text.isNull() ? "a null text" : '"' + text.toStdString() + '"');
}

template <typename T, typename... Types>
concept OneOf = (std::same_as<T, Types> || ...);

template <OneOf<QByteArray, QStringView, QUuid, QDate, QSize, QJsonValue, QJsonObject, QJsonArray> T>
void PrintTo(const T& value, std::ostream* stream) {
    *stream << QDebug::toString(value).toStdString();
}

namespace Velmora {

inline void PrintTo(const DateTime& time, std::ostream* stream) {
    constexpr const char* Kinds[] = {"", " UTC", " local"};
    *stream << time.ToQDateTime().toString(u"yyyy-MM-dd hh:mm:ss.zzz").toStdString() << Kinds[int(time.GetKind())];
}

inline void PrintTo(const Decimal& number, std::ostream* stream) {
    *stream << number.ToString().toStdString();
}

/// Prints the value's name too, if the type has a table of names.
template <typename E>
    requires std::is_enum_v<E>
void PrintTo(const E& value, std::ostream* stream) {
    if constexpr (!std::is_null_pointer_v<std::remove_cv_t<decltype(EnumMembers<E>)>>)
        *stream << Enum<E>::GetName(value).toString().toStdString() << ' ';
    *stream << qint64(value);
}

} // namespace Velmora
