/*
 * Takes a song from upload to a stored analysis of its beats, bars and segments. A client creates
 * a session, uploads the file to the address it gets, starts the analysis and then asks for its
 * status. The session record and the file share one id, and the routes and the background task
 * both act on them, so the status decides what each may still do. The file is needed only for the
 * analysis and is removed when that finishes, fails or is cancelled.
 */
import { join } from 'node:path';
import type { Holds } from '../control/holds.ts';
import { fieldsOf, optionalText } from '../requests/fields.ts';
import { refuse } from '../requests/refusal.ts';
import type { Route } from '../requests/router.ts';
import type { Files } from '../storage/files.ts';
import { newId, openCollection, ownedIn } from '../storage/records.ts';
import { createTasks } from '../work/tasks.ts';
import { listen } from './listening.ts';
import { findRhythm } from './rhythm.ts';
import { findSegments, type Segment } from './structure.ts';

/**
 * One file counts as one song here: music_regions holds a single region over the whole duration,
 * with the one tempo found.
 */
export type SongAnalysis = {
  bpm: number;
  beats: number[];
  downbeats: number[];
  segments: Segment[];
  music_regions: { source: number; start: number; end: number; bpm: number }[];
  multi_song: false;
  placeholder: false;
};

/**
 * A session goes from created to pending on start, then to done with a result or to error with a
 * message. Cancelling leads to error from either of the first two.
 */
type SongSession = {
  id: string;
  owner: string;
  filename: string;
  status: 'created' | 'pending' | 'done' | 'error';
  result?: SongAnalysis;
  error?: string;
};

/**
 * Rhythm comes before structure because findSegments needs the downbeats. A song without a pulse
 * throws instead of giving an empty analysis, and in a task that ends in the error status.
 */
export const analyseSong = async (path: string, signal?: AbortSignal): Promise<SongAnalysis> => {
  const sound = await listen(path, signal);
  const rhythm = findRhythm(sound);
  if (!rhythm) throw new Error('No beat was found in this song.');
  return {
    ...rhythm,
    segments: findSegments(sound, rhythm.downbeats),
    music_regions: [{ source: 0, start: 0, end: sound.duration, bpm: rhythm.bpm }],
    multi_song: false,
    placeholder: false,
  };
};

export const openSongs = async (dataFolder: string, files: Files, holds: Holds) => {
  const sessions = await openCollection<SongSession>(join(dataFolder, 'songs'));
  const songKey = (id: string) => `songs/${id}`;

  const tasks = createTasks({
    records: sessions,
    unfinished: ['pending'],
    width: 2,
    permitted: holds.permitted('songs'),
    // The abort check stands between the analysis and the update, so a run cancelled meanwhile
    // does not save its result over the cancelled status. The file goes last: if saving fails, it
    // has not yet been removed by this step.
    run: async (id, signal) => {
      const result = await analyseSong(files.path(songKey(id)), signal);
      signal.throwIfAborted();
      await sessions.update(id, { status: 'done', result });
      await files.remove(songKey(id));
    },
    // The real cause goes to the log and the client sees a general message. A failed removal is
    // ignored, so it cannot become an unhandled rejection.
    fail: (id, error) => {
      console.error(`Song analysis ${id} failed:`, error.message);
      sessions.show(id, { status: 'error', error: 'This song could not be analyzed.' });
      files.remove(songKey(id)).catch(() => {});
    },
  });

  const owned = ownedIn(sessions, 'This song analysis does not exist.');

  const routes: Route[] = [
    {
      method: 'POST',
      path: '/veloran/song-analysis',
      // The record is saved before the upload address is handed out, so a client holding an
      // address also has a session to start.
      answer: async ({ account, body }) => {
        const id = newId('song');
        const filename = optionalText(fieldsOf(body), 'filename');
        await sessions.save(id, { id, owner: account, filename, status: 'created' });
        return { analysisId: id, upload: { url: files.putUrl(songKey(id)) } };
      },
    },
    {
      method: 'POST',
      path: '/veloran/song-analysis/:id/start',
      answer: async ({ account, params }) => {
        const { id } = owned(params.id, account);
        const isThere = await files.exists(songKey(id));
        // Cancelled or started already, also while the song was looked for.
        if (owned(id, account).status !== 'created') return { ok: true };
        // This follows the status check because a finished run has removed its file: a repeated
        // start must get its ok, not a complaint about a missing song.
        if (!isThere) refuse(409, 'The song has not arrived yet.');
        await sessions.update(id, { status: 'pending' });
        tasks.add(id);
        return { ok: true };
      },
    },
    {
      method: 'GET',
      path: '/veloran/song-analysis/:id',
      // Result and error stay undefined until the analysis ends, so a client has to go by the
      // status.
      answer: ({ account, params }) => {
        const { status, result, error } = owned(params.id, account);
        return { status, result, error };
      },
    },
    {
      method: 'POST',
      path: '/veloran/song-analysis/:id/cancel',
      // The status is read before the task is stopped, and only created or pending sessions are
      // rewritten. Cancelling a finished analysis therefore keeps its result, and cancelling a
      // failed one keeps its message.
      answer: async ({ account, params }) => {
        const { id, status } = owned(params.id, account);
        tasks.cancel(id);
        if (status === 'created' || status === 'pending')
          await sessions.update(id, {
            status: 'error',
            error: 'This song analysis was cancelled.',
          });
        await files.remove(songKey(id));
        return { ok: true };
      },
    },
  ];

  // The caller gets the task runner's close along with the routes, since the tasks run on outside
  // any request.
  return {
    routes,
    close: tasks.close,
  };
};
