/*
 * Hashes passwords with scrypt and encrypts texts with AES, both through OpenSSL. A hash carries
 * its own cost numbers and salt, so passwordMatches() can repeat the calculation from the stored
 * text alone. seal() and open() share run() with aes128(); run() tells by the cipher's mode
 * whether a tag has to be added or checked. The key for seal() and open() is passed in by the
 * caller, and keyFile() can supply it. Inside, failures travel as empty results, and the public
 * functions decide whether these become an exception, an empty value or a plain no.
 */
#include "base/secret.h"
#include "base/text_error.h"
#include "base/whole_file.h"
#include <QFile>
#include <QFileInfo>
#include <QList>
#include <memory>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <stdexcept>

namespace {
constexpr int tagSize = 16, nonceSize = 12, keySize = 32;

unsigned char *bytes(QByteArray &b) { return reinterpret_cast<unsigned char *>(b.data()); }
const unsigned char *bytes(const QByteArray &b) {
    return reinterpret_cast<const unsigned char *>(b.constData());
}

QByteArray randomBytes(int count) {
    QByteArray result(count, 0);
    if (RAND_bytes(bytes(result), count) != 1) throw std::runtime_error("系統無法產生亂數");
    return result;
}

struct Cost {
    int logN = 15, r = 8, p = 1;
};

// The cost in memory is 128 * r * 2^logN bytes: with the defaults 128 * 8 * 32768 = 32 MiB, within
// the 256 MiB allowed below. An empty result means failure.
QByteArray scrypt(const QString &password, const QByteArray &salt, Cost cost) {
    const QByteArray text = password.toUtf8();
    QByteArray hash(32, 0);
    // The numbers may come from a stored text, where toInt() turns anything unreadable into 0.
    // Such costs end here, before any memory is taken for them.
    if (cost.logN < 10 || cost.logN > 20 || cost.r < 1 || cost.p < 1) return {};
    // The default memory limit is too small for this cost.
    const bool done = EVP_PBE_scrypt(text.constData(), size_t(text.size()), bytes(salt), size_t(salt.size()),
                                     uint64_t(1) << cost.logN, uint64_t(cost.r), uint64_t(cost.p),
                                     uint64_t(256) << 20, bytes(hash), size_t(hash.size())) == 1;
    return done ? hash : QByteArray();
}

enum class Way { Decrypt = 0, Encrypt = 1 };

/// One run of a cipher. With GCM, the tag that proves the text unchanged follows it.
std::optional<QByteArray> run(const EVP_CIPHER *cipher, Way way, const QByteArray &key,
                              const QByteArray &start, QByteArray text, const QByteArray &name = {}) {
    // OpenSSL gets bare pointers and reads as many bytes as the cipher wants, so a short key or
    // start value must not get past this point.
    if (key.size() != EVP_CIPHER_get_key_length(cipher) || start.size() != EVP_CIPHER_get_iv_length(cipher))
        return {};
    const bool tagged = EVP_CIPHER_get_mode(cipher) == EVP_CIPH_GCM_MODE;
    QByteArray tag(tagSize, 0);
    // The tag is the last 16 bytes of a sealed text and is no part of what gets decrypted.
    if (tagged && way == Way::Decrypt) {
        if (text.size() < tagSize) return {};
        tag = text.right(tagSize);
        text.chop(tagSize);
    }
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                                  EVP_CIPHER_CTX_free);
    EVP_CIPHER_CTX *c = context.get();
    // Padding can make the result up to one block longer than the text: with CBC, 16 bytes become
    // 32.
    QByteArray out(text.size() + EVP_MAX_BLOCK_LENGTH, 0);
    int size = 0, rest = 0;
    bool good = EVP_CipherInit_ex(c, cipher, nullptr, bytes(key), bytes(start), int(way)) == 1;
    // With no output buffer, the name goes into the tag without being encrypted or stored. The
    // same name must therefore be given again for decrypting.
    if (!name.isEmpty())
        good = good && EVP_CipherUpdate(c, nullptr, &size, bytes(name), int(name.size())) == 1;
    good = good && EVP_CipherUpdate(c, bytes(out), &size, bytes(text), int(text.size())) == 1;
    // The tag must be set before the final call, which compares it. When encrypting, it exists
    // only after that call.
    if (tagged && way == Way::Decrypt)
        good = good && EVP_CIPHER_CTX_ctrl(c, EVP_CTRL_GCM_SET_TAG, tagSize, tag.data()) == 1;
    good = good && EVP_CipherFinal_ex(c, bytes(out) + size, &rest) == 1;
    if (tagged && way == Way::Encrypt)
        good = good && EVP_CIPHER_CTX_ctrl(c, EVP_CTRL_GCM_GET_TAG, tagSize, tag.data()) == 1;
    // Text decrypted before the tag has failed is dropped here and doesn't reach the caller.
    if (!good) return {};
    out.truncate(size + rest);
    return tagged && way == Way::Encrypt ? out + tag : out;
}
}

