#pragma once
#include <QByteArray>
#include <QString>
#include <optional>

/// Passwords, secrets in files, and the encrypted field of the e-invoice. Nothing here logs or shows a value.
namespace secret {
/// One-way and salted: "scrypt$15$8$1$salt$hash". Takes about a tenth of a second, on purpose.
QString hashPassword(const QString &password);
/// False for a text that hashPassword() didn't make.
bool passwordMatches(const QString &password, const QString &hash);
/// Whether a stored text is a hash; a password in clear from imported data is not.
bool isHash(const QString &stored);

/// The installation's key of 32 bytes. Made when there is none, readable by its owner only.
/// Throws std::runtime_error when it can't be read or written.
QByteArray keyFile(const QString &path);
/// Encrypts the text for storing under `name`. A sealed value that is moved to another name doesn't open.
QString seal(const QByteArray &key, const QString &name, const QString &text);
/// Decrypts what seal() made. Nothing when the key or the name differs, or the sealed text was changed.
std::optional<QString> open(const QByteArray &key, const QString &name, const QString &sealed);

/// AES-128-CBC in Base64, as the QR code of the e-invoice carries it. Key and initialisation vector have 16
/// bytes each, else the result is empty.
QByteArray aes128(const QByteArray &text, const QByteArray &key, const QByteArray &start);
}
