import { readFileSync, writeFileSync } from 'node:fs';

/** What every stand-in needs. */

export const args = process.argv.slice(2);

export const state = JSON.parse(readFileSync(process.env.STATE, 'utf8'));
export const keep = () => writeFileSync(process.env.STATE, JSON.stringify(state));

export const input = () => readFileSync(0, 'utf8');

export const refuse = (reason, code = 1) => {
  console.error(reason);
  process.exit(code);
};

/** The values of options that each take one; anything else is refused. */
export const optionsIn = (given, names) => {
  const options = {};
  for (let at = 0; at < given.length; at += 2) {
    if (!names.includes(given[at]) || given[at + 1] === undefined) refuse(`usage: ${given[at]}`, 2);
    options[given[at]] = given[at + 1];
  }
  return options;
};
