#include "ui/app/ImportSheet.h"

#include "base/InterfaceText.h"
#include "core/workspace/Imports.h"
#include "ui/theme/ThemedLabel.h"

#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

ImportSheet::ImportSheet(Imports &imports, QWidget *window)
    : QDialog(window)
    , m_imports(imports)
    , m_title(new ThemedLabel({}, Fonts::interface(13, QFont::Bold), Palette::text))
    , m_bar(new QProgressBar)
    , m_count(new ThemedLabel({}, Fonts::interface(11)))
    , m_cancel(new QPushButton(interfaceText(u"キャンセル")))
{
    setWindowTitle(interfaceText(u"読み込む"));
    setFixedWidth(400);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(24, 24, 24, 16);
    column->setSpacing(8);
    m_bar->setTextVisible(false);
    column->addWidget(m_title);
    column->addWidget(m_bar);
    column->addWidget(m_count);
    column->addWidget(m_cancel, 0, Qt::AlignRight);

    // A few files are there before anybody could read this.
    m_patience.setSingleShot(true);
    m_patience.setInterval(300ms);
    connect(&m_patience, &QTimer::timeout, this, &QDialog::open);
    connect(m_cancel, &QPushButton::clicked, this, &ImportSheet::reject);
    connect(&imports, &Imports::progressChanged, this, &ImportSheet::update);
    update();
}

void ImportSheet::reject()
{
    // It stays until the import has ended.
    m_cancel->setEnabled(false);
    m_imports.stop();
}

void ImportSheet::update()
{
    const QString title = m_imports.title();
    if (title.isEmpty()) {
        m_patience.stop();
        hide();
        return;
    }
    if (!isVisible() && !m_patience.isActive()) {
        m_cancel->setEnabled(true);
        m_patience.start();
    }
    const int total = m_imports.total();
    m_title->setText(title);
    m_bar->setRange(0, total);
    m_bar->setValue(m_imports.done());
    m_count->setText(total > 0 ? u"%1 / %2"_s.arg(m_imports.done()).arg(total) : QString());
}
