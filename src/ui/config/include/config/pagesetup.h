#pragma once

#include "controls/form.h"
#include "editor/pageeditor.h"

enum class PageTab { Configpage, DataRecord };

class QLabel;

// The pages of the open project, and the data fields of each. The page chosen is the one that the designer shows.
class TFrmPage : public Form
{
public:
    explicit TFrmPage(PageEditor &editor, PageTab tab = PageTab::Configpage, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    void pageTab();
    void margins();
    void labels();
    void lines();
    void paper();
    void pageButtons();
    void DrawPagePreview(Canvas &canvas) const;
    QPushButton *lineButton(const QString &name, const Column (&columns)[3], bool keepsThickness);

    Result<> confirmPage();
    Result<> post(); // and sees to the objects that new margins and labels leave behind
    Result<> newPage();
    Result<> removePage();
    Result<> applyPageType();
    Result<> changeOrder();
    Result<> changeFormat();
    Result<> changeAdjustments();

    void fieldTab(); // these stand in pagefields.cpp
    void fieldSizes();
    void valuePanel();
    void imagePanel();
    void barcodePanel();
    void contentPanel();
    void filePanel();
    void refreshFields();
    FieldRecord field() const { return fieldFrom(fields.row()); } // as it is edited
    void change(const std::function<void(FieldRecord &)> &work);
    Value<int> fieldNumber(int FieldRecord::*member, void (*take)(FieldRecord &, int));
    QLineEdit *defaultValue(const QString &name, const QString &caption);
    Result<> newField();
    Result<> removeField();
    Result<> storeNamed();
    Result<> changeFieldOrder();
    Result<> changeMask();
    Result<> changeLines();
    Result<> choosePicture();
    Result<> chooseItem();
    Result<> changeSymbol();
    Result<> changeKey();
    Result<> becomeCheckBox();

    void exchangeButtons(); // these stand in fieldexchange.cpp
    Result<std::vector<FieldRecord>> chooseFields(int *newSize = nullptr);
    Result<> copyToClipboard();
    Result<> pasteFields();
    Result<> saveFields();
    Result<> loadFields();
    Result<> importFields();
    Result<> resizeFields();
    void maskMenu(QLineEdit *box);
    Result<> pasteMask();
    Result<> readIn(const QString &fieldSet);
    Result<> include(struct FieldSet &set);

    PageEditor &editor;
    Dataset &page, &fields;
    const ProjectRecord project;
    QTabWidget *tabs;
    QLineEdit *name, *fieldName = nullptr;
    QComboBox *locpage1 = nullptr, *TYPEFIELD = nullptr;
    QSpinBox *size = nullptr, *decimals = nullptr, *lineCount = nullptr;
    QList<QLineEdit *> defaults; // of each panel that has one
    QLineEdit *value = nullptr;  // the default of most types
    QWidget *multiple = nullptr;
    QLabel *barcodeNote = nullptr; // what its type expects, or why the default can't be scanned
    std::vector<QWidget *> maskParts;
    QPushButton *mask = nullptr, *content = nullptr, *btnpdf417 = nullptr;
    std::vector<QWidget *> withField;     // want a field, and none that is being edited
    std::vector<QWidget *> whileBrowsing; // what leads to other pages or changes them as a whole
    QPushButton *BtnExcluirPagina;
};

// How labels are shifted: from the second column or line on by the same, or each by more than the one before.
class TFrmconfigAjuste : public Form
{
public:
    TFrmconfigAjuste(int &columns, int &lines, QWidget *owner = nullptr);
};
