/*
 * Takes in a recording, has its speech written down in the background and hands out the
 * transcript. A client asks for an upload address, puts the sound there, starts the scan and then
 * asks for the result. The status in the stored record carries the scan from call to call, and a
 * key made from its id links the upload to the task that reads it.
 */
import { join } from 'node:path';
import type { Holds } from '../control/holds.ts';
import { fieldsOf, textField } from '../requests/fields.ts';
import { refuse } from '../requests/refusal.ts';
import type { Route } from '../requests/router.ts';
import type { Files } from '../storage/files.ts';
import { newId, openCollection, ownedIn } from '../storage/records.ts';
import { createTasks } from '../work/tasks.ts';
import { type Transcript, transcribe } from './speech.ts';

type SoundScan = {
  id: string;
  owner: string;
  status: 'created' | 'pending' | 'done' | 'failed';
  /** Kept for good: a film's script reads it again much later. */
  result?: Transcript;
};

export const openSoundScans = async (dataFolder: string, files: Files, holds: Holds) => {
  const scans = await openCollection<SoundScan>(join(dataFolder, 'sound-scans'));
  const reelKey = (id: string) => `sound-scans/${id}`;

  const tasks = createTasks({
    records: scans,
    unfinished: ['pending'],
    // A whole wedding comes as five long reels at once, and its client waits half an hour for each.
    width: 5,
    permitted: holds.permitted('sound'),
    run: async (id, signal) => {
      const result = await transcribe(files.path(reelKey(id)), signal);
      // The transcript is stored before the reel is removed, so a stop in between does not cost
      // the result. A partial transcript counts as done too, as when no recogniser is installed.
      await scans.update(id, { status: 'done', result });
      await files.remove(reelKey(id));
    },
    fail: (id, error) => {
      console.error(`Sound scan ${id} failed:`, error.message);
      scans.show(id, { status: 'failed' });
    },
  });

  const owned = ownedIn(scans, 'This sound scan does not exist.');

  const routes: Route[] = [
    {
      method: 'POST',
      path: '/veloran/audio-scan/upload',
      answer: async ({ account }) => {
        const id = newId('sound');
        await scans.save(id, { id, owner: account, status: 'created' });
        return { scanId: id, uploadUrl: files.putUrl(reelKey(id)) };
      },
    },
    {
      method: 'POST',
      path: '/veloran/audio-scan/start',
      answer: async ({ account, body }) => {
        const { id, status } = owned(textField(fieldsOf(body), 'scanId'), account);
        // A repeated start adds no second task. A failed scan goes on from here and can run again,
        // since a transcription that fails leaves its reel in place.
        if (status === 'pending' || status === 'done') return { ok: true };
        if (!(await files.exists(reelKey(id)))) refuse(409, 'The sound has not arrived yet.');
        await scans.update(id, { status: 'pending' });
        tasks.add(id);
        return { ok: true };
      },
    },
    {
      method: 'GET',
      path: '/veloran/audio-scan/result/:id',
      answer: ({ account, params }) => {
        const { status, result } = owned(params.id, account);
        return { status, retryable: status === 'failed', result };
      },
    },
  ];

  return {
    routes,
    close: tasks.close,
  };
};
