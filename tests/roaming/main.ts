/*
 * Runs random actions on one product from the command line, one row of them for each seed, until a
 * row finds something or its minutes are over. A found row is written down in full, then shortened
 * by playing smaller rows of it, and written again. The first films take long to make, so they are
 * prepared at most once and shared by the rows and the shortening. The first argument is a product
 * or a row that was written earlier, which brings its own product and seed.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { deserialize, serialize } from 'node:v8';
import lightFfmpeg from '../support/light-ffmpeg.ts';
import { removeFolder } from '../support/remove-folder.ts';
import { absencesOf, THINGS } from './absences.ts';
import {
  type Beginning,
  keepBeginning,
  placeForFinding,
  roam,
  type Step,
  shorten,
  type WrittenRow,
  writeRow,
} from './engine.ts';
import { SILENT, UNPLUGGED } from './happenings.ts';
import { players } from './players.ts';

const MINUTES = 5;

const { values, positionals } = parseArgs({
  options: {
    long: { type: 'boolean' },
    without: { type: 'string', multiple: true },
    beginning: { type: 'string' },
    away: { type: 'string' },
    tried: { type: 'string', multiple: true },
  },
  allowPositionals: true,
});
/**
 * Without a seed the clock gives one below 100,000. It is said at the start of the row, so that
 * the same row can be asked for again.
 */
const [asked = '', seeds = `${Date.now() % 100_000}`, minutes = MINUTES] = positionals;
const written: WrittenRow | null = existsSync(asked)
  ? JSON.parse(readFileSync(asked, 'utf8'))
  : null;
const player = players.find(({ product }) => product === (written?.product ?? asked));
if (!player) {
  console.error(`It is used like this: npm run roam -- PRODUCT [SEED] [MINUTES]
PRODUCT is one of: ${players.map(({ product }) => product).join(', ')}
or a row.json that an earlier run wrote. SEED may be several, as in 1-20, each for so many minutes.
With --long a row that fails is not shortened; --without "NAME OF AN ACTION" leaves that one out. With
--beginning FILE the first films are kept for the next run that names this file. With --away 60 or
--away drive,songs:60 each action is done while something is away for so many seconds; --tried "NAME OF
AN ACTION" needs no more of that.`);
  process.exit(2);
}

// The programs in the working folder may be another checkout's: then its service goes with them.
const { startService } = await import(join(process.cwd(), 'service/server.ts'));
// Only an exit takes the application along.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, () => process.exit(1));
const endFfmpeg = lightFfmpeg();
const absencesFor = (asked: string | undefined) => {
  if (!asked) return undefined;
  // “60” has no colon, so both parts are 60 and every known thing is meant. “drive,songs:60” names
  // two things and their seconds.
  const [names = '', seconds = names] = asked.split(':');
  const things = names === seconds ? Object.keys(THINGS) : names.split(',');
  return absencesOf(player, things, Number(seconds), values.tried);
};
const absences = absencesFor(values.away);
const say = (line: string) => console.log(line);

/**
 * “1-20” gives 1 and 20, while “7” gives 7 for both ends. A written row brings a single seed, and
 * the seeds on the command line are then ignored.
 */
const [first = 0, last = first] = written ? [written.seed] : seeds.split('-').map(Number);

let kept: Promise<Beginning> | undefined;
const beginOnce = () => {
  // The promise is kept, not its result, so a second call during the preparation waits for the
  // same films.
  kept ??= readOrKeep(values.beginning);
  return kept;
};
const readOrKeep = async (file: string | undefined): Promise<Beginning> => {
  // What is known may name one thing twice, which is still one after it.
  if (file && existsSync(file)) return deserialize(readFileSync(file));
  const beginning = await keepBeginning(player, startService);
  if (file) writeFileSync(file, serialize(beginning));
  return beginning;
};

/** Answers whether something was found. */
const goOneRow = async (seed: number): Promise<boolean> => {
  const { product } = player;
  say(`${product}, seed ${seed}`);
  const evidence = placeForFinding(product, seed);
  const { done, finding, counts } = await roam(player, {
    // Several rows share what takes long to make.
    beginning: last > first || values.beginning ? await beginOnce() : undefined,
    ...{ seed, startService, say, evidence, minutes: Number(minutes), row: written?.row },
    // Else two things would be away at once.
    without: [...(values.without ?? []), ...(absences ? [UNPLUGGED, SILENT] : [])],
    absences,
  });
  const each = Object.entries(counts).map(([name, count]) => `${name}: ${count}`);
  say(`\n${done.length} actions. ${each.join(', ')}`);
  if (!finding) {
    say('Nothing was found.');
    return false;
  }
  say(`FOUND  ${finding.where}\n${finding.what}`);
  // Called first with the full row, so that the finding is on disk before the shortening, which
  // may take long. The second call writes the short row for the same place.
  const write = (row: Step[]) => writeRow(evidence, { product, seed, finding, row });
  say(`Written to ${write(done)}, beside a picture.`);
  if (values.long) return true;

  const beginning = await beginOnce();
  const row = await shorten(done, finding, async (row) => {
    const tried = await roam(player, { seed, startService, row, beginning });
    say(`  ${row.length} of them: ${tried.finding?.where ?? 'nothing was found'}`);
    return tried;
  });
  write(row);
  say(`\n${row.length} of ${done.length} are enough:`);
  for (const { place, action } of row) say(`  ${place}  ${action}`);
  return true;
};

// A finding doesn’t end the loop: the other seeds still get their turn, and the exit code stays 1.
for (let seed = first; seed <= last; seed++) if (await goOneRow(seed)) process.exitCode = 1;
// With a named file the copy has to stay, because the next run begins from it.
if (kept && !values.beginning) removeFolder((await kept).copy);
endFfmpeg?.();
// Ends the process even if something still holds it open, with the exit code that was set above.
process.exit();
