#pragma once

#include <QByteArray>
#include <QString>

/// What the program and the sign-in relay of the product's backend agree on: where the steps go, and how each side
/// shows the other that it is meant. The stand-in uses the same.
namespace Velmora::Relay {

/// Relative to the backend's address.
inline constexpr QStringView KnockPath = u"knock";
inline constexpr QStringView PagePath = u"signin/page";
inline constexpr QStringView TokenPath = u"signin/token";
inline constexpr QStringView RenewPath = u"signin/renew";

/// Of a knock. Its answer has a ProofHeader too.
inline constexpr char RunHeader[] = "Relay-Run";
inline constexpr char NonceHeader[] = "Relay-Nonce";
inline constexpr char ProofHeader[] = "Relay-Proof";
inline constexpr char InstallHeader[] = "Relay-Install";
inline constexpr char AccountHeader[] = "Relay-Account";

/// Of every request: the relay could make no proof without knowing the Machine.
inline constexpr char MachineHeader[] = "Relay-Machine";

/// The `Seq` of a knock.
inline constexpr int PageKnock = 100, TokenKnock = 200, RenewKnock = 250;

struct Machine {
    QString platform, osVersion, processorCount, runtimeVersion;

    static Machine Current();
    static Machine FromHeader(const QByteArray& header);
    QByteArray ToHeader() const;
};

/// The `F15` of a step's request, and that of its answer.
struct Proofs {
    QString request, answer;
};

Proofs ComputePageProofs(const Machine& machine, const QString& state, qint32 ticks);
Proofs ComputeTokenProofs(const Machine& machine, const QString& runID, const QString& userName, qint32 ticks);
Proofs ComputeRenewProofs(const Machine& machine, qint32 ticks);

/// The ProofHeader of a knock, and that of its answer.
Proofs ComputeKnockProofs(int seq, const Machine& machine, const QString& runID, const QString& state,
                          const QString& userName, const QString& nonce);

} // namespace Velmora::Relay
