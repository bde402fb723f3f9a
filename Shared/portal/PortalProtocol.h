#pragma once

#include <QByteArray>
#include <QString>

#include <array>

/// The words of the agency's submission portal. Each is spelled once, for reading and for writing, and compared
/// exactly. The stand-in speaks them too.
namespace Velmora::PortalProtocol {

namespace Header {
inline constexpr char ApiKey[] = "Api-Key";
inline constexpr char Authorization[] = "Authorization";
inline constexpr char BearerPrefix[] = "Bearer ";
inline constexpr char Language[] = "Accept-Language";
} // namespace Header

/// Addresses of the API, relative to its base. The values for %1, %2 … are percent-encoded.
namespace Path {
/// Locale.
inline constexpr QStringView KeywordsLocale = u"keywords/locale/%1";
/// Account ID, or OwnAccount.
inline constexpr QStringView Account = u"accounts/%1";
/// Account ID, name of an AssetAPIType.
inline constexpr QStringView FieldRestrictions = u"accounts/%1/field_restrictions/%2";
/// Batch type; the keywords, each form-encoded, with KeywordSeparator between them.
inline constexpr QStringView KeywordLookup = u"keywords/lookup?submission_type=%1&keywords=%2";
/// Batch type; the phrase, form-encoded.
inline constexpr QStringView KeywordSuggestions = u"keywords/suggestions?submission_type=%1&phrase=%2";

inline constexpr QStringView Batches = u"batches";
/// BatchPageSize; page, from 1; BatchFilter or nothing.
inline constexpr QStringView BatchPage = u"batches?page_size=%1&page=%2%3";
/// The account's integration ID.
inline constexpr QStringView BatchFilter = u"&integration_id=%1";
/// Batch ID, as in the next three.
inline constexpr QStringView Batch = u"batches/%1";
inline constexpr QStringView BatchContributions = u"batches/%1/contributions";
inline constexpr QStringView BatchReviews = u"batches/%1/reviews";
inline constexpr QStringView BatchReleases = u"batches/%1/releases";

inline constexpr QStringView Contributions = u"contributions";
/// Batch ID, contribution ID, as in the next.
inline constexpr QStringView Contribution = u"batches/%1/contributions/%2";
inline constexpr QStringView Submit = u"batches/%1/contributions/%2/submit";
/// Contribution ID; bucket; RasterSuffix or nothing.
inline constexpr QStringView Replace = u"contributions/%1/replace?upload_bucket=%2%3";
inline constexpr QStringView RasterSuffix = u"&raster_file=true";
/// Contribution ID; part, from 1; its SHA-256 in hexadecimal digits; true or false.
inline constexpr QStringView ContributionPart = u"contributions/%1/authorize?part_number=%2&sha256=%3&raster_file=%4";
/// Contribution ID.
inline constexpr QStringView ContributionComplete = u"contributions/%1/complete";
/// Contribution ID, release ID.
inline constexpr QStringView ReleaseAssociation = u"contributions/%1/releases/%2";

inline constexpr QStringView Releases = u"releases";
/// Batch ID, release ID.
inline constexpr QStringView Release = u"batches/%1/releases/%2";
/// Release ID; part, from 1; its SHA-256 in hexadecimal digits.
inline constexpr QStringView ReleasePart = u"releases/%1/authorize?part_number=%2&sha256=%3";
/// Release ID.
inline constexpr QStringView ReleaseComplete = u"releases/%1/complete";

inline constexpr QStringView ControlledValues = u"controlled_values";
/// Event ID.
inline constexpr QStringView Event = u"events/%1";
inline constexpr QStringView Briefs = u"briefs";
} // namespace Path

inline constexpr QStringView OwnAccount = u"me";
inline constexpr QStringView KeywordSeparator = u",";
inline constexpr int BatchPageSize = 20;

/// What the portal's refusals contain where the caller must tell them from others.
namespace Marker {
/// Another batch of the account has that name.
inline constexpr QStringView BatchNameTaken = u"name_taken";
/// A contribution can't be created just now. It comes with status 400, although a later attempt may succeed.
inline constexpr QStringView CreationBusy = u"try_again";
inline constexpr QStringView AlreadyAssociated = u"already_associated";
/// With status 422.
inline constexpr QStringView AlreadySubmitted = u"already_submitted";
} // namespace Marker

namespace ContributionState {
inline constexpr QStringView Submitted = u"submitted";
inline constexpr QStringView Accepted = u"accepted";
inline constexpr QStringView Queued = u"queued";
inline constexpr QStringView AwaitingReview = u"awaiting_review";
inline constexpr QStringView Revisable = u"revisable";
inline constexpr QStringView Rejected = u"rejected";
inline constexpr QStringView Published = u"published";
inline constexpr QStringView Invalid = u"invalid";
inline constexpr QStringView Resubmitted = u"resubmitted";
inline constexpr QStringView Open = u"open";
} // namespace ContributionState

namespace BatchState {
inline constexpr QStringView Open = ContributionState::Open;
inline constexpr QStringView Closed = u"closed";
} // namespace BatchState

namespace ReviewState {
inline constexpr QStringView Approved = u"approved";
inline constexpr QStringView ToRevise = u"to_revise";
inline constexpr QStringView AwaitingReview = ContributionState::AwaitingReview;
inline constexpr QStringView Rejected = ContributionState::Rejected;
} // namespace ReviewState

/// The kinds of batches. Those without a site in their name are the agency's own.
namespace SubmissionType {
inline constexpr QStringView LumbrePhoto = u"lumbre_photo";
inline constexpr QStringView Photo = u"photo";
inline constexpr QStringView LumbreVideo = u"lumbre_video";
inline constexpr QStringView Video = u"video";
inline constexpr QStringView LumbreIllustration = u"lumbre_illustration";
inline constexpr QStringView LumbreEditorial = u"lumbre_editorial";
inline constexpr QStringView Editorial = u"editorial";
inline constexpr QStringView EditorialVideo = u"editorial_video";
} // namespace SubmissionType

/// By the numbers of BatchEventType.
inline constexpr std::array<QStringView, 3> EventTypes = {u"news", u"entertainment", u"sport"};

/// By the bits of AssetContentWarning, from the lowest.
inline constexpr std::array<QStringView, 5> ContentWarnings = {u"violence", u"blood", u"nudity", u"drugs",
                                                               u"disturbing"};

namespace Views {
inline constexpr QStringView Low = u"low";
inline constexpr QStringView Medium = u"medium";
inline constexpr QStringView High = u"high";
} // namespace Views

/// The second brand's collections. Only the web site names the third.
namespace Collection {
inline constexpr QStringView Brisel = u"Brisel";
inline constexpr QStringView Tallisk = u"Tallisk";
inline constexpr QStringView TalliskPlus = u"TalliskPlus";
} // namespace Collection

inline constexpr QStringView ModelRelease = u"model";
inline constexpr QStringView PropertyRelease = u"property";

/// By the numbers of ReleaseGender.
inline constexpr std::array<QStringView, 8> Genders = {
    u"male",         u"female", u"non_binary", u"transgender_man", u"transgender_woman",
    u"gender_fluid", u"other",  u"not_stated"};

namespace Restriction {
inline constexpr QStringView Hidden = u"hidden";
inline constexpr QStringView ReadOnly = u"read_only";
} // namespace Restriction

/// The portal's web site, which knows its visitors by a cookie.
namespace Site {
inline constexpr QStringView LocaleCookie = u"locale";

/// Relative to the sign-in's base address. A visitor without a session ends here, and so does a refused form.
inline constexpr QStringView SignInPage = u"sign_in";
/// The query of the page, and the field of the form, that says where to go afterwards.
inline constexpr QStringView ReturnField = u"return_to";
inline constexpr QStringView ReturnPath = u"/";
inline constexpr QStringView SignInForm = u"sessions";
/// Hidden in the page, as `name="…" value="…"`, and sent back with the form.
inline constexpr QStringView FirstHiddenField = u"authenticity_token";
inline constexpr QStringView SecondHiddenField = u"session";
inline constexpr QStringView UserField = u"username";
inline constexpr QStringView PasswordField = u"password";

/// A `Status` that says that nobody is signed in.
inline constexpr std::array<QStringView, 2> SignedOutStatuses = {u"Unauthorized", u"SessionExpired"};

inline constexpr QStringView AuthorizedUser = u"user";
/// Index of the first, from 0; how many.
inline constexpr QStringView RecentActivity = u"activity?offset=%1&count=%2";
/// Release ID.
inline constexpr QStringView ReleaseAssociations = u"releases/%1/associations";
/// `KeywordField=keyword` for each, form-encoded.
inline constexpr QStringView Keywords = u"keywords?%1";
inline constexpr QStringView KeywordField = u"keywords[]";

/// Kinds and media of the assets in the recent activity.
inline constexpr QStringView Creative = u"Creative";
inline constexpr QStringView Editorial = u"Editorial";
inline constexpr QStringView Photo = u"photo";
inline constexpr QStringView Video = u"video";
} // namespace Site

} // namespace Velmora::PortalProtocol
