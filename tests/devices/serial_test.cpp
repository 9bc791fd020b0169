#include "devices/serial_port.h"
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

// A pair of connected terminals stands in for the cable.
TEST(SerialPort, carriesEveryByteBothWays) {
    const int device = posix_openpt(O_RDWR | O_NOCTTY);
    ASSERT_TRUE(device >= 0 && grantpt(device) == 0 && unlockpt(device) == 0);
    const auto port = openSerialPort(QString::fromLocal8Bit(ptsname(device)), {});

    const QByteArray bytes("\x1B@\0\r\n\x11\x13\xFF", 8);
    port->write(bytes);
    char got[20];
    EXPECT_EQ(QByteArray(got, int(read(device, got, sizeof got))), bytes);

    EXPECT_EQ(port->read(1), "");
    ASSERT_EQ(write(device, "\x16", 1), 1);
    EXPECT_EQ(port->read(1000), "\x16");
    close(device);
}

TEST(SerialPort, aMissingPortIsAnError) { EXPECT_THROW(openSerialPort("/dev/nosuchport", {}), DeviceError); }
