#pragma once

#include "agency/Money.h"
#include "agency/SaleEnums.h"
#include "agency/Statement.h"
#include "catalogue/AssetEnums.h"
#include "catalogue/Country.h"

namespace Velmora {

class Asset;

/// One line of a royalty statement. A catalogue may have millions of them, so this struct must stay small.
struct SaleFields : PersistableObject {
    /// Not stored: the program creates new IDs each time it loads the records.
    QUuid ID = NewID();
    QUuid StatementID = {};
    /// Only the day is stored, not the time.
    DateTime SalesDate = {};
    Money GrossRoyalty = {};
    Money LicenseFee = {};
    QString InvoiceNumber = {};
    /// The agency's ID of the sold asset, as the statement has it. Usually, call Sale::AssetMasterID instead. It
    /// returns one common ID for all payments of DACS, a collecting society, because they aren't for a single asset.
    QString AssetMasterID = {};
    SparseField<QString> Agent = {};
    SparseField<QString> RightsUsage = {};
    SparseField<QString> RightsTerritoryDuration = {};
    /// The number of a country or US state (see Refs::GetCountryAndState). -1 if it isn't known.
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

    /// True for a payment from DACS, a collecting society. Such a payment isn't for a single asset, so all these
    /// payments are counted under one common master ID.
    bool IsDACS() const { return ProductType == SaleProductType::DACSPayment && Site == SaleSite::PartnerPortal; }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);
    bool operator==(const SaleFields&) const = default;

    /// Returns an ID that is unique while the program runs. Random IDs for a million sales would take longer than
    /// reading the sales.
    static QUuid NewID();
};

/// One licence that the agency has sold for one of the user's assets, as listed in a royalty statement.
class Sale : public Record<SaleFields> {
public:
    using Record::Record;

    static const QString DACSMasterID;

    QUuid ID() const { return Data().ID; }

    /// Returns the statement that lists the sale. Null if it was deleted.
    std::shared_ptr<Velmora::Statement> Statement() const;

    /// Returns the type of the statement, or Regular if there is no statement.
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

    /// Returns the asset that was sold. Null if it isn't in the catalogue.
    std::shared_ptr<Velmora::Asset> Asset() const;

    /// Returns the type of the sold asset. If it isn't in the catalogue, returns the type that the statement contains.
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

    /// Returns the rate as a fraction: 0.15 means 15 %.
    Decimal RoyaltyRate() const { return Decimal(Data().RoyaltyRate) / 10'000; }

    void SetRoyaltyRate(const Decimal& rate) {
        Change([&](SaleFields& f) { f.RoyaltyRate = ToStoredRoyaltyRate(rate); });
    }

    /// Converts a fraction to the unit of SaleFields::RoyaltyRate. If the value is too large or negative, returns the
    /// nearest possible one and reports this to the backend. Can be called on any thread.
    static quint16 ToStoredRoyaltyRate(const Decimal& rate);

    // Where the licence was sold

    Country::Place Place() const;
    void SetPlace(const Country* country, const Country* state);
    QString CountryStr() const;
    QString USStateStr() const;
    /// Returns the name of the US state, or else of the country.
    QString Territory() const;

    /// Returns the path of the asset's thumbnail in the data folder.
    QString LargeThumbFilePath() const;
    /// Returns the address of the asset's thumbnail on the agency's site.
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
    quint64 GetStatementKeyForCachedSearches() const;
    quint64 GetProductAndRegionKeyForCachedSearches() const;
};

} // namespace Velmora
