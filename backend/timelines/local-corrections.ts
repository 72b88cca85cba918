import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Feature } from '../channels.ts';

/** Hands films to a tool that developers may keep beside the sources; no release has it. */
export const localCorrectionChannels: Feature = ({ isPackaged, folders }) => ({
  'local-corrections': async (_caller, request) => {
    const tool = join(folders.application, 'backend', 'local-corrections.mjs');
    if (isPackaged || !existsSync(tool))
      throw new Error('Corrections are not available in this version.');
    const { correctSavedProject } = await import(pathToFileURL(tool).href);
    return correctSavedProject({
      request,
      pipelineRoot: dirname(folders.application),
      outputDir: join(folders.userData, 'local-corrections'),
    });
  },
});
