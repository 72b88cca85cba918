import { outputOf } from '../programs.ts';

/**
 * Runs a script that never changes; what it works on comes in as its input, in plain ASCII, since
 * the console's letters are not those of the files. The script prints ASCII too.
 */
export const runPowerShell = (script: string, input: string, timeoutMs?: number): Promise<string> =>
  outputOf(
    'powershell',
    [
      '-NoProfile',
      '-NonInteractive',
      '-ExecutionPolicy',
      'Bypass',
      // Dialogs need it.
      '-STA',
      '-EncodedCommand',
      Buffer.from(script, 'utf16le').toString('base64'),
    ],
    { input, timeoutMs },
  );
