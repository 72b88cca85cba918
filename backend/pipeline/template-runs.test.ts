/*
 * Tests the reel channels and the board against real folders, links and a small shell script that
 * plays the Python program. The setup ships three packs and approves one footage folder, and the
 * tests share that application, so files written by one remain for the next. They check which
 * packs are listed, which paths are refused, how a board is limited and how picked footage is
 * gathered.
 */
import {
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { shipPipeline } from '../../tests/support/scripted-pipeline.ts';
import { approvedFootageFolders } from '../media/dialogs.ts';
import { pipelineChannels } from './pipeline-channels.ts';
import { reelBoardPayload } from './reels-template-runner.ts';

const app = testApplication();
afterAll(app.remove);
const call = callerOf(app, pipelineChannels);
const at = (...path: string[]) => join(app.folders.application, ...path);
const packs = join(app.folders.resources, 'pipeline/reference_bank/reels_templates');

/**
 * The content is the path itself, so files written to different places differ.
 */
const write = (...path: string[]): string => {
  mkdirSync(dirname(at(...path)), { recursive: true });
  writeFileSync(at(...path), path.join('/'));
  return at(...path);
};

beforeAll(() => {
  // $2 is the command and $4 the template's root, as loadTemplate orders its arguments. The good
  // pack prints noise before its answer, because only the last line counts; the silent one matches
  // no case and prints nothing.
  const load = `case "$4" in *good) echo noise; echo '{"ok":true,"template_id":"t"}';; *bad) echo '{"ok":false,"message":"no slots"}';; esac`;
  // Any other command prints a failure, a line that is no JSON and an object cut off without a
  // line break. Just the first may become an event.
  shipPipeline(
    app,
    `[ "$2" = load ] && { ${load}; exit; }; printf '{"ok":false,"error":"e"}\\nnoise\\n{"ok"'`,
  );
  for (const pack of ['good', 'bad', 'silent']) {
    mkdirSync(join(packs, pack));
    writeFileSync(join(packs, pack, 'template.json'), '{}');
  }
  // Without a template.json this folder is passed over and never handed to the program.
  mkdirSync(join(packs, 'no-pack'));
  write('card', 'a.mp4');
  // Approval is looked up by real path, so the entry has to be one.
  approvedFootageFolders.add(at('card'));
});

test('only packs that the reels program accepts are listed; of the others the log tells', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(await call('reels-list-templates')).toEqual([
    { ok: true, template_id: 't', root: join(packs, 'good') },
  ]);
  expect(log.mock.calls.join()).toContain('bad cannot be used: no slots');
  log.mockRestore();
});

test('a run reads its template and footage only from where they may lie', async () => {
  // The link lies among the packs but leads out of them, so its real path is refused.
  symlinkSync(at('card'), join(packs, 'linked'));
  symlinkSync(at('card'), at('way'));
  write('other', 'a.mp4');
  const run = (templateRoot: string, footageDir: string) =>
    call('run-reel-template', { templateRoot, footageDir });
  const good = join(packs, 'good');
  const outside = 'Reels path is outside its approved folder';
  // The packs folder itself is refused too: a template has to lie below it.
  const refused: [template: string, footage: string, error: string][] = [
    [packs, at('card'), outside],
    [join(packs, 'linked'), at('card'), outside],
    [join(good, '../../..'), at('card'), outside],
    [good, at('other'), 'Reels footage folder was not selected by the user'],
    [good, at('card/../other'), 'Reels footage folder was not selected by the user'],
    [good, '', 'Reels template and footage folder are required'],
  ];
  for (const [template, footage, error] of refused)
    await expect(run(template, footage)).rejects.toThrow(error);
  // Refusals come before the run folder is made. This has to be checked ahead of the accepted run
  // below, which creates it.
  expect(existsSync(join(app.folders.userData, 'projects'))).toBe(false);
  // A link to the chosen folder is that folder.
  expect(await run(good, at('way'))).toMatchObject({
    code: 0,
    events: [{ error: 'e' }],
    error: { ok: false, error: 'e' },
    outputPath: null,
    board: null,
  });
});

test('a board shows clips of the chosen footage only, and ten reserves', async () => {
  const footageDir = at('card');
  const primary = { file: 'a.mp4', start: 2 };
  // Four more than a board may hold.
  const reserves = Array(14).fill(primary);
  const board = await reelBoardPayload({
    footageDir,
    manifest: { slots: [{ primary, reserves }] },
  });
  expect(board.slots[0]?.primary).toEqual({ ...primary, source_path: at('card', 'a.mp4') });
  expect(board.slots[0]?.reserves).toHaveLength(10);
  write('card', 'notes.txt');
  // The link is inside the footage folder and its target outside; the target decides.
  symlinkSync(write('secret.mp4'), at('card', 'link.mp4'));
  // A missing file name resolves to the footage folder itself, which does not count as lying
  // inside it.
  const refused = [
    ['../secret.mp4', 'leaves the selected'],
    ['link.mp4', 'leaves the selected'],
    [undefined, 'leaves the selected'],
    ['notes.txt', 'not a supported video'],
  ];
  for (const [file, error] of refused) {
    const manifest = { slots: [{ primary: { file } }] };
    await expect(reelBoardPayload({ footageDir, manifest })).rejects.toThrow(error);
  }
});

test('one folder alone is used as it is', async () => {
  // This folder is not approved beforehand; staging it is what adds it to the approved ones.
  const dir = dirname(write('alone', 'a.mp4'));
  expect(await call('reels-stage-footage', { dirs: [dir] })).toEqual({ dir, staged: false });
  expect(approvedFootageFolders.has(dir)).toBe(true);
  expect(await call('reels-stage-footage', {})).toBeNull();
});

test('files and folders become one folder of videos, however links lead', async () => {
  const first = write('mixed', 'C1.MP4');
  write('cards', 'deep', 'c1.mp4');
  write('cards', 'deep', 'notes.txt');
  // The link leads back to its own ancestor, so a walk that followed it blindly would not end.
  symlinkSync(at('cards'), at('cards', 'deep', 'round'));
  // A second name for the same data still counts as a clip of its own, whereas the file picked
  // twice counts once.
  linkSync(first, at('cards', 'same.mov'));
  const picked = { files: [first, first], dirs: [at('cards')] };
  // Two stagings begin together and must not share a folder.
  const staged = await Promise.all([1, 2].map(() => call('reels-stage-footage', picked)));
  const dirs = staged.map((answer) => answer?.dir as string);
  expect(new Set(dirs).size).toBe(2);
  for (const dir of dirs) {
    expect([dirname(dir), basename(dir)]).toEqual([
      at('mixed'),
      expect.stringMatching(/^Tovix Reels Selection \d{4}-\d\d-\d\dT\d\d-\d\d-\d\d/),
    ]);
    // C1.MP4 and c1.mp4 would collide where case is ignored, so the second gets a number.
    expect(readdirSync(dir).sort()).toEqual(['C1.MP4', 'c1_2.mp4', 'same.mov']);
    // The same inode shows that the clip was linked and not copied.
    expect(statSync(join(dir, 'C1.MP4')).ino).toBe(statSync(first).ino);
    expect(approvedFootageFolders.has(dir)).toBe(true);
  }
  const nothing = call('reels-stage-footage', { files: [at('cards/deep/notes.txt')] });
  await expect(nothing).rejects.toThrow('No video files in the selection');
});
