import { readdirSync } from 'node:fs';
import type { Row } from './rows.ts';

/**
 * Runs every file beside it that measures something, and tells each row as soon as it is measured;
 * arguments choose files by name.
 */

const chosen = process.argv.slice(2);
const files = readdirSync(import.meta.dirname)
  .filter((name) => name.endsWith('.js') && name !== 'run.js' && name !== 'rows.js')
  .filter((name) => chosen.length === 0 || chosen.includes(name.slice(0, -'.js'.length)));

const keeps = ({ ratio, goal }: Row): boolean =>
  'atMost' in goal ? ratio <= goal.atMost : ratio >= goal.atLeast;

for (const file of files) {
  const { rows } = (await import(new URL(file, import.meta.url).href)) as {
    rows: () => AsyncIterable<Row>;
  };
  for await (const row of rows()) {
    const goal =
      'atMost' in row.goal ? `at most ${row.goal.atMost}` : `at least ${row.goal.atLeast}`;
    const verdict = keeps(row) ? 'kept  ' : 'MISSED';
    console.log(
      `${verdict}  ${row.ratio.toFixed(2).padStart(7)}  (${goal})  ${row.name}: ${row.detail}`,
    );
    if (!keeps(row)) process.exitCode = 1;
  }
}
