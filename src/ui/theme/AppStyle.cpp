#include "ui/theme/AppStyle.h"

#include "ui/text/AccessibleTextSurface.h"
#include "ui/theme/ControlStyle.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/LetterWeight.h"
#include "ui/theme/Palette.h"
#include "ui/theme/TitleBars.h"

#include <QApplication>
#include <QIcon>
#include <QPalette>
#include <QToolTip>
#include <QWidget>

namespace {

/// The same colour over the surface, as if seen through mist.
QColor muted(const QColor &colour, const QColor &surface)
{
    const auto mix = [](int a, int b) { return (a * 45 + b * 55) / 100; };
    return QColor(mix(colour.red(), surface.red()), mix(colour.green(), surface.green()), mix(colour.blue(), surface.blue()));
}

QPalette widgetPalette(Look look)
{
    using P = QPalette;
    const QColor paper = Palette::paper(), raised = Palette::raised(), text = Palette::text(), selected = Palette::link();
    P palette(text, raised, Palette::raised(), Palette::rule(), Palette::rule(), text, Palette::onAccent(), raised, paper);
    palette.setColor(P::AlternateBase, Palette::listBackground());
    palette.setColor(P::ToolTipBase, raised);
    palette.setColor(P::ToolTipText, text);
    palette.setColor(P::PlaceholderText, Palette::secondaryText()); // prompts and small print are to be read
    palette.setColor(P::Highlight, selected);
    palette.setColor(P::HighlightedText, Palette::onSelected(selected, look, false));
    palette.setColor(P::Link, selected);
    palette.setColor(P::LinkVisited, selected);
    palette.setColor(P::Light, raised);
    palette.setColor(P::Midlight, Palette::listBackground());
    palette.setColor(P::Shadow, QColor(0, 0, 0, 60));

    // In a window that isn't in front, the selection steps back.
    palette.setColor(P::Inactive, P::Highlight, Palette::textSelection());
    palette.setColor(P::Inactive, P::HighlightedText, text);

    for (P::ColorRole role : {P::WindowText, P::Text, P::ButtonText, P::PlaceholderText, P::HighlightedText, P::Link})
        palette.setColor(P::Disabled, role, muted(palette.color(P::Active, role), paper));
    palette.setColor(P::Disabled, P::Highlight, Palette::rule());
    return palette;
}

void paintAll()
{
    for (QWidget *widget : QApplication::allWidgets())
        widget->update();
}

void apply()
{
    const Look look = Appearance::shared().look();
    const QPalette palette = widgetPalette(look);
    QApplication::setPalette(palette);
    // Selected text keeps its colour; only selected rows are turned round.
    QPalette fields = palette;
    fields.setColor(QPalette::Highlight, Palette::textSelection());
    fields.setColor(QPalette::HighlightedText, Palette::text());
    for (const char *field : {"QLineEdit", "QTextEdit", "QPlainTextEdit", "QLabel"})
        QApplication::setPalette(fields, field);
    QToolTip::setPalette(palette);
    if (QIcon::themeName().startsWith(QLatin1String("breeze"))) // Plasma has its icons twice; file panels show them
        QIcon::setThemeName(look.dark ? QStringLiteral("breeze-dark") : QStringLiteral("breeze"));
    paintAll(); // views that paint with the program's colours don't notice a palette that only differs elsewhere
}

} // namespace

void AppStyle::install(QApplication &application)
{
    LetterWeight::keepAsDesigned();
    AccessibleTextSurface::install();
    Appearance::shared().start();
    application.setStyle(new ControlStyle);
    application.setFont(Fonts::interface());
    QToolTip::setFont(Fonts::interface(12));
    apply();
    TitleBars::follow(application);
    QObject::connect(&Appearance::shared(), &Appearance::changed, &application, apply);
    // On Wayland, windows are black when the screen that they were on has been unplugged, and another one has another scale.
    QObject::connect(&application, &QGuiApplication::screenRemoved, &application, paintAll);
}
