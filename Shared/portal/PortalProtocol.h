#pragma once

#include <QByteArray>
#include <QString>

#include <array>

/// The fixed texts in requests to the portal and in its answers. The program and the stand-in (the portal's replacement
/// in tests) both use them. Upper and lower case matter.
namespace Velmora::PortalProtocol {

namespace Header {
inline constexpr char ApiKey[] = "Api-Key";
inline constexpr char Authorization[] = "Authorization";
inline constexpr char BearerPrefix[] = "Bearer ";
inline constexpr char Language[] = "Accept-Language";
} // namespace Header

/// Addresses of the API, relative to its base address. A comment says which values replace %1, %2 and so on. These
/// values must be percent-encoded.
namespace Path {
/// %1: locale.
inline constexpr QStringView KeywordsLocale = u"keywords/locale/%1";
/// %1: account ID, or OwnAccount.
inline constexpr QStringView Account = u"accounts/%1";
/// %1: account ID. %2: name of an AssetAPIType.
inline constexpr QStringView FieldRestrictions = u"accounts/%1/field_restrictions/%2";
/// %1: batch type. %2: the keywords, each form-encoded, with KeywordSeparator between them.
inline constexpr QStringView KeywordLookup = u"keywords/lookup?submission_type=%1&keywords=%2";
/// %1: batch type. %2: the phrase, form-encoded.
inline constexpr QStringView KeywordSuggestions = u"keywords/suggestions?submission_type=%1&phrase=%2";

inline constexpr QStringView Batches = u"batches";
/// %1: BatchPageSize. %2: page number, starting with 1. %3: BatchFilter, or nothing.
inline constexpr QStringView BatchPage = u"batches?page_size=%1&page=%2%3";
/// %1: the user's integration ID, which the portal returns with the account's data. The answer then contains only this
/// user's batches.
inline constexpr QStringView BatchFilter = u"&integration_id=%1";
/// %1: batch ID, also in the next three addresses.
inline constexpr QStringView Batch = u"batches/%1";
inline constexpr QStringView BatchContributions = u"batches/%1/contributions";
inline constexpr QStringView BatchReviews = u"batches/%1/reviews";
inline constexpr QStringView BatchReleases = u"batches/%1/releases";

inline constexpr QStringView Contributions = u"contributions";
/// %1: batch ID. %2: contribution ID. The same for Submit.
inline constexpr QStringView Contribution = u"batches/%1/contributions/%2";
inline constexpr QStringView Submit = u"batches/%1/contributions/%2/submit";
/// %1: contribution ID. %2: storage bucket. %3: RasterSuffix for the JPEG file of an illustration, otherwise nothing.
inline constexpr QStringView Replace = u"contributions/%1/replace?upload_bucket=%2%3";
inline constexpr QStringView RasterSuffix = u"&raster_file=true";
/// %1: contribution ID. %2: part number, starting with 1. %3: SHA-256 digest of the part, in hexadecimal. %4: `true`
/// for the JPEG file of an illustration, otherwise `false`.
inline constexpr QStringView ContributionPart = u"contributions/%1/authorize?part_number=%2&sha256=%3&raster_file=%4";
/// %1: contribution ID.
inline constexpr QStringView ContributionComplete = u"contributions/%1/complete";
/// %1: contribution ID. %2: release ID.
inline constexpr QStringView ReleaseAssociation = u"contributions/%1/releases/%2";

inline constexpr QStringView Releases = u"releases";
/// %1: batch ID. %2: release ID.
inline constexpr QStringView Release = u"batches/%1/releases/%2";
/// %1: release ID. %2: part number, starting with 1. %3: SHA-256 digest of the part, in hexadecimal.
inline constexpr QStringView ReleasePart = u"releases/%1/authorize?part_number=%2&sha256=%3";
/// %1: release ID.
inline constexpr QStringView ReleaseComplete = u"releases/%1/complete";

inline constexpr QStringView ControlledValues = u"controlled_values";
/// %1: event ID.
inline constexpr QStringView Event = u"events/%1";
inline constexpr QStringView Briefs = u"briefs";
} // namespace Path

inline constexpr QStringView OwnAccount = u"me";
inline constexpr QStringView KeywordSeparator = u",";
inline constexpr int BatchPageSize = 20;

/// Texts in the portal's error messages by which callers recognise a certain error.
namespace Marker {
/// Another batch of the account already has this name.
inline constexpr QStringView BatchNameTaken = u"name_taken";
/// The portal is too busy to create a contribution. The answer has status 400, although a later attempt may succeed.
inline constexpr QStringView CreationBusy = u"try_again";
inline constexpr QStringView AlreadyAssociated = u"already_associated";
/// The contribution has already been submitted. The answer has status 422.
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

/// The types of batches: some for Lumbre, the site of the agency's second brand, the others for the agency's own site.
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

/// The portal's names for the values of BatchEventType, in the same order.
inline constexpr std::array<QStringView, 3> EventTypes = {u"news", u"entertainment", u"sport"};

/// The portal's names for the bits of AssetContentWarning, starting with the lowest bit.
inline constexpr std::array<QStringView, 5> ContentWarnings = {u"violence", u"blood", u"nudity", u"drugs",
                                                               u"disturbing"};

namespace Views {
inline constexpr QStringView Low = u"low";
inline constexpr QStringView Medium = u"medium";
inline constexpr QStringView High = u"high";
} // namespace Views

/// The collections of the agency's second brand. Only the portal's web site uses TalliskPlus, the API doesn't.
namespace Collection {
inline constexpr QStringView Brisel = u"Brisel";
inline constexpr QStringView Tallisk = u"Tallisk";
inline constexpr QStringView TalliskPlus = u"TalliskPlus";
} // namespace Collection

inline constexpr QStringView ModelRelease = u"model";
inline constexpr QStringView PropertyRelease = u"property";

/// The portal's names for the values of ReleaseGender, in the same order.
inline constexpr std::array<QStringView, 8> Genders = {
    u"male",         u"female", u"non_binary", u"transgender_man", u"transgender_woman",
    u"gender_fluid", u"other",  u"not_stated"};

namespace Restriction {
inline constexpr QStringView Hidden = u"hidden";
inline constexpr QStringView ReadOnly = u"read_only";
} // namespace Restriction

/// Addresses and texts of the portal's web site. It recognises a signed-in user by a cookie.
namespace Site {
inline constexpr QStringView LocaleCookie = u"locale";

/// Relative to the base address of the sign-in. The site redirects to this page if nobody is signed in, or if it didn't
/// accept the sign-in form.
inline constexpr QStringView SignInPage = u"sign_in";
/// Both a query parameter of the sign-in page and a field of its form. Its value is the page to open after the sign-in.
inline constexpr QStringView ReturnField = u"return_to";
inline constexpr QStringView ReturnPath = u"/";
inline constexpr QStringView SignInForm = u"sessions";
/// Two hidden fields of the sign-in page, written there as `name="…" value="…"`. The program must send their values
/// back when it signs in.
inline constexpr QStringView FirstHiddenField = u"authenticity_token";
inline constexpr QStringView SecondHiddenField = u"session";
inline constexpr QStringView UserField = u"username";
inline constexpr QStringView PasswordField = u"password";

/// If `Status` in an answer has one of these values, nobody is signed in.
inline constexpr std::array<QStringView, 2> SignedOutStatuses = {u"Unauthorized", u"SessionExpired"};

inline constexpr QStringView AuthorizedUser = u"user";
/// %1: index of the first asset, starting with 0. %2: number of assets.
inline constexpr QStringView RecentActivity = u"activity?offset=%1&count=%2";
/// %1: release ID.
inline constexpr QStringView ReleaseAssociations = u"releases/%1/associations";
/// %1: a pair `KeywordField=keyword` for each keyword, form-encoded, with `&` between the pairs.
inline constexpr QStringView Keywords = u"keywords?%1";
inline constexpr QStringView KeywordField = u"keywords[]";

/// The values of `kind` and `media` in the list of recently viewed assets.
inline constexpr QStringView Creative = u"Creative";
inline constexpr QStringView Editorial = u"Editorial";
inline constexpr QStringView Photo = u"photo";
inline constexpr QStringView Video = u"video";
} // namespace Site

} // namespace Velmora::PortalProtocol
