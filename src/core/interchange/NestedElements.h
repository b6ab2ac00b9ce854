#pragma once

#include <QList>
#include <QString>

/// Writes elements so that each lies whole in the one around it: one that reaches beyond is closed and opened again.
class NestedElements {
public:
    /// What is written from now on lies in the element. `attributes` begin with a blank.
    int start(QStringView element, const QString &attributes = {});
    void end(int element);

    void write(const QString &html);
    /// The same for what must not lie inside a link, because it is one.
    void writeLink(const QString &html);
    QString finish();

private:
    struct Element {
        QString name;
        QString attributes;
    };
    void openOnly(const QList<int> &wanted);

    QList<Element> m_elements;
    QList<int> m_wanted;
    QList<int> m_open;
    QString m_html;
};
