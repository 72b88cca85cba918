/*
 * Runs the pool and the project store against a faked desktop page that answers for folders, file
 * checks and saved edits. The tests cover imports that overlap or outlive their project, the
 * removal of a section, and which project dropped footage belongs to. Those on moved files put
 * films on a fake disk, refresh the project list, start followFoundFolders and then let a find
 * happen, in that order. Closed films are then read from the disk, the open one from the store.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { SourceMark } from '../../../common/media/source.ts';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import type { MediaPoolProject } from '../../../common/projects/media-pool-project.ts';
import { openMediaPoolPage } from '../../../tests/support/media-pool-page.ts';
import { noteFound } from '../../media/found-folders.ts';
import { relinkFiles } from '../../media/relink.ts';
import { refreshProjects } from '../../projects/jobs/projects-and-jobs.ts';
import { pause } from '../../shared/pause.ts';
import { followFoundFolders } from '../moved-footage.ts';
import { closeMediaPool, openMediaPool, useMediaPool } from '../project.ts';
import { projectIdFromPath, projectOfFolder } from '../project-names.ts';
import { keyFolderOf } from './imports.ts';
import { createPool } from './pool.ts';

/**
 * The listing counts a path as a directory when it is a key here, so '/day/Card 2' leads one level
 * deeper.
 */
const FOLDERS: Record<string, string[]> = {
  '/day': ['/day/Card 2', '/day/a.mp4'],
  '/day/Card 2': ['/day/Card 2/clip10.mp4', '/day/Card 2/clip2.mp4', '/day/Card 2/._clip2.mp4'],
};

beforeEach(() => {
  openMediaPoolPage({
    listDirectory: async (folder) =>
      (FOLDERS[folder] ?? []).map((path) => {
        const name = path.split('/').at(-1) ?? '';
        return { path, name, isDirectory: path in FOLDERS };
      }),
    probeDurations: async (paths) => ({
      ok: true,
      durationsByPath: Object.fromEntries(paths.map((path) => [path, 5])),
    }),
    generatePostersBatch: async () => ({ results: [] }),
  });
  // Vitest runs a function returned from beforeEach after the test, which takes the stubbed
  // globals away again.
  return () => vi.unstubAllGlobals();
});

const clips = () => useMediaPool.getState().film.mpClips;

// Both calls reach '/day/Card 2', so clip2 and clip10 are found twice, and neither import can know
// beforehand what the other will add.
test('footage that is added twice at once comes in once', async () => {
  const pool = createPool();
  await Promise.all([pool.addFootage(['/day']), pool.addFootage(['/day/Card 2', '/b.mp4'])]);
  expect(
    clips()
      .map(({ name }) => name)
      .sort(),
  ).toEqual(['a.mp4', 'b.mp4', 'clip10.mp4', 'clip2.mp4']);
  expect(new Set(clips().map(({ id }) => id)).size).toBe(4);
  expect(pool.view.getState().progress).toBeNull();
});

test('footage does not end up in a project that was opened while it was read', async () => {
  const adding = createPool().addFootage(['/day']);
  // A new opening number makes the first pool's isOpen answer false, so what it has read is
  // dropped before setClips.
  openMediaPool('proj_other', {});
  await adding;
  expect(clips()).toEqual([]);
});

test('all that was made of a folder is found with it: songs, clips taken out since, other films', async () => {
  const files = ['1.mp4', '2.mp4', 'song.mp3'].map((name) => `/new/${name}`);
  const moved = vi.fn(async () => ({ ok: true }) as const);
  const { disk } = openMediaPoolPage({
    selectFolder: async () => '/new',
    resolveMediaPaths: async (paths) => paths.map((path) => ({ path, exists: false })),
    checkFilesExist: async (paths) => paths.map((path) => path === '/new' || files.includes(path)),
    probeDurations: async () => ({ ok: true, durationsByPath: { '/new/1.mp4': 5 } }),
    studioListEdits: async (id) => [{ id: `${id}.job_1`, savedAt: 1 }],
    // 2.mp4 is not among the film's clips; only its made film and this saved edit name it.
    studioLoadEdit: async () => ({ clips: [{ file: '/old/2.mp4' }] }),
    studioMoveFiles: moved,
  });
  // One film by the folder it lies in: filmOf('/old') is the state before, filmOf('/new') the one
  // expected after.
  const filmOf = (folder: string, duration = 5): LegacyProject => ({
    mpClips: [{ name: '1.mp4', path: `${folder}/1.mp4`, duration }],
    songPath: `${folder}/song.mp3`,
    madeFilms: { job_1: { clips: { b: `${folder}/2.mp4` }, songs: [] } },
  });
  // The third is of another card, which lay there before.
  for (const [id, duration] of [['a'], ['b'], ['c', 6]] as const)
    disk.set(id, filmOf('/old', duration));
  await refreshProjects();
  const stop = followFoundFolders();
  openMediaPool('a', filmOf('/old') as MediaPoolProject);
  await createPool().relinkOfflineClips();
  // 'b' is not open, so its change goes to the disk, and no promise here tells when.
  await vi.waitFor(() => expect(disk.get('b')).toMatchObject(filmOf('/new')));
  expect(useMediaPool.getState().film).toMatchObject(filmOf('/new'));
  // Its clip is 6 seconds long while the file found lasts 5, so the same path must not be taken
  // for the same footage.
  expect(disk.get('c')).toEqual(filmOf('/old', 6));
  const all = expect.arrayContaining([['/old/2.mp4', '/new/2.mp4']]);
  expect(moved).toHaveBeenCalledWith({ projectId: 'a', moved: all });
  stop();
  closeMediaPool();
});

