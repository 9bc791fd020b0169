#pragma once

class Form;
class QScrollArea;

/// Room for a form that may be higher than the window. It follows the field that is entered.
QScrollArea *scrolled(Form *form);
