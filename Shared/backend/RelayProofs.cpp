#include "backend/RelayProofs.h"

#include "runtime/Env.h"

#include <QCryptographicHash>
#include <QThread>
#include <QUrl>

namespace Velmora::Relay {

namespace {

QString JoinValues(const QStringList& values, QStringView suffix = {}) {
    return values.join(u'|') + suffix.toString();
}

QString ComputeDigest(const QString& text) {
    return QString::fromLatin1(QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha256).toBase64());
}

} // namespace

Machine Machine::Current() {
    return {Env::Current().PlatformName, Env::Current().OsVersion, QString::number(QThread::idealThreadCount()),
            QString::fromLatin1(qVersion())};
}

Machine Machine::FromHeader(const QByteArray& header) {
    const auto value = [values = header.split('|')](int index) {
        return QUrl::fromPercentEncoding(values.value(index));
    };
    return {value(0), value(1), value(2), value(3)};
}

QByteArray Machine::ToHeader() const {
    QByteArrayList values;
    for (const QString& value : {platform, osVersion, processorCount, runtimeVersion})
        values += QUrl::toPercentEncoding(value);
    return values.join('|');
}

Proofs ComputeAuthenticityProofsForSignInPage(const Machine& machine, const QString& state, qint32 ticks) {
    const QString request = JoinValues({machine.platform, machine.processorCount});
    return {ComputeDigest(request + QString::number(request.size())),
            ComputeDigest(JoinValues({QString::number(ticks), state}, PagePath))};
}

Proofs ComputeAuthenticityProofsForTokenRequest(const Machine& machine, const QString& runID, const QString& userName,
                                                qint32 ticks) {
    return {ComputeDigest(JoinValues({machine.runtimeVersion, runID}, TokenPath)),
            ComputeDigest(JoinValues({userName, QString::number(ticks), machine.osVersion}, TokenPath))};
}

Proofs ComputeAuthenticityProofsForTokenRenewal(const Machine& machine, qint32 ticks) {
    const QString request = JoinValues({machine.processorCount, machine.osVersion, machine.runtimeVersion}, RenewPath);
    const QByteArray answer = JoinValues({machine.platform, QString::number(ticks)}, RenewPath).toUtf8();
    return {ComputeDigest(RenewPath.toString() + request),
            QString::fromLatin1(QCryptographicHash::hash(answer, QCryptographicHash::Md5).toHex('-').toUpper())};
}

Proofs ComputeAuthenticityProofsForUnencryptedRequest(int seq, const Machine& machine, const QString& runID,
                                                      const QString& state, const QString& userName,
                                                      const QString& nonce) {
    const auto proofs = [](const QStringList& challenge, const QStringList& answer) {
        return Proofs{ComputeDigest(JoinValues(challenge, KnockPath)), ComputeDigest(JoinValues(answer, KnockPath))};
    };
    if (seq == PageKnock)
        return proofs({machine.platform, machine.processorCount}, {state, nonce});
    if (seq == TokenKnock)
        return proofs({machine.runtimeVersion, runID}, {userName, nonce, machine.osVersion});
    return proofs({nonce, machine.runtimeVersion}, {machine.platform});
}

} // namespace Velmora::Relay
