#pragma once

#include "base/DateTime.h"
#include "base/Decimal.h"
#include "base/Exception.h"
#include "store/SparseField.h"

#include <QByteArray>
#include <QUuid>
#include <QVersionNumber>

#include <concepts>
#include <cstring>
#include <memory>
#include <vector>

namespace Velmora {

/// What heads every record file: which kind of file it is, and the format that wrote it.
struct PersistID {
    static constexpr qint32 CurrentMajor = 1;
    static constexpr qint32 CurrentMinor = 42;

    qint32 value = 0;

    static constexpr PersistID Make(qint32 fileID, qint32 major = CurrentMajor, qint32 minor = CurrentMinor) {
        return {qint32((fileID << 24) | (major << 16) | minor)};
    }

    constexpr qint32 FileID() const { return (value & 0x7F000000) >> 24; }

    constexpr qint32 MajorVersion() const { return (value & 0xFF0000) >> 16; }

    constexpr qint32 MinorVersion() const { return value & 0xFFFF; }

    /// Whether code that writes `code` can read a file that holds this.
    constexpr bool IsReadableBy(PersistID code) const {
        return FileID() == code.FileID() && MajorVersion() <= code.MajorVersion();
    }

    friend bool operator==(PersistID, PersistID) = default;
};

/// A record's bytes make no sense.
class RecordException : public Exception {
public:
    using Exception::Exception;
};

/// Writes values as records store them: little-endian, without padding, texts as UTF-8.
class BinaryWriter {
public:
    void WriteBool(bool value) { WriteRaw<quint8>(value ? 1 : 0); }

    void WriteByte(quint8 value) { WriteRaw(value); }

    void WriteInt16(qint16 value) { WriteRaw(value); }

    void WriteUInt16(quint16 value) { WriteRaw(value); }

    void WriteInt32(qint32 value) { WriteRaw(value); }

    void WriteUInt32(quint32 value) { WriteRaw(value); }

    void WriteInt64(qint64 value) { WriteRaw(value); }

    void WriteUInt64(quint64 value) { WriteRaw(value); }

    void WriteFloat(float value) { WriteRaw(value); }

    void WriteDouble(double value) { WriteRaw(value); }

    /// An enumeration as the 32-bit number behind it.
    template <typename E>
        requires std::is_enum_v<E>
    void WriteEnum(E value) {
        WriteInt32(qint32(value));
    }

    /// In as few bytes as the number needs, seven bits in each.
    void WriteVarInt(quint32 value);
    void WriteDecimal(const Decimal& value);
    void WriteString(QStringView value);
    void WriteVersion(const QVersionNumber& value);
    void WriteGuid(const QUuid& value);

    void WriteDateTime(const DateTime& value) { WriteInt64(value.ToBinary()); }

    /// The day alone, in four bytes.
    void WriteDate(const DateTime& value);
    void WriteNullableDateTime(const std::optional<DateTime>& value);

    /// An empty array reads back as an absent one; both are written alike.
    void WriteBytes(const QByteArray& value);

    /// Bytes as they are, without a length.
    void WriteRawBytes(QByteArrayView bytes) { buffer_.append(bytes.data(), bytes.size()); }

    void Reserve(qsizetype bytes) { buffer_.reserve(bytes); }

    qsizetype Position() const { return buffer_.size(); }

    /// Puts a length where it was left open before.
    void PatchInt32(qsizetype position, qint32 value) { std::memcpy(buffer_.data() + position, &value, sizeof value); }

    const QByteArray& Bytes() const { return buffer_; }

    QByteArray TakeBytes() { return std::exchange(buffer_, {}); }

private:
    template <typename T>
    void WriteRaw(T value) {
        static_assert(Q_BYTE_ORDER == Q_LITTLE_ENDIAN);
        buffer_.append(reinterpret_cast<const char*>(&value), sizeof value);
    }

