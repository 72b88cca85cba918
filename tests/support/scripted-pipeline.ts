import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Application } from '../../backend/application.ts';

/** Ships a pipeline whose Python is a shell script: it hears what the real one would. */
export const shipPipeline = ({ folders }: Application, script: string): void => {
  const pipeline = join(folders.resources, 'pipeline');
  for (const folder of ['python/bin', 'reels', 'reference_bank/reels_templates'])
    mkdirSync(join(pipeline, folder), { recursive: true });
  for (const name of ['lumbrae_highlight.py', 'reels/run_pipeline.py'])
    writeFileSync(join(pipeline, name), '');
  writeFileSync(join(pipeline, 'python/bin/python3'), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
};
