#include "script/htmlform.h"

#include "platform/dates.h"
#include "platform/numberformat.h"
#include "platform/rounding.h"
#include "platform/settings.h"
#include "platform/text.h"
#include "script/scriptfile.h"

#include <algorithm>
#include <cmath>

namespace {

// The style, and what lets only some keys through. Blanks at the ends of lines belong to it.
constexpr char Head[] = R"html(<html>
<head>
<title>%1</title>
<style type="text/css">
<!--
.classe1
{border-style: solid; border-color: #55AAEE; border-width: thin; 
font-weight: bold; font-size: 14pt; line-height: normal; 
font-family: verdana, helvetica, arial, SANS-SERIF; font-variant: normal; 
font-style: normal; color: #FFFFFF; text-indent: 0pt; text-align: center; 
background-color: #77AADD; background-image: none; background-repeat: no-repeat; 
word-spacing: normal; letter-spacing: normal; margin: 0pt;}
INPUT,SELECT,TEXTAREA {border-style: solid; border-color: #77AADD;
border-width: thin; font-weight: normal; font-size: 8pt; line-height: normal;
font-family: verdana, helvetica, arial, SANS-SERIF; font-variant: normal;
font-style: normal; color: #000080; background-color: #EEFEFF;
background-image: none; background-repeat: no-repeat; z-index: 1;}
TABLE {font-weight: normal; font-size: 8pt; line-height: normal;
font-family: verdana, helvetica, arial, SANS-SERIF; font-variant: normal;
font-style: normal; color: #000050; text-indent: 0pt;
background-color: transparent; background-image: none;
background-repeat: no-repeat;}
-->
</style>
</head>
<p><script Language="JavaScript">
<!--
function validaCampo(campo, event, strValidos)
{
   var BACKSPACE =  8;
   var key;
   var tecla;

   if (navigator.appName.indexOf("Netscape") != -1)
      tecla = event.which;
   else
      tecla = event.keyCode;

   key = String.fromCharCode(tecla);

   if ( tecla == 13 )
      return true;
   if ( tecla == BACKSPACE )
      return true;

   if ( strValidos.indexOf( key ) == -1 )
      return false;
   return true;
}
//-->
</script></p>)html";

constexpr char FormHead[] = R"html(<form name="fconsult" target="_self" method="POST" action="../cgi-bin/%1">
<body%2>
<input type="hidden" name="LVDATABASE" value="%3">
<input type="hidden" name="LVUSER" value="%4">
<input type="hidden" name="LVPASSWORD" value="">
<input type="hidden" name="LVFORMULARIO" value="%5">
<table border="0" width="70%" align="center">
  <tr>
    <td align="left" width="100%" valign="center"><h2 class="classe1">%6</h2></td>
  </tr>
</table>
<p></p>
<table border="0" width="70%" align="center">)html";

constexpr char FormEnd[] = R"html(</table>
<p></p>
<table border="0" width="70%" align="center">
 <tr>
  <td align="left">
  <input type="submit" value="CONFIRMA" name="CONFIRMA">
  <input type="button" value=" RETORNA " name="RETORNA" onclick="javascript:history.go(-1)"></td>
 </tr>
</table>
</form>
</html>)html";

QString safe(const QString &text)
{
    return text.toHtmlEscaped();
}

// The cursor begins in this field. Its name is script here, where nothing can be escaped.
QString focusOn(const QString &field)
{
    const bool isName = std::ranges::all_of(field, [](QChar c) { return c.isLetter() || c.isDigit() || c == u'_'; });
    return isName ? " onload=\"document.fconsult." + field + ".focus();\"" : QString();
}

// A text box that takes some characters only.
QString box(const ExternalParameter &parameter, const QString &value, int length, const char *keys, const QString &hint)
{
    return QStringLiteral("    <input type=\"text\" name=\"%1\" value=\"%2\" size=\"22\" maxlength=\"%3\" "
                          "onkeypress=\"return validaCampo(this, event, '%4')\"> (%5)")
        .arg(safe(parameter.name), value, QString::number(length), QString(keys), hint);
}

