#pragma once

class WindowTable;

/// "calendar": the user picks one day. It takes the date to start from and gives the chosen one.
void addCalendar(WindowTable &windows);
