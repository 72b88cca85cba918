import { chmodSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { until } from './harness.ts';

/** In place of the system's browser: opens nothing but notes each address, and stays "open". */
export const browserStandIn = (folder: string) => {
  const programs = join(folder, 'programs');
  const opened = join(folder, 'opened');
  mkdirSync(programs, { recursive: true });
  writeFileSync(opened, '');
  const script = `#!/bin/sh\necho "$1" >> "${opened}"\nwhile [ -e "${opened}" ]; do sleep 0.2; done\n`;
  for (const name of ['xdg-open', 'open']) {
    writeFileSync(join(programs, name), script);
    chmodSync(join(programs, name), 0o700);
  }

  /** Answers the provider's page, once it was opened, as a person would. */
  const answer = async (provider: string, fields: Record<string, string>): Promise<void> => {
    const find = () =>
      readFileSync(opened, 'utf8')
        .split('\n')
        .find((line) => line.includes(`/${provider}?`));
    const address = await until(find, `the page of ${provider}`);
    const flow = new URL(address).searchParams.get('flow') ?? '';
    await fetch(address, { method: 'POST', body: new URLSearchParams({ flow, ...fields }) });
    writeFileSync(opened, '');
  };

  return { PATH: `${programs}:${process.env.PATH}`, answer };
};
