#include "framework/paper/report_layout.h"
#include "base/remark_numbers.h"
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <QSet>

namespace {
/// An object of a layout file. done() finds the names that nobody asked for: they are misspelt.
class Reader {
public:
    Reader(const QJsonValue &value, const QString &where) : m_where(where) {
        if (!value.isObject()) fail("這裡要有一個 { } 物件");
        m_object = value.toObject();
    }
    bool has(const char *key) const { return m_object.contains(QLatin1String(key)); }
    QJsonValue value(const char *key) {
        m_known.insert(key);
        return m_object.value(QLatin1String(key));
    }
    double number(const char *key, double otherwise = 0) {
        const QJsonValue found = value(key);
        if (!found.isUndefined() && !found.isDouble()) fail(QString("\"%1\" 要是數字").arg(key));
        return found.toDouble(otherwise);
    }
    QString text(const char *key, const QString &otherwise = {}) {
        const QJsonValue found = value(key);
        return found.isDouble() ? QString::number(found.toDouble()) : found.toString(otherwise);
    }
    bool on(const char *key) { return value(key).toBool(); }
    template<class Each>
    void list(const char *key, Each each) {
        const QJsonArray all = value(key).toArray();
        for (int i = 0; i < all.size(); ++i) {
            Reader one(all[i], QString("%1 %2 第 %3 項").arg(m_where, key).arg(i + 1).trimmed());
            each(one);
            one.done();
        }
    }
    template<class Each>
    void object(const char *key, Each each) {
        if (!has(key)) return;
        Reader one(value(key), (m_where + ' ' + key).trimmed());
        each(one);
        one.done();
    }
    void done() const {
        for (const QString &key : m_object.keys())
            if (!m_known.contains(key)) fail(QString("不認得的名稱 \"%1\"").arg(key));
    }
    [[noreturn]] void fail(const QString &problem) const {
        throw LayoutError(m_where.isEmpty() ? problem : m_where + "：" + problem);
    }

private:
    QString m_where;
    QJsonObject m_object;
    QSet<QString> m_known;
};

template<class T>
T choice(Reader &from, const char *key, const std::map<QString, T> &choices, T otherwise) {
    const QString name = from.text(key);
    if (name.isEmpty()) return otherwise;
    const auto found = choices.find(name);
    if (found == choices.end()) from.fail(QString("\"%1\" 不能是 \"%2\"").arg(key, name));
    return found->second;
}

Qt::Alignment align(Reader &from, Qt::Alignment otherwise) {
    return choice<Qt::Alignment>(
        from, "align", {{"left", Qt::AlignLeft}, {"center", Qt::AlignHCenter}, {"right", Qt::AlignRight}},
        otherwise);
}

ReportItem readItem(Reader &from) {
    ReportItem item;
    item.place = {from.number("x"), from.number("y"), from.number("width"), from.number("height")};
    item.text = ReportText(from.text("text"));
    item.text.optional = from.on("optional");
    if (from.on("line")) item.kind = ReportItem::Line;
    if (from.on("box")) item.kind = ReportItem::Box;
    if (from.has("picture")) {
        item.kind = ReportItem::Picture;
        item.text = ReportText(from.text("picture"));
    }
    if (from.has("code")) {
        item.kind = ReportItem::Barcode;
        item.code = choice<Code::Kind>(from, "code",
                                       {{"auto", Code::Auto},
                                        {"ean", Code::Ean},
                                        {"code39", Code::Code39},
                                        {"code128", Code::Code128},
                                        {"qr", Code::Qr}},
                                       Code::Auto);
        item.version = int(from.number("version"));
        item.big5 = from.on("big5");
    }
    item.size = from.number("size");
    item.bold = from.on("bold");
    const QString where = from.text("where").toLower();
    item.whereBlank = where.startsWith(u'!');
    item.where = where.sliced(item.whereBlank).toStdString();
    item.wrap = from.on("wrap");
    item.align = align(from, Qt::AlignLeft);
    return item;
}

void readBand(Reader &from, const char *key, ReportBand &band) {
    from.object(key, [&](Reader &in) {
        band.height = in.number("height");
        in.list("items", [&](Reader &item) { band.items.push_back(readItem(item)); });
    });
}

std::vector<ReportColumn> readColumns(Reader &from) {
    std::vector<ReportColumn> columns;
    from.list("columns", [&](Reader &in) {
        ReportColumn column{in.text("caption"), in.text("field"), in.number("width", 20)};
        column.decimals = in.text("decimals");
        column.align = align(in, Qt::AlignLeft);
        column.sum = in.on("sum");
        if (in.on("wrap")) column.show = ReportColumn::Wrapped;
        columns.push_back(column);
    });
    return columns;
}

void readPaper(Reader &in, ReportLayout &layout) {
    layout.paper = {in.number("width", 210), in.number("height", 297)};
    layout.resolution = int(in.number("resolution"));
    layout.tray = in.text("source");
    layout.copies = int(in.number("copies", 1));
    if (layout.copies < 1 || layout.copies > 999) in.fail("\"copies\" 是 1 至 999");
    const QJsonArray margins = in.value("margins").toArray();
    if (margins.isEmpty()) return;
    if (margins.size() != 4) in.fail("\"margins\" 是四個數字：左、上、右、下");
    layout.margins = {margins[0].toDouble(), margins[1].toDouble(), margins[2].toDouble(),
                      margins[3].toDouble()};
}
}