QString secret::hashPassword(const QString &password) {
    const QByteArray salt = randomBytes(16), hash = scrypt(password, salt, {});
    if (hash.isEmpty()) throw std::runtime_error("密碼無法加密");
    // The numbers repeat the defaults of Cost and must change together with them, or new hashes
    // won't match their passwords. Older hashes keep working with the numbers they carry.
    return QString::fromLatin1("scrypt$15$8$1$" + salt.toBase64() + '$' + hash.toBase64());
}

bool secret::isHash(const QString &stored) {
    // Five separators guarantee the six parts that passwordMatches() takes by index.
    return stored.startsWith(u"scrypt$") && stored.count(u'$') == 5;
}

bool secret::passwordMatches(const QString &password, const QString &hash) {
    if (!isHash(hash)) return false;
    const QList<QByteArray> parts = hash.toLatin1().trimmed().split('$');
    const QByteArray wanted = QByteArray::fromBase64(parts[5]);
    const QByteArray given = scrypt(password, QByteArray::fromBase64(parts[4]),
                                    {parts[1].toInt(), parts[2].toInt(), parts[3].toInt()});
    // An empty hash stands for a failed calculation and must not match. The sizes are compared
    // first because CRYPTO_memcmp() reads the same length from both; its time doesn't tell where
    // they differ.
    return !given.isEmpty() && given.size() == wanted.size() &&
           CRYPTO_memcmp(given.constData(), wanted.constData(), size_t(given.size())) == 0;
}

QByteArray secret::keyFile(const QString &path) {
    const auto fail = [&](const QString &why) {
        return TextError(QString("金鑰檔 %1 無法使用:%2").arg(path, why));
    };
    if (!QFileInfo::exists(path)) {
        // Another station may make a key at the same moment. The first one renamed to `path` is the key.
        const QString draft = path + QString::fromLatin1('.' + randomBytes(8).toHex());
        WholeFile made(draft);
        // The permissions are set before the key is written, so its bytes don't lie in a file that
        // others may read.
        if (!made.open(QIODevice::WriteOnly) || !made.setPermissions(QFile::ReadOwner | QFile::WriteOwner) ||
            made.write(randomBytes(keySize)) != keySize || !made.commit())
            throw fail(made.errorString());
        // QFile::rename() doesn't replace an existing file. The station that comes second drops
        // its draft and reads the first one's key below.
        if (!QFile::rename(draft, path)) QFile::remove(draft);
    }
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) throw fail(file.errorString());
    const QByteArray key = file.readAll();
    if (key.size() != keySize) throw fail("長度不符");
    return key;
}

QString secret::seal(const QByteArray &key, const QString &name, const QString &text) {
    // GCM needs a new nonce for each text under the same key. It is stored in front: 12 bytes of
    // nonce, the encrypted text, 16 of tag. A text of 5 bytes gives 33 bytes, or 44 characters of
    // Base64.
    const QByteArray nonce = randomBytes(nonceSize);
    const auto sealed = run(EVP_aes_256_gcm(), Way::Encrypt, key, nonce, text.toUtf8(), name.toUtf8());
    if (!sealed) throw std::runtime_error("密碼無法加密");
    return QString::fromLatin1((nonce + *sealed).toBase64());
}

std::optional<QString> secret::open(const QByteArray &key, const QString &name, const QString &sealed) {
    const QByteArray data = QByteArray::fromBase64(sealed.toLatin1());
    // Data too short for a nonce or a tag fails the length tests in run() and gives nothing.
    const auto text =
        run(EVP_aes_256_gcm(), Way::Decrypt, key, data.left(nonceSize), data.mid(nonceSize), name.toUtf8());
    return text ? std::optional(QString::fromUtf8(*text)) : std::nullopt;
}

// CBC has no tag, so the result doesn't show later changes. 20 bytes are padded to 32, which gives
// 44 characters.
QByteArray secret::aes128(const QByteArray &text, const QByteArray &key, const QByteArray &start) {
    return run(EVP_aes_128_cbc(), Way::Encrypt, key, start, text).value_or(QByteArray()).toBase64();
}
