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

/// The number at the beginning of each record file. It contains the kind of file and the version of its format.
struct PersistID {
    static constexpr qint32 CurrentMajor = 1;
    static constexpr qint32 CurrentMinor = 43;

    qint32 value = 0;

    static constexpr PersistID Make(qint32 fileID, qint32 major = CurrentMajor, qint32 minor = CurrentMinor) {
        return {qint32((fileID << 24) | (major << 16) | minor)};
    }

    constexpr qint32 FileID() const { return (value & 0x7F000000) >> 24; }

    constexpr qint32 MajorVersion() const { return (value & 0xFF0000) >> 16; }

    constexpr qint32 MinorVersion() const { return value & 0xFFFF; }

    /// True if a program that writes `programFormat` can read a file of this format. It can't read a newer major
    /// version.
    constexpr bool IsFileReadableByProgram(PersistID programFormat) const {
        return FileID() == programFormat.FileID() && MajorVersion() <= programFormat.MajorVersion();
    }

    friend bool operator==(PersistID, PersistID) = default;
};

/// Thrown if the bytes of a record or of its file are invalid.
class RecordException : public Exception {
public:
    using Exception::Exception;
};

/// Writes values in the format of record files: little-endian, without padding, and texts in UTF-8.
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

    /// Writes an enum value as a 32-bit number.
    template <typename E>
        requires std::is_enum_v<E>
    void WriteEnum(E value) {
        WriteInt32(qint32(value));
    }

    /// Writes a number with seven bits in each byte, so small numbers need only one byte.
    void WriteVarInt(quint32 value);
    void WriteDecimal(const Decimal& value);
    void WriteString(QStringView value);
    void WriteVersion(const QVersionNumber& value);
    void WriteGuid(const QUuid& value);

    void WriteDateTime(const DateTime& value) { WriteInt64(value.ToBinary()); }

    /// Writes only the day, without the time. This needs four bytes.
    void WriteDate(const DateTime& value);
    void WriteNullableDateTime(const std::optional<DateTime>& value);

    /// Writes the length and then the bytes. A null array is written like an empty one.
    void WriteBytes(const QByteArray& value);

    /// Writes the bytes without their length.
    void WriteRawBytes(QByteArrayView bytes) { buffer_.append(bytes.data(), bytes.size()); }

    void Reserve(qsizetype bytes) { buffer_.reserve(bytes); }

    qsizetype Position() const { return buffer_.size(); }

    /// Overwrites a number that was written before. Use it for a length that is known only after the data themselves
    /// are written.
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

/// What the BinaryReaders of one file share: the texts that they have read, and whether a record was damaged. If
/// several threads read parts of the file, each thread needs a ReadContext of its own. The bytes of the file must
/// outlive it.
class ReadContext {
public:
    /// Returns the decoded text. Equal texts share one copy, because many records contain the same ones.
    const SparseField<QString>& GetSharedText(QByteArrayView utf8);

    /// True if a damaged record was skipped.
    bool damaged = false;

private:
    QHash<QByteArrayView, SparseField<QString>> sharedTexts_;
};

/// Reads values that BinaryWriter has written. Instead of reading past the end, all functions throw RecordException, so
/// damaged bytes do no harm.
class BinaryReader {
public:
    /// The bytes must outlive the reader.
    BinaryReader(QByteArrayView bytes, PersistID stored, ReadContext* context = nullptr)
        : bytes_(bytes), storedFormat_(stored), context_(context) {}

    /// Returns the format of the file that contains the bytes.
    PersistID StoredFormat() const { return storedFormat_; }

    /// Returns the minor version of the format. Read only those fields that this version already had.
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

    /// Reads a text that many records have in common, such as a country or an artist. Equal texts share one copy in
    /// memory.
    QString ReadSharedString() { return *ReadSparseString(); }

    /// Like ReadSharedString, but for a field of the type SparseField, which needs less memory if it is empty.
    SparseField<QString> ReadSparseString();

    QVersionNumber ReadVersion();
    QUuid ReadGuid();

    DateTime ReadDateTime() { return DateTime::FromBinary(ReadInt64()); }

    DateTime ReadDate();
    std::optional<DateTime> ReadNullableDateTime();
    QByteArray ReadBytes();

    /// Reads the number of items in a list. Throws RecordException if the remaining bytes are too few for so many items
    /// with at least `minItemSize` bytes each. Otherwise, a damaged number could make the program reserve far too much
    /// memory.
    qint32 ReadCount(qsizetype minItemSize);