ReportText::ReportText(const QString &text) {
    static const QRegularExpression places("\\{([^}|]+)(?:\\|([^}]+))?\\}");
    static const std::map<QString, Part::Kind> kinds{
        {"page", Part::Page}, {"pages", Part::Pages}, {"no", Part::Number}, {"count", Part::Count}};
    qsizetype from = 0;
    const auto plain = [&](qsizetype to) {
        if (to > from) parts.push_back({Part::Plain, text.mid(from, to - from), {}, {}});
    };
    for (auto found = places.globalMatch(text); found.hasNext();) {
        const auto match = found.next();
        plain(match.capturedStart());
        from = match.capturedEnd();
        QString name = match.captured(1).trimmed().toLower();
        const auto kind = kinds.find(name);
        Part part{kind == kinds.end() ? Part::Field : kind->second, {}, {}, {}};
        if (name.startsWith("sum.")) {
            part.kind = Part::Sum;
            name = name.mid(4);
        } else if (name.startsWith("getremb.") || name.startsWith("getremn.")) {
            part.numberIn = name.startsWith("getremb.") ? getremb : getremn;
            name = name.section(u'.', 1);
        }
        part.name = name.toStdString();
        part.decimals = match.captured(2).trimmed().toLower().toStdString();
        parts.push_back(part);
    }
    plain(text.size());
}

ReportLayout ReportLayout::read(const QByteArray &json) {
    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(json, &error);
    if (error.error) {
        const int line = int(json.left(error.offset).count('\n')) + 1;
        throw LayoutError(QString("第 %1 行：%2").arg(line).arg(error.errorString()), line);
    }
    ReportLayout layout;
    layout.source = json;
    Reader in(document.object(), {});
    in.object("paper", [&](Reader &paper) { readPaper(paper, layout); });
    layout.font = in.text("font", layout.font);
    layout.size = in.number("size", layout.size);
    layout.across = qMax(1, int(in.number("across", 1)));
    layout.pitch = in.number("pitch");
    readBand(in, "title", layout.title);
    readBand(in, "pageHeader", layout.pageHeader);
    in.list("groups", [&](Reader &group) {
        ReportGroup read;
        read.by = group.text("by").toLower().toStdString();
        read.newPage = group.on("newPage");
        readBand(group, "header", read.header);
        readBand(group, "footer", read.footer);
        layout.groups.push_back(read);
    });
    readBand(in, "detail", layout.detail);
    readBand(in, "summary", layout.summary);
    readBand(in, "pageFooter", layout.pageFooter);
    const auto columns = readColumns(in);
    in.done();
    if (!columns.empty()) layout.addColumns(columns);
    return layout;
}
