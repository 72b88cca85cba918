/*
 * Calls the timeline channels of a test application and checks their answers, the files they write
 * and what they hand to the desktop. Paths shown or opened through the desktop are recorded in two
 * arrays, and the placed `open` program keeps a state that tells how it was started. Written
 * timelines are read back with readXmeml or readFcpxml, so the tests compare cuts and not text.
 * One camera clip serves the whole run. Installed editors, the arrays and the state of `open` are
 * reset around each test, while the application and temp folders last until the end, so a later
 * delivery can meet an earlier one's file.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { EditorClip } from '../../common/films/editor-clips.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeNumberedClip } from '../../tests/support/clips.ts';
import { lostInFinalCut, lostInResolve } from '../../tests/support/editor-links.ts';
import { placePrograms } from '../../tests/support/programs/index.ts';
import { readFcpxml, readXmeml } from '../../tests/support/read-timeline.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { ceremonyTimelineChannels } from './ceremony-timelines.ts';
import { localCorrectionChannels } from './local-corrections.ts';
import { openInEditorChannels } from './open-in-editor.ts';
import { saveTimelineChannels } from './save-timelines.ts';

const app = testApplication();
afterAll(app.remove);
/**
 * The four groups of channels share one caller, so a test names a channel without caring which
 * module holds it. The groups are built from the same app, whose desktop and dialogs the tests
 * replace.
 */
const call = callerOf(app, (app) => ({
  ...openInEditorChannels(app),
  ...saveTimelineChannels(app),
  ...ceremonyTimelineChannels(app),
  ...localCorrectionChannels(app),
}));

/**
 * These two arrays are emptied in place after each test, since the functions below keep hold of
 * the arrays themselves. A new array would leave them writing into the old one.
 */
const revealed: string[] = [];
const opened: string[] = [];
app.desktop.revealPath = async (path) => {
  revealed.push(path);
};
// An empty answer means success and a text means failure, as with Electron's own openPath. The
// path is recorded in both cases, so an entry in opened does not prove that the file was there.
app.desktop.openPath = async (path) => {
  opened.push(path);
  return existsSync(path) ? '' : 'The file does not exist';
};

const { application, applications, temp } = app.folders;
const programs = placePrograms(join(application, 'bin'), 'open');
const PREMIERE = 'Adobe Premiere Pro 2026/Adobe Premiere Pro 2026.app';
const FINAL_CUT = 'Final Cut Pro.app';
const RESOLVE = 'DaVinci Resolve/DaVinci Resolve.app';
const install = (...names: string[]) => {
  for (const name of names) mkdirSync(join(applications, name), { recursive: true });
};
/**
 * The program runs on its own, so its state may come later than the channel's answer. The
 * expectation inside waitFor fails until the arguments are there, which makes it try again. The
 * inner opened holds those arguments and hides the array of the same name.
 */
const started = () =>
  vi.waitFor(() => {
    const { opened } = programs.stateOf('open');
    expect(opened).toBeDefined();
    return opened;
  });

let camera: string;
// PATH is replaced before any channel is called, so that `open` is found among the placed
// programs. The date in the folder's name and the & in the clip's name are there for the tests:
// titles take their date from the folder, and the & must survive escaping in XML.
beforeAll(async () => {
  vi.stubEnv('PATH', programs.searchPath);
  const folder = join(application, '2024-06-15 Smith');
  mkdirSync(folder);
  const encoder = ['-c:v', 'libx264', '-preset', 'ultrafast', '-timecode', '10:11:12:13'];
  camera = await makeNumberedClip(folder, 'a & b.mp4', { frames: 200, encoder });
});
// Without this, started would find the arguments that an earlier test left and answer before the
// new program has run.
beforeEach(() => {
  programs.setState('open', {});
});
// No editor is installed when the next test begins: each test installs what it needs, and install
// makes the applications folder again through its recursive mkdir.
afterEach(() => {
  removeFolder(applications);
  revealed.length = 0;
  opened.length = 0;
});

/**
 * A cut takes one second of the film from inSec on, and more can override any of its fields. The
 * length is that of the film, not of the source: the cut at half speed in film still fills the
 * second from 1 to 2.
 */
const cut = (inSec: number, more: Partial<EditorClip> = {}): EditorClip => ({
  ...{ file: camera, inSec, outSec: inSec + 1, sourceAudioMuted: true },
  ...more,
});
const songPath = join(application, 'song.mp3');
const longPath = join(application, 'long.mp3');
// The songs hold no real sound. They have to exist, as a lost file makes an export fail.
for (const path of [songPath, longPath]) writeFileSync(path, 'sound');
const song = { path: songPath, inSec: 0, outSec: 2 };
const film = () => ({ clips: [cut(1), cut(3, { rotation: 90, speed: 0.5 })], songs: [song] });
const read = (path: string) =>
  (path.endsWith('.xml') ? readXmeml : readFcpxml)(readFileSync(path, 'utf8'));