    QByteArray buffer_;
};

/// What is shared while a file is read. One serves one thread, and the file's bytes must outlive it.
class ReadContext {
public:
    /// Lets texts that repeat from record to record share one copy.
    const SparseField<QString>& GetSharedText(QByteArrayView utf8);

    /// Whether a damaged record had to be passed over.
    bool damaged = false;

private:
    QHash<QByteArrayView, SparseField<QString>> sharedTexts_;
};

/// Reads what BinaryWriter wrote. Whatever would run past its end throws RecordException, so a reader is safe on any
/// bytes; a count from a file is checked with ReadCount before anything is reserved for it.
class BinaryReader {
public:
    /// The bytes must outlive the reader.
    BinaryReader(QByteArrayView bytes, PersistID stored, ReadContext* context = nullptr)
        : bytes_(bytes), storedFormat_(stored), context_(context) {}

    /// The head of the file that the bytes come from.
    PersistID StoredFormat() const { return storedFormat_; }

    /// The format version that wrote the bytes: read only the fields it knew.
    qint32 MinorVersion() const { return storedFormat_.MinorVersion(); }

    bool ReadBool() { return ReadRaw<quint8>() != 0; }

    quint8 ReadByte() { return ReadRaw<quint8>(); }

    qint16 ReadInt16() { return ReadRaw<qint16>(); }

    quint16 ReadUInt16() { return ReadRaw<quint16>(); }

    qint32 ReadInt32() { return ReadRaw<qint32>(); }

    quint32 ReadUInt32() { return ReadRaw<quint32>(); }

    qint64 ReadInt64() { return ReadRaw<qint64>(); }

    quint64 ReadUInt64() { return ReadRaw<quint64>(); }

    float ReadFloat() { return ReadRaw<float>(); }

    double ReadDouble() { return ReadRaw<double>(); }

    quint32 ReadVarInt();
    Decimal ReadDecimal();

    QString ReadString();

    /// For texts that many records have in common: country, collection, artist …
    QString ReadSharedString() { return *ReadSparseString(); }

    /// ReadSharedString for texts that take no more room than a pointer.
    SparseField<QString> ReadSparseString();

    QVersionNumber ReadVersion();
    QUuid ReadGuid();

    DateTime ReadDateTime() { return DateTime::FromBinary(ReadInt64()); }

    DateTime ReadDate();
    std::optional<DateTime> ReadNullableDateTime();
    QByteArray ReadBytes();

    /// A 32-bit count of items that take at least so many bytes each.
    qint32 ReadCount(qsizetype minItemSize);

    qsizetype Position() const { return position_; }

    qsizetype BytesLeft() const { return bytes_.size() - position_; }

    /// The next bytes, without a copy.
    QByteArrayView ReadRawBytes(qsizetype count) {
        if (count < 0 || count > BytesLeft())
            ThrowPastEnd(count);
        const QByteArrayView taken(bytes_.data() + position_, count);
        position_ += count;
        return taken;
    }

    /// A reader of the next bytes alone, which this one passes over.
    BinaryReader MakeSubReader(qsizetype count) { return {ReadRawBytes(count), storedFormat_, context_}; }

    void SetContext(ReadContext* context) { context_ = context; }

    /// Notes that a damaged record was passed over.
    void MarkDamaged() {
        if (context_)
            context_->damaged = true;
    }

private:
    [[noreturn]] void ThrowPastEnd(qsizetype count) const;

    template <typename T>
    T ReadRaw() {
        T value;
        std::memcpy(&value, ReadRawBytes(sizeof value).data(), sizeof value);
        return value;
    }

    QByteArrayView ReadUtf8() { return ReadRawBytes(ReadVarInt()); }

