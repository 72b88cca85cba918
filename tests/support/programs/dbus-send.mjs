import { args, refuse, state } from './program.mjs';

/** Tells whether the user's keyring is locked; without one there is nothing to tell. */

if (!args.includes('--print-reply=literal') || args.at(-1) !== 'string:Locked') refuse('usage');
if (state.locked === undefined) refuse('Error org.freedesktop.DBus.Error.ServiceUnknown');
console.log(`   variant       boolean ${state.locked}`);
