#pragma once
#include <QString>

/// A station that dies in a save leaves a journal, with which the next one undoes that save. When a backup
/// has been put in place of the database since, the same journal would damage it: this moves such a journal
/// out of the way and says whether it did. Call it before the process opens the database.
bool setForeignJournalAside(const QString &database);