test.each([
  { editor: 'premiere', format: 'XMEML', ending: '.xml', name: PREMIERE },
  // A file that its editor cannot read would be said to be open there.
  { editor: 'premiere', format: 'fcpxml', ending: '.xml', name: PREMIERE },
  { editor: undefined, format: undefined, ending: '.xml', name: PREMIERE },
  { editor: 'davinci', format: 'xmeml', ending: '.xml', name: RESOLVE },
  { editor: 'davinci', format: 'fcpxml', ending: '.fcpxml', name: RESOLVE },
  { editor: 'fcp', format: 'fcpxml', ending: '.fcpxml', name: FINAL_CUT },
] as const)(
  '$editor gets a timeline that it reads, also when asked for $format',
  async (choice) => {
    const { editor, format, ending, name } = choice;
    install(PREMIERE, RESOLVE, FINAL_CUT);
    // The camera's own file is used as a live sound too, so one file stands in the timeline both
    // as picture and as sound.
    const songs = [{ path: camera, kind: 'live' as const, inSec: 1, outSec: 2 }];
    const request = { ...film(), songs, editor, format, round: 3 };
    const result = await call('open-timeline-in-editor', request);
    expect(result).toMatchObject({ ok: true, opened: true });
    const file = 'file' in result ? result.file : '';
    expect(await started()).toEqual(['-a', join(applications, name), file]);
    // Several rows ask for the same title in the same folder, so all but the first of an ending
    // get a number in brackets. The expression allows one digit for it.
    expect(basename(file)).toMatch(/^15\.06\.2024 - Highlights - Round 3( \(\d\))?\./);
    expect(file.endsWith(ending)).toBe(true);
    // The check follows the kind of file and not the editor: an .fcpxml for DaVinci Resolve is
    // checked with lostInFinalCut as well. Files for Premiere Pro go through neither check.
    const lostFiles = ending === '.xml' ? lostInResolve : lostInFinalCut;
    if (name !== PREMIERE) expect(await lostFiles(readFileSync(file, 'utf8'))).toEqual([]);
    // The live sound and the cameras' sounds are cuts of their own in what is read back, so the
    // pictures are picked out before places are compared.
    const pictures = read(file).cuts.filter(({ kind }) => kind === 'video');
    expect(pictures.map(({ sourceIn, start, end }) => [sourceIn, start, end])).toEqual([
      [1, 0, 1],
      [3, 1, 2],
    ]);
    expect(revealed).toEqual([]);
  },
);

test('Final Cut Pro gets songs, speeds and turns; where it is missing, the file is shown', async () => {
  // The second song has no outSec and is expected to end with the film, at 2 seconds. The request
  // has no round either: the 3 in the file's name is read from the film's name, where
  // timelineTitle looks for "round" and a number.
  const songs = [song, { path: longPath, kind: 'live' as const, fadeInSec: 1 }];
  const name = 'Smith - Highlights - Round 3';
  const result = await call('open-timeline-in-fcp', { ...film(), songs, name });
  expect(result).toMatchObject({ opened: false, manual: true, reason: 'fcp-not-found' });
  const file = 'file' in result ? result.file : '';
  expect(file).toContain('Round 3');
  expect(revealed).toEqual([file]);
  const { cuts, length } = read(file);
  expect(length).toBe(2);
  expect(cuts.find(({ rotation }) => rotation === 90)).toMatchObject({ speed: 0.5, start: 1 });
  const heard = cuts.filter(({ kind, isMuted }) => kind === 'audio' && !isMuted);
  expect(heard.map(({ file, end }) => [file, end])).toEqual([
    [songPath, 2],
    [longPath, 2],
  ]);
});

