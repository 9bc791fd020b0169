#pragma once
#include <QString>

class QPrinter;

/// What the print service tells of a queue and its driver. A text is empty where it tells nothing.
struct QueueFacts {
    QString port; ///< "usb://..."
    QString driverVersion;
    QString source; ///< the tray that paper is taken from, by the driver's name for it: "Tray2"
    QString media;  ///< the kind of paper
    QString dithering;
    int scale = 100; ///< percent
};

/// The user's own choices for the queue go before those of its driver.
QueueFacts queueFacts(const QString &queue);

/// The job takes its paper from this tray. A printer that lacks it takes the usual one.
void setPaperSource(QPrinter &printer, const QString &source);
