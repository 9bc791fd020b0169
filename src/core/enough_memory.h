#pragma once

/// Throws a Refusal, in words for the user, when the program holds more memory than a report may take. The
/// machine would swap, and everybody in the shop would wait.
void refuseTooMuch();
