#pragma once

#include <QByteArray>
#include <QString>

/// The protocol between the program and the sign-in relay of our backend: paths, headers and proofs. With the proofs,
/// each side shows that it is genuine. The stand-in uses this header, too.
namespace Velmora::Relay {

/// These paths are relative to our backend's address.
inline constexpr QStringView KnockPath = u"knock";
inline constexpr QStringView PagePath = u"signin/page";
inline constexpr QStringView TokenPath = u"signin/token";
inline constexpr QStringView RenewPath = u"signin/renew";

/// The headers of a knock, which is an unencrypted request (see VL_Knock). Its answer also has ProofHeader.
inline constexpr char RunHeader[] = "Relay-Run";
inline constexpr char NonceHeader[] = "Relay-Nonce";
inline constexpr char ProofHeader[] = "Relay-Proof";
inline constexpr char InstallHeader[] = "Relay-Install";
inline constexpr char AccountHeader[] = "Relay-Account";

/// This header contains the properties of the user's computer (see ComputerInfo). Every request has it, because the
/// relay needs them to compute the proofs.
inline constexpr char ComputerInfoHeader[] = "Relay-Machine";

/// The numbers of the steps of a sign-in, which VL_Knock::Seq contains: get the address of the web page, get the token,
/// and renew the token.
inline constexpr int PageKnock = 100, TokenKnock = 200, RenewKnock = 250;

/// Properties of the user's computer. `runtimeVersion` is the version of Qt.
struct ComputerInfo {
    QString platform, osVersion, processorCount, runtimeVersion;

    static ComputerInfo Current();
    static ComputerInfo FromHttpHeader(const QByteArray& header);
    QByteArray ToHttpHeader() const;
};

/// The proof that a request must contain, and the proof that its answer must contain.
struct Proofs {
    QString request, answer;
};

/// These three functions compute the proofs for the encrypted requests, one for each step of a sign-in. The encrypted
/// content contains the proofs, and also `requestTimeMs`.
Proofs ComputeAuthenticityProofsForSignInPage(const ComputerInfo& computer, const QString& state, qint32 requestTimeMs);
Proofs ComputeAuthenticityProofsForTokenRequest(const ComputerInfo& computer, const QString& runID,
                                                const QString& userName, qint32 requestTimeMs);
Proofs ComputeAuthenticityProofsForTokenRenewal(const ComputerInfo& computer, qint32 requestTimeMs);

/// Computes the proofs for a knock, which is an unencrypted request. The request and its answer contain them in
/// ProofHeader.
Proofs ComputeAuthenticityProofsForUnencryptedRequest(int seq, const ComputerInfo& computer, const QString& runID,
                                                      const QString& state, const QString& userName,
                                                      const QString& nonce);

} // namespace Velmora::Relay
