#pragma once
#include <QDateTime>

/// A name of ten characters that no other call and no other station gives. Names sort by their time.
QString tempfile(const QDateTime &now);
