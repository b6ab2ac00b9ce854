#pragma once

#include "ui/note-editor/EditorContext.h"

#include <QMap>

/// Spans with hidden markers that a range cuts through, by the place of the marker in it. That one has to stay when the range goes.
class CutSpans {
public:
    /// The context must outlive them.
    CutSpans(const EditorContext &context, TextRange range);

    TextRange gone;
    QMap<qsizetype, InlineSpan> before; ///< What stays of them lies before the range.
    QMap<qsizetype, InlineSpan> behind;

    bool isEmpty() const { return before.isEmpty() && behind.isEmpty(); }
    template<typename Is> bool areAll(Is is) const { return std::ranges::all_of(before, is) && std::ranges::all_of(behind, is); }
    bool areCode() const;
    /// The markers that end those before the range, and begin those behind it.
    QString closing() const { return markers(before, &InlineSpan::close); }
    QString opening() const { return markers(behind, &InlineSpan::open); }
    /// One of its markers, with the blank that keeps a backtick in code from it, where the one at the other end stays, too.
    TextRange marker(const InlineSpan &span, TextRange InlineSpan::*marker) const;
    /// The styles of a letter behind the range when both sides become one.
    quint8 layersAt(qsizetype place, quint8 layers) const;

private:
    QString markers(const QMap<qsizetype, InlineSpan> &spans, TextRange InlineSpan::*which) const;

    const EditorContext &m_context;
};
