import { expect, onTestFinished, test, vi } from 'vitest';
import { compareByLength } from '../../tests/support/cloud-page.ts';
import { useToastList } from '../kit/toasts.tsx';
import { pause } from '../shared/pause.ts';
import { findClaims } from './claims.ts';
import { relinkFiles } from './relink.ts';
import { joinOtherWindows, movedFor, relinked, tellRelinked } from './relinked.ts';
import { awaited, whileAway } from './while-away.ts';

test('a folder that went with its drive while it was chosen is asked for again', async () => {
  // The bridge rejects instead of answering null, yet `relinkFiles` has to resolve and leave a
  // toast.
  const selectFolder = () => Promise.reject(new Error('ENOENT'));
  vi.stubGlobal('window', { desktopBridge: { selectFolder } });
  onTestFinished(() => void vi.unstubAllGlobals());
  await relinkFiles([{ path: '/old/REC.wav' }]);
  expect(useToastList.getState().at(-1)?.message).toContain('Connect its drive');
});

test('files that are away are found in the chosen folder; another card’s are taken only for who wants them', async () => {
  const lengths: Record<string, number> = {
    '/new/day/C0001.mp4': 60,
    '/new/day/C0002.mp4': 59.5,
    '/new/REC.wav': 300,
  };
  // `/old/here.mp4` still lies in its place, so it is not among the lost files and counts neither
  // as moved nor as missing.
  const there = new Set(['/new', '/new/day', ...Object.keys(lengths), '/old/here.mp4']);
  const takeNewVersions = vi.fn(async () => {});
  vi.stubGlobal('window', {
    desktopBridge: {
      selectFolder: async () => '/new',
      checkFilesExist: async (paths: string[]) => paths.map((path) => there.has(path)),
      compareSources: compareByLength(async () => ({ ok: true, durationsByPath: lengths })),
      takeNewVersions,
    },
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  // Four of the five are away. C0001 matches its 60 seconds and REC.wav has no length that could
  // speak against it, so two move. C0002 is refused for 59.5 against 60, which leaves 4 - 2 - 1 =
  // 1 file not found.
  await relinkFiles([
    { path: '/old/day/C0001.mp4', duration: 60 },
    { path: '/old/day/C0002.mp4', duration: 60 },
    { path: '/old/REC.wav' },
    { path: '/old/gone.wav' },
    { path: '/old/here.mp4' },
  ]);
  const moved = relinked.getState();
  expect([...moved.moved]).toEqual([
    ['/old/day/C0001.mp4', '/new/day/C0001.mp4'],
    ['/old/REC.wav', '/new/REC.wav'],
  ]);
  // Another film has other files by the same paths, and they are where they were.
  const own = { path: '/old/day/C0001.mp4', duration: 12 };
  // The mark kept for this path says 60 seconds, not 12, so `movedFor` drops that entry; REC.wav
  // is not among the film's files and stays.
  expect([...movedFor([own], moved).keys()]).toEqual(['/old/REC.wav']);
  const [others, missing] = useToastList.getState().slice(-2);
  expect(others?.message).toBe('1 of these files is another of the same name.');
  expect(missing?.message).toBe('1 file not found in that folder.');

  others?.action?.onClick?.();
  const taken = ['/old/day/C0002.mp4', '/new/day/C0002.mp4'];
  // The press is not awaited, hence the polling. The new map replaces the former one, so the two
  // earlier moves are no longer in it.
  await vi.waitFor(() => expect([...relinked.getState().moved]).toEqual([taken]));
  expect(takeNewVersions).toHaveBeenCalledWith([{ path: taken[1], duration: 60 }]);
});

test('of files on two drives only those are asked for that were not found yet', () => {
  vi.stubGlobal('window', { addEventListener() {}, removeEventListener() {} });
  onTestFinished(() => void vi.unstubAllGlobals());
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Both have the same name, so only the whole path tells which one was found.
  const files = ['/one/C1.mp4', '/two/C1.mp4'];
  whileAway({ of: 'movie', files, isTold: () => true, takeBack: () => {} });
  tellRelinked(new Map([['/one/C1.mp4', '/new/C1.mp4']]));
  expect(awaited.getState().asked).toEqual([{ of: 'movie', files: [{ path: '/two/C1.mp4' }] }]);
});

test('what is found is heard once in each window', async () => {
  // Stands for the other window. A channel hears what another of its name posts, even within one
  // page, but not what it posts itself.
  const studio = new BroadcastChannel('tovix.relinked');
  const told = new Promise((resolve) => {
    studio.onmessage = ({ data }) => resolve(data.moved);
  });
  const hear = vi.fn();
  // Joining has to come before telling: without a line nothing is posted and `told` would never
  // resolve.
  const stops = [joinOtherWindows(), relinked.subscribe(hear)];
  const moved = new Map([['/old/C1.mp4', '/new/C1.mp4']]);
  tellRelinked(moved);
  expect(await told).toEqual(moved);
  // Leaves time for an echo through the channel, which would make it two calls.
  await pause(10);
  expect(hear).toHaveBeenCalledOnce();
  for (const stop of stops) stop();
  studio.close();
});

test.each([
  ['with its clips', [{ path: '/old/C0001.mp4', duration: 60 }], 2],
  ['alone', [], 0],
])(
  'a recording of which nothing is known, in a folder of another wedding: %s',
  async (_case, clips, refused) => {
    const there = ['/other', '/other/C0001.mp4', '/other/REC.wav'];
    vi.stubGlobal('window', {
      desktopBridge: {
        compareSources: compareByLength(async () => ({
          ok: true,
          durationsByPath: { '/other/C0001.mp4': 30 },
        })),
      },
    });
    onTestFinished(() => void vi.unstubAllGlobals());
    // A duration of 0 stands for one that is not known. Beside a clip of 60 seconds that is 30
    // here, the recording is refused along with it; alone, nothing speaks against it.
    const lost = [...clips, { path: '/old/REC.wav', duration: 0 }].map((clip, id) => ({
      ...clip,
      id,
    }));
    const claims = await findClaims('/other', lost, async (paths) =>
      paths.map((path) => there.includes(path)),
    );
    expect(claims.filter(({ isSame }) => isSame === false)).toHaveLength(refused);
  },
);
