import { closeSync, fstatSync, openSync, readSync } from 'node:fs';

/** Used again for each file: new memory takes ten times as long as reading into it. */
let memory = Buffer.allocUnsafeSlow(1 << 20);

/** Whether a file holds one of the texts: far faster than parsing the thousands that do not. */
export const fileHolds = (file: string, texts: string[]): boolean => {
  const handle = openSync(file, 'r');
  try {
    const { size } = fstatSync(handle);
    if (size > memory.length) memory = Buffer.allocUnsafeSlow(size);
    const bytes = memory.subarray(0, readSync(handle, memory, 0, size, 0));
    return texts.some((text) => bytes.includes(text));
  } finally {
    closeSync(handle);
  }
};
