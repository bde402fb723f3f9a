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

ComputerInfo ComputerInfo::Current() {
    return {Env::Current().PlatformName, Env::Current().OsVersion, QString::number(QThread::idealThreadCount()),
            QString::fromLatin1(qVersion())};
}

ComputerInfo ComputerInfo::FromHttpHeader(const QByteArray& header) {
    const auto value = [values = header.split('|')](int index) {
        return QUrl::fromPercentEncoding(values.value(index));
    };
    return {value(0), value(1), value(2), value(3)};
}

QByteArray ComputerInfo::ToHttpHeader() const {
    QByteArrayList values;
    for (const QString& value : {platform, osVersion, processorCount, runtimeVersion})
        values += QUrl::toPercentEncoding(value);
    return values.join('|');
}

Proofs ComputeAuthenticityProofsForSignInPage(const ComputerInfo& computer, const QString& state,
                                              qint32 requestTimeMs) {
    const QString request = JoinValues({computer.platform, computer.processorCount});
    return {ComputeDigest(request + QString::number(request.size())),
            ComputeDigest(JoinValues({QString::number(requestTimeMs), state}, PagePath))};
}

Proofs ComputeAuthenticityProofsForTokenRequest(const ComputerInfo& computer, const QString& runID,
                                                const QString& userName, qint32 requestTimeMs) {
    return {ComputeDigest(JoinValues({computer.runtimeVersion, runID}, TokenPath)),
            ComputeDigest(JoinValues({userName, QString::number(requestTimeMs), computer.osVersion}, TokenPath))};
}

Proofs ComputeAuthenticityProofsForTokenRenewal(const ComputerInfo& computer, qint32 requestTimeMs) {
    const QString request =
        JoinValues({computer.processorCount, computer.osVersion, computer.runtimeVersion}, RenewPath);
    const QByteArray answer = JoinValues({computer.platform, QString::number(requestTimeMs)}, RenewPath).toUtf8();
    return {ComputeDigest(RenewPath.toString() + request),
            QString::fromLatin1(QCryptographicHash::hash(answer, QCryptographicHash::Md5).toHex('-').toUpper())};
}

Proofs ComputeAuthenticityProofsForUnencryptedRequest(int seq, const ComputerInfo& computer, const QString& runID,
                                                      const QString& state, const QString& userName,
                                                      const QString& nonce) {
    const auto proofs = [](const QStringList& challenge, const QStringList& answer) {
        return Proofs{ComputeDigest(JoinValues(challenge, KnockPath)), ComputeDigest(JoinValues(answer, KnockPath))};
    };
    if (seq == PageKnock)
        return proofs({computer.platform, computer.processorCount}, {state, nonce});
    if (seq == TokenKnock)
        return proofs({computer.runtimeVersion, runID}, {userName, nonce, computer.osVersion});
    return proofs({nonce, computer.runtimeVersion}, {computer.platform});
}

} // namespace Velmora::Relay
