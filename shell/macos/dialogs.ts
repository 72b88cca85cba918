/*
 * Shows the file dialogs of macOS by running a script in `osascript`. The question goes in as one
 * JSON argument, and the chosen paths come back as a JSON list on the output. Opening and saving
 * both go through `choose`, which turns the empty list of a cancelled dialog into null.
 */
import { posix } from 'node:path';
import { asciiJson, outputOf } from '../programs.ts';
import type { Dialogs, FileFilter } from '../types.ts';

/** One dialog shows files and folders here. What it says and offers comes in as an argument. */
const SCRIPT = String.raw`
function run(sent) {
  ObjC.import('AppKit');
  const asked = JSON.parse(sent[0]);
  const app = $.NSApplication.sharedApplication;
  app.setActivationPolicy(1);
  app.activateIgnoringOtherApps(true);
  const panel = asked.save ? $.NSSavePanel.savePanel : $.NSOpenPanel.openPanel;
  if (asked.title) panel.title = $(asked.title);
  if (asked.message) panel.message = $(asked.message);
  if (asked.buttonLabel) panel.prompt = $(asked.buttonLabel);
  if (asked.folder) panel.directoryURL = $.NSURL.fileURLWithPath($(asked.folder));
  if (asked.name) panel.nameFieldStringValue = $(asked.name);
  if (asked.extensions.length > 0) panel.allowedFileTypes = $(asked.extensions);
  panel.canCreateDirectories = true;
  if (!asked.save) {
    panel.canChooseFiles = asked.files;
    panel.canChooseDirectories = asked.folders;
    panel.allowsMultipleSelection = asked.many;
  }
  if (Number(panel.runModal) !== 1) return '[]';
  const paths = asked.save
    ? [ObjC.unwrap(panel.URL.path)]
    : ObjC.deepUnwrap(panel.URLs.valueForKey('path'));
  return JSON.stringify(paths).replace(
    /[\u007f-\uffff]/g,
    (letter) => '\\u' + letter.charCodeAt(0).toString(16).padStart(4, '0'),
  );
}`;

/** The dialog has no list of filters to switch between: it offers what any of them lets through. */
const extensionsOf = (filters: FileFilter[] = []): string[] => {
  const extensions = filters.flatMap((filter) => filter.extensions);
  // An empty list lifts the restriction, because the script then leaves the allowed types alone:
  // `png` in one filter and `*` in another let everything through.
  return extensions.includes('*') ? [] : extensions;
};

const choose = async (asked: Record<string, unknown>): Promise<string[] | null> => {
  const args = ['-l', 'JavaScript', '-e', SCRIPT, asciiJson(asked)];
  const paths: string[] = JSON.parse(await outputOf('osascript', args));
  return paths.length > 0 ? paths : null;
};

export const macosDialogs: Dialogs = {
  // Without a message the title takes its place. The options not named here reach the script under
  // their own names.
  open: ({ defaultPath, filters, title, message = title, ...dialog }) =>
    // Titles of open dialogs are not shown any more.
    choose({ ...dialog, title, message, folder: defaultPath, extensions: extensionsOf(filters) }),
  save: async ({ defaultPath = '', filters, title }) => {
    // The script takes folder and name apart: `/tmp/a.txt` becomes `/tmp` and `a.txt`. A bare
    // `a.txt` gets no folder, since `dirname` would answer `.` for it.
    const folder = defaultPath.includes('/') ? posix.dirname(defaultPath) : undefined;
    const name = posix.basename(defaultPath);
    const extensions = extensionsOf(filters);
    const paths = await choose({ save: true, title, message: title, folder, name, extensions });
    return paths?.[0] ?? null;
  },
};
