/// <reference path="./jsfeat.d.ts" />
import jsfeat from 'jsfeat';

// The cascade's file looks for the package by its name, as a page's script would.
Object.assign(globalThis, { jsfeat });

export default jsfeat;
