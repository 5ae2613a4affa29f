/* What a program of others pays for a call of the script library. */
#include "lvscript.h"

#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <time.h>
#include <unistd.h>

static const unsigned char *text(const char *plain, unsigned char room[256])
{
    room[0] = (unsigned char)strlen(plain);
    memcpy(room + 1, plain, room[0]);
    return room;
}

static int put(const char *name, const char *content)
{
    FILE *file = fopen(name, "wb");
    return file && fputs(content, file) >= 0 && fclose(file) == 0;
}

int main(void)
{
    static const char layout[] = "PROJECT=Notas,F\r\nPAGE=NOTA,N,1,1,1,1,1\r\nFIELD=NOTA,CODIGO,STRING,8,1,0,\r\n"
                                 "FIELD=NOTA,NOME,STRING,30,1,0,\r\n";
    static const char script[] = "@BEGIN_SCRIPT\r\nWHILE ReadLn(L) <> EOF DO\r\nBEGIN\r\n"
                                 "  NOTA.REC1.CODIGO := GetString(L, 1, 8);\r\n"
                                 "  NOTA.REC1.NOME := TrimStr(GetString(L, 9, 30));\r\n"
                                 "  BeginPage(NOTA);\r\n  WriteRecord(NOTA, REC1);\r\n  EndPage(NOTA)\r\nEND\r\n"
                                 "@END_SCRIPT\r\n\r\n";
    char folder[] = "/tmp/lvscript.XXXXXX";
    unsigned char rooms[4][256], result[256];
    struct timespec begin, end;
    if (!mkdtemp(folder) || chdir(folder) != 0 || !put("layout.idw", layout) || !put("script.sct", script) ||
        !put("in.txt", "00000001Ana\r\n00000002Maria Aparecida de Souza\r\n00000003Jo\xE3o\r\n"))
        return 2;
    text("layout.idw", rooms[0]);
    text("script.sct", rooms[1]);
    text("in.txt", rooms[2]);
    text("out.txt", rooms[3]);

    timespec_get(&begin, TIME_UTC);
    for (int i = 0; i < 1000; ++i) {
        fscript(rooms[0], rooms[1], rooms[2], rooms[3], 0, 0, NULL, NULL, NULL, NULL, result);
        if (memcmp(result + 1, "<ok>", 4) != 0)
            return 2;
    }
    timespec_get(&end, TIME_UTC);
    printf("1,000 calls of fscript with three lines of text\t%g\t<\t2\ts\n",
           (double)(end.tv_sec - begin.tv_sec) + (double)(end.tv_nsec - begin.tv_nsec) / 1e9);
    remove("layout.idw");
    remove("script.sct");
    remove("in.txt");
    remove("out.txt");
    return chdir("/") != 0 || rmdir(folder) != 0;
}
