/*
 * Assigns one-byte numbers and names to the coded values of a sale. Each enum is followed by its
 * EnumMembers table, and the two must be changed together. SaleFields::PersistData writes the bare
 * number, while UnpersistData accepts only numbers that have a row in the table and turns the
 * others into 0. A number that is in use must therefore keep its meaning, or catalogues saved
 * earlier would load with different values.
 */
#pragma once

#include "runtime/Enum.h"

namespace Velmora {

// The values that a royalty statement contains for each sale. The catalogue stores their numbers, each in one byte.
// Imports recognise the names below in a statement, in upper or lower case, and SaleTexts contains a few other
// spellings. Lists show most of these names, without translating them.

enum class SaleType : quint8 { Regular = 0 };

template <>
inline constexpr auto EnumMembers<SaleType> = EnumTable<SaleType>({{SaleType::Regular, u"Regular"}});

// 0 has to stay the neutral value, because ReadByteEnum returns it for a number without a row in
// the table. A stored 7, for example, loads as Unknown and not as one of the two regions.
enum class SaleRegion : quint8 { Unknown = 0, US = 1, NonUS = 2 };

template <>
inline constexpr auto EnumMembers<SaleRegion> = EnumTable<SaleRegion>({
    {SaleRegion::Unknown, u""},
    {SaleRegion::US, u"US"},
    {SaleRegion::NonUS, u"Non-US"},
});

// SaleAggregate keeps separate counts and royalties for five of these sites, but not for Unknown
// and Other. A new site needs its own fields there if it is to have its own totals.
enum class SaleSite : quint8 {
    Unknown = 0,
    Lumbre = 1,
    Quarrin = 2,
    Vornhall = 3,
    PartnerPortal = 4,
    Ostrova = 5,
    Other = 6,
};

template <>
inline constexpr auto EnumMembers<SaleSite> = EnumTable<SaleSite>({
    {SaleSite::Unknown, u""},
    {SaleSite::Lumbre, u"Lumbre"},
    {SaleSite::Quarrin, u"Quarrin"},
    {SaleSite::Vornhall, u"Vornhall"},
    {SaleSite::PartnerPortal, u"Partner Portal"},
    {SaleSite::Ostrova, u"Ostrova"},
    {SaleSite::Other, u"Other"},
});

enum class SaleCollection : quint8 {
    // Also the result for a stored number without a row below. None is different: it is written
    // and read back as 17.
    Unknown = 0,
    Lumbre = 1,
    TalliskPlus = 2,
    LumbreUnlimited = 3,
    BriselDrawings = 4,
    TalliskPlusMotion = 5,
    TalliskMotion = 6,
    Altamar = 7,
    Birchwater = 8,
    Calloway = 9,
    Daybreak = 10,
    Aurelis = 11,
    Brightfield = 12,
    CobaltLane = 13,
    Driftwood = 14,
    EmberStudio = 15,
    Fernhill = 16,
    /// The statement names no collection for the sale.
    None = 17,
    Glasshouse = 18,
    HarbourLight = 19,
    Inkwell = 20,
    Juniper = 21,
    Kestrel = 22,
    LanternRow = 23,
    Meridian = 24,
    Northlight = 25,
    OpenRoad = 26,
    Papercut = 27,
    QuarryHill = 28,
    Riverbed = 29,
    Saltmarsh = 30,
    // The numbers run from 0 to 31 without a gap, so the next collection gets 32. None has to keep
    // its 17 in the middle of the list, because sales are already stored with it.
    Tideline = 31,
};

// The spelling matters beyond the lists: a renamed row also changes which texts an import
// recognises. The stored number stays the same, so sales already in the catalogue show the new
// name.
template <>
inline constexpr auto EnumMembers<SaleCollection> = EnumTable<SaleCollection>({
    {SaleCollection::Unknown, u"?"},
    {SaleCollection::Lumbre, u"Lumbre"},
    {SaleCollection::TalliskPlus, u"TalliskPlus"},
    {SaleCollection::LumbreUnlimited, u"Lumbre Unlimited"},
    {SaleCollection::BriselDrawings, u"Brisel Drawings"},
    {SaleCollection::TalliskPlusMotion, u"TalliskPlus Motion"},
    {SaleCollection::TalliskMotion, u"Tallisk Motion"},
    {SaleCollection::Altamar, u"Altamar"},
    {SaleCollection::Birchwater, u"Birchwater"},
    {SaleCollection::Calloway, u"Calloway"},
    {SaleCollection::Daybreak, u"Daybreak"},
    {SaleCollection::Aurelis, u"Aurelis"},
    {SaleCollection::Brightfield, u"Brightfield"},
    {SaleCollection::CobaltLane, u"Cobalt Lane"},
    {SaleCollection::Driftwood, u"Driftwood"},
    {SaleCollection::EmberStudio, u"Ember Studio"},
    {SaleCollection::Fernhill, u"Fernhill"},
    {SaleCollection::None, u""},
    {SaleCollection::Glasshouse, u"Glasshouse"},
    {SaleCollection::HarbourLight, u"Harbour Light"},
    {SaleCollection::Inkwell, u"Inkwell"},
    {SaleCollection::Juniper, u"Juniper"},
    {SaleCollection::Kestrel, u"Kestrel"},
    {SaleCollection::LanternRow, u"Lantern Row"},
    {SaleCollection::Meridian, u"Meridian"},
    {SaleCollection::Northlight, u"Northlight"},
    {SaleCollection::OpenRoad, u"Open Road"},
    {SaleCollection::Papercut, u"Papercut"},
    {SaleCollection::QuarryHill, u"Quarry Hill"},
    {SaleCollection::Riverbed, u"Riverbed"},
    {SaleCollection::Saltmarsh, u"Saltmarsh"},
    {SaleCollection::Tideline, u"Tideline"},
});

/// The kind of licence that a customer has bought. Some values stand for other payments, such as refunds.
enum class SaleProductType : quint8 {
    // The numbers have gaps. A byte from a gap, such as 8 or 38, has no row in the table and loads
    // as Unknown.
    Unknown = 0,
    Credits = 1,
    Subscription = 2,
    Premium = 3,
    PremiumByMonth = 4,
    ExtendedLicence = 5,
    CustomLicence = 6,
    SingleLicence = 7,
    // The Credits values aren't one range: the general one is 1, the others run from 9 to 37. The
    // subscriptions are split in the same way, into 2 and 40 to 80. A comparison with limits would
    // miss the general values, so name the members instead.
    CreditsWeb = 9,
    CreditsExtraSmall = 10,
    CreditsSmall = 15,
    CreditsMedium = 20,
    CreditsLarge = 25,
    CreditsExtraLarge = 30,
    CreditsFullSize = 35,
    CreditsVector = 37,
    SubscriptionDaily = 40,
    SubscriptionWeekly = 45,
    SubscriptionMonthly = 50,
    SubscriptionYearly = 55,
    SubscriptionTeam = 60,
    SubscriptionBusiness = 65,
    SubscriptionEnterprise = 70,
    SubscriptionVideo = 75,
    SubscriptionTrial = 80,
    VideoWeb = 85,
    VideoSD = 86,
    VideoHD = 87,
    Video4K = 88,
    Video8K = 89,
    PartnerSale = 95,
    DACSPayment = 96,
    /// The statement names no product type for the sale.
    None = 97,
    Adjustment = 98,
    Refund = 99,
    PrintProduct = 100,
    Assignment = 101,
    CopyrightClaim = 102,
    Broadcast = 103,
    Education = 104,
    CompLicence = 105,
    // The largest number so far. Up to 255 fits, both into quint8 and into the 256 flags that
    // ReadByteEnum indexes with the byte.
    Bonus = 106,
};

// A member without a row here would be lost silently. If Bonus had none, PersistData would still
// write 106, but ReadByteEnum would find flag 106 unset and return Unknown, and the next save
// would store 0.
template <>
inline constexpr auto EnumMembers<SaleProductType> = EnumTable<SaleProductType>({
    {SaleProductType::Unknown, u"?"},
    {SaleProductType::Credits, u"Credits"},
    {SaleProductType::Subscription, u"Subscription"},
    {SaleProductType::Premium, u"Premium"},
    {SaleProductType::PremiumByMonth, u"Premium by Month"},
    {SaleProductType::ExtendedLicence, u"Extended Licence"},
    {SaleProductType::CustomLicence, u"Custom Licence"},
    {SaleProductType::SingleLicence, u"Single Licence"},
    {SaleProductType::CreditsWeb, u"Credits Web"},
    {SaleProductType::CreditsExtraSmall, u"Credits Extra Small"},
    {SaleProductType::CreditsSmall, u"Credits Small"},
    {SaleProductType::CreditsMedium, u"Credits Medium"},
    {SaleProductType::CreditsLarge, u"Credits Large"},
    {SaleProductType::CreditsExtraLarge, u"Credits Extra Large"},
    {SaleProductType::CreditsFullSize, u"Credits Full Size"},
    {SaleProductType::CreditsVector, u"Credits Vector"},
    {SaleProductType::SubscriptionDaily, u"Subscription Daily"},
    {SaleProductType::SubscriptionWeekly, u"Subscription Weekly"},
    {SaleProductType::SubscriptionMonthly, u"Subscription Monthly"},
    {SaleProductType::SubscriptionYearly, u"Subscription Yearly"},
    {SaleProductType::SubscriptionTeam, u"Subscription Team"},
    {SaleProductType::SubscriptionBusiness, u"Subscription Business"},
    {SaleProductType::SubscriptionEnterprise, u"Subscription Enterprise"},
    {SaleProductType::SubscriptionVideo, u"Subscription Video"},
    {SaleProductType::SubscriptionTrial, u"Subscription Trial"},
    {SaleProductType::VideoWeb, u"Video Web"},
    {SaleProductType::VideoSD, u"Video SD"},
    {SaleProductType::VideoHD, u"Video HD"},
    {SaleProductType::Video4K, u"Video 4K"},
    {SaleProductType::Video8K, u"Video 8K"},
    {SaleProductType::PartnerSale, u"Partner Sale"},
    {SaleProductType::DACSPayment, u"DACS Payment"},
    {SaleProductType::None, u"–"},
    {SaleProductType::Adjustment, u"Adjustment"},
    {SaleProductType::Refund, u"Refund"},
    {SaleProductType::PrintProduct, u"Print Product"},
    {SaleProductType::Assignment, u"Assignment"},
    {SaleProductType::CopyrightClaim, u"Copyright Claim"},
    {SaleProductType::Broadcast, u"Broadcast"},
    {SaleProductType::Education, u"Education"},
    {SaleProductType::CompLicence, u"Comp Licence"},
    {SaleProductType::Bonus, u"Bonus"},
});

} // namespace Velmora
