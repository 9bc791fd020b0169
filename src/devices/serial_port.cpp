#include "devices/serial_port.h"
#include <QFile>
#include <QSerialPort>

namespace {
constexpr int patience = 2000; ///< ms that a device may hold up the line

class SerialPort : public BytePort {
public:
    SerialPort(const QString &name, const LineSettings &line) : m_port(name) {
        m_port.setBaudRate(line.baud);
        m_port.setDataBits(QSerialPort::DataBits(line.dataBits));
        m_port.setParity(line.parity == 'E'   ? QSerialPort::EvenParity
                         : line.parity == 'O' ? QSerialPort::OddParity
                                              : QSerialPort::NoParity);
        m_port.setStopBits(line.stopBits == 2 ? QSerialPort::TwoStop : QSerialPort::OneStop);
        m_port.setFlowControl(line.handshake ? QSerialPort::HardwareControl : QSerialPort::NoFlowControl);
        if (!m_port.open(QIODevice::ReadWrite)) fail();
    }

    void write(const QByteArray &bytes) override {
        if (m_port.write(bytes) != bytes.size()) fail();
        while (m_port.bytesToWrite() > 0)
            if (!m_port.waitForBytesWritten(patience)) fail();
    }

    QByteArray read(int milliseconds) override {
        if (m_port.bytesAvailable() == 0) m_port.waitForReadyRead(milliseconds);
        return m_port.readAll();
    }

private:
    [[noreturn]] void fail() {
        throw DeviceError(
            QStringLiteral("連接埠 %1 無法使用(%2)").arg(m_port.portName(), m_port.errorString()));
    }
    QSerialPort m_port;
};
}

QString serialPortName(int port) {
    const QString link = QStringLiteral("/dev/com%1").arg(port);
    return QFile::exists(link) ? link : QStringLiteral("/dev/ttyS%1").arg(port - 1);
}

std::unique_ptr<BytePort> openSerialPort(const QString &name, const LineSettings &line) {
    return std::make_unique<SerialPort>(name, line);
}
