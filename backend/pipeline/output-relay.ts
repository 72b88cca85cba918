import { StringDecoder } from 'node:string_decoder';
import { type Application, push } from '../application.ts';
import { customerProgress } from './customer-progress.ts';

const STREAMS = ['stdout', 'stderr'] as const;
type Stream = (typeof STREAMS)[number];

const endOfLines = (text: string): number =>
  Math.max(text.lastIndexOf('\n'), text.lastIndexOf('\r')) + 1;

/**
 * Tells the main window how far a program is. What it writes within the pause goes as one message,
 * whole lines only: half a number would be another one.
 */
export const createOutputRelay = ({ mainWindow }: Application, pauseMs = 0) => {
  const unsent = { stdout: '', stderr: '' };
  let timer: NodeJS.Timeout | undefined;
  const send = (lengthOf: (text: string) => number) => {
    timer = undefined;
    for (const type of STREAMS) {
      const length = lengthOf(unsent[type]);
      if (length === 0) continue;
      const data = customerProgress(unsent[type].slice(0, length));
      unsent[type] = unsent[type].slice(length);
      push(mainWindow()?.page, 'pipeline-output', { type, data });
    }
  };
  return {
    hear: (type: Stream, text: string) => {
      unsent[type] += text;
      timer ??= setTimeout(send, pauseMs, endOfLines);
    },
    finish: () => {
      clearTimeout(timer);
      send((text) => text.length);
    },
  };
};

/** Text from chunks that may end within a letter. */
export const decodeChunks = (hear: (text: string) => void): ((chunk: Buffer) => void) => {
  const decoder = new StringDecoder('utf8');
  return (chunk) => hear(decoder.write(chunk));
};