QString dateBox(const ExternalParameter &parameter)
{
    const QDate date = DayZero.addDays(qint64(std::floor(std::clamp(parameter.number(), -7e5, 3e6))));
    return box(parameter, parameter.number() == 0 ? QString() : date.toString(QStringLiteral("dd/MM/yyyy")), 10,
               "1234567890/", QStringLiteral("DD/MM/AAAA"));
}

QString integerBox(const ExternalParameter &parameter, bool isSql)
{
    const int given = std::clamp(intOr(parameter.decimals, 14), 0, 255), length = isSql && given == 0 ? 14 : given;
    const QString whole = fixedNumber(double(roundHalfEven(std::clamp(parameter.number(), -9e15, 9e15))), 0);
    return box(parameter, whole, length, "1234567890", QString(isSql ? length : 8, u'9'));
}

QString floatBox(const ExternalParameter &parameter)
{
    const int given = intOr(parameter.decimals, 14), decimals = given >= 0 && given <= 5 ? given : 6;
    return box(parameter, fixedNumber(parameter.number(), decimals), 14, decimals == 0 ? "1234567890" : "1234567890.",
               decimals == 0 ? QString(8, u'9') : "9999." + QString(decimals, u'9'));
}

QString textBox(const ExternalParameter &parameter, const HtmlForm &form)
{
    const bool hasList = form.source == ScriptSource::Sql && form.valuesOf && parameter.hasPickList();
    const QStringList values = hasList ? form.valuesOf(parameter.value.mid(5)) : QStringList();
    if (values.isEmpty())
        return "    <input type=\"text\" name=\"" + safe(parameter.name) + "\" size=\"44\" maxlength=\"50\"> (Texto)";
    QString list = "    <select align=\"left\" name=\"" + safe(parameter.name) +
                   "\" size=\"1\">\n    <option value=\"\" selected=\"selected\"></option>\n";
    for (const QString &value : values)
        list += "    <option value=\"" + safe(value.trimmed()) + "\">" + safe(value.left(40)) + "</option>\n";
    return list + "    </select></td>";
}

QString input(const ExternalParameter &parameter, const HtmlForm &form)
{
    if (parameter.type == u"DATE")
        return dateBox(parameter);
    if (parameter.type == u"INTEGER" || parameter.type == u"NUMERIC")
        return integerBox(parameter, form.source == ScriptSource::Sql);
    return parameter.type == u"STRING" ? textBox(parameter, form) : floatBox(parameter);
}

} // namespace

QString runArchiveOf(const QString &projectFile)
{
    const qsizetype name = std::max(projectFile.lastIndexOf(u'/'), projectFile.lastIndexOf(u'\\')) + 1;
    const qsizetype dot = projectFile.lastIndexOf(u'.');
    return dot < name ? projectFile : projectFile.left(dot) + ".lvr";
}

QString htmlPage(const HtmlForm &form)
{
    QString page = QString(Head).replace(u"%1"_qs, safe(form.title)) + u'\n';
    bool isFirst = true;
    for (const QString &line : form.extPar) {
        const ExternalParameter parameter = ExternalParameter::fromLine(line);
        if (parameter.name.isEmpty() || !parameter.asked())
            continue;
        if (std::exchange(isFirst, false)) {
            const QString archive = runArchiveOf(form.projectFile);
            const qsizetype name = std::max(archive.lastIndexOf(u'/'), archive.lastIndexOf(u'\\')) + 1;
            const QString program = Settings::text(QStringLiteral("Html/CgiProgram"), QStringLiteral("lvcgi.exe"));
            page += QString(FormHead).arg(safe(program), focusOn(parameter.name), safe(form.database), safe(form.user),
                                          safe(archive.mid(name)), safe(form.title)) +
                    u'\n';
        }
        page += "  <tr>\n    <td align=\"left\" width=\"100%\">" + safe(parameter.caption) +
                ":</td>\n  </tr>\n  <tr>\n    <td align=\"left\" width=\"100%\" valign=\"center\">\n" +
                input(parameter, form) + "\n  </tr>\n";
    }
    if (!isFirst)
        page += QString(FormEnd) + u'\n';
    return withCrLf(page);
}
