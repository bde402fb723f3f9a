#pragma once

#include "base/DateTime.h"
#include "base/Decimal.h"
#include "base/Exception.h"

#include <QByteArray>
#include <QUuid>
#include <nlohmann/json.hpp>

#include <algorithm>
#include <concepts>
#include <optional>
#include <vector>

namespace Velmora {

/// The text is no valid JSON, or a value in it has the wrong type. The message says where: "items[2].id".
class JsonException : public Exception {
public:
    using Exception::Exception;
};

/// Any JSON value, for members without a fixed type.
using JsonValue = nlohmann::ordered_json;

/// A date that is read without its time zone. Converting it to this computer's time zone could make it the day before
/// or after.
struct DateWithoutZone : DateTime {};

/// A map that keeps its entries in their order. It searches them one by one, so use it only for a few entries.
template <class T>
struct OrderedMap : std::vector<std::pair<QString, T>> {
    using key_type = QString;
    using mapped_type = T;
    using std::vector<std::pair<QString, T>>::vector;

    /// Returns the value of a key. A missing key is added at the end.
    T& operator[](const QString& key) {
        const auto found = std::ranges::find(*this, key, &std::pair<QString, T>::first);
        return found != this->end() ? found->second : this->emplace_back(key, T()).second;
    }

    /// Returns the value of a key, or an empty value if the key is missing.
    T value(const QString& key) const {
        const auto found = std::ranges::find(*this, key, &std::pair<QString, T>::first);
        return found != this->end() ? found->second : T();
    }
};

namespace Detail {

/// The path of the value that is being read, for error messages. Each part is on the stack and points to the outer one.
/// So it costs nothing unless an error occurs.
struct JsonPath {
    const JsonPath* outer = nullptr;
    const char* name = nullptr;
    size_t index = 0;
};

[[noreturn]] void ThrowJsonError(const JsonPath& path, const char* expected, const JsonValue& found);
JsonValue ParseJson(QByteArrayView text);

QString ReadText(const JsonValue& from, const JsonPath& path, const char* expected = "a text");
DateTime ReadDateTime(const JsonValue& from, const JsonPath& path, bool asWritten = false);
Decimal ReadDecimal(const JsonValue& from, const JsonPath& path);
QUuid ReadUuid(const JsonValue& from, const JsonPath& path);

std::string ToJsonText(const QString& value);
std::string ToJsonText(const DateTime& value);
std::string ToJsonText(const QUuid& value);

/// Helps JsonRecord to check whether a type has a Fields function.
struct AnyVisitor {
    template <class T>
    AnyVisitor& operator()(const char* name, T& value);
};

template <class T>
concept JsonRecord = requires(T record, AnyVisitor& visitor) { record.Fields(visitor); };

template <class T>
constexpr bool IsOptional = false;

template <class T>
constexpr bool IsOptional<std::optional<T>> = true;

template <class T>
concept JsonMap = requires { typename T::mapped_type; } && std::same_as<typename T::key_type, QString>;

template <class T>
concept JsonList = requires(T list) {
    list.begin();
    list.size();
    typename T::value_type;
} && !std::same_as<T, QString> && !std::same_as<T, QByteArray> && !JsonMap<T>;

template <class T>
void ReadJson(const JsonValue& from, T& to, const JsonPath& path);

class JsonReader {
public:
    JsonReader(const JsonValue& from, const JsonPath& path) : from_(from), path_(path) {}

    template <class T>
    JsonReader& operator()(const char* name, T& value) {
        if (const auto found = from_.find(name); found != from_.end())
            ReadJson(*found, value, {&path_, name});
        return *this;
    }

private:
    const JsonValue& from_;
    const JsonPath& path_;
};

template <class T>
void ReadJson(const JsonValue& from, T& to, const JsonPath& path) {
    if (std::is_arithmetic_v<T> && from.is_null())
        return;
    if constexpr (std::same_as<T, JsonValue>) {
        to = from;
    } else if constexpr (IsOptional<T>) {
        if (from.is_null())
            to.reset();
        else
            ReadJson(from, to.emplace(), path);
    } else if constexpr (std::same_as<T, bool>) {
        if (!from.is_boolean())
            ThrowJsonError(path, "true or false", from);
        to = from.get<bool>();
    } else if constexpr (std::integral<T>) {
        const bool fits = from.is_number_unsigned()  ? std::in_range<T>(from.get<quint64>())
                          : from.is_number_integer() ? std::in_range<T>(from.get<qint64>())
                                                     : false;
        if (!fits)
            ThrowJsonError(path, "a whole number in range", from);
        to = from.get<T>();
    } else if constexpr (std::floating_point<T>) {
        if (!from.is_number())
            ThrowJsonError(path, "a number", from);
        to = from.get<T>();
    } else if constexpr (std::same_as<T, Decimal>) {
        to = ReadDecimal(from, path);
    } else if constexpr (std::same_as<T, DateTime>) {
        to = ReadDateTime(from, path);
    } else if constexpr (std::same_as<T, DateWithoutZone>) {
        to = {ReadDateTime(from, path, true)};
    } else if constexpr (std::same_as<T, QUuid>) {
        to = ReadUuid(from, path);
    } else if (from.is_null()) {
        to = {};
    } else if constexpr (std::same_as<T, QString>) {
        to = ReadText(from, path);
    } else if constexpr (JsonMap<T>) {
        if (!from.is_object())
            ThrowJsonError(path, "an object", from);
        to = {};
        for (const auto& [key, value] : from.items())
            ReadJson(value, to[QString::fromStdString(key)], {&path, key.c_str()});
    } else if constexpr (JsonList<T>) {
        if (!from.is_array())
            ThrowJsonError(path, "a list", from);
        to = {};
        for (size_t i = 0; i < from.size(); ++i) {
            typename T::value_type item = {};
            ReadJson(from[i], item, {&path, nullptr, i});
            to.push_back(std::move(item));
        }
    } else {
        static_assert(JsonRecord<T>, "This type has no JSON form: give it a Fields function");
        if (!from.is_object())
            ThrowJsonError(path, "an object", from);
        JsonReader reader(from, path);
        to.Fields(reader);
    }
}

template <class T>
JsonValue WriteJson(const T& value, bool withNulls);

class JsonWriter {
public:
    explicit JsonWriter(bool withNulls) : withNulls_(withNulls) {}

