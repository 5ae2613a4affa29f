#include "editor/imagelists.h"

#include "editorfixture.h"
#include "store/columns.h"

#include <QImage>

namespace {

Picture picture(int width, int height)
{
    QImage image(width, height, QImage::Format_RGB32);
    image.fill(Qt::blue);
    return Picture(image);
}

// Two pages that each show an item of the first list.
struct TwoPages : OpenPage
{
    TwoPages()
        : OpenPage("field LOGO Image 20\nVarImage 40,40 10x10 LOGO\npage B\nfield MARCA Image 20\nVarImage 40,40 10x10 "
                   "MARCA\n")
    {
        const bool made = addImageList(session) && addImageItem(session, picture(10, 20)) &&
                          addImageItem(session, picture(30, 40)) && addImageItem(session, picture(50, 60));
        if (!made)
            qFatal("There are no image lists");
        for (const ProjectTable table : {ProjectTable::Fields, ProjectTable::Objects})
            Dataset(session.tables()[table]).forEach([](Dataset &row) {
                row.set(Column{"CODIMAGELIST"}, 1);
                row.set(Column{"CODIMAGEITEM"}, 2);
            });
    }

    // "1/2" for each field, "1/2 30x40" for each object, of all pages.
    QString references() const
    {
        QStringList found;
        for (const PageContent &page : session.content().pages) {
            for (const FieldRecord &field : page.fields)
                found += QStringLiteral("%1/%2").arg(field.imageList).arg(field.imageItem);
            for (const ObjectRecord &object : page.objects)
                found += QStringLiteral("%1/%2 %3x%4")
                             .arg(object.imageList)
                             .arg(object.imageItem)
                             .arg(object.width)
                             .arg(object.height);
        }
        return found.join(u',');
    }
    // "1:ITEM1" for each item of the current list, in order.
    QString items()
    {
        QStringList found;
        session.ImageItem.forEach([&](Dataset &item) {
            found += QStringLiteral("%1:%2")
                         .arg(item.integer(IMAGEITEM::CODIMAGEITEM))
                         .arg(item.text(IMAGEITEM::DESCRIPTION));
        });
        return found.join(u' ');
    }
    bool show(int item) { return session.ImageItem.locate("CODIMAGEITEM", {item}); }
    QString name() const { return session.ImageList.text(IMAGELIST::DESCRIPTION); }
};

} // namespace

class ImageListsTest : public QObject
{
    Q_OBJECT

private slots:
    void names()
    {
        TwoPages page;
        QCOMPARE(page.name(), "IMAGELIST1");
        VERIFY_DONE(renameImageList(page.session, "imagelist3"));
        VERIFY_DONE(addImageList(page.session));
        QCOMPARE(page.name(), "IMAGELIST4");
        QCOMPARE(page.session.ImageList.integer(IMAGELIST::CODIMAGELIST), 2);
        VERIFY_DONE(renameImageList(page.session, "IMAGELIST4"));
        QCOMPARE(renameImageList(page.session, "IMAGELIST3").error().text,
                 "Encontrada outra Lista de Imagens com o mesmo nome");
        QCOMPARE(renameImageList(page.session, " ").error().text, "Descrição da Lista de Imagens é obrigatória");
        QCOMPARE(renameImageList(page.session, "1A").error().text, "Descrição da Lista de Imagens inválida");
        QCOMPARE(page.name(), "IMAGELIST4");
        VERIFY_DONE(renameImageList(page.session, "IMAGELISTA"));
    }

    void itemsInOrder()
    {
        TwoPages page;
        QCOMPARE(page.items(), "1:ITEM1 2:ITEM2 3:ITEM3");
        QVERIFY(page.show(3));
        VERIFY_DONE(moveImageItem(page.session, -1));
        QCOMPARE(page.items(), "1:ITEM1 3:ITEM2 2:ITEM3");
        VERIFY_DONE(moveImageItem(page.session, -1));
        VERIFY_DONE(moveImageItem(page.session, -1)); // it is the first already
        QCOMPARE(page.session.ImageItem.integer(IMAGEITEM::CODIMAGEITEM), 3);
        QCOMPARE(page.items(), "3:ITEM1 1:ITEM2 2:ITEM3");
        QVERIFY(page.show(1));
        VERIFY_DONE(removeImageItem(page.session));
        QCOMPARE(page.items(), "3:ITEM1 2:ITEM2");
        VERIFY_DONE(addImageItem(page.session, picture(5, 5)));
        QCOMPARE(page.items(), "3:ITEM1 2:ITEM2 4:ITEM3");
    }

    void whatRefersToThem()
    {
        TwoPages page;
        QVERIFY(page.show(2));
        VERIFY_DONE(changeImageItem(page.session, {70, 80}, 'N', picture(40, 30)));
        QCOMPARE(page.references(), "1/2,1/2 70x80,1/2,1/2 70x80");
        QVERIFY(page.show(1));
        VERIFY_DONE(removeImageItem(page.session));
        QCOMPARE(page.references(), "1/2,1/2 70x80,1/2,1/2 70x80");
        QVERIFY(page.show(2));
        VERIFY_DONE(removeImageItem(page.session));
        QCOMPARE(page.references(), "1/0,1/0 0x0,1/0,1/0 0x0");
        page.session.Modified = false;
        VERIFY_DONE(removeImageList(page.session));
        QCOMPARE(page.references(), "0/0,0/0 0x0,0/0,0/0 0x0");
        QVERIFY(page.session.ImageList.isEmpty() && page.session.Modified);
        QVERIFY(Dataset(page.session.tables()[ProjectTable::ImageItem]).isEmpty());
        QVERIFY(!removeImageItem(page.session));
    }

    void notes()
    {
        TwoPages page;
        QVERIFY(page.show(3));
        const QString file = page.session.workFolder() + "/1_3.ic";
        VERIFY_DONE(setImageItemNotes(page.session, {" Ação ", "segredo123"}));
        QCOMPARE(imageItemNotes(page.session).description, "Ação");
        QCOMPARE(imageItemNotes(page.session).password, "SEGREDO1");
        VERIFY_DONE(setImageItemNotes(page.session, {" ", ""}));
        QVERIFY(!QFile::exists(file));
        VERIFY_DONE(setImageItemNotes(page.session, {"a", ""}));
        QVERIFY(QFile::exists(file));
        VERIFY_DONE(removeImageList(page.session));
        QVERIFY(!QFile::exists(file));
    }
};

QTEST_MAIN(ImageListsTest)
#include "imagelists_test.moc"
