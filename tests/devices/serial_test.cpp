#include "support/test_terminal.h"
#include <gtest/gtest.h>

TEST(SerialPort, carriesEveryByteBothWays) {
    const TestTerminal device;
    const auto port = device.open();

    const QByteArray bytes("\x1B@\0\r\n\x11\x13\xFF", 8);
    port->write(bytes);
    EXPECT_EQ(device.received(bytes.size()), bytes);

    EXPECT_EQ(port->read(1), "");
    device.send("\x16");
    EXPECT_EQ(port->read(1000), "\x16");
}

TEST(SerialPort, aMissingPortIsAnError) { EXPECT_THROW(openSerialPort("/dev/nosuchport", {}), DeviceError); }