test('marked clips keep their marks in DaVinci Resolve when black ones come between', async () => {
  const clips = [0, 1, 2, 3].map((start) => cut(start, { flagged: start % 2 === 0 }));
  // The black piece from 1.1 to 1.4 lies inside the second clip and parts it in two. The timeline
  // then holds clip 0, the first part, black, the second part and clip 2, so the marks of clips 0
  // and 2 belong to the items 0 and 4.
  const songEnding = {
    ...{ schema: 1, fps: 25, video_end: 4, audio_end: 4, output_end: 4 },
    join_blackouts: [{ start: 1.1, end: 1.4 }],
  };
  const flagged = [0, 2];
  // DaVinci Resolve needs more than its folder here: the scripting library and modules must be
  // found before a script is written. The import itself does not succeed, so the user is still
  // told to do it by hand.
  const bundle = join(applications, RESOLVE, 'Contents');
  mkdirSync(join(bundle, 'Libraries/Fusion'), { recursive: true });
  mkdirSync(join(bundle, 'Resources/Developer/Scripting/Modules'), { recursive: true });
  writeFileSync(join(bundle, 'Libraries/Fusion/fusionscript.so'), '');
  const result = await call('open-timeline-in-resolve', { clips, songEnding, flagged });
  expect(result).toMatchObject({ manual: true, reason: 'UNKNOWN' });
  const timelines = join(temp, 'Tovix Timelines');
  // The folder is read anew at each call, because the second request below adds another script to
  // it.
  const scripts = () =>
    readdirSync(timelines)
      .filter((name) => name.endsWith('.py'))
      .map((name) => readFileSync(join(timelines, name), 'utf8'));
  expect(scripts()[0]).toContain('FLAGGED = [0, 4]');
  await call('open-timeline-in-resolve', { clips });
  // A project holds one timeline of a name.
  expect(new Set(scripts().map((text) => /TIMELINE = .*/.exec(text)?.[0])).size).toBe(2);
});

test('what cannot be written is told, not thrown', async () => {
  const clips = [cut(0, { file: '/gone/lost.mp4' })];
  const error = 'Cannot read original media: lost.mp4. Reconnect the source and export again.';
  // The error is the same for each editor and names the lost file without its folder. The channel
  // answers it as a value, so a caller has to look at ok and cannot rely on a rejection.
  for (const editor of ['premiere', 'davinci', 'fcp'] as const)
    expect(await call('open-timeline-in-editor', { clips, editor })).toEqual({ ok: false, error });
  // The user has already chosen a path here, and still no file may appear at it: the sources are
  // read before anything is written.
  app.dialogs.save = async () => join(temp, 'never.xml');
  expect(await call('export-xml-from-clips', { clips, format: 'xmeml' })).toEqual({
    ok: false,
    error,
  });
  expect(existsSync(join(temp, 'never.xml'))).toBe(false);
});

test('two films opened at once are two files', async () => {
  // Both requests have the same title. Were they not delivered one by one, each could find the
  // same name free before the other had written its file, and one film would replace the other.
  const results = await Promise.all(
    [1, 2].map(() => call('open-timeline-in-editor', { ...film(), editor: 'davinci' })),
  );
  const files = results.map((result) => ('file' in result ? result.file : ''));
  expect(new Set(files).size).toBe(2);
});

test('where another user of the computer has the folder of timelines, there is one beside it', async () => {
  const shared = join(application, 'shared');
  mkdirSync(shared);
  // A plain file takes the name of the timelines' folder, so that folder can be neither made nor
  // used, much as when it belongs to somebody else. The timeline must still land somewhere within
  // shared.
  writeFileSync(join(shared, 'Tovix Timelines'), '');
  const folders = { ...app.folders, temp: shared };
  const open = callerOf({ ...app, folders }, openInEditorChannels);
  const result = await open('open-timeline-in-editor', { ...film(), editor: 'davinci' });
  expect(result).toMatchObject({ ok: true, file: expect.stringContaining(shared) });
});

test('a finished film’s cuts are saved beside it, with the cameras’ own files', async () => {
  const outputDir = join(application, 'film');
  mkdirSync(outputDir);
  // The folder has no list of clips yet, and this channel rejects then, where the channels for
  // opening answer with ok: false.
  await expect(call('export-timeline-xml', { outputDir })).rejects.toThrow('No clips found');
  // The film's folder holds just a link to the camera's file. The timeline must name what the link
  // leads to, which is why the cut read back below has camera as its file.
  symlinkSync(camera, join(outputDir, '0000_a.mp4'));
  const rows = [
    { file: join(outputDir, '0000_a.mp4'), start_in_file: 2, duration: 1, start_in_video: 0 },
  ];
  writeFileSync(join(outputDir, 'selected_clips.json'), JSON.stringify(rows));
  for (const [format, name] of [
    ['xmeml', 'Highlights.xml'],
    [undefined, 'Highlights.fcpxml'],
  ] as const) {
    const path = await call('export-timeline-xml', { outputDir, format });
    expect(path).toBe(join(outputDir, name));
    expect(read(path).cuts[0]).toMatchObject({ file: camera, sourceIn: 2, start: 0, end: 1 });
    expect(opened.at(-1)).toBe(path);
  }
  // Of a given name the last part counts: "../cut.fcpxml" is written as cut.fcpxml within
  // outputDir, not one folder above it.
  const outside = await call('export-timeline-xml', { outputDir, outputName: '../cut.fcpxml' });
  expect(outside).toBe(join(outputDir, 'cut.fcpxml'));
});

