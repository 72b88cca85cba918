/*
 * Checks which errors reach a user in their own words. A full disk is recognised from a tool's
 * messages or from an error's code; other failures of tools and of the system give way to the
 * caller's sentence, and only the application's own errors are shown as they are.
 */
import { statSync } from 'node:fs';
import { expect, test } from 'vitest';
import { codedError } from '../../common/coded-error.ts';
import { failureText } from './failure-text.ts';
import { MediaToolError } from './media-tool-error.ts';

const ofTool = (errors: string) =>
  new MediaToolError('ffmpeg', { code: 1, errors, timedOut: false });
const ofSystem = (): unknown => {
  try {
    // A real failure carries the `syscall` property by which system errors are told apart.
    return statSync('/nowhere/film.mp4');
  } catch (error) {
    return error;
  }
};

test.each([
  ['a tool on a full disk', ofTool('/day/x.part.mp4: No space left on device'), /disk is full/],
  ['a full disk', codedError('ENOSPC: no space left, write', 'ENOSPC'), /disk is full/],
  ['a tool', ofTool('x.mp4: moov atom not found'), /^Not made\.$/],
  ['the system', ofSystem(), /^Not made\.$/],
  ['Tovix', new Error('Choose another place: the film is made of this file.'), /^Choose another/],
])('a user reads no path and no foreign words of what %s says', (_who, error, text) => {
  expect(failureText(error, 'Not made.')).toMatch(text);
});
