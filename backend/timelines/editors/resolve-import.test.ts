/*
 * Runs the import into DaVinci Resolve against a substitute for its scripting modules. Each test
 * installs a behaviour as JSON in the library's place, and the calls that the script makes are
 * read back from a file beside it. The substitute application, the PATH and the list of revealed
 * files are shared, so the order of the tests matters: the first one needs the application to be
 * absent.
 */
import { cpSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { testApplication } from '../../../tests/support/application.ts';
import { placePrograms } from '../../../tests/support/programs/index.ts';
import { runProgram } from '../../tools/run-program.ts';
import { runResolveImport } from './resolve-import.ts';

// The real function still runs; the spy only lets a test replace single calls.
vi.mock('../../tools/run-program.ts', { spy: true });

const revealed: string[] = [];
const app = testApplication();
app.desktop.revealPath = async (path) => {
  revealed.push(path);
};
afterAll(app.remove);

const { applications, temp } = app.folders;
mkdirSync(temp, { recursive: true });
/**
 * Quotation marks and an ampersand in the name would break a script that took in the path
 * unescaped.
 */
const xmlPath = join(temp, 'Film & "more".xml');
writeFileSync(xmlPath, '<xmeml/>');

const programs = placePrograms(join(app.folders.application, 'bin'), 'open');
// The launch goes through the command "open", which has to be found here first so that no real
// application starts.
vi.stubEnv('PATH', programs.searchPath);
afterEach(() => {
  // Emptied in place, because revealPath keeps adding to this same array.
  revealed.length = 0;
});

const bundle = join(applications, 'DaVinci Resolve/DaVinci Resolve.app');
const library = join(bundle, 'Contents/Libraries/Fusion/fusionscript.so');
const modules = join(bundle, 'Contents/Resources/Developer/Scripting/Modules');

/** Installs the application as it is installed, in a folder with a helper that is listed first. */
const install = (behaviour: Record<string, unknown>) => {
  // The helper sorts before the application itself, so taking the first bundle in the folder would
  // pick the wrong one.
  mkdirSync(join(applications, 'DaVinci Resolve/Control Panels Setup.app'), { recursive: true });
  mkdirSync(join(library, '..'), { recursive: true });
  cpSync(join(import.meta.dirname, '../../../tests/support/resolve'), modules, { recursive: true });
  // The numbers are clips per track: three, none and two. A test's behaviour is laid over them.
  writeFileSync(library, JSON.stringify({ tracks: [3, 0, 2], ...behaviour }));
  writeFileSync(`${library}.calls`, '[]');
};

const calls = (): unknown[][] => JSON.parse(readFileSync(`${library}.calls`, 'utf8'));
/**
 * The arguments of each call with this name, in order, without the name itself.
 */
const callsOf = (name: string) =>
  calls().flatMap(([called, ...sent]) => (called === name ? [sent] : []));

const byHand = (reason: string) => ({
  ok: true,
  opened: false,
  manual: true,
  file: xmlPath,
  reason,
});

test('without the application, or without its scripting, the timeline is shown', async () => {
  expect(await runResolveImport(app, { xmlPath })).toEqual(byHand('resolve-not-found'));
  // The bundle now exists but is empty, so the search succeeds and the check for the scripting
  // files fails.
  mkdirSync(bundle, { recursive: true });
  expect(await runResolveImport(app, { xmlPath })).toEqual(byHand('no-scripting'));
  expect(revealed).toEqual([xmlPath, xmlPath]);
  expect(readdirSync(temp).filter((name) => name.endsWith('.py'))).toEqual([]);
});

test('a timeline arrives with its names, colours and markers, once the application has started', async () => {
  install({ startsAfter: 2, refusesColors: true });
  // Quotation marks, a backslash, a line separator and a line break must all arrive unchanged
  // through the generated script.
  const projectName = 'Dana "D" \\ Tom\u2028 חתונה\n#1';
  const result = await runResolveImport(app, {
    xmlPath,
    projectName,
    timelineName: 'Round 2',
    flagged: [1, 7, '2); quit(' as unknown as number],
    clipColors: { 4: 'Teal', 0: 'Blue', 9: 'Lime' },
    markers: [{ sec: 12.3 }, { sec: 1, name: 'Vows', note: 'too "long"' }],
  });
  expect(result).toEqual({ ok: true, opened: true, file: xmlPath });
  expect(revealed).toEqual([]);
  expect(callsOf('sleep')).toEqual([[2], [2]]);
  expect(callsOf('CreateProject')).toEqual([[projectName]]);
  const options = { timelineName: 'Round 2', importSourceClips: true };
  expect(callsOf('ImportTimelineFromFile')).toEqual([[xmlPath, options]]);
  expect(callsOf('SetCurrentTimeline')).toEqual([[true]]);
  // Indexes count on through the tracks: 0 to 2 lie on the first, the second is empty, so 4 is the
  // second clip of track 3. With five clips, 7 and 9 fit none and are passed over, as is the entry
  // that is not a number.
  expect(callsOf('SetClipColor')).toEqual([
    [[1, 1], 'Rose'],
    [[1, 0], 'Blue'],
    [[3, 1], 'Teal'],
  ]);
  // The file states no rate, so 25 applies: 12.3 × 25 = 307.5 becomes 308. A marker without a name
  // is called Review.
  expect(callsOf('AddMarker')).toEqual([
    [308, 'Sky', 'Review', '', 1],
    [25, 'Sky', 'Vows', 'too "long"', 1],
  ]);
  // Nobody waits for the launched program, so its record may appear a little later.
  await vi.waitFor(() => expect(programs.stateOf('open').opened).toEqual(['-a', bundle]));
});

test('markers count in the frames of their timeline', async () => {
  install({});
  const ceremony = join(temp, 'Ceremony.xml');
  const rate = '<rate><timebase>50</timebase><ntsc>FALSE</ntsc></rate>';
  writeFileSync(ceremony, `<xmeml><sequence>${rate}</sequence></xmeml>`);
  // The second one is between two frames: the clip under it begins with the later.
  await runResolveImport(app, { xmlPath: ceremony, markers: [{ sec: 12.3 }, { sec: 1.13 }] });
  // At 50 frames a second, 12.3 seconds are frame 615; the default of 25 would have put the marker
  // at 308.
  expect(callsOf('AddMarker')).toEqual([
    [615, 'Sky', 'Review', '', 1],
    [57, 'Sky', 'Review', '', 1],
  ]);
});

test.each([
  ['NOCONNECT', { startsAfter: 100 }],
  ['NOCONNECT', { hidesProjects: true }],
  ['NOPROJECT', { creates: false }],
  ['NOIMPORT', { imports: false, loads: true }],
  ['UNKNOWN', { isBroken: true }],
])('%s with %j leaves the import to the user', async (reason, behaviour) => {
  install(behaviour);
  expect(await runResolveImport(app, { xmlPath })).toEqual(byHand(reason));
  expect(revealed).toEqual([xmlPath]);
  // Only an application that does not answer yet is waited for, up to 45 times; the other failures
  // are final at once.
  expect(callsOf('sleep').length).toBe('startsAfter' in behaviour ? 45 : 0);
});

test('an import that hangs is ended after two minutes', async () => {
  install({ hangs: true });
  // Only intervals are replaced. The script is a real process and needs real time to reach the
  // point where it hangs.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  try {
    const result = runResolveImport(app, { xmlPath });
    await vi.waitFor(() => expect(callsOf('hangs')).toHaveLength(1), 60_000);
    vi.advanceTimersByTime(120_000);
    expect(await result).toEqual(byHand('TIMEOUT'));
  } finally {
    vi.useRealTimers();
  }
});

test('a Python that does not start is told from an import that failed', async () => {
  install({});
  // The search for a running DaVinci Resolve comes first.
  for (const program of ['pgrep', 'python3'])
    vi.mocked(runProgram).mockRejectedValueOnce(new Error(`${program} is not installed`));
  expect(await runResolveImport(app, { xmlPath })).toEqual(byHand('SPAWNFAIL'));
  // A missing timeline is an error, not an import by hand, since there is no file to show.
  const lost = join(temp, 'no such folder', 'film.xml');
  expect(await runResolveImport(app, { xmlPath: lost })).toMatchObject({ ok: false });
});
