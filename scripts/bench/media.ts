/*
 * Times the waveform request for a four-minute song against FFmpeg decoding that song to mono
 * samples and nothing more. The song is pink noise made for the purpose, and both sides read the
 * same MP3 file in fifteen turns.
 */
import { waveformChannels } from '../../backend/media/waveforms.ts';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia } from '../../tests/support/media.ts';
import { type Row, runBareFFmpeg, timedInTurns } from './rows.ts';

const SONG = ['-f', 'lavfi', '-i', 'anoisesrc=color=pink:duration=240:amplitude=0.5', '-ac', '2'];

const waveform = async (): Promise<Row> => {
  const app = testApplication();
  const song = await makeMedia(app.folders.application, 'song.mp3', ...SONG, '-b:a', '256k');
  const decode = async () => {
    // Mono at 11,025 samples a second, two bytes each: 240 seconds come to about 5.3 MB, written
    // to standard output so that no file is involved.
    const args = ['-v', 'error', '-i', song, '-ac', '1', '-ar', '11025', '-f', 's16le', '-'];
    await runBareFFmpeg(args);
  };
  // A new start each time: nothing is in memory yet.
  const draw = () =>
    callerOf(app, waveformChannels)('audio-waveform', { filePath: song, points: 0 });
  const times = await timedInTurns(15, draw, decode);
  app.remove();
  // The fastest runs show the work itself, not what else the machine had to do.
  const own = Math.min(...times.own);
  const bare = Math.min(...times.bare);
  return {
    name: "a song's waveform against FFmpeg alone decoding the same samples",
    ratio: own / bare,
    goal: { atMost: 1.2 },
    detail: `${Math.round(own)} ms against ${Math.round(bare)} ms`,
  };
};

export async function* rows(): AsyncGenerator<Row> {
  yield await waveform();
}
