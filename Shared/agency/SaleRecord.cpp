#include "agency/Sale.h"
#include "catalogue/Asset.h"

#include <QRandomGenerator>

#include <atomic>

namespace Velmora {

namespace {

/// Reads an enumeration value, or returns the default value if the number is unknown. Uses a table, because a million
/// sales have six such values each, and searching the members every time would be too slow.
template <typename E>
E ReadByteEnum(BinaryReader& from) {
    static constexpr auto Known = [] {
        std::array<bool, 256> known = {};
        for (const auto& [member, name] : EnumMembers<E>)
            known[size_t(member)] = true;
        return known;
    }();
    const quint8 value = from.ReadByte();
    return Known[value] ? E(value) : E();
}

qint64 CombineHalves(qint32 low, qint32 high) {
    return qint64(quint64(quint32(high)) << 32 | quint32(low));
}

} // namespace

QUuid SaleFields::NewID() {
    static const quint64 runID = QRandomGenerator::system()->generate64();
    // Each thread reserves a block of numbers, so that the threads don't wait for each other at the counter. Keep the
    // blocks small, so that all numbers are close to each other. IDs whose numbers are far apart often collide in a
    // QHash.
    constexpr quint64 BlockSize = 1024;
    static std::atomic<quint64> reservedCount = 0;
    thread_local quint64 next = 0;
    if (next % BlockSize == 0)
        next = reservedCount.fetch_add(BlockSize);
    const quint64 number = ++next;
    const auto byte = [](int i) { return quint8(runID >> (8 * i)); };
    return QUuid(quint32(number), quint16(number >> 32), quint16(number >> 48), byte(0), byte(1), byte(2), byte(3),
                 byte(4), byte(5), byte(6), byte(7));
}

void SaleFields::PersistData(BinaryWriter& to) const {
    to.WriteByte(quint8(Type));
    to.WriteGuid(StatementID);
    to.WriteDate(SalesDate);
    // In older versions of the program, amounts had only 32 bits. So only the lower halves are written here, and the
    // upper halves at the end.
    to.WriteInt32(qint32(GrossRoyalty.Units()));
    to.WriteString(InvoiceNumber);
    to.WriteByte(quint8(Collection));
    to.WriteBool(Exclusive);
    to.WriteByte(quint8(Region));
    to.WriteByte(quint8(ProductType));
    to.WriteString(*Agent);
    to.WriteInt64(Asset::MasterIDAsNumber(AssetMasterID));
    to.WriteString(*RightsUsage);
    to.WriteString(*RightsTerritoryDuration);
    to.WriteByte(quint8(Site));
    to.WriteInt32(qint32(LicenseFee.Units()));
    to.WriteUInt16(RoyaltyRate);
    to.WriteInt16(Territory);
    to.WriteByte(quint8(AssetType));
    to.WriteInt32(qint32(GrossRoyalty.Units() >> 32));
    to.WriteInt32(qint32(LicenseFee.Units() >> 32));
    to.WriteString(AssetMasterID);
}

bool SaleFields::UnpersistData(BinaryReader& from) {
    Type = ReadByteEnum<SaleType>(from);
    StatementID = from.ReadGuid();
    SalesDate = from.ReadDate();
    const qint32 gross = from.ReadInt32();
    InvoiceNumber = from.ReadString();
    Collection = ReadByteEnum<SaleCollection>(from);
    Exclusive = from.ReadBool();
    Region = ReadByteEnum<SaleRegion>(from);
    ProductType = ReadByteEnum<SaleProductType>(from);
    Agent = from.ReadSparseString();
    const qint64 masterNumber = from.ReadInt64();
    RightsUsage = from.ReadSparseString();
    RightsTerritoryDuration = from.ReadSparseString();
    Site = ReadByteEnum<SaleSite>(from);
    const qint32 fee = from.ReadInt32();
    RoyaltyRate = from.ReadUInt16();
    Territory = from.ReadInt16();
    AssetType = ReadByteEnum<Velmora::AssetType>(from);
    if (from.MinorVersion() >= 17) {
        GrossRoyalty = Money::FromUnits(CombineHalves(gross, from.ReadInt32()));
        LicenseFee = Money::FromUnits(CombineHalves(fee, from.ReadInt32()));
    } else {
        GrossRoyalty = Money::FromUnits(gross);
        LicenseFee = Money::FromUnits(fee);
    }
    if (from.MinorVersion() >= 23)
        AssetMasterID = from.ReadSharedString();
    else if (masterNumber != -1)
        AssetMasterID = QString::number(masterNumber);
    return true;
}

} // namespace Velmora
