#pragma once

#include "ui/app/ProgressSheet.h"

class Imports;

/// How far an import is.
class ImportSheet : public ProgressSheet {
    Q_OBJECT
public:
    ImportSheet(Imports &imports, QWidget *window);

private:
    void update();

    Imports &m_imports;
};