    template <class T>
    JsonWriter& operator()(const char* name, const T& value) {
        auto written = WriteJson(value, withNulls_);
        if (withNulls_ || !written.is_null())
            // All names are different, so append the member directly. operator[] would first search for its name.
            object_.get_ref<JsonValue::object_t&>().emplace_back(name, std::move(written));
        return *this;
    }

    JsonValue TakeObject() { return std::move(object_); }

private:
    bool withNulls_;
    JsonValue object_ = JsonValue::object();
};

template <class T>
JsonValue WriteJson(const T& value, bool withNulls) {
    if constexpr (IsOptional<T>) {
        return value ? WriteJson(*value, withNulls) : JsonValue();
    } else if constexpr (std::is_arithmetic_v<T> || std::same_as<T, JsonValue>) {
        return value;
    } else if constexpr (std::same_as<T, Decimal>) {
        return value.ToDouble();
    } else if constexpr (requires { ToJsonText(value); }) {
        return ToJsonText(value);
    } else if constexpr (JsonMap<T>) {
        auto object = JsonValue::object();
        auto& members = object.template get_ref<JsonValue::object_t&>();
        for (auto entry = value.begin(); entry != value.end(); ++entry) {
            if constexpr (requires { entry.key(); })
                members.emplace_back(entry.key().toStdString(), WriteJson(entry.value(), withNulls));
            else
                members.emplace_back(entry->first.toStdString(), WriteJson(entry->second, withNulls));
        }
        return object;
    } else if constexpr (JsonList<T>) {
        auto array = JsonValue::array();
        for (const auto& item : value)
            array.push_back(WriteJson(item, withNulls));
        return array;
    } else {
        static_assert(JsonRecord<T>, "This type has no JSON form: give it a Fields function");
        JsonWriter writer(withNulls);
        // Fields isn't const because it is also used for reading. The writer changes nothing.
        const_cast<T&>(value).Fields(writer);
        return writer.TakeObject();
    }
}

QByteArray DumpJson(const JsonValue& value);

} // namespace Detail

/// Converts structs to JSON and back. A struct lists its members in a Fields function:
///
///     struct KRT_Token {
///         QString access_token;
///         std::optional<int> expires_in;
///
///         template <class V>
///         void Fields(V& v) {
///             v("access_token", access_token)("expires_in", expires_in);
///         }
///     };
///
///     const auto token = Json::Read<KRT_Token>(answer.body);
///
/// Members may be numbers, bools, texts, DateTime, Decimal, QUuid, other such structs, lists of all these, and maps
/// with QString keys. A member that may be missing is a std::optional. This includes texts: an empty QString is written
/// as "".
class Json {
public:
    /// Whether an empty std::optional is left out or written as null.
    enum class Nulls { Omit, Keep };

    template <class T>
    static QByteArray Write(const T& value, Nulls nulls = Nulls::Omit) {
        return Detail::DumpJson(Detail::WriteJson(value, nulls == Nulls::Keep));
    }

    template <class T>
    static JsonValue ToValue(const T& value) {
        return Detail::WriteJson(value, false);
    }

    /// Reads a struct from a JSON text. Unknown members are ignored. Missing members keep their default value, and so
    /// do numbers and bools that are null. Names must match exactly, including upper and lower case. Throws
    /// JsonException if a value has the wrong type, for example if a number is in quotes.
    template <class T>
    static T Read(QByteArrayView text) {
        T value = {};
        Detail::ReadJson(Detail::ParseJson(text), value, {});
        return value;
    }
};

} // namespace Velmora
