/*
 * Exports the open film as a timeline for a randomly drawn editor, reads the written file back,
 * and fails if its picture track would show black. The export is recognised as the one file that
 * wasn’t listed before the click.
 */
import { strict as assert } from 'node:assert';
import { readFileSync } from 'node:fs';
import { PICTURE, probeMedia } from '../../../backend/tools/probe-media.ts';
import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import { type ReadCut, readFcpxml, readXmeml } from '../../support/read-timeline.ts';
import { EDITORS, timelinesIn } from '../desk.ts';
import { type Action, expectMadeRight } from '../engine.ts';
import { canExport } from './board.ts';
import { type Known, showBoard } from './film.ts';

const FRAME = 1 / FILM_FPS;

/** Where an editor has no picture: between two clips, and behind the last picture of one. */
const blackIn = async (cuts: ReadCut[]): Promise<string[]> => {
  const pictures = cuts.filter(({ kind }) => kind === 'video').sort((a, b) => a.start - b.start);
  const wanted = [...PICTURE, '-show_entries', 'stream=duration'];
  const black: string[] = [];
  let shown = 0;
  for (const { file, start, end, sourceOut } of pictures) {
    const { streams } = await probeMedia(file, wanted);
    // A cut that reads up to 10.5 s of a file with 10 s of picture is black for 0.5 s.
    const behind = Math.max(0, sourceOut - Number(streams[0]?.duration));
    // Half a frame is let pass, since times in seconds seldom meet a frame exactly.
    if (start - shown > FRAME / 2) black.push(`From ${shown} s to ${start} s, before ${file}`);
    if (behind > FRAME / 2) black.push(`For ${behind} s before ${end} s, at the end of ${file}`);
    // Cuts may overlap: after one from 0 to 5 s, another from 1 to 3 s must not set the end back
    // to 3 s.
    shown = Math.max(shown, end);
  }
  return black;
};

/** A film as an editor goes on with it elsewhere. */
export const timelineActions: Action<Known>[] = [
  {
    name: 'A timeline for an editor',
    often: 0.5,
    isPossible: canExport,
    act: async (world, { of }) => {
      const { desk, open } = world;
      const editor = of(EDITORS);
      await showBoard(world);
      const before = timelinesIn(desk);
      await desk.button('OPEN IN').click();
      await desk.page.getByRole('menuitem', { name: editor }).click();
      const file = await desk.until(
        () => timelinesIn(desk).find((own) => !before.includes(own)),
        'the timeline',
      );
      const text = readFileSync(file, 'utf8');
      const { cuts } = file.endsWith('.fcpxml') ? readFcpxml(text) : readXmeml(text);
      await expectMadeRight(async () => assert.deepEqual(await blackIn(cuts), []));
      return `${open.couple}: a timeline for ${editor}`;
    },
  },
];
