/* The script library as a program without Qt sees it: from two threads, in whatever folder, with a locale of its own. */
#include "lvscript.h"

#include <locale.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <threads.h>
#include <unistd.h>

/* Changed only from main's thread: longCall runs no check of its own, so the count needs no lock. */
static int failures = 0;

static void check(int good, const char *what, const char *seen)
{
    if (good)
        return;
    fprintf(stderr, "%s: \"%s\"\n", what, seen);
    ++failures;
}

/* Builds the length-prefixed form that fscript takes: "saida.txt" becomes the byte 9 and nine
   characters, with no closing zero. The length has one byte, so plain may hold at most 255
   characters. The result is room itself, which must outlive the call. */
static const unsigned char *text(const char *plain, unsigned char room[256])
{
    room[0] = (unsigned char)strlen(plain);
    memcpy(room + 1, plain, room[0]);
    return room;
}

static void put(const char *name, const char *content)
{
    /* Binary mode keeps each \r\n as written. */
    FILE *file = fopen(name, "wb");
    if (!file || fputs(content, file) < 0 || fclose(file) != 0)
        abort();
}

/* In the current folder: script, entrada.txt, saida.txt. */
static void convert(const char *script, int windows, char result[256])
{
    unsigned char layout[256], name[256], input[256], output[256], parameters[256], answer[256];
    fscript(text("layout.idw", layout), text(script, name), text("entrada.txt", input), text("saida.txt", output),
            (unsigned char)windows, (unsigned char)windows, text("QUEM=Jos\xE9", parameters), NULL, NULL, NULL, answer);
    /* The answer is length-prefixed too. At most 255 characters and the closing zero just fill the
       256 bytes of result. */
    memcpy(result, answer + 1, answer[0]);
    result[answer[0]] = 0;
}

static int longCall(void *result)
{
    /* A missing script also answers <error4>, so longo.sct must exist before the thread starts, or
       this would loop forever. */
    do
        convert("longo.sct", 0, result);
    while (strncmp(result, "<error4>", 8) == 0); /* the other thread was first */
    return 0;
}

/* The code must be a string literal, since it is joined to its neighbours at compile time. QUEM is
   declared here so that convert can pass its value. */
#define SCRIPT(code)                                                                                                  \
    "@BEGIN_EXTPAR\r\nQUEM=@STRING,9,0,,x\r\n@END_EXTPAR\r\n@BEGIN_SCRIPT\r\n" code "\r\n@END_SCRIPT\r\n\r\n"

int main(void)
{
    char folder[] = "/tmp/lvscript.XXXXXX", result[256], other[256], line[64] = "";
    thrd_t thread;
    int refused = 0;
    FILE *output;

    setlocale(LC_ALL, "C.UTF-8");
    if (!mkdtemp(folder) || chdir(folder) != 0)
        return 2;
    put("layout.idw", "PROJECT=Teste,F\r\n");
    put("entrada.txt", "a\r\n");
    put("curto.sct", SCRIPT("ReadLn(L); WriteLn(L + QUEM)"));
    put("longo.sct", SCRIPT("FOR i := 1 TO 3000000 DO x := i"));
    put("errado.sct", SCRIPT("WriteLn(Replace('a', 'a', 'b'))"));

    convert("curto.sct", 0, result);
    check(strcmp(result, "<ok>\n\r") == 0, "a plain call", result);
    output = fopen("saida.txt", "rb");
    /* "a" comes from entrada.txt and the rest from QUEM. The single byte E9 must come through
       unchanged although the locale is UTF-8. */
    check(output && fgets(line, sizeof line, output) && strcmp(line, "aJos\xE9\r\n") == 0, "its output", line);
    if (output)
        fclose(output);

    /* Without a display nothing is asked and no editor opens. */
    unsetenv("DISPLAY");
    convert("curto.sct", 1, result);
    check(strcmp(result, "<ok>\n\r") == 0, "a call that wants windows", result);
    check(fcreate(NULL, NULL, NULL) == 0 && fedit(NULL, NULL, NULL) == 0, "the editors", "");

    convert("errado.sct", 0, result);
    /* Fifteen characters cover both bracketed parts with their line ends; whatever follows is left
       open. */
    check(strncmp(result, "<error3>\n\r<9>\n\r", 15) == 0, "a function that the library lacks", result);
    convert("nada.sct", 0, result);
    check(strncmp(result, "<error4>", 8) == 0, "no script", result);

    /* Another thread may call, but not during a call. */
    if (thrd_create(&thread, longCall, other) != thrd_success)
        return 2;
    /* Stops at the first refusal, which leaves that answer in result for the check below.
       curto.sct has already run, so here <error4> cannot mean a missing script. */
    for (int i = 0; i < 100000 && !refused; ++i) {
        convert("curto.sct", 0, result);
        refused = strncmp(result, "<error4>", 8) == 0;
        thrd_yield();
    }
    /* Only after the join may other be read and longo.sct be removed. */
    thrd_join(thread, NULL);
    check(refused, "a call during another one", result);
    check(strcmp(other, "<ok>\n\r") == 0, "the other thread", other);

    check(strcmp(setlocale(LC_ALL, NULL), "C.UTF-8") == 0, "the locale", setlocale(LC_ALL, NULL));

    for (int i = 0; i < 6; ++i) {
        static const char *const names[] = {"layout.idw", "entrada.txt", "curto.sct", "longo.sct", "errado.sct", "saida.txt"};
        remove(names[i]);
    }
    /* rmdir takes only an empty folder, hence the removals first. */
    if (chdir("/") != 0 || rmdir(folder) != 0)
        return 2;
    return failures != 0;
}
