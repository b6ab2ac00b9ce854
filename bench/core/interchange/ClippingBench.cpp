// How long a megabyte of a web page takes to become Markdown when it is pasted.

#include "core/interchange/RichTextPaste.h"

#include <QElapsedTimer>

#include <cstdio>

int main()
{
    QByteArray html;
    while (html.size() < 1'000'000) {
        html += "<h2>見出し</h2><p style='font-size: 14px; color: rgb(32, 33, 34); font-weight: 400'>本文の<b>太字</b>と"
                "<a href='https://example.org/wiki/x' title='x' style='color: rgb(51, 102, 204)'>リンク</a>。</p>"
                "<table><tr><th>a</th><th>b</th></tr><tr><td>1</td><td>2</td></tr></table><ul><li>x<ul><li>y</li></ul></li></ul>";
    }
    QElapsedTimer timer;
    timer.start();
    const bool isConverted = RichTextPaste::markdown({html, {}}).has_value();
    std::printf("1 MB of HTML: %lld ms\n", timer.elapsed());
    return isConverted && timer.elapsed() < 500 ? 0 : 1;
}
