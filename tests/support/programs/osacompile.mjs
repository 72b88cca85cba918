import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { args, keep, optionsIn, refuse, state } from './program.mjs';

/** Makes the bundle's folders; what is in its script is kept for the test. */

const { '-o': bundle, '-e': script } = optionsIn(args, ['-o', '-e']);
if (!bundle?.endsWith('.app') || !script) refuse('usage', 2);
mkdirSync(join(bundle, 'Contents/Resources'), { recursive: true });
writeFileSync(join(bundle, 'Contents/Info.plist'), '{}');
state.script = script;
keep();
