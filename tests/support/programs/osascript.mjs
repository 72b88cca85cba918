/*
 * Checks the command line, then runs the given JavaScript in a context of its own, where `$` and
 * `ObjC` play the Objective-C bridge, and prints what its `run(sent)` returns. A panel takes the
 * members it knows, with values of the right kind, and answers with the paths that the state holds
 * as `chosen`. What the script has set on the panel goes into the state as `shown`.
 */
import { existsSync, statSync } from 'node:fs';
import { extname } from 'node:path';
import { runInNewContext } from 'node:vm';
import { args, keep, refuse, state } from './program.mjs';

/** Runs the script itself, over a small model of the system's panels. */

const [language, name, option, script, ...sent] = args;
if (language !== '-l' || name !== 'JavaScript' || option !== '-e') refuse('usage');
// biome-ignore lint/suspicious/noControlCharactersInRegex: only ASCII arrives whole everywhere
if (sent.some((text) => /[^\x00-\x7f]/.test(text))) refuse('An argument came in damaged');

/**
 * A value on the native side of the bridge. A plain string fails `isText`, so a script has to wrap
 * its texts with `$()`, while flags stay plain booleans.
 */
class Native {
  constructor(value) {
    this.value = value;
  }
}
const wrap = (value) => new Native(value);
const isText = (value) => value instanceof Native && typeof value.value === 'string';
const isFlag = (value) => typeof value === 'boolean';
const isList = (value) => value instanceof Native && Array.isArray(value.value);

const SAVE = {
  title: isText,
  message: isText,
  prompt: isText,
  directoryURL: (value) => value instanceof Native && existsSync(value.value.path),
  nameFieldStringValue: isText,
  allowedFileTypes: isList,
  canCreateDirectories: isFlag,
};
const OPEN = {
  ...SAVE,
  canChooseFiles: isFlag,
  canChooseDirectories: isFlag,
  allowsMultipleSelection: isFlag,
};

const mayChoose = (path, shown) => {
  // A path that does not exist is judged as a file, so a new name can be chosen for saving. Types
  // have no dot: `/a/film.mp4` needs `mp4` in the list.
  if (existsSync(path) && statSync(path).isDirectory()) return shown.canChooseDirectories === true;
  const types = shown.allowedFileTypes;
  return shown.canChooseFiles !== false && (!types || types.includes(extname(path).slice(1)));
};

const panel = (members) => {
  const shown = {};
  const run = () => {
    const { chosen } = state;
    // Kept before the choice is judged, so that the state tells what was shown even when the user
    // cancels or the choice is refused.
    state.shown = shown;
    keep();
    if (!chosen) return 0;
    if (!chosen.every((path) => mayChoose(path, shown))) refuse('The user cannot choose that');
    if (chosen.length > 1 && !shown.allowsMultipleSelection) refuse('The user can choose only one');
    return 1;
  };
  return new Proxy(shown, {
    set: (_shown, member, value) => {
      // A member that this panel lacks fails like a wrong value: a save panel does not take
      // `canChooseFiles`.
      if (!members[member]?.(value)) throw new TypeError(`${member} does not take that`);
      shown[member] = value instanceof Native ? value.value : value;
      return true;
    },
    get: (_shown, member) => {
      // Methods without arguments are called by being read.
      if (member === 'runModal') return run();
      if (member === 'URL') return { path: wrap(state.chosen[0]) };
      if (member === 'URLs') return { valueForKey: (key) => key === 'path' && wrap(state.chosen) };
      throw new TypeError(`The panel has no ${String(member)}`);
    },
  });
};

const $ = Object.assign(wrap, {
  NSApplication: {
    sharedApplication: { setActivationPolicy: () => true, activateIgnoringOtherApps: () => {} },
  },
  NSURL: { fileURLWithPath: (path) => wrap({ path: path.value }) },
  NSSavePanel: { savePanel: panel(SAVE) },
  NSOpenPanel: { openPanel: panel(OPEN) },
});
const unwrap = (native) => native.value;
const ObjC = { import: () => {}, unwrap, deepUnwrap: unwrap };

console.log(runInNewContext(`${script}\nrun(sent)`, { $, ObjC, sent }));
