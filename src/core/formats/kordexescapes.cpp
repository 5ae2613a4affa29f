#include "formats/kordexmask.h"
#include "platform/text.h"

// The characters from 128 on, in Windows-1252; 20 for those that it doesn't have.
static const QString &charactersOf(QStringView symbolSet)
{
    static const QString pc850 = fromAnsi(QByteArray::fromHex("C7FCE9E2E4E0E5E7EAEBE8EFEEECC4C5"
                                                              "C9E6C6F4F6F2FBF9FFD6DCA2A3A55083"
                                                              "E1EDF3FAF1D1AABABF5FACBDBCA1ABBB"
                                                              "2020202020C1C2C02020202020202020"
                                                              "202020202020E3C32020202020202020"
                                                              "2020CA20C820CDCE20202020207CCC20"
                                                              "D3DFD4D2F5D5B52020DADBD9FDDD2020"
                                                              "20B120202020F720B095B72020202020"));
    static const QString roman8 = fromAnsi(QByteArray::fromHex("20202020202020202020202020202020"
                                                               "20202020202020202020202020202020"
                                                               "20C0C2C8CACE4920605E207ED9DBA320"
                                                               "DDFDBAC7E7D1F1A1BF20A3A5208320E2"
                                                               "EAF4FBE1E9F3FAE0E8F2F9E4EBF675C5"
                                                               "EE20C620ED20E6C4ECD6DCC9EFDFD4C1"
                                                               "C3E34420CDCCD3D2D5F52020DA597920"
                                                               "20202020202020202020202020202020"));
    static const QString others = pc850.first(48).leftJustified(128);
    return symbolSet == u"12U" ? pc850 : symbolSet == u"8U" ? roman8 : others;
}

QString decodeEscapes(QStringView text, QStringView symbolSet)
{
    const QString &characters = charactersOf(symbolSet);
    QString decoded;
    for (qsizetype i = 0; i < text.size();) {
        QChar character = text[i++];
        // A backslash may come out of an escape and begin the next one.
        while (character == u'\\') {
            int code = -1;
            for (; i < text.size() && text[i] >= u'0' && text[i] <= u'9'; ++i) {
                const int longer = qMax(0, code) * 10 + (text[i].unicode() - u'0');
                if (longer > 255)
                    break;
                code = longer;
            }
            if (code < 0)
                break;
            character = code < 128 ? QChar(code) : characters[code - 128];
        }
        decoded += character;
    }
    return decoded;
}
