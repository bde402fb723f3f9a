#pragma once

/// Paths, names and values in the messages of the agency's services, except the portal. The program and the simulated
/// services of the tests use them. Paths are relative to the base address of the service.
namespace Velmora::ServiceProtocol {

inline constexpr char ApiKeyHeader[] = "Api-Key";
inline constexpr char LanguageHeader[] = "Accept-Language";
inline constexpr char AuthorizationHeader[] = "Authorization";
inline constexpr char BearerPrefix[] = "Bearer ";

/// The sign-in with a user name and a password (the password grant of OAuth 2.0).
namespace Grant {
inline constexpr char TokenPath[] = "oauth2/token";
inline constexpr char ClientID[] = "client_id";
inline constexpr char ClientSecret[] = "client_secret";
inline constexpr char GrantType[] = "grant_type";
inline constexpr char UserName[] = "username";
/// This is the name of the field for the password, and also the value of GrantType.
inline constexpr char Password[] = "password";
} // namespace Grant

/// QRN, the agency's image API.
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
/// Without a sign-in, the API returns only this many pages of an artist's assets.
inline constexpr int LastPublicPage = 100;

// The names of previews in different sizes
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

// The API describes in a sentence how an asset may be used. The program converts this sentence to lower case, and then
// searches it for these words.
inline constexpr char ReleasedMarker[] = "released";
inline constexpr char NotReleasedMarker[] = "not released";
inline constexpr char EditorialMarker[] = "editorial";

/// The value of `board_relationship` for a board of another user.
inline constexpr char InvitedBoard[] = "invited";
} // namespace Images

/// Quarrin, the agency's main web site.
namespace Site {
inline constexpr char PhotoPortfolioPath[] = "portfolio/photos";
inline constexpr char VideoPortfolioPath[] = "portfolio/videos";
inline constexpr char BoardsPath[] = "api/boards/";
inline constexpr char BoardAssetsSuffix[] = "/assets";
inline constexpr char AssetsPath[] = "api/assets";
inline constexpr char VideoType[] = "video";
} // namespace Site

/// Lumbre, the web site of the agency's second brand.
namespace Lumbre {
inline constexpr char ApiPath[] = "api/";
inline constexpr char PhotoKind[] = "photo";
inline constexpr char VideoKind[] = "video";
} // namespace Lumbre

/// TRU, the agency's accounting service.
namespace Accounting {
inline constexpr char EntryPath[] = "home";
inline constexpr char SignInPath[] = "signin";
inline constexpr char ErrorPath[] = "error";
inline constexpr char PeriodsPath[] = "reports/periods";
inline constexpr char ContractsPath[] = "reports/contracts";
inline constexpr char SummaryPath[] = "reports/summary";
inline constexpr char ExportPath[] = "reports/export";
inline constexpr char ProfilePath[] = "profile";
/// The contributor's profile page contains this text if it doesn't show how many downloads there were.
inline constexpr char ProfileUnavailableMarker[] = "profile-unavailable";
} // namespace Accounting

/// WEX, an API of the agency that returns the user's account.
namespace Exchange {
inline constexpr char AccountPath[] = "account";
inline constexpr char LanguageHeader[] = "X-Locale";
inline constexpr char LanguagePrefix[] = "locale=";
} // namespace Exchange

/// CONT, the server of the agency's app for contributors.
namespace Contributor {
inline constexpr char StartPath[] = "start";
inline constexpr char BriefsPath[] = "api/briefs";
inline constexpr char BriefsByTagPath[] = "api/briefs-by-tag";
inline constexpr char BriefPath[] = "api/brief";
inline constexpr char LastRewardsUpdatePath[] = "api/last-rewards-update";
inline constexpr char MemberPath[] = "api/member";
inline constexpr char AlwaysNeeded[] = "Always needed";
} // namespace Contributor

/// Values in the agency's briefs, which are requests for certain pictures or videos. The portal sends briefs, and so do
/// two other services of the agency, called FIR and DO.
namespace Feed {
/// The path of the list of briefs on the server DO. The path on the server FIR is configured in `deployment.json`.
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
/// The title contains this word if the brief is meant for Fernick, another site of the agency.
inline constexpr char FernickMarker[] = "Fernick";
} // namespace Feed

} // namespace Velmora::ServiceProtocol
