/*
 * Prints invoices on the paper rolls of three printer models and asks the printer for its state.
 * roll::print chooses by the model in the settings: two models get one block of bytes through a
 * port, the TP-7688 is driven line by line through its maker's library. All of them share the head
 * with the seller's data and the filling of lines to the width of the roll. That library also
 * opens a drawer wired to the printer.
 */
#include "devices/invoice_printer.h"
#include "base/big5.h"
#include "devices/maker_library.h"

QString printable(QString text) {
    // Control characters could act as printer commands within a name or address. Each becomes one
    // blank, so the length stays the same.
    for (QChar &sign : text)
        if (sign.category() == QChar::Other_Control) sign = u' ';
    return text;
}

void makePrintable(Row &row) {
    // Only texts are written back, so that other values keep their kind.
    for (int i = 0; i < row.size(); ++i)
        if (row.at(i).kind() == Value::Kind::Text) row.set(i, printable(row.at(i).text()));
}

namespace {
enum class Model { Rpu420, Wp520, Tp7688, Unknown };

Model modelOf(const Settings &settings) {
    // Numbers above 2 all become Unknown, which refusal reports and print throws for.
    return Model(std::clamp(settings.number(Setting::inv_printer_model), 0, int(Model::Unknown)));
}

const QByteArray initialise = "\x1B@";
const QString unknownModel = QStringLiteral("發票機的機型設定有誤,請檢查");

QString filled(const QString &text) { return big5::padded(printable(text), roll::width); }

/// One line, or two for a text that is longer.
QStringList wrapped(const QString &text) {
    // Shortens by whole characters until the Big5 width fits, so a Chinese character at the edge
    // moves to the second line instead of being split.
    qsizetype size = text.size();
    while (big5::width(text.left(size)) > roll::width) --size;
    if (size == text.size()) return {filled(text)};
    return {filled(text.left(size)), filled(text.mid(size))};
}

/// Name, business number, address and telephone, or four empty lines.
QStringList head(const Settings &settings, const Row &seller) {
    QStringList lines;
    // There are four entries even when the seller isn't to be printed, because the callers reach
    // them by index.
    for (const char *field : {"titlename", "idno", "addresss", "tel1"})
        lines << (settings.on(Setting::inv_print_store_info) ? printable(seller[field].text()).trimmed()
                                                             : "");
    return lines;
}

QStringList printed(const QStringList &page) {
    QStringList lines;
    // Lines that would come out blank are left out and take no paper.
    for (const QString &line : page)
        if (!filled(line).trimmed().isEmpty()) lines << filled(line);
    return lines;
}

QByteArray forRpu420(const Settings &settings, const roll::Invoice &invoice) {
    constexpr int formLines = 25, betweenForms = 7;
    const auto feed = [](qsizetype lines) {
        // The string is in two pieces because "d" is a hexadecimal digit and would otherwise be
        // read as part of \x1B.
        return QByteArray("\x1B"
                          "d") +
               char(lines);
    };
    const auto sent = [](const QStringList &lines) {
        return big5::encode(QString(lines.join(u'\n') + u'\n'));
    };
    QByteArray bytes = initialise;
    qsizetype position = 0;
    for (const QStringList &page : invoice.pages) {
        // Four empty lines take the place of the four of the head, so the invoice begins at the
        // same height either way.
        bytes += settings.on(Setting::inv_print_store_info) ? sent(head(settings, invoice.seller)) : feed(4);
        bytes += sent(printed(page));
        position += page.size();
        // After a first page of 20 lines this feeds 25 - 20 + 7 = 12 lines.
        if (invoice.feeds) bytes += feed(formLines - position % formLines + betweenForms);
        bytes += "\x1Bo\f";
        position += betweenForms;
    }
    return bytes;
}

/// The WP520 begins a new line by itself after 24 bytes.
QByteArray forWp520(const Settings &settings, const roll::Invoice &invoice) {
    const QStringList seller = head(settings, invoice.seller);
    // No line breaks are needed, because each piece is filled to the full width. The address may
    // take two lines.
    const QString top =
        filled(seller[0]) + filled(seller[1]) + wrapped(seller[2]).join("") + filled(seller[3]);
    QByteArray bytes = initialise;
    for (const QStringList &page : invoice.pages)
        bytes += big5::encode(QString(top + printed(page).join(""))) + "\x1B\f";
    return bytes;
}

/// The port is closed again whatever the steps do.
void withOpenPort(MakerLibrary &library, int port, const std::function<void()> &steps) {
    // When opening itself fails, the steps don't run and nothing is closed.
    library.call("WPOpenPort", {port, QString("9600,N,8,1")});
    try {
        steps();
    } catch (const DeviceError &) {
        library.call("WPClosePort", {port});
        throw;
    }
    library.call("WPClosePort", {port});
}

void printOnTp7688(const Shop &shop, const roll::Invoice &invoice) {
    const int port = roll::port(shop.settings);
    const QStringList seller = head(shop.settings, invoice.seller);
    const QStringList top = wrapped(seller[0])
                            << filled(seller[1]) << wrapped(seller[2]) << filled(seller[3]);
    const auto library = shop.devices.openLibrary("Wp.Dll");
    withOpenPort(*library, port, [&] {
        for (const QStringList &page : invoice.pages) {
            for (const QString &line : top + printed(page)) library->call("P20Prn", {port, 0, 1, line});
            library->call("P20CutFom", {port, 0});
        }
    });
}
}

