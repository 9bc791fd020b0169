/*
 * Declares a host that a window can inherit to get simple answers to the questions of the touch
 * classes, while the display calls remain for the window to override. Its dialogs and records use
 * the desk, shop and sale of the base class, and it adds no state of its own.
 */
#pragma once
#include "touch/host.h"

/// Answers the calls that need a small window or a record, each as plainly as it can be done.
class PlainHost : public touch::Host {
public:
    using Host::Host;

    void changeCurrentLine() override;
    void actOnCurrentLine() override { changeCurrentLine(); }

    std::optional<touch::SizeAndFlavours> chooseSizeAndFlavours(const touch::MenuGoods &goods,
                                                                bool flavoursOfKind) override;
    std::optional<touch::Chosen> chooseSetItems(const touch::MenuGoods &goods) override;
    int askSetItemQuantity(int present) override;
    std::optional<touch::Chosen> chooseFlavours(const Row &item) override;

    bool chooseAddOn(touch::AddOn &addOn) override;
    void chooseCompanions(const QString &boughtName, Rows &companions) override;
    QString choosePairing(const Rows &pairings) override;

    bool chooseProcess(touch::Process &process, bool) override;
    // Asks for people with the same number window, starting at 1.
    int askPeople() override { return askSetItemQuantity(1); }
    QString taxWord() const override { return "應稅"; }
    bool lend(const QString &goods, const QString &) override;
    bool takeBack(const QString &goods, const QString &, const QString &) override;

    // Accepts the user of the session without asking, so the result is never empty.
    std::optional<touch::Staff> checkStaff(bool) override { return touch::Staff{shop.session.user, {}}; }
    std::optional<Rows> splitTable(const Row &table) override;

private:
    // Shared by lend and takeBack, which differ only in the values they write.
    void recordLoan(const QString &goods, const touch::Keys &loan);
};
