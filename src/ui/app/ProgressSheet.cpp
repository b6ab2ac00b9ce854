/*
 * Shows how far a task is and lets the user ask for it to stop. The first tell() starts a timer
 * that brings the sheet up, later ones only change what it says, and end() stops the timer and
 * hides the sheet.
 */
#include "ui/app/ProgressSheet.h"

#include "base/InterfaceText.h"
#include "ui/theme/ThemedLabel.h"

#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

ProgressSheet::ProgressSheet(const QString &windowTitle, QWidget *window)
    : QDialog(window)
    , m_title(new ThemedLabel({}, Fonts::interface(13, QFont::Bold), Palette::text))
    , m_bar(new QProgressBar)
    , m_count(new ThemedLabel({}, Fonts::interface(11)))
    , m_cancel(new QPushButton(interfaceText(u"キャンセル")))
{
    setWindowTitle(windowTitle);
    setFixedWidth(400);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(24, 24, 24, 16);
    column->setSpacing(8);
    m_bar->setTextVisible(false);
    column->addWidget(m_title);
    column->addWidget(m_bar);
    column->addWidget(m_count);
    column->addWidget(m_cancel, 0, Qt::AlignRight);

    // What is done at once is there before anybody could read this.
    m_patience.setSingleShot(true);
    m_patience.setInterval(300ms);
    connect(&m_patience, &QTimer::timeout, this, &QDialog::show);
    connect(m_cancel, &QPushButton::clicked, this, &ProgressSheet::reject);
}

void ProgressSheet::tell(const QString &title, int done, int total)
{
    // Neither up nor about to be: a new run begins, so the button that reject() disabled in the
    // last one must work again.
    if (!isVisible() && !m_patience.isActive()) {
        m_cancel->setEnabled(true);
        m_patience.start();
    }
    m_title->setText(title);
    // A total of 0 gives the range 0 to 0, which Qt draws as a busy bar.
    m_bar->setRange(0, total);
    m_bar->setValue(done);
    m_count->setText(total > 0 ? u"%1 / %2"_s.arg(done).arg(total) : QString());
}

void ProgressSheet::end()
{
    // Else the sheet could still come up after the work is over.
    m_patience.stop();
    hide();
}

// Escape comes here too. QDialog::reject() isn't called, as it would hide the sheet before end()
// does.
void ProgressSheet::reject()
{
    m_cancel->setEnabled(false);
    emit stopped();
}
