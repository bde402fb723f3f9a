#pragma once

#include "agency/Money.h"
#include "agency/SaleEnums.h"
#include "agency/Statement.h"
#include "catalogue/AssetEnums.h"
#include "catalogue/Country.h"

namespace Velmora {

class Asset;

/// One line of a statement. There can be millions, so it is kept small.
struct SaleFields : PersistableObject {
    /// Good for this run alone: it is not stored.
    QUuid ID = NewID();
    QUuid StatementID = {};
    /// The day alone is stored.
    DateTime SalesDate = {};
    Money GrossRoyalty = {};
    Money LicenseFee = {};
    QString InvoiceNumber = {};
    /// As the statement has it; Sale::AssetMasterID knows better.
    QString AssetMasterID = {};
    SparseField<QString> Agent = {};
    SparseField<QString> RightsUsage = {};
    SparseField<QString> RightsTerritoryDuration = {};
    /// A country or a state of the US; see Refs::PlaceForUnifiedIndex.
    qint16 Territory = -1;
    /// In hundredths of a percent.
    quint16 RoyaltyRate = 0;
    SaleType Type = SaleType::Regular;
    SaleCollection Collection = SaleCollection::Unknown;
    SaleRegion Region = SaleRegion::Unknown;
    SaleProductType ProductType = SaleProductType::Unknown;
    SaleSite Site = SaleSite::Unknown;
    bool Exclusive = false;
    Velmora::AssetType AssetType = Velmora::AssetType::None;

    /// A payment from a collecting society. It belongs to no asset of its own: all of them stand under one master ID.
    bool IsDACS() const { return ProductType == SaleProductType::DACSPayment && Site == SaleSite::PartnerPortal; }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const SaleFields&) const = default;

    /// Random ones for each of a million sales would take longer than reading them.
    static QUuid NewID();
};

/// One licence of one of the user's assets, as a royalty statement tells it.
class Sale : public Record<SaleFields> {
public:
    using Record::Record;

    static const QString DACSMasterID;

    QUuid ID() const { return Data().ID; }

    /// None when it is gone.
    std::shared_ptr<Velmora::Statement> Statement() const;

    /// Of the statement; regular without one.
    Velmora::StatementType StatementType() const;
    QString TypeStr() const;

    DateTime RoyaltyMonth() const;
    QString RoyaltyMonthStr() const;
    QString ContractID() const;

    bool IsDACS() const { return Data().IsDACS(); }

    QString AssetMasterID() const { return IsDACS() ? DACSMasterID : Data().AssetMasterID; }

    const QString& Agent() const { return *Data().Agent; }

    const QString& RightsUsage() const { return *Data().RightsUsage; }

    const QString& RightsTerritoryDuration() const { return *Data().RightsTerritoryDuration; }

    /// The asset that was sold, if the catalogue has it.
    std::shared_ptr<Velmora::Asset> Asset() const;

    /// Of that asset, else as the statement has it.
    AssetType ResolvedAssetType() const;
    QString AssetTypeStr() const;
    std::optional<DateTime> UploadDate() const;

    QString CollectionStr() const { return CollectionAsStr(Data().Collection); }

    QString RegionStr() const { return RegionAsStr(Data().Region); }

    QString ProductTypeStr() const { return ProductTypeAsStr(Data().ProductType); }

    QString SiteStr() const { return SiteAsStr(Data().Site); }

    QString GrossRoyaltyStr() const;
    QString LicenseFeeStr() const;
    QString RoyaltyRateStr() const;

    /// The fraction: 0.15 is 15 %.
    Decimal RoyaltyRate() const { return Decimal(Data().RoyaltyRate) / 10'000; }

    void SetRoyaltyRate(const Decimal& rate) {
        Change([&](SaleFields& f) { f.RoyaltyRate = ToStoredRoyaltyRate(rate); });
    }

    /// A rate as the fields have it. What is too large is cut to the largest and reported. Any thread may call it.
    static quint16 ToStoredRoyaltyRate(const Decimal& rate);

    // Where it was sold.

    Country::Place Place() const;
    void SetPlace(const Country* country, const Country* state);
    QString CountryStr() const;
    QString USStateStr() const;
    /// The state, else the country.
    QString Territory() const;

    /// The asset's picture: in the cache, and on the agency's site.
    QString LargeThumbFilePath() const;
    QString PublicThumbURL() const;

    bool AllowShowTypeInList() const;
    bool AllowShowAssetTypeInList() const;
    bool PassesFilter(const FilterData& filter) const;

    void Delete();

    static QString TypeAsStr(SaleType type);
    static QString CollectionAsStr(SaleCollection collection);
    static QString RegionAsStr(SaleRegion region);
    static QString ProductTypeAsStr(SaleProductType type);
    static QString SiteAsStr(SaleSite site);

private:
    quint64 GetStatementCacheKey() const;
    quint64 GetCodesCacheKey() const;
};

} // namespace Velmora
