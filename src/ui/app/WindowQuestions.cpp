/*
 * Puts questions to the user as dialogs whose parent is the window while it is visible. A question
 * with several buttons blocks the caller until it is answered, and so does the folder panel.
 * Messages, names and questions with a callback return at once, open through openInTurn() and
 * delete themselves when closed.
 */
#include "ui/app/WindowQuestions.h"

#include "base/InterfaceText.h"
#include "ui/app/AlertDialog.h"
#include "ui/text/ComposedLetters.h"
#include "ui/theme/FilePanel.h"

#include <QLineEdit>
#include <QStandardPaths>

int WindowQuestions::ask(const Question &question)
{
    // With one button or none there is nothing to decide: the caller gets 0 at once, while the
    // message may still be open.
    if (question.buttons.size() > 1)
        return AlertDialog(question, parent()).ask();
    ask(question, [](int) {}); // nobody has to wait until a message was read
    return 0;
}

void WindowQuestions::ask(const Question &question, std::function<void(int)> then)
{
    // In this case `then` isn't called at all.
    if (AlertDialog::isSaid(question))
        return;
    auto *dialog = new AlertDialog(question, parent());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    QObject::connect(dialog, &QDialog::finished, dialog, [dialog, then = std::move(then)] { then(dialog->answer()); });
    dialog->openInTurn();
}

void WindowQuestions::askName(const QString &title, const QString &name, std::function<void(const QString &)> then)
{
    auto *dialog = new AlertDialog({.message = title, .buttons = {interfaceText(u"OK"), interfaceText(u"キャンセル")}, .isWarning = false}, parent());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    const QLineEdit *field = dialog->addField(interfaceText(u"名前"), name);
    // Only button 0, the first in the list above, hands the name on.
    QObject::connect(dialog, &QDialog::accepted, dialog, [dialog, field, name, then = std::move(then)] {
        if (dialog->answer() == 0)
            then(ComposedLetters::written(*field, name));
    });
    dialog->openInTurn();
}

std::optional<QString> WindowQuestions::chooseFolder(const QString &message, const QString &acceptButton)
{
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    const FilePanel panel(new QFileDialog(parent(), message, panelFolder(documents)));
    panel->setFileMode(QFileDialog::Directory);
    panel->setOption(QFileDialog::ShowDirsOnly);
    panel->setLabelText(QFileDialog::Accept, acceptButton);
    // Cancelling and an empty choice both come out as no value.
    if (!panel->exec() || panel->selectedFiles().isEmpty())
        return {};
    return panel->selectedFiles().first();
}
