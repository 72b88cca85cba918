import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import lightFfmpeg from '../support/light-ffmpeg.ts';
import {
  type Finding,
  placeForFinding,
  type RoamOptions,
  roam,
  type Step,
  shorten,
  type WrittenRow,
  writeRow,
} from './engine.ts';
import { players } from './players.ts';

const MINUTES = 5;

const { values, positionals } = parseArgs({
  options: { 'keep-long': { type: 'boolean' } },
  allowPositionals: true,
});
const [asked = '', seedText, minutesText] = positionals;
const written: WrittenRow | null = existsSync(asked)
  ? JSON.parse(readFileSync(asked, 'utf8'))
  : null;
const product = written?.product ?? asked;
const player = players.find((one) => one.product === product);
if (!player) {
  console.error(`It is used like this: npm run roam -- PRODUCT [SEED] [MINUTES]
PRODUCT is one of: ${players.map((one) => one.product).join(', ')}
or a row.json that an earlier run wrote.`);
  process.exit(2);
}

const endFfmpeg = lightFfmpeg();
const seed = written?.seed ?? Number(seedText ?? Date.now() % 100_000);
const minutes = Number(minutesText ?? MINUTES);
const say = (line: string) => console.log(line);

// The programs in the working folder may be another checkout's: then its service goes with them.
const { startService } = await import(join(process.cwd(), 'service/server.ts'));
const common: RoamOptions = { seed, startService };

say(`${product}, seed ${seed}`);
const evidence = placeForFinding(product, seed);
const { done, finding, counts } = await roam(player, {
  ...{ ...common, minutes, say, evidence },
  ...(written && { row: written.row }),
});
say(
  `\n${done.length} actions: ${Object.entries(counts)
    .map((count) => count.join(' '))
    .join(', ')}`,
);

const describe = (found: Finding) => `FOUND  ${found.where}\n${found.what}`;
if (finding) {
  say(describe(finding));
  writeRow(evidence, { product, seed, finding, row: done });
  const tryRow = async (row: Step[]) => {
    const tried = await roam(player, { ...common, row });
    say(`  tried ${row.length}: ${tried.finding ? tried.finding.where : 'nothing found'}`);
    return tried;
  };
  const row = values['keep-long'] || written ? done : await shorten(done, finding, tryRow);
  say(`\nThe row, ${row.length} of ${done.length}:`);
  for (const { place, action } of row) say(`  ${place}  ${action}`);
  say(`Written to ${writeRow(evidence, { product, seed, finding, row })}, beside a picture.`);
} else say('Nothing was found.');
endFfmpeg?.();
process.exit(finding ? 1 : 0);