test('songs that lay apart from the footage are found in all films that play them', async () => {
  const { disk } = openMediaPoolPage({
    selectFolder: async () => '/music',
    // Of the paths used here it matches '/music' and '/music/waltz.mp3' alone, so the song's old
    // place counts as missing.
    checkFilesExist: async (paths) => paths.map((path) => /^.music(.waltz.mp3)?$/.test(path)),
    probeDurations: async () => ({ ok: true, durationsByPath: {} }),
    studioListEdits: async () => [],
    studioMoveFiles: async () => ({ ok: true }),
  });
  const filmOf = (songPath: string): LegacyProject => ({
    mpClips: [{ name: '1.mp4', path: '/day/1.mp4', duration: 5 }],
    songPath,
  });
  for (const id of ['a', 'b']) disk.set(id, filmOf('/songs/waltz.mp3'));
  await refreshProjects();
  const stop = followFoundFolders();
  openMediaPool('a', filmOf('/songs/waltz.mp3') as MediaPoolProject);
  await relinkFiles([{ path: '/songs/waltz.mp3' }]);
  await vi.waitFor(() => expect(disk.get('b')).toMatchObject(filmOf('/music/waltz.mp3')));
  expect(useMediaPool.getState().film.songPath).toBe('/music/waltz.mp3');
  stop();
  closeMediaPool();
});

test('films follow their clips although the next card lies where those were, and songs that the Studio has found', async () => {
  // What lies there now, by its size: the first is the next wedding's.
  const sizes: Record<string, number> = { '/old/1.mp4': 7, '/new/1.mp4': 5, '/music/waltz.mp3': 3 };
  const moved = vi.fn(async () => ({ ok: true }) as const);
  // Without a size in the mark, lying there is enough. '/old/1.mp4' thus exists when asked for
  // plainly, but not for a clip of 5 bytes, as the file there now has 7.
  const isIt = (path: string, mark?: SourceMark | null) =>
    path in sizes && (!mark?.bytes || sizes[path] === mark.bytes);
  const { disk } = openMediaPoolPage({
    resolveMediaPaths: async (paths, marks = []) =>
      paths.map((path, at) => ({ path, exists: isIt(path, marks[at]) })),
    checkFilesExist: async (paths, marks = []) => paths.map((path, at) => isIt(path, marks[at])),
    compareSources: async (files) => files.map((file) => isIt(file.path, file)),
    studioListEdits: async (id) => [{ id, savedAt: 1 }],
    studioLoadEdit: async () => ({
      clips: [{ file: '/old/1.mp4' }],
      audio: [{ file: '/waltz.mp3' }],
    }),
    studioMoveFiles: moved,
  });
  const clip = { name: '1.mp4', path: '/old/1.mp4', bytes: 5 };
  const madeFilms = { job_1: { clips: { b: clip.path }, songs: [] } };
  disk.set('a', { mpClips: [clip], madeFilms });
  // Its clips were found on its own screen.
  disk.set('b', { mpClips: [{ ...clip, path: '/new/1.mp4' }], madeFilms });
  await refreshProjects();
  const stop = followFoundFolders();
  // Announces the find without a pool or an open project. The clips of 'b' already point to
  // '/new', but its made film does not yet.
  noteFound(new Map([[clip.path, '/new/1.mp4']]));
  const followed = {
    mpClips: [{ path: '/new/1.mp4' }],
    madeFilms: { job_1: { clips: { b: '/new/1.mp4' } } },
  };
  for (const id of ['a', 'b']) await vi.waitFor(() => expect(disk.get(id)).toMatchObject(followed));

  // The message is heard by other channels of this name, not by the one that sends it.
  const studio = new BroadcastChannel('tovix.relinked');
  const song: [string, string] = ['/waltz.mp3', '/music/waltz.mp3'];
  studio.postMessage({ moved: new Map([song]), marks: new Map() });
  // The song stands in no film record here, only in the saved edit, so the move has to be found
  // through that.
  await vi.waitFor(() => expect(moved).toHaveBeenCalledWith({ projectId: 'a', moved: [song] }));
  studio.close();
  stop();
});

