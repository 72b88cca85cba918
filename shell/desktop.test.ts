import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { createDesktop } from './desktop.ts';

const folder = mkdtempSync(join(tmpdir(), 'shell-desktop-'));
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test.runIf(process.platform === 'linux')(
  'a file with a comma in its name is shown as one',
  async () => {
    const script = `#!/bin/sh\necho "$6" > "${folder}/shown"\n`;
    writeFileSync(join(folder, 'dbus-send'), script, { mode: 0o755 });
    vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
    await createDesktop().revealPath('/films/Dana, Omer.mp4');
    const shown = readFileSync(join(folder, 'shown'), 'utf8');
    expect(shown).toBe('array:string:file:///films/Dana%2C%20Omer.mp4\n');
  },
);
