/*
 * Sends one message to many customers or suppliers. The form holds the search criteria and the
 * message; loading fills the grid from the master table, and sending works through the ticked
 * lines. The channel supplies the message fields, the contact column and the function that reaches
 * one recipient. The column sendmark carries the state: ticked means still to be sent, success
 * clears it, and what remains ticked after a run was missed.
 */
#include "customers/recipients.h"
#include "core/attempt.h"
#include "framework/forms/criteria.h"
#include "framework/forms/dialog.h"
#include "framework/forms/line_grid.h"
#include "framework/widgets/progress.h"
#include "framework/widgets/theme.h"
#include "store/sorted_read.h"
#include <QPushButton>

using namespace field;

namespace {
// Describes the table the recipients come from. Its table and column names are put into the SQL
// text as they are, so they must stay fixed literals and never come from input.
struct Master {
    const char *table, *code, *name, *picker;
    const char *codeCaption, *nameCaption, *rangeCaption;
};

// choiceOf tells the two apart by address, so pass on these objects themselves and not copies.
constexpr Master customers{"ctm", "ctmno", "ctmname", "seekctm", "客戶代號", "客戶名稱", "客戶代號 從"},
    suppliers{"sup", "supno", "supname", "seeksup", "廠商代號", "廠商名稱", "廠商代號 從"};

/// `at`: where the month or the day stands in a stored date.
Criterion birth(FormField field, int at) {
    // substr counts from 1, so in a date such as 2024-03-07 the month starts at 6 and the day at
    // 9. The number is padded to two digits to match: 3 becomes "03". A blank field adds no
    // condition.
    return {{field}, [at, name = field.column](const Row &chosen) -> Condition {
                if (chosen[name].isBlank()) return {};
                return {QString("substr(birthdate, %1, 2) = ?").arg(at),
                        {chosen[name].number().text().rightJustified(2, u'0')}};
            }};
}

Criteria choiceOf(const Master &master) {
    const Criterion codes = criterion::codes(master.rangeCaption, master.picker, master.table, master.code,
                                             master.code, {"xbeginno", "xendno"});
    const FormField place = text("地             址", "address").width(60);
    // Finds the text anywhere in the address; unlike with LIKE, a % or _ in it has no special
    // meaning.
    const auto contains = [](const Row &chosen) {
        return Condition{"instr(addressc, ?) > 0", {chosen["address"].text().trimmed()}};
    };
    if (&master == &suppliers) return {codes, {{place.span(12)}, contains}};
    return {codes,
            {{place}, contains},
            birth(number("生日月份", "month").width(2).span(3), 6),
            birth(number("日期", "day").width(2).span(3).note("(00表全部)"), 9)};
}

class RecipientsWindow : public Dialog {
public:
    RecipientsWindow(const Desk &opener, const RecipientsSpec &spec)
        : Dialog(opener, spec.name, spec.title)
        , m_channel(spec.channel)
        , m_master(spec.who == RecipientsSpec::Customers ? customers : suppliers)
        , m_choice(choiceOf(m_master)) {
        // Criteria and message share one form, so its check covers the message fields even when
        // only loading.
        std::vector<FormField> fields = m_choice;
        fields.insert(fields.end(), m_channel.message.begin(), m_channel.message.end());
        form = add(new Form(desk, std::move(fields)));
        form->setState(Editing::Changing);
        m_list = add(makeList(spec.tick), 1);

        // Every step first lets the grid finish its open edit and the form check itself, and runs
        // within attempt, which is where the refusals thrown by load and send end up.
        const auto run = [this](void (RecipientsWindow::*step)()) {
            return [this, step] {
                if (m_list->finish() && form->check()) attempt(desk.shop, [&] { (this->*step)(); });
            };
        };
        buttons->add("查詢資料(&L)", "&Load", run(&RecipientsWindow::load))->setObjectName("load");
        buttons->add("全選/全不選(&A)", "&All/none", run(&RecipientsWindow::tickAll))->setObjectName("all");
        buttons->stretch();
        buttons->addLeave("結束作業", "Close");
        QPushButton *send = buttons->addMain(m_channel.button, "Send", run(&RecipientsWindow::send));
        send->setObjectName("send");
        send->setDefault(false); // a stray Enter must not write to everybody
        send->setAutoDefault(false);
        resize(theme::px(theme::wide() ? 1400 : 1000), theme::px(730));
    }

    Form *form;

private:
    LineGrid *makeList(const char *tick) {
        auto *list = new LineGrid(
            desk,
            {.columns = {
                 {lookup(m_master.codeCaption, m_master.code, m_master.picker, m_master.table).width(10), 9},
                 {text(m_master.nameCaption, m_master.name).readOnly(), 14},
                 {text("電話", "tel1").readOnly(), 13},
                 {text("傳真", "fax1").readOnly(), 13},
                 {text("公司地址", "addressc").readOnly(), 22},
                 {text(m_channel.contactCaption, m_channel.contact).width(50), 19},
                 {check(tick, "sendmark"), 4}}});
        list->setState(Editing::Changing);
        // findChild gives null for an unknown name, so these must match the object names of the
        // grid's buttons.
        for (const char *unwanted : {"Scmdbtn1", "Scmdbtn3"}) list->findChild<QWidget *>(unwanted)->hide();
        // Completes a line when its code is typed. The record read brings a sendmark of 0, so the
        // user's tick is saved before and put back after. An unknown code leaves the line as it
        // is.
        list->filled = [this](Row &entry, const std::string &column) {
            if (column != m_master.code || entry[column].isBlank()) return;
            const Value ticked = entry["sendmark"];
            for (const Row &found : read({m_master.code + QString(" = ?"), {entry[column]}})) entry = found;
            entry.set("sendmark", ticked);
        };
        return list;
    }

