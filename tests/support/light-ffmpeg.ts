import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { removeFolder } from './remove-folder.ts';

/**
 * Debian's FFmpeg loads 200 libraries, sound cards and voices among them, and that takes longer than
 * a test's film. Tests run the same FFmpeg with one empty library in the place of those that nothing
 * here uses. Whoever calls one after all ends, and so does the run, with its name.
 */

const PROGRAMS = ['ffmpeg', 'ffprobe'];
const OWN = /^lib(av|sw|postproc)/;
const USED =
  /^lib(c|m|z|stdc\+\+|x264|x265|mp3lame|opus|vorbis|vorbisenc|gnutls|aom|vpx|gme|openmpt|vidstab)\.so/;
/** Filters that speak, for which all is loaded. */
const SPEAKS = '*flite=*';
/** As many as one of the tests that run at once has; threads for all would cost more than they do. */
const PROCESSORS = 2;
const EMPTY = 'empty.so';
const FOLDER = 'tovix-light-ffmpeg-';

const tell = (program: string, ...args: string[]): string =>
  execFileSync(program, args, { encoding: 'utf8', maxBuffer: 2 ** 26 });

const librariesOf = (file: string): string[] =>
  [...tell('readelf', '-d', file).matchAll(/NEEDED.*\[(.*)\]/g)].map(([, name = '']) => name);

const missedIn = (folder: string): string => join(folder, 'missed');

/** Names with versions, as in `clGetPlatformIDs@OPENCL_1.0`. */
const symbolsOf = (file: string) => {
  const given: string[] = [];
  const wanted: string[] = [];
  const lines = tell('readelf', '-W', '--dyn-syms', file).matchAll(
    /(GLOBAL|WEAK) +\S+ +(\S+) (\S+)/g,
  );
  for (const [, binding, place, name = ''] of lines) {
    if (place !== 'UND') given.push(name.replace('@@', '@'));
    else if (binding === 'GLOBAL') wanted.push(name);
  }
  return { given, wanted };
};

/** Some tests expect FFmpeg to fail: what it lacked is written down for the end of the run. */
const sourceOf = (symbols: string[], missed: string): string => {
  const functions = symbols.map((symbol) => {
    const [name] = symbol.split('@');
    return `void ${name}(void) { end("${name}"); }`;
  });
  return `
    #define _GNU_SOURCE
    #include <sched.h>
    #include <stdio.h>
    #include <stdlib.h>
    #include <string.h>
    int sched_getaffinity(pid_t process, size_t size, cpu_set_t *processors) {
      memset(processors, 0, size);
      for (int one = 0; one < ${PROCESSORS}; one++) CPU_SET(one, processors);
      return 0;
    }
    static void end(const char *name) {
      FILE *missed = fopen("${missed}", "a");
      fprintf(missed, "%s\\n", name);
      fclose(missed);
      abort();
    }
    ${functions.join('\n')}
  `;
};

const versionsOf = (symbols: string[]): string => {
  const versions = new Map<string, string[]>();
  for (const symbol of symbols) {
    const [name = '', version] = symbol.split('@');
    if (version) versions.set(version, [...(versions.get(version) ?? []), name]);
  }
  return [...versions]
    .map(([version, names]) => `${version} { global: ${names.join('; ')}; };`)
    .join('\n');
};

const replaceLibraries = (folder: string, program: string): void => {
  const files = new Map(
    [...tell('ldd', program).matchAll(/(\S+) => (\/\S+)/g)].map(([, name = '', file = '']) => [
      name,
      file,
    ]),
  );
  const own = [...files.keys()].filter((name) => OWN.test(name));
  const others = new Set(own.flatMap((name) => librariesOf(files.get(name) ?? '')));
  for (const name of own) others.delete(name);
  const kept = [...others].filter((name) => USED.test(name));
  const symbols = [...own, ...kept].map((name) => symbolsOf(files.get(name) ?? ''));
  const given = new Set(symbols.flatMap((library) => library.given));
  const wanted = new Set(symbols.slice(0, own.length).flatMap((library) => library.wanted));
  const lacking = [...wanted].filter((symbol) => !given.has(symbol));

  const empty = join(folder, EMPTY);
  writeFileSync(join(folder, 'empty.c'), sourceOf(lacking, missedIn(folder)));
  writeFileSync(join(folder, 'versions'), versionsOf(lacking));
  const flags = ['-w', '-shared', '-fPIC', '-fno-builtin', '-Wl,--version-script=versions'];
  execFileSync('cc', [...flags, '-o', empty, 'empty.c'], { cwd: folder });
  for (const name of others) if (!kept.includes(name)) symlinkSync(empty, join(folder, name));
};

/** For the whole run, of which each project asks; without the tools for it FFmpeg is used as it is. */
export default (): (() => void) | undefined => {
  if (process.platform !== 'linux' || process.env.PATH?.includes(FOLDER)) return;
  const folder = mkdtempSync(join(tmpdir(), FOLDER));
  const remove = () => removeFolder(folder);
  try {
    for (const name of PROGRAMS) {
      const program = tell('which', name).trim();
      if (name === 'ffmpeg') replaceLibraries(folder, program);
      const script = `#!/bin/sh
case "$*" in
  ${SPEAKS}) ;;
  *) export LD_LIBRARY_PATH='${folder}' LD_PRELOAD='${folder}/${EMPTY}' ;;
esac
exec '${program}' "$@"
`;
      writeFileSync(join(folder, name), script, { mode: 0o755 });
      tell(join(folder, name), '-version');
    }
  } catch {
    remove();
    return;
  }
  process.env.PATH = `${folder}${delimiter}${process.env.PATH}`;
  return () => {
    const missed = missedIn(folder);
    if (existsSync(missed)) {
      console.error(`light-ffmpeg.ts leaves out what is used:\n${readFileSync(missed, 'utf8')}`);
      process.exitCode = 1;
    }
    remove();
  };
};
