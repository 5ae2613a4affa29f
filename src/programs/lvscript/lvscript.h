#ifndef LVSCRIPT_H
#define LVSCRIPT_H

/*
 * Conversion scripts for other programs: a script reads a text file or a database and writes the data file of the
 * documents.
 *
 * A text is a byte with its length, 0 to 255, and as many bytes of Windows-1252; names of files too. A null pointer is
 * an empty text. Names without a folder count from the current folder. A Boolean is a byte, 0 for false.
 *
 * Calls may come from any thread, one at a time: one that comes during another is refused.
 *
 * To link, with this header beside prog.c and BIN for the folder of the programs:
 *     gcc prog.c BIN/lvscript.so -Wl,-rpath,BIN
 */

#ifdef _WIN32
#define LVSCRIPT_API __declspec(dllexport)
#else
#define LVSCRIPT_API __attribute__((visibility("default")))
#endif

#ifdef __cplusplus
extern "C" {
#endif

/* DescFile: the index of the project's layout, which "lvproject index nota.lvr nota.idw" writes. WorkDir: the project's
 * archive, or empty. */

/* Asks for the kind of a new script, writes it and opens the editor. False when it was given up, or without a display.
 */
LVSCRIPT_API unsigned char fcreate(const unsigned char *DescFile, const unsigned char *ScriptFile,
                                   const unsigned char *WorkDir);

/* Opens the editor. True when the script was saved as the editor was closed. False without a display. */
LVSCRIPT_API unsigned char fedit(const unsigned char *DescFile, const unsigned char *ScriptFile,
                                 const unsigned char *WorkDir);

/*
 * Runs a script over InputFile (a text; scripts that read a database take none) and writes OutputFile.
 * ShowProgress and AskParameters count only where there is a display. ExtParValues has a line "NAME=value" for each
 * external parameter. User, Password and Database, when not empty, stand for those of the script.
 * Result has room for 256 bytes. Its text begins with "<ok>", or it is "<error", a digit, ">", the position in the
 * script between "<" and ">", and the message, each after a line break.
 * Only after "<ok>" is OutputFile whole. After an error it holds what was written until then, or it is still the file
 * of an earlier call, when the script never began.
 * "<ok>" says nothing of the values: only lvscript.log, beside lvrun.log, tells which ones the script misread.
 * Print OutputFile with a project that has no script (SENHA = 0), or it is converted once more.
 */
LVSCRIPT_API void fscript(const unsigned char *DescFile, const unsigned char *ScriptFile,
                          const unsigned char *InputFile, const unsigned char *OutputFile, unsigned char ShowProgress,
                          unsigned char AskParameters, const unsigned char *ExtParValues, const unsigned char *User,
                          const unsigned char *Password, const unsigned char *Database, unsigned char *Result);

#ifdef __cplusplus
}
#endif

#endif
