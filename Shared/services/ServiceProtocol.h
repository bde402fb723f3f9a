#pragma once

/// The fixed texts that the agency's services, all but the portal, and their clients agree on. Paths are relative to
/// the service's base address.
namespace Velmora::ServiceProtocol {

inline constexpr char ApiKeyHeader[] = "Api-Key";
inline constexpr char LanguageHeader[] = "Accept-Language";
inline constexpr char AuthorizationHeader[] = "Authorization";
inline constexpr char BearerPrefix[] = "Bearer ";

/// The password grant of OAuth 2.0, at the sign-in address.
namespace Grant {
inline constexpr char TokenPath[] = "oauth2/token";
inline constexpr char ClientID[] = "client_id";
inline constexpr char ClientSecret[] = "client_secret";
inline constexpr char GrantType[] = "grant_type";
inline constexpr char UserName[] = "username";
/// The name of the field, and the type of the grant.
inline constexpr char Password[] = "password";
} // namespace Grant

/// The public image API.
namespace Images {
inline constexpr char ImageKind[] = "images";
inline constexpr char VideoKind[] = "videos";
inline constexpr char CreativeVideoKind[] = "videos/creative";
inline constexpr char EditorialVideoKind[] = "videos/editorial";

inline constexpr char SearchPath[] = "search/";
inline constexpr char SearchByImagePath[] = "search/by-image";
inline constexpr char UploadsPath[] = "search/uploads/";
inline constexpr char ArtistsPath[] = "artists/";
inline constexpr char BoardsPath[] = "boards";

inline constexpr int PageSize = 100;
/// Later pages of an artist need a sign-in.
inline constexpr int LastPublicPage = 100;

// The names of renditions
inline constexpr char CompSize[] = "comp";
inline constexpr char VideoSize[] = "poster";
inline constexpr char Size507[] = "preview_507";
inline constexpr char Size1024[] = "preview_1024";
inline constexpr char Size2048[] = "preview_2048";
inline constexpr char ThumbSize[] = "thumb";

inline constexpr char BriselCollection[] = "MUI";
inline constexpr char TalliskCollection[] = "TAL";
inline constexpr char PhotoStyle[] = "photo";
inline constexpr char IllustrationStyle[] = "illustration";
inline constexpr char EditorialFamily[] = "editorial";
inline constexpr char CreativeFamily[] = "creative";
inline constexpr char Color[] = "color";

// What the statements about an asset's use contain, in lower case
inline constexpr char ReleasedMarker[] = "released";
inline constexpr char NotReleasedMarker[] = "not released";
inline constexpr char EditorialMarker[] = "editorial";

/// The relationship to a board of somebody else.
inline constexpr char InvitedBoard[] = "invited";
} // namespace Images

/// The agency's web site.
namespace Site {
inline constexpr char PhotoPortfolioPath[] = "portfolio/photos";
inline constexpr char VideoPortfolioPath[] = "portfolio/videos";
inline constexpr char BoardsPath[] = "api/boards/";
inline constexpr char BoardAssetsSuffix[] = "/assets";
inline constexpr char AssetsPath[] = "api/assets";
inline constexpr char VideoType[] = "video";
} // namespace Site

/// The second brand's site.
namespace Lumbre {
inline constexpr char ApiPath[] = "api/";
inline constexpr char PhotoKind[] = "photo";
inline constexpr char VideoKind[] = "video";
} // namespace Lumbre

/// The accounting service.
namespace Accounting {
inline constexpr char EntryPath[] = "home";
inline constexpr char SignInPath[] = "signin";
inline constexpr char ErrorPath[] = "error";
inline constexpr char PeriodsPath[] = "reports/periods";
inline constexpr char ContractsPath[] = "reports/contracts";
inline constexpr char SummaryPath[] = "reports/summary";
inline constexpr char ExportPath[] = "reports/export";
inline constexpr char ProfilePath[] = "profile";
/// In a profile page without figures.
inline constexpr char ProfileUnavailableMarker[] = "profile-unavailable";
} // namespace Accounting

/// The further API.
namespace Exchange {
inline constexpr char AccountPath[] = "account";
inline constexpr char LanguageHeader[] = "X-Locale";
inline constexpr char LanguagePrefix[] = "locale=";
} // namespace Exchange

/// The backend of the agency's app for contributors.
namespace Contributor {
inline constexpr char StartPath[] = "start";
inline constexpr char BriefsPath[] = "api/briefs";
inline constexpr char BriefsByTagPath[] = "api/briefs-by-tag";
inline constexpr char BriefPath[] = "api/brief";
inline constexpr char LastRewardsUpdatePath[] = "api/last-rewards-update";
inline constexpr char MemberPath[] = "api/member";
inline constexpr char AlwaysNeeded[] = "Always needed";
} // namespace Contributor

/// Creative briefs, from both feeds and from the portal.
namespace Feed {
/// Of the second feed. That of the first is a setting.
inline constexpr char ListPath[] = "briefs";

inline constexpr char Stills[] = "stills";
inline constexpr char Video[] = "video";
inline constexpr char Illustration[] = "illustration";

inline constexpr char LumbreOnlyTag[] = "lumbreOnly";
inline constexpr char QuarrinOnlyTag[] = "quarrinOnly";
inline constexpr char DesktopTag[] = "desktop";
inline constexpr char MobileTag[] = "mobile";
inline constexpr char ExclusiveQuarrinTag[] = "exclusiveQuarrin";
inline constexpr char ExclusiveLumbreTag[] = "exclusiveLumbre";
inline constexpr char NonExclusiveLumbreTag[] = "nonExclusiveLumbre";

inline constexpr char NoModels[] = "none";
inline constexpr char ModelsRequired[] = "required";
inline constexpr char ModelsOptional[] = "optional";

inline constexpr char CustomType[] = "custom";
inline constexpr char CreativeType[] = "creative";

inline constexpr char LinkBullet[] = "link";
inline constexpr char RegionsList[] = "regions";
/// In the title of a brief for another of the agency's sites.
inline constexpr char FernickMarker[] = "Fernick";
} // namespace Feed

} // namespace Velmora::ServiceProtocol
