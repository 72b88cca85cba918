import { closeSync, fstatSync, openSync, readSync } from 'node:fs';

const MOST_KEPT = 1 << 24;

/** Used again for each file: new memory takes ten times as long as reading into it. */
let memory = Buffer.allocUnsafeSlow(1 << 20);

const memoryFor = (size: number): Buffer => {
  if (size > MOST_KEPT) return Buffer.allocUnsafeSlow(size);
  if (size > memory.length) memory = Buffer.allocUnsafeSlow(size);
  return memory;
};

/** What a file holds, lent until the next file is read. */
export const lendBytes = (file: string): Buffer => {
  const handle = openSync(file, 'r');
  try {
    const { size } = fstatSync(handle);
    const bytes = memoryFor(size);
    let length = 0;
    while (length < size) {
      const read = readSync(handle, bytes, length, size - length, null);
      if (read === 0) break;
      length += read;
    }
    return bytes.subarray(0, length);
  } finally {
    closeSync(handle);
  }
};
