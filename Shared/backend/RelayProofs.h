#pragma once

#include <QByteArray>
#include <QString>

/// The protocol between the program and the sign-in relay, a part of our backend: paths, headers and proofs. A proof
/// shows that a message really comes from the program or from the relay. The simulated relay of the tests uses this
/// header file, too.
namespace Velmora::Relay {

/// These paths are relative to our backend's address.
inline constexpr QStringView KnockPath = u"knock";
inline constexpr QStringView PagePath = u"signin/page";
inline constexpr QStringView TokenPath = u"signin/token";
inline constexpr QStringView RenewPath = u"signin/renew";

/// The headers of a request that RelayClient::Knock sends. The answer has only one of them, ProofHeader.
inline constexpr char RunHeader[] = "Relay-Run";
inline constexpr char NonceHeader[] = "Relay-Nonce";
inline constexpr char ProofHeader[] = "Relay-Proof";
inline constexpr char InstallHeader[] = "Relay-Install";
inline constexpr char AccountHeader[] = "Relay-Account";

/// The properties of the user's computer (see ComputerInfo). Every request has this header, because the relay needs
/// these properties to compute the proofs.
inline constexpr char ComputerInfoHeader[] = "Relay-Machine";

/// The values of VL_Knock::Seq. They stand for the steps of a sign-in: get the address of the web page, get the token,
/// and renew the token.
inline constexpr int PageKnock = 100, TokenKnock = 200, RenewKnock = 250;

/// Properties of the user's computer. `runtimeVersion` is the version of Qt.
struct ComputerInfo {
    QString platform, osVersion, processorCount, runtimeVersion;

    static ComputerInfo Current();
    static ComputerInfo FromHttpHeader(const QByteArray& header);
    QByteArray ToHttpHeader() const;
};

/// Two digests. `request` proves to the relay that a request comes from the program, and `answer` proves to the program
/// that the answer comes from the relay.
struct Proofs {
    QString request, answer;
};

/// These functions compute the proofs for encrypted messages, one function for each step of a sign-in. `requestTimeMs`
/// is the time since the program's start, which the request contains, too.
Proofs ComputeAuthenticityProofsForSignInPage(const ComputerInfo& computer, const QString& state, qint32 requestTimeMs);
Proofs ComputeAuthenticityProofsForTokenRequest(const ComputerInfo& computer, const QString& runID,
                                                const QString& userName, qint32 requestTimeMs);
Proofs ComputeAuthenticityProofsForTokenRenewal(const ComputerInfo& computer, qint32 requestTimeMs);

/// Computes the proofs for an unencrypted request and for its answer. Each of the two messages has its proof in the
/// header ProofHeader. `seq` is the step of the sign-in, for example PageKnock.
Proofs ComputeAuthenticityProofsForUnencryptedRequest(int seq, const ComputerInfo& computer, const QString& runID,
                                                      const QString& state, const QString& userName,
                                                      const QString& nonce);

} // namespace Velmora::Relay
