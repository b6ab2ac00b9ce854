#include "ui/app/WindowQuestions.h"

#include "ui/app/AlertDialog.h"

#include <QFileDialog>
#include <QStandardPaths>

int WindowQuestions::ask(const Question &question)
{
    return AlertDialog(question, parent()).ask();
}

void WindowQuestions::ask(const Question &question, std::function<void(int)> then)
{
    auto *dialog = new AlertDialog(question, parent());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    QObject::connect(dialog, &QDialog::finished, dialog, [dialog, then = std::move(then)] { then(dialog->answer()); });
    dialog->openInTurn();
}

std::optional<QString> WindowQuestions::chooseFolder(const QString &message, const QString &acceptButton)
{
    QFileDialog panel(parent(), message);
    panel.setFileMode(QFileDialog::Directory);
    panel.setOption(QFileDialog::ShowDirsOnly);
    panel.setDirectory(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
    panel.setLabelText(QFileDialog::Accept, acceptButton);
    if (!panel.exec() || panel.selectedFiles().isEmpty())
        return {};
    return panel.selectedFiles().first();
}
