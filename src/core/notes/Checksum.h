#pragma once

#include <QByteArrayView>

#include <string_view>

/// Tells a row that a disk or a crash has changed from the one that was written. The same on every run of the program.
class Checksum {
public:
    Checksum &add(QByteArrayView bytes)
    {
        return add(qint64(std::hash<std::string_view>()({bytes.data(), size_t(bytes.size())})));
    }
    Checksum &add(qint64 number)
    {
        m_value = (m_value ^ quint64(number)) * 0x9E3779B97F4A7C15u;
        m_value ^= m_value >> 32;
        return *this;
    }
    qint64 value() const { return qint64(m_value); }

private:
    quint64 m_value = 0;
};
