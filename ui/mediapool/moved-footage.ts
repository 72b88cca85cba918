import { sourcesOf } from '../../common/films/made-film.ts';
import { mapTexts } from '../../common/map-texts.ts';
import { isSource, notedFiles, type SourceFile, withNotes } from '../../common/media/source.ts';
import type { LegacyProject } from '../../common/projects/legacy-project.ts';
import type { MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import { songNotes } from '../../common/projects/media-pool-songs.ts';
import type { StoredEdit } from '../../common/projects/studio-edit.ts';
import { desktopBridge } from '../bridge.ts';
import { findFilesBeside, findFoundFiles, followFilesBeside } from '../film/files-beside.ts';
import { followOtherWindows, foundFolders } from '../media/found-folders.ts';
import { watchFiles, withSizes } from '../media/offline-files.ts';
import { joinOtherWindows, movedFor, type Relinked, relinked } from '../media/relinked.ts';
import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import { readPool } from './model/stored-pool.ts';
import { changeFilm, useMediaPool } from './project.ts';
import { moveFiles, poolOf } from './saving.ts';

/**
 * Media-pool films whose footage was found elsewhere, by whichever film of the wedding: their clips
 * follow, and with them all that lay beside: songs, clips that were taken out since, and films as they
 * were left in the Studio.
 */

/** The last one counts. */
const foundMoves = (): Map<string, string> => new Map(foundFolders.getState().moves.toReversed());

const textsOf = (value: unknown): Set<string> => {
  const texts = new Set<string>();
  mapTexts(value, (text) => {
    texts.add(text);
    return text;
  });
  return texts;
};

const readEdits = async (id: string): Promise<unknown[]> => {
  const bridge = desktopBridge();
  const kept = (await bridge?.studioListEdits(id)) ?? [];
  return Promise.all(kept.map((edit) => bridge?.studioLoadEdit(edit.id)));
};

/** What its films were made of, and left with in the Studio: clips may have been taken out of it since. */
const notesOf = ({ madeFilms = {} }: MediaPoolProject, edits: unknown[]): SourceFile[] => [
  ...Object.values(madeFilms).flatMap(sourcesOf),
  ...edits.flatMap((edit) => notedFiles((edit as Partial<StoredEdit> | null)?.sources)),
];

/**
 * They may lie apart from all footage, and have been found while nobody heard of it. By its name alone a
 * song could be another wedding's.
 */
const findSongs = async (pool: MediaPoolProject): Promise<Map<string, string>> => {
  const made = notesOf(pool, []).filter(({ isSong }) => isSong);
  const songs = notedFiles(songNotes(pool)).map((song) => ({ ...song, isSong: true }));
  const noted = [...made, ...songs];
  const paths = new Set(noted.map(({ path }) => path));
  const known = withNotes([...paths], noted).filter(({ bytes, duration }) => bytes || duration);
  return findFilesBeside(known, foundMoves());
};

const findFiles = async (id: string): Promise<Map<string, string>> => {
  const { mpClips } = readPool(poolOf(id));
  const songs = await findSongs(poolOf(id));
  const found = await findFoundFiles(mpClips, async () => {
    const edits = await readEdits(id);
    const others = textsOf([poolOf(id), edits]);
    // Another card has a clip of that name where one of the film's own was not found.
    for (const { path } of mpClips) others.delete(path);
    return withNotes([...others], notesOf(poolOf(id), edits));
  });
  return new Map([...songs, ...found]);
};

const follow = async (id: string, moved: ReadonlyMap<string, string>): Promise<void> => {
  if (moved.size === 0) return;
  await moveFiles(id, moved);
  await desktopBridge()?.studioMoveFiles({ projectId: id, moved: [...moved] });
};

const takeFoundFiles = async (id: string): Promise<void> => follow(id, await findFiles(id));

/** Songs may lie in a folder without clips, by which nobody would find them. */
const takeRelinked = async (id: string, news: Relinked): Promise<void> => {
  const pool = poolOf(id);
  const edits = await readEdits(id);
  const known = textsOf([pool, edits]);
  const { mpClips } = readPool(pool);
  // Another card may have lain there: what is not certain is compared in found folders.
  for (const clip of mpClips)
    if (!isSource(clip, news.marks.get(clip.path) ?? {})) known.delete(clip.path);
  const moved = movedFor(notesOf(pool, edits), news);
  await follow(id, new Map([...moved].filter(([path]) => known.has(path))));
};

/** Notes what the open project's clips are known by. */
const followSizes = (): (() => void) => {
  const clips = () => useMediaPool.getState().film.mpClips;
  return watchFiles(clips, (asked, found) => {
    const mpClips = withSizes(clips(), asked, found);
    if (mpClips !== clips()) changeFilm({ mpClips });
  }).stop;
};

const songsNow = () => {
  const { songPath, song2Path } = useMediaPool.getState().film;
  return {
    paths: [songPath, song2Path].filter((path) => path !== null),
    moved: foundMoves(),
  };
};

const isMediaPool = ({ type }: LegacyProject): boolean => type === undefined;

/** For the films of the account that is signed in, until the returned function is called. */
export const followFoundFolders = (): (() => void) => {
  const take = (id: string | null | undefined): void => {
    if (id) void takeFoundFiles(id).catch(() => {});
  };
  const ids = () =>
    useProjectsAndJobs
      .getState()
      .projects.filter(isMediaPool)
      .flatMap(({ id }) => id ?? []);
  const takeAll = () => ids().forEach(take);
  const stops = [
    followOtherWindows(),
    foundFolders.subscribe(takeAll),
    joinOtherWindows(),
    relinked.subscribe((news) => {
      for (const id of ids()) void takeRelinked(id, news).catch(() => {});
    }),
    followSizes(),
    // Tovix may have been closed before it followed, or another drive is there now.
    useMediaPool.subscribe(({ id, opening }, before) => opening !== before.opening && take(id)),
    followFilesBeside(songsNow, takeAll),
  ];
  return () => {
    for (const stop of stops) stop();
  };
};