std::optional<QString> roll::refusal(const Shop &shop) try {
    const Model model = modelOf(shop.settings);
    if (model == Model::Unknown) return "S " + unknownModel;
    // Opened only to see whether it can be; the result is dropped. The other models need no
    // library, and nothing is tried for them.
    if (model == Model::Tp7688) shop.devices.openLibrary("Wp.Dll");
    return {};
} catch (const DeviceError &error) {
    return "W發票機 TP-7688 無法使用:" + error.text();
}

void roll::print(const Shop &shop, const Invoice &invoice) {
    const auto send = [&](const QByteArray &bytes) {
        shop.devices.openPort(port(shop.settings), {})->write(bytes);
    };
    switch (modelOf(shop.settings)) {
    case Model::Rpu420: return send(forRpu420(shop.settings, invoice));
    case Model::Wp520: return send(forWp520(shop.settings, invoice));
    case Model::Tp7688: return printOnTp7688(shop, invoice);
    case Model::Unknown: throw DeviceError(unknownModel);
    }
}

int roll::port(const Settings &settings) { return std::max(1, settings.number(Setting::inv_printer_port)); }

int roll::status(const Shop &shop, int port, bool handshake) {
    constexpr int answerTime = 500; // ms
    const auto printer = shop.devices.openPort(port, {.handshake = handshake});
    printer->write(initialise + "\x10\x04\x01");
    const QByteArray answer = printer->read(answerTime);
    // Read as unsigned, or an answer of 0x96 could come out as -106 instead of 150. 0 means that
    // there was no answer in time.
    return answer.isEmpty() ? 0 : quint8(answer[0]);
}

bool roll::isReady(const Shop &shop) try {
    constexpr int usualCode = 22;
    // With the check switched off the port isn't touched.
    if (!shop.settings.on(Setting::inv_printer_check)) return true;
    const int expected = shop.settings.number(Setting::inv_printer_check_code);
    // A code of 0 in the settings stands for the usual one, so a silent printer, whose status is
    // 0, never counts as ready.
    return status(shop, port(shop.settings), true) == (expected ? expected : usualCode);
} catch (const DeviceError &) {
    return false;
}

QString roll::libraryName(const Settings &settings) {
    return settings.on(Setting::inv_printer_two_part) && modelOf(settings) == Model::Tp7688 ? "Wp.Dll" : "";
}

bool roll::openDrawer(const Shop &shop, int port) {
    const auto library = installedLibrary(shop, "Wp.Dll");
    // A DeviceError from these calls passes on to the caller; false is kept for a missing library.
    if (library) withOpenPort(*library, port, [&] { library->call("P20Open", {port}); });
    return library != nullptr;
}
