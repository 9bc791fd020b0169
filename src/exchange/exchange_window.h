#pragma once
#include "exchange/transfer.h"
#include "framework/widgets/desk.h"

/// One of the four directions in which data travel, as the description of its window.
struct ExchangeSpec {
    QString name, title;
    QString verb;    ///< 上傳 or 下載: its buttons, messages and log entries are made with it
    Setting enabled; ///< while it is off the window says so and doesn't open
    QString module;  ///< the page of the advanced settings that has this switch
    std::unique_ptr<Transfer> (*begin)(const Shop &);
    std::vector<int> kinds; ///< in the order in which a run takes them
    /// With the head office a run is logged step by step and ends with a message. With another installation
    /// the ranges of customers, goods and suppliers begin open.
    bool headOffice = false;
    /// How many days before the last run are proposed again for documents: they may have been corrected
    /// since, or another shop sent them late.
    int daysAgain = 1;
    /// What stands above the progress bar.
    std::function<QString(const DataKind &, const QString &key)> status;
    bool adjustable = true;
    bool writesToShop = false; ///< this one or another: so it needs the rights to add and to change
};

void addExchangeWindow(WindowTable &windows, const ExchangeSpec &spec);
