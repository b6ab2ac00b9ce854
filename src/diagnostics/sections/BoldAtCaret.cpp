/*
 * Checks where typed text lands after bold is toggled with nothing selected.
 */
#include "diagnostics/EditChecks.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;
using SelfTest::Step;

void Sections::boldAtCaret()
{
    // Inside the closing ** the toggle leaves the bold, and right behind it goes back in. In the
    // middle it splits the bold in two, with the typed text between.
    SelfTest::edits({
        {u"太字の終わりで ⌘B を押すと、記号の外へ出る"_s, u"前 **太字‸**"_s, {u"mdBold", Step::typing(u"あと"_s)}, u"前 **太字**あと‸"_s},
        {u"太字のすぐ後ろで ⌘B を押すと、太字を続けて打てる"_s, u"前 **太字**‸"_s, {u"mdBold", Step::typing(u"あと"_s)}, u"前 **太字あと‸**"_s},
        {u"太字の中で ⌘B を押すと、そこから普通の字を打てる"_s, u"前 **太‸字**"_s, {u"mdBold", Step::typing(u"と"_s)}, u"前 **太**と‸**字**"_s},
    });
}