    qsizetype Position() const { return position_; }

    qsizetype BytesLeft() const { return bytes_.size() - position_; }

    /// Returns the next bytes without copying them.
    QByteArrayView ReadRawBytes(qsizetype count) {
        if (count < 0 || count > BytesLeft())
            ThrowPastEnd(count);
        const QByteArrayView taken(bytes_.data() + position_, count);
        position_ += count;
        return taken;
    }

    /// Returns a reader for only the next `count` bytes, and skips them in this reader.
    BinaryReader MakeSubReader(qsizetype count) { return {ReadRawBytes(count), storedFormat_, context_}; }

    void SetContext(ReadContext* context) { context_ = context; }

    /// Remembers in the ReadContext that a damaged record was skipped.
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

/// The base of all records. A record is a plain struct that can write and read its fields:
///
///     struct Point : PersistableObject {
///         qint32 x = 0;
///         qint32 y = 0;
///
///         void PersistData(BinaryWriter& to) const;
///         /// Returns false if the record can't be used and must be dropped.
///         bool UnpersistData(BinaryReader& from);
///         bool operator==(const Point&) const = default;
///     };
struct PersistableObject {
    /// The bytes that a newer version of the program has written after the fields that this version knows. They are
    /// written back unchanged.
    SparseField<QByteArray> UnreadTail = {};

    /// Lets derived structs use `operator==(…) = default`, which also compares this base. Always true, because
    /// UnreadTail doesn't matter in a comparison.
    friend bool operator==(const PersistableObject&, const PersistableObject&) { return true; }
};

template <typename R>
concept Persistable = std::derived_from<R, PersistableObject>
                      && requires(R record, const R& stored, BinaryReader& from, BinaryWriter& to) {
                             { record.UnpersistData(from) } -> std::same_as<bool>;
                             stored.PersistData(to);
                         };

/// Writes the length of a record and then the record.
template <Persistable R>
void Persist(BinaryWriter& to, const R& record) {
    const auto start = to.Position();
    to.WriteInt32(0);
    record.PersistData(to);
    to.WriteRawBytes(*record.UnreadTail);
    to.PatchInt32(start, qint32(to.Position() - start - 4));
}

/// Reads a record that Persist has written. Returns false if the record is intact but unusable, for example because it
/// lacks its ID. Throws RecordException if it is damaged. If only the record itself is damaged, but not its length, the
/// next read continues after the record.
template <Persistable R>
bool Unpersist(BinaryReader& from, R& record) {
    const qint32 length = from.ReadInt32();
    // The length -1 marks a record that was written without its length.
    if (length == -1)
        return record.UnpersistData(from);
    auto inner = from.MakeSubReader(length);
    const bool usable = record.UnpersistData(inner);
    record.UnreadTail = inner.ReadRawBytes(inner.BytesLeft()).toByteArray();
    return usable;
}

/// Writes the number of records and then each record.
template <typename Range>
void PersistCollection(BinaryWriter& to, const Range& records) {
    to.WriteInt32(qint32(std::size(records)));
    for (const auto& record : records)
        Persist(to, record);
}

namespace Detail {

/// These functions report damaged or unusable records of a list to the backend. Any thread may call them.
void ReportDamagedRecord(PersistID stored, qint32 count, qint32 index, const std::exception_ptr& failure);
void ReportUnusableRecords(const char* type, qint32 refused);

} // namespace Detail

/// Reads `count` records and passes the usable ones to `add`. Damaged records are reported and skipped. Returns how
/// many others were unusable, for example because they lack their ID. The records may be only a part of a list:
/// `firstIndex` is the position of the first one in that list, and `listSize` the length of the list. Both are only for
/// the report.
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

/// Reads a list that PersistCollection has written. Throws RecordException if the list itself is damaged, and not only
/// a record.
template <Persistable R, typename Add>
void UnpersistCollection(BinaryReader& from, Add add) {
    const qint32 count = from.ReadCount(4);
    if (const qint32 refused = UnpersistRecords<R>(from, count, 0, count, std::move(add)))
        Detail::ReportUnusableRecords(typeid(R).name(), refused);
}

template <Persistable R>
std::vector<R> UnpersistList(BinaryReader& from) {
    std::vector<R> records;
    UnpersistCollection<R>(from, [&](R&& record) { records.push_back(std::move(record)); });
    return records;
}

} // namespace Velmora