    Rows read(const Condition &where) const {
        // Everyone is read unticked. The same columns serve the whole list and a single typed
        // code, so a line looks the same either way.
        return readSorted(
            desk.shop.store, {m_master.table},
            QString("SELECT %1, %2, tel1, fax1, addressc, %3, 0 AS [sendmark:count] FROM %4 "
                    "WHERE {slice} AND %5")
                .arg(m_master.code, m_master.name, m_channel.contact, m_master.table, where.sql),
            where.values, {m_master.code});
    }

    void load() {
        // The old lines are replaced before the refusal, so a search without results also empties
        // the grid.
        m_list->setLines(read(m_choice.where(form->values())));
        if (m_list->lines().empty()) throw Refusal("W無此期間資料");
    }

    void tickAll() { m_list->tickAll("sendmark"); }

    /// When a run misses some recipients, only those stay ticked, so that the next run sends nothing twice.
    void send() {
        Rows entries = m_list->lines();
        // Drops lines without a code, without a contact or without a tick, and the grid then shows
        // just those about to be tried.
        std::erase_if(entries, [this](const Row &entry) {
            return entry[m_master.code].isBlank() || contactOf(entry).isEmpty() || !entry["sendmark"].on();
        });
        m_list->setLines(entries);
        if (entries.empty()) throw Refusal("W傳送資料未建立!");
        // Prepared once for the whole run, and only when there is somebody to send to.
        const SendToOne sendTo = m_channel.prepare(desk.shop, form->values());
        QStringList problems;
        withProgress(this, QString("%1,共%2筆").arg(m_channel.sending).arg(entries.size()),
                     [&](const Going &going) {
                         // Gives true even when sendAll stopped early; how the run went is read
                         // from the ticks afterwards.
                         problems = sendAll(entries, sendTo, going);
                         return true;
                     });
        if (std::ranges::none_of(entries, [](const Row &entry) { return entry["sendmark"].on(); })) {
            desk.shop.messages.msgbox(m_channel.done);
            return;
        }
        // Recipients who were reached stay in the list, but without their tick.
        m_list->setLines(entries);
        desk.shop.messages.msgbox(whoWasMissed(entries, problems));
    }

    /// Takes the tick from whoever is reached. Gives the problem of each entry that was tried.
    QStringList sendAll(Rows &entries, const SendToOne &sendTo, const Going &going) const {
        QStringList problems;
        for (Row &entry : entries) {
            // One problem is added per entry tried, so their number is also the progress: before
            // the third of four entries it is 2 / 4, or half.
            const Waiting waiting = keepingAlive(going, double(problems.size()) / double(entries.size()));
            if (!waiting()) break;
            try {
                sendTo(contactOf(entry), waiting);
                // Cleared only after sendTo has returned, so an entry whose sending throws stays
                // ticked.
                entry.set("sendmark", false);
                problems << QString();
            } catch (const DeviceError &error) {
                problems << error.text();
                // On such a channel an error ends the run, as the next recipient would meet it
                // too; a MailRefused concerns one recipient, so the run goes on.
                if (m_channel.failsForAll && !dynamic_cast<const MailRefused *>(&error)) break;
            }
        }
        return problems;
    }

    QString whoWasMissed(const Rows &entries, const QStringList &problems) const {
        constexpr int named = 10;
        QStringList missed;
        // Problems run parallel to the entries but may be fewer. If the run ends at the third of
        // five, the fourth and fifth have none and are shown as not sent.
        for (size_t i = 0; i < entries.size(); ++i)
            if (entries[i]["sendmark"].on())
                missed << QString("%1 %2：%3")
                              .arg(entries[i][m_master.name].text(), contactOf(entries[i]),
                                   problems.value(qsizetype(i), "未傳送"));
        // The counts are complete, but only ten recipients are named: of twelve missed, ten are
        // listed and dots follow.
        return QString("W傳送有誤,請檢查!\n共%1筆,以下%2筆未送達,仍勾選於清單中:\n")
                   .arg(entries.size())
                   .arg(missed.size()) +
               missed.mid(0, named).join('\n') + (missed.size() > named ? "\n……" : "");
    }

    QString contactOf(const Row &entry) const { return entry[m_channel.contact].text().trimmed(); }

    const Channel m_channel;
    // Must stay declared before m_choice, which is built from it; members are initialised in the
    // order of declaration.
    const Master &m_master;
    const Criteria m_choice;
    LineGrid *m_list;
};
}

void addRecipientsWindow(WindowTable &windows, const RecipientsSpec &spec) {
    // The handler copies the spec because it runs long after this call has returned. Each opening
    // builds a fresh window, so no list or ticks carry over.
    windows.add(spec.name, [spec](const Desk &desk, const Values &) -> std::optional<Value> {
        RecipientsWindow window(desk, spec);
        window.ask(window.form);
        return std::nullopt;
    });
}
