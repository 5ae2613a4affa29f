#include "objects/columnspace.h"

#include <QLabel>

enum { FixedSize, Space };

TFrmColumnSpace::TFrmColumnSpace(PageEditor &editor, QWidget *owner) : Form("Ajustar Column Space", owner)
{
    if (const ObjectRecord *object = editor.reference()) {
        const int stored = object->characterSpacing();
        kind = stored < 0 ? Space : FixedSize;
        whole = stored > 99 ? stored / 100 : std::abs(stored);
        hundredths = stored > 99 ? stored % 100 : 0;
    }
    radio("RadioGroup1", "Tipo de Ajuste", {"Tamanho de Colunas Fixo", "Espacejamento de Colunas"},
          {[this] { return kind; },
           [this](int chosen) {
               kind = chosen;
               whole = hundredths = 0;
           }});
    vtcolumnspace = number("vtcolumnspace", "Espacejamento", whole, 0, 96);
    vtdecimal = number("vtdecimal", "Decimal", hundredths, 0, 99);
    finish("btnretorna", "&Retorna");
    onChange([this, &editor] { return setColumnSpace(editor, kind == Space ? -whole : whole * 100 + hundredths); });
}

void TFrmColumnSpace::refresh()
{
    if (whole == 0)
        hundredths = 0;
    captionOf(vtcolumnspace)->setText(kind == Space ? QStringLiteral("Espacejamento") : QStringLiteral("Inteiro"));
    captionOf(vtdecimal)->setVisible(kind == FixedSize);
    vtdecimal->setVisible(kind == FixedSize);
    vtdecimal->setEnabled(whole > 0);
}