test('a song that its user exported anew stays, also where its old version is found with the footage', async () => {
  // The old path now holds 200 seconds while the film remembers 180. A check with that mark turns
  // the old path down and accepts the new one; without a mark both pass.
  const lengths: Record<string, number> = { '/old/waltz.mp3': 200, '/new/waltz.mp3': 180 };
  const checkFilesExist = vi.fn(async (paths: string[], marks: (SourceMark | null)[] = []) =>
    paths.map((path, at) => (marks[at]?.duration ?? lengths[path]) === lengths[path]),
  );
  const { disk } = openMediaPoolPage({ checkFilesExist, studioListEdits: async () => [] });
  disk.set('a', { mpClips: [], songPath: '/old/waltz.mp3', song1Duration: 180 });
  await refreshProjects();
  const stop = followFoundFolders();
  noteFound(new Map([['/old/1.mp4', '/new/1.mp4']]));
  await vi.waitFor(() => expect(checkFilesExist).toHaveBeenCalled());
  // Nothing is meant to change, and waitFor would accept that at once. The pause lets what follows
  // the check run first.
  await pause(0);
  expect(disk.get('a')).toMatchObject({ songPath: '/old/waltz.mp3' });
  stop();
});

test('songs that were away while their clips were found elsewhere are found once they are back', async () => {
  vi.useFakeTimers();
  // Read at every check, so a path that is pushed later turns up from then on.
  const files = ['/new', '/new/1.mp4'];
  const { disk } = openMediaPoolPage({
    selectFolder: async () => '/new',
    resolveMediaPaths: async (paths) =>
      paths.map((path) => ({ path, exists: files.includes(path) })),
    checkFilesExist: async (paths) => paths.map((path) => files.includes(path)),
    probeDurations: async () => ({ ok: true, durationsByPath: { '/new/1.mp4': 5 } }),
    studioListEdits: async () => [],
    studioMoveFiles: async () => ({ ok: true }),
  });
  const film: MediaPoolProject = {
    mpClips: [{ name: '1.mp4', path: '/old/1.mp4', duration: 5 }],
    songPath: '/old/song.mp3',
  };
  for (const id of ['a', 'b']) disk.set(id, film as LegacyProject);
  await refreshProjects();
  const stop = followFoundFolders();
  openMediaPool('a', film);
  await createPool().relinkOfflineClips();
  await vi.advanceTimersByTimeAsync(5000);
  expect(useMediaPool.getState().film).toMatchObject({
    mpClips: [{ path: '/new/1.mp4' }],
    songPath: '/old/song.mp3',
  });
  files.push('/new/song.mp3');
  // No further find is announced: the passing of time alone has to bring the song in, for the
  // closed film too.
  await vi.advanceTimersByTimeAsync(5000);
  expect(useMediaPool.getState().film.songPath).toBe('/new/song.mp3');
  expect(disk.get('b')).toMatchObject({ songPath: '/new/song.mp3' });
  stop();
  closeMediaPool();
  vi.useRealTimers();
});

test('a removed section leaves its clips without a tag', () => {
  openMediaPool('proj_a', { mpClips: [{ name: 'a', path: '/a', tag: 'party' }] });
  const pool = createPool();
  // Activated first, so that the removal also has to clear it from the view.
  pool.toggleSection('party');
  pool.removePoolSection('party');
  expect(clips()[0]?.tag).toBeNull();
  expect(pool.view.getState().active).toBeNull();
  closeMediaPool();
});

// In the first row the folder outranks the file before it, since keyFolderOf takes the first path
// without a footage ending. The other rows go by their first file's folder.
test.each([
  [['/other/a.mp4', '/day/Card 2'], 'proj_clips'],
  [['/weddings/Noa/a.mp4'], projectIdFromPath('/weddings/Noa')],
  [['/new/a.mp4'], undefined],
])('dropped footage leads to the project that it is of: %j', (paths, id) => {
  // A set type rules out a match by clips; the second project is found by its first clip's folder,
  // the third by the hash of its path.
  const projects = [
    { id: 'proj_movie', type: 'zaze' as const, zaze: {} },
    { id: 'proj_clips', mpClips: [{ name: 'x', path: '/day/Card 2/x.mp4' }] },
    { id: projectIdFromPath('/weddings/Noa') },
  ];
  expect(projectOfFolder(projects, keyFolderOf(paths) ?? '')).toBe(id);
});
