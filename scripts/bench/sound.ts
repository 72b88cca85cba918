/*
 * Measures how long it takes to place twelve clips in a two-hour recording, against FFmpeg
 * decoding the same files. The sound is synthetic and the clips are cut at known offsets, so the
 * timed work also checks its own answers and a wrong place ends the benchmark with an error.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { soundEnvelope } from '../../backend/tools/sound-envelope.ts';
import { withSyncThread } from '../../backend/tools/sync-thread.ts';
import { testApplication } from '../../tests/support/application.ts';
import { makeMedia } from '../../tests/support/media.ts';
import { speechLoudness, speechSound } from '../../tests/support/speech.ts';
import { median, type Row, timedInTurns } from './rows.ts';

const RECORDED_SECONDS = 2 * 3600;
const CLIPS = 12;
const CLIP_SECONDS = 90;
/**
 * Raw samples have no header, so these must stand before the input to tell FFmpeg its format.
 */
const RAW = ['-f', 's16le', '-ar', '8000', '-ac', '1'];

const places = async (): Promise<Row> => {
  const app = testApplication();
  const folder = app.folders.application;
  const said = join(folder, 'said.raw');
  writeFileSync(said, speechSound(speechLoudness(RECORDED_SECONDS, 1)));
  const recorder = await makeMedia(folder, 'recorder.wav', ...RAW, '-i', said, '-ar', '48000');
  const clips: string[] = [];
  for (let index = 0; index < CLIPS; index++) {
    // Clips start 590 s apart: the last runs from 6490 to 6580 s, inside the 7200 recorded.
    const part = ['-ss', String(index * 590), '-t', String(CLIP_SECONDS), '-i', recorder];
    // The filter and lower volume make a clip sound unlike the recorder at the same moment.
    clips.push(await makeMedia(folder, `${index}.m4a`, ...part, '-af', 'highpass=300,volume=0.2'));
  }

  const decode = async () => {
    for (const file of [recorder, ...clips]) {
      const args = [
        '-v',
        'error',
        '-i',
        file,
        '-vn',
        '-ac',
        '1',
        '-ar',
        '8000',
        '-f',
        's16le',
        '-',
      ];
      await once(spawn('ffmpeg', args, { stdio: 'ignore' }), 'close');
    }
  };
  const place = () =>
    withSyncThread(undefined, async (sync) => {
      await sync('addReference', await soundEnvelope(recorder));
      const placed: Promise<{ offset: number }>[] = [];
      // Envelopes are read one by one, while alignments already sent go on meanwhile.
      for (const clip of clips) placed.push(sync('align', await soundEnvelope(clip)));
      // Promise.all keeps the order of the clips, so the index gives the expected place: clip 3
      // belongs at 1770 s.
      for (const [index, { offset }] of (await Promise.all(placed)).entries())
        if (Math.abs(offset - index * 590) > 0.05) throw new Error(`Clip ${index} is misplaced`);
    });
  const times = await timedInTurns(3, place, decode);
  app.remove();
  const [own, bare] = [median(times.own), median(times.bare)];
  return {
    name: 'the place of twelve clips in two hours of a recorder against FFmpeg alone decoding them',
    ratio: own / bare,
    goal: { atMost: 1.5 },
    detail: `${Math.round(own)} ms against ${Math.round(bare)} ms`,
  };
};

export async function* rows(): AsyncGenerator<Row> {
  yield await places();
}
