#pragma once
#include <QProcess>

/// What a program writes to its standard output.
inline QByteArray outputOf(const QString &program, const QStringList &arguments,
                           const QByteArray &input = {}) {
    QProcess process;
    process.start(program, arguments);
    process.write(input);
    process.closeWriteChannel();
    process.waitForFinished(60000);
    return process.readAllStandardOutput();
}

/// The words of a PDF as they stand on its pages, with a form feed after each page.
inline QString textOfPdf(const QString &file) {
    return QString::fromUtf8(outputOf("pdftotext", {"-layout", file, "-"}));
}