    QByteArrayView bytes_;
    qsizetype position_ = 0;
    PersistID storedFormat_;
    ReadContext* context_;
};

/// The base of every record: a plain struct that knows its own bytes.
///
///     struct Point : PersistableObject {
///         qint32 x = 0;
///         qint32 y = 0;
///
///         void PersistData(BinaryWriter& to) const;
///         bool UnpersistData(BinaryReader& from); // false: not usable, drop it
///         bool operator==(const Point&) const = default;
///     };
struct PersistableObject {
    /// What a newer version of the program wrote behind the fields that this one knows. It is written back as it is.
    SparseField<QByteArray> UnreadTail = {};

    /// The tail is no content: it never makes two records differ.
    friend bool operator==(const PersistableObject&, const PersistableObject&) { return true; }
};

template <typename R>
concept Persistable = std::derived_from<R, PersistableObject>
                      && requires(R record, const R& stored, BinaryReader& from, BinaryWriter& to) {
                             { record.UnpersistData(from) } -> std::same_as<bool>;
                             stored.PersistData(to);
                         };

/// Writes a record behind its length.
template <Persistable R>
void Persist(BinaryWriter& to, const R& record) {
    const auto start = to.Position();
    to.WriteInt32(0);
    record.PersistData(to);
    to.WriteRawBytes(*record.UnreadTail);
    to.PatchInt32(start, qint32(to.Position() - start - 4));
}

/// Reads a record and leaves the reader behind its frame. False when the record says that it is not usable. Damaged
/// bytes throw RecordException; where the frame itself is whole, the reader stands behind it nevertheless.
template <Persistable R>
bool Unpersist(BinaryReader& from, R& record) {
    const qint32 length = from.ReadInt32();
    if (length == -1)
        return record.UnpersistData(from);
    auto inner = from.MakeSubReader(length);
    const bool usable = record.UnpersistData(inner);
    record.UnreadTail = inner.ReadRawBytes(inner.BytesLeft()).toByteArray();
    return usable;
}

/// Writes a list: its count, then each record.
template <typename Range>
void PersistCollection(BinaryWriter& to, const Range& records) {
    to.WriteInt32(qint32(std::size(records)));
    for (const auto& record : records)
        Persist(to, record);
}

namespace Detail {

/// Reports what was lost of a list. Any thread.
void ReportDamagedRecord(PersistID stored, qint32 count, qint32 index, const std::exception_ptr& failure);
void ReportRefusedRecords(const char* type, qint32 refused);

} // namespace Detail

/// Reads so many records and hands each usable one to `add`. A damaged one is reported and passed over. Returns how
/// many said that they are not usable. `firstIndex` and `listSize` tell of the list that they are a part of.
template <Persistable R, typename Add>
qint32 UnpersistRecords(BinaryReader& from, qint32 count, qint32 firstIndex, qint32 listSize, Add add) {
    qint32 refused = 0;
    for (qint32 i = 0; i < count; ++i) {
        auto inner = from.MakeSubReader(from.ReadCount(1));
        R record;
        bool usable = false;
        try {
            usable = record.UnpersistData(inner);
            if (inner.BytesLeft() > 0)
                record.UnreadTail = inner.ReadRawBytes(inner.BytesLeft()).toByteArray();
        } catch (const std::exception&) {
            from.MarkDamaged();
            Detail::ReportDamagedRecord(from.StoredFormat(), listSize, firstIndex + i, std::current_exception());
            continue;
        }
        if (usable)
            add(std::move(record));
        else
            ++refused;
    }
    return refused;
}

/// Reads a list: its count, then each record. Where the list itself makes no sense, RecordException is thrown.
template <Persistable R, typename Add>
void UnpersistCollection(BinaryReader& from, Add add) {
    const qint32 count = from.ReadCount(4);
    if (const qint32 refused = UnpersistRecords<R>(from, count, 0, count, std::move(add)))
        Detail::ReportRefusedRecords(typeid(R).name(), refused);
}

template <Persistable R>
std::vector<R> UnpersistList(BinaryReader& from) {
    std::vector<R> records;
    UnpersistCollection<R>(from, [&](R&& record) { records.push_back(std::move(record)); });
    return records;
}

} // namespace Velmora
