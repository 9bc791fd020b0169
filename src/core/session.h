#pragma once
#include <QString>

/// Who is signed in and what they may do. It holds until the next one signs in.
struct Session {
    QString user; ///< account number = staff code
    QString userName;
    QString shift;                 ///< name of the shift
    QString rights = "1111111111"; ///< '1' new, query, edit, delete, print, adjust at places 1 to 6
    QString deniedFunctions;       ///< front-counter functions by place, '1' = denied
    bool manager = false;
    bool seesCost = true;

    enum Right { New = 1, Query, Edit, Delete, Print, Adjust };
    bool may(Right right) const { return rights.mid(right, 1) != "0"; }
};
