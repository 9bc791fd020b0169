#pragma once
#include <string_view>
#include <vector>

/// How a value is written into a column of the head office.
struct ValueForm {
    enum Kind {
        None,    ///< the layout lacks the column
        Text,    ///< padded to the field's width, a memo whole
        Quoted,  ///< the same, with ’ and ” for the plain quotes
        Trimmed, ///< without blanks around it
        Date,
        Number
    } kind = None;
    int width = 0; ///< of a number, with sign and point; of a text that is narrower than its field
    int decimals = 0;
    bool onlyWhenReplacing = false; ///< left out of a document that is new to the head office
};

/// A column of a table at the head office, in both layouts that such an office may have.
struct OfficeColumn {
    enum Source {
        Field,      ///< of the row
        Header,     ///< a field of the line's document
        Department, ///< the shop's department code, or the field where that code is blank
        Company,    ///< the shop's company code
        TwoZeros
    };

    constexpr OfficeColumn(const char *name, ValueForm both) : OfficeColumn(name, both, both) {}
    constexpr OfficeColumn(const char *name, ValueForm first, ValueForm second, Source source = Field)
        : name(name)
        , forms{first, second}
        , source(source)
        , field(name) {}
    constexpr OfficeColumn(const char *name, ValueForm first, ValueForm second, const char *field)
        : name(name)
        , forms{first, second}
        , source(Field)
        , field(field) {}

    const char *name;
    ValueForm forms[2]; ///< by layout
    Source source;
    const char *field; ///< of our own table
};

/// The columns of the twin that one of our tables has at the head office: "outp" gives those of st_outp.
const std::vector<OfficeColumn> &officeColumns(std::string_view table);
