/*
 * Compares the page's own reading of MP4 files with FFprobe and FFmpeg. The application is started
 * once, and both rows send their questions to its page over one DevTools socket. The first row
 * lists the samples of a two-hour film, the second shows frames of a Full HD clip. Here the other
 * program's time is divided by the page's, so a higher ratio is better and the goals are lower
 * bounds.
 */
import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { WebSocket } from 'ws';
import { devtoolsAddress, type Stage, setStage } from '../../tests/app/harness.ts';
import { makeNumberedClip } from '../../tests/support/clips.ts';
import type {} from '../../tests/support/footage-page.tsx';
import { makeMedia, video } from '../../tests/support/media.ts';
import { bundleForPage } from '../../tests/support/page-bundle.ts';
import { median, type Row, timed } from './rows.ts';

const run = promisify(execFile);
const RUNS = 5;

type Footage = Window['footage'];

/** Calls the page's footage tools. */
type Ask = <Name extends 'sampleList' | 'timeIndex' | 'timeSweep'>(
  name: Name,
  ...args: Parameters<Footage[Name]>
) => Promise<Awaited<ReturnType<Footage[Name]>>>;

/**
 * Starts the application with the tools in its page. The test driver leaves before anything is
 * measured: it would be sent a copy of every byte that the page receives.
 */
const openPage = async (stage: Stage): Promise<Ask> => {
  const [app, lay] = await Promise.all([stage.launch(), bundleForPage('footage-page.tsx')]);
  await lay(app.page);
  // The address has to be read while the driver is still connected; it is how the page is found
  // again in the list of DevTools targets.
  const address = app.page.url();
  await app.browser.close();
  const reply = await fetch(`${devtoolsAddress(stage.userData)}/json`);
  const targets = (await reply.json()) as { url: string; webSocketDebuggerUrl: string }[];
  const target = targets.find(({ url }) => url === address);
  const socket = new WebSocket(target?.webSocketDebuggerUrl ?? '');
  await once(socket, 'open');
  // Questions must be asked one at a time. Each has the id 1, and the next message on the socket
  // is taken as its answer, so two at once would mix up their results.
  return async (name, ...args) => {
    // The arguments are spread from a JSON array, so they must survive JSON: a path and 320 become
    // footage.timeSweep(...["/a.mp4",320]).
    const expression = `footage.${name}(...${JSON.stringify(args)})`;
    // Waits for the promise that the tool returns and sends its value back, not a reference to an
    // object in the page.
    const params = { expression, awaitPromise: true, returnByValue: true };
    socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }));
    const [answer] = await once(socket, 'message');
    const { result, exceptionDetails } = JSON.parse(String(answer)).result;
    if (exceptionDetails) throw new Error(`${name} failed: ${result.description}`);
    return result.value;
  };
};

/** A bit rate that is kept whatever the picture holds, as small as a film for the web has it. */
const FILM_ENCODER = [
  ...['-c:v', 'libx264', '-preset', 'ultrafast', '-x264-params', 'nal-hrd=cbr'],
  ...['-b:v', '400k', '-minrate', '400k', '-maxrate', '400k', '-bufsize', '80k'],
];

/** Two hours out of one minute, without encoding them. */
const makeLongFilm = async (folder: string): Promise<string> => {
  const options = { frames: 1500, bFrames: 2, encoder: FILM_ENCODER };
  const minute = await makeNumberedClip(folder, 'minute.mp4', options);
  const list = join(folder, 'minutes.txt');
  // The minute of 1,500 frames is listed 120 times, which makes 180,000 frames.
  await writeFile(list, `file '${minute}'\n`.repeat(120));
  // Concat refuses absolute paths in its list unless this check is switched off.
  const input = ['-f', 'concat', '-safe', '0', '-i', list];
  return makeMedia(folder, 'two hours.mp4', ...input, '-c', 'copy');
};

const sampleTable = async (ask: Ask, folder: string): Promise<Row> => {
  const film = await makeLongFilm(folder);
  const listPackets = async () => {
    const entries = ['-show_entries', 'packet=pts,dts,size,pos,flags', '-of', 'csv=p=0'];
    const args = ['-v', 'error', '-ignore_editlist', '1', '-select_streams', 'v:0'];
    // The list of so many packets is far longer than the 1 MiB that execFile accepts by default,
    // beyond which it ends the program.
    const options = { maxBuffer: 1024 ** 3 };
    return (await run('ffprobe', [...args, ...entries, film], options)).stdout;
  };
  const packets = (await listPackets()).trim();
  const samples = await ask('sampleList', film);
  // Speed counts for nothing if the table is wrong, so both lists have to agree to the last
  // character before anything is timed. The trim above takes off FFprobe's final line break.
  if (samples !== packets) throw new Error('The sample table differs from the packet list');

  const own: number[] = [];
  const theirs: number[] = [];
  for (let turn = 0; turn < RUNS; turn++) {
    // The page hands back its own figure, whereas FFprobe is timed from here, with the start of
    // its process included.
    own.push(await ask('timeIndex', film));
    theirs.push(await timed(listPackets));
  }
  const count = packets.split('\n').length;
  return {
    name: 'the sample table of a two-hour film against FFprobe’s packet list',
    ratio: median(theirs) / median(own),
    goal: { atLeast: 20 },
    detail: `${Math.round(median(own))} ms; FFprobe takes ${Math.round(median(theirs))} ms, so many times as long, for the same ${count} samples`,
  };
};

const hoverFrame = async (ask: Ask, folder: string): Promise<Row> => {
  const encoding = ['-c:v', 'libx264', '-preset', 'veryfast', '-g', '50', '-bf', '2'];
  const clip = await makeMedia(folder, 'full-hd.mp4', ...video(20, '1920x1080'), ...encoding);

  const own: number[] = [];
  const theirs: number[] = [];
  for (let turn = 0; turn < RUNS; turn++) {
    own.push(await ask('timeSweep', clip, 320));
    // Four places across the twenty seconds, so that the median does not hang on how far one of
    // them lies from a key frame. Five turns give twenty times for FFmpeg and five for the page.
    for (const seconds of [1.5, 7.3, 13.1, 18.9]) {
      const frame = ['-ss', `${seconds}`, '-i', clip, '-frames:v', '1', '-vf', 'scale=640:-2'];
      const args = ['-v', 'error', ...frame, '-f', 'rawvideo', '-pix_fmt', 'rgba', '-'];
      // The frame comes as raw bytes, which decoding to text would spoil. At 640 by 360 with four
      // bytes a pixel it has 921,600 bytes, well below this limit.
      const options = { encoding: 'buffer' as const, maxBuffer: 1024 ** 2 * 4 };
      theirs.push(await timed(() => run('ffmpeg', args, options)));
    }
  }
  return {
    name: 'a hover frame against decoding it with FFmpeg',
    ratio: median(theirs) / median(own),
    goal: { atLeast: 5 },
    detail: `${median(own).toFixed(1)} ms on average for the exact frame as the pointer crosses a tile; FFmpeg takes ${Math.round(median(theirs))} ms, so many times as long`,
  };
};

export async function* rows(): AsyncGenerator<Row> {
  const stage = await setStage();
  try {
    const ask = await openPage(stage);
    yield await sampleTable(ask, stage.folder);
    yield await hoverFrame(ask, stage.folder);
  } finally {
    await stage.remove();
  }
}
