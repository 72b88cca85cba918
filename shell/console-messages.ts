/*
 * Turns three kinds of browser event into one ConsoleMessage shape with a level, text, source and
 * line. Each function is pure and depends only on the parameters it is given. Line numbers arrive
 * counted from zero and leave counted from one, and 0 means that the line is unknown.
 */
import type { Params } from './devtools.ts';
import type { ConsoleMessage } from './types.ts';

/** What a page said on its console, or failed with. */

const LEVELS: Record<string, number> = { warning: 2, error: 3, assert: 3, info: 1, log: 1 };

export const consoleMessage = (params: Params): ConsoleMessage => {
  // Numbers and strings may carry only a value, while objects come with a description, so the
  // description goes first.
  const args = (params.args ?? []) as { value?: unknown; description?: string }[];
  const frames = (params.stackTrace as { callFrames?: { url: string; lineNumber: number }[] })
    ?.callFrames;
  // A type that LEVELS lacks, such as "debug", gets level 0.
  return {
    level: LEVELS[String(params.type)] ?? 0,
    text: args.map(({ value, description }) => String(description ?? value)).join(' '),
    source: frames?.[0]?.url ?? '',
    line: (frames?.[0]?.lineNumber ?? -1) + 1,
  };
};

/** What the browser itself says, such as a file that did not load; queries may hold secrets. */
export const browserMessage = (params: Params): ConsoleMessage => {
  const entry = params.entry as { level: string; text: string; url?: string; lineNumber?: number };
  return {
    level: LEVELS[entry.level] ?? 0,
    text: entry.text,
    source: (entry.url ?? '').replace(/[?#].*/s, ''),
    line: (entry.lineNumber ?? -1) + 1,
  };
};

export const uncaughtMessage = (params: Params): ConsoleMessage => {
  const details = params.exceptionDetails as {
    text: string;
    url?: string;
    lineNumber: number;
    exception?: { description?: string };
  };
  // Without an exception description, trim removes the space left after the text.
  return {
    level: 3,
    text: `${details.text} ${details.exception?.description ?? ''}`.trim(),
    source: details.url ?? '',
    line: details.lineNumber + 1,
  };
};
