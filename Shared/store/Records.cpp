/*
 * Encodes and decodes the values of record files that are more than a raw copy of one number, and
 * reports records that can't be read. Each Write function and its Read counterpart must agree on
 * the order and width of every part, so change them together. All reads end in ReadRawBytes, which
 * checks the bounds and moves the position. Invalid bytes surface as a RecordException, which
 * UnpersistRecords catches for each record, so that the rest of the list can still be read.
 */
#include "store/Records.h"

#include "runtime/AppEvent.h"
#include "runtime/VL.h"

#include <QtEndian>

namespace Velmora {

/// Like QString::fromUtf8, but keeps a U+FEFF at the beginning. Qt would remove it as a byte-order mark, although it
/// belongs to the text here.
static QString DecodeUtf8(QByteArrayView utf8) {
    QString text = QString::fromUtf8(utf8);
    if (utf8.startsWith("\xEF\xBB\xBF"))
        text.prepend(QChar::ByteOrderMark);
    return text;
}

void BinaryWriter::WriteDecimal(const Decimal& value) {
    for (const quint32 word : value.ToWords())
        WriteUInt32(word);
}

void BinaryWriter::WriteVarInt(quint32 value) {
    // The lowest seven bits come first, and the high bit says that more bytes follow. Example: 300
    // (0x12C) becomes 0xAC, then 0x02.
    for (; value >= 0x80; value >>= 7)
        WriteByte(quint8(value | 0x80));
    WriteByte(quint8(value));
}

void BinaryWriter::WriteString(QStringView value) {
    const QByteArray utf8 = value.toUtf8();
    // The length counts UTF-8 bytes, not characters: "é" has the length 2.
    WriteVarInt(quint32(utf8.size()));
    WriteRawBytes(utf8);
}

void BinaryWriter::WriteVersion(const QVersionNumber& value) {
    // Missing segments are written as 0, so 1.2 is read back as 1.2.0.0.
    for (int i = 0; i < 4; ++i)
        WriteInt32(value.segmentAt(i));
}

void BinaryWriter::WriteGuid(const QUuid& value) {
    WriteUInt32(value.data1);
    WriteUInt16(value.data2);
    WriteUInt16(value.data3);
    WriteRawBytes(QByteArrayView(value.data4, sizeof value.data4));
}

void BinaryWriter::WriteDate(const DateTime& value) {
    const QDate date = value.Date();
    WriteUInt16(quint16(date.year()));
    WriteByte(quint8(date.month()));
    WriteByte(quint8(date.day()));
}

void BinaryWriter::WriteNullableDateTime(const std::optional<DateTime>& value) {
    // An empty DateTime stands for null, so a value that is present but empty is also read back as
    // null.
    WriteDateTime(value.value_or(DateTime()));
}

void BinaryWriter::WriteBytes(const QByteArray& value) {
    WriteInt32(qint32(value.size()));
    WriteRawBytes(value);
}

const SparseField<QString>& ReadContext::GetSharedText(QByteArrayView utf8) {
    // The key is only a view into the bytes of the file. Copy the returned text before the next
    // call, because an insertion into a QHash can move its entries.
    SparseField<QString>& text = sharedTexts_[utf8];
    if (text->isEmpty())
        text.Edit() = DecodeUtf8(utf8);
    return text;
}

void BinaryReader::ThrowPastEnd(qsizetype count) const {
    throw RecordException(
        QStringLiteral("%1 bytes asked for at %2, %3 left").arg(count).arg(position_).arg(BytesLeft()));
}

qint32 BinaryReader::ReadCount(qsizetype minItemSize) {
    const qint32 count = ReadInt32();
    // Dividing avoids the overflow that `count * minItemSize` could cause. With 100 bytes left and
    // items of at least 4 bytes, 25 is the highest count accepted.
    if (count < 0 || count > BytesLeft() / minItemSize)
        throw RecordException(QStringLiteral("A count of %1 with %2 bytes left").arg(count).arg(BytesLeft()));
    return count;
}

Decimal BinaryReader::ReadDecimal() {
    std::array<quint32, 4> words;
    for (quint32& word : words)
        word = ReadUInt32();
    return Decimal::FromWords(words);
}

quint32 BinaryReader::ReadVarInt() {
    quint32 value = 0;
    for (int shift = 0;; shift += 7) {
        // Five bytes, with shifts from 0 to 28, are enough for 32 bits. A sixth would shift by 35,
        // which is undefined for a quint32.
        if (shift > 28)
            throw RecordException(QStringLiteral("A number or a text's length makes no sense"));
        const quint8 byte = ReadByte();
        value |= quint32(byte & 0x7F) << shift;
        if (!(byte & 0x80))
            return value;
    }
}

QString BinaryReader::ReadString() {
    return DecodeUtf8(ReadUtf8());
}

SparseField<QString> BinaryReader::ReadSparseString() {
    const auto utf8 = ReadUtf8();
    if (utf8.isEmpty())
        return {};
    // Without a context, each call decodes a copy of its own.
    return context_ ? context_->GetSharedText(utf8) : DecodeUtf8(utf8);
}

QVersionNumber BinaryReader::ReadVersion() {
    QList<int> segments;
    for (int i = 0; i < 4; ++i)
        segments.append(ReadInt32());
    if (std::ranges::any_of(segments, [](int segment) { return segment < 0; }))
        throw RecordException(QStringLiteral("A version with a negative component"));
    return QVersionNumber(segments);
}

QUuid BinaryReader::ReadGuid() {
    // This checks all 16 bytes at once, so the fixed offsets below stay within bounds.
    const auto bytes = ReadRawBytes(16);
    QUuid value;
    value.data1 = qFromLittleEndian<quint32>(bytes.data());
    value.data2 = qFromLittleEndian<quint16>(bytes.data() + 4);
    value.data3 = qFromLittleEndian<quint16>(bytes.data() + 6);
    std::memcpy(value.data4, bytes.data() + 8, 8);
    return value;
}

DateTime BinaryReader::ReadDate() {
    const int year = ReadUInt16();
    const int month = ReadByte();
    const int day = ReadByte();
    return DateTime(year, month, day);
}

std::optional<DateTime> BinaryReader::ReadNullableDateTime() {
    const DateTime value = ReadDateTime();
    return value.IsEmpty() ? std::nullopt : std::optional(value);
}

QByteArray BinaryReader::ReadBytes() {
    // `toByteArray` copies the bytes, so the result may outlive the reader's data.
    return ReadRawBytes(ReadCount(1)).toByteArray();
}

void Detail::ReportDamagedRecord(PersistID stored, qint32 count, qint32 index, const std::exception_ptr& failure) {
    // The format appears as its raw number. Example: file kind 1 with format 1.43 is shown as
    // 16842795.
    VL::ReportAppEvent(AppEvent::RecordDamaged, failure,
                       QStringLiteral("File %1, %2 records, record %3").arg(stored.value).arg(count).arg(index));
}

void Detail::ReportUnusableRecords(const char* type, qint32 refused) {
    // There is no exception to pass on, because these records were refused by a return value of
    // false.
    VL::ReportAppEvent(AppEvent::RecordsRefused, nullptr,
                       QStringLiteral("%1: %2 records refused").arg(QString::fromLatin1(type)).arg(refused));
}

} // namespace Velmora