test('the user chooses where a timeline is saved', async () => {
  const asked: unknown[] = [];
  app.dialogs.save = async (dialog) => {
    asked.push(dialog);
    // The dialog is recorded before it is answered, so the length is 1 at the first request, which
    // is cancelled, and greater at later ones, which get a path. These clips also have the other
    // shape, with start_in_file and duration in place of inSec and outSec.
    return asked.length === 1 ? null : join(temp, 'mine.fcpxml');
  };
  const clips = [{ file: camera, start_in_file: 1, duration: 1 }];
  expect(await call('export-xml-from-clips', { clips })).toEqual({ ok: false, cancelled: true });
  const path = join(temp, 'mine.fcpxml');
  expect(await call('export-xml-from-clips', { clips })).toEqual({ ok: true, path });
  // The cancelled request has shown nothing, so the one path comes from the second.
  expect(revealed).toEqual([path]);
  expect(asked[0]).toEqual({
    title: 'Save timeline XML',
    defaultPath: '15.06.2024 - Highlights.fcpxml',
    filters: [{ name: 'XML', extensions: ['fcpxml'] }],
  });
  // Both formats are saved to the one path that the dialog gives, each over the last, and songs
  // must reach either of them.
  for (const format of ['xmeml', 'fcpxml']) {
    await call('export-xml-from-clips', { clips, songs: [song], format });
    expect(readFileSync(path, 'utf8')).toContain('song.mp3');
  }
});

test('a ceremony’s timelines open under their public names', async () => {
  const folder = join(application, 'ceremony');
  mkdirSync(folder);
  const [xml, fcpxml] = [join(folder, 'zaze_premiere.xml'), join(folder, 'zaze_fcp.fcpxml')];
  expect(await call('zaze-open-fcp', fcpxml)).toEqual({ ok: false, error: 'no fcpxml' });
  for (const file of [xml, fcpxml]) writeFileSync(file, '<xml/>');

  // No editor is installed yet, so the file goes to the desktop's openPath. Once Final Cut Pro is
  // there, its timeline goes through `open` instead, and with DaVinci Resolve missing the file is
  // just revealed.
  expect(await call('zaze-open-premiere', xml)).toBe(true);
  expect(basename(opened[0] ?? '')).toBe('ceremony_premiere.xml');
  // A folder that an old version left behind is no editor.
  install('Adobe Premiere Pro 2024');
  expect(await call('zaze-open-premiere', xml)).toBe(true);
  expect(opened).toHaveLength(2);
  install(FINAL_CUT);
  expect(await call('zaze-open-fcp', fcpxml)).toMatchObject({ opened: true });
  expect((await started()).at(-1)).toContain('ceremony_fcp.fcpxml');
  const result = await call('zaze-open-resolve', { xmlPath: xml });
  expect(result).toMatchObject({ manual: true, reason: 'resolve-not-found' });
  expect(basename(revealed[0] ?? '')).toBe('ceremony_premiere.xml');
});

test('a ceremony’s timeline that is gone is not said to be open', async () => {
  // The editors are installed so that the missing file alone can be the cause of each refusal.
  install(PREMIERE, FINAL_CUT);
  const gone = join(application, 'moved/cut.xml');
  expect(await call('zaze-open-premiere', gone)).toBe(false);
  expect(await call('zaze-open-resolve', { xmlPath: gone })).toMatchObject({ ok: false });
  const old = join(application, 'moved/zaze_fcp.fcpxml');
  expect(await call('zaze-open-fcp', old)).toEqual({ ok: false, error: 'no fcpxml' });
  expect(revealed).toEqual([]);
});

test('only a developer’s own tool corrects films', async () => {
  const refusal = 'Corrections are not available in this version.';
  await expect(call('local-corrections', 1)).rejects.toThrow(refusal);
  mkdirSync(join(application, 'backend'));
  // The tool hands its request back, so the answer { done: 1 } shows that the module was loaded
  // and was given the argument. It is written after the first call, so the channel must look for
  // it at each call.
  const tool = 'export const correctSavedProject = async ({ request }) => ({ done: request });';
  writeFileSync(join(application, 'backend/local-corrections.mjs'), tool);
  expect(await call('local-corrections', 1)).toEqual({ done: 1 });
  // The tool is still in its place here, so the refusal comes from isPackaged alone.
  const packaged = callerOf({ ...app, isPackaged: true }, localCorrectionChannels);
  await expect(packaged('local-corrections', 1)).rejects.toThrow(refusal);
});
