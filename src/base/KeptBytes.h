#pragma once

#include <QByteArrayView>
#include <QSharedData>

#include <algorithm>
#include <new>

/// Bytes that nobody changes, shared by all copies. Thousands of notes keep such: in a QByteArray each would take thirty bytes more.
class KeptBytes {
public:
    KeptBytes() = default;
    explicit KeptBytes(QByteArrayView bytes)
    {
        if (bytes.isEmpty())
            return;
        m_head = ::new (::operator new(sizeof(Head) + size_t(bytes.size()))) Head;
        m_head->size = quint32(bytes.size());
        std::copy(bytes.begin(), bytes.end(), m_head->bytes());
    }

    QByteArrayView view() const { return m_head ? QByteArrayView(m_head->bytes(), m_head->size) : QByteArrayView(); }

    friend bool operator==(const KeptBytes &left, const KeptBytes &right) { return left.view() == right.view(); }

private:
    /// The bytes stand right behind it.
    struct Head : QSharedData {
        quint32 size = 0;
        char *bytes() { return reinterpret_cast<char *>(this + 1); }
        static void operator delete(void *memory) { ::operator delete(memory); }
    };

    QExplicitlySharedDataPointer<Head> m_head;
};
