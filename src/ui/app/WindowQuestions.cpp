#include "ui/app/WindowQuestions.h"

#include "base/InterfaceText.h"
#include "ui/app/AlertDialog.h"

#include <QFileDialog>
#include <QInputDialog>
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

void WindowQuestions::askName(const QString &title, const QString &name, std::function<void(const QString &)> then)
{
    auto *dialog = new QInputDialog(parent());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setWindowTitle(title);
    dialog->setLabelText(title);
    dialog->setTextValue(name);
    dialog->setOkButtonText(interfaceText(u"OK"));
    dialog->setCancelButtonText(interfaceText(u"キャンセル"));
    QObject::connect(dialog, &QInputDialog::textValueSelected, dialog, std::move(then));
    dialog->open();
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
