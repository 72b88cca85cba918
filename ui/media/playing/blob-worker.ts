import type { Bytes } from '../../../common/bridge/media.ts';
import { serveOrders } from '../../shared/worker-desk.ts';
import { indexMp3 } from '../mp3-index.ts';

/** Copies songs into blobs beside the page: a film's music is large enough to hold it up. */

export interface SongBytes {
  bytes: Bytes;
  /** The blob's type; empty when it is not known. */
  type: string;
}

serveOrders(({ bytes, type }: SongBytes): Blob => {
  const indexed = type === 'audio/mpeg' ? indexMp3(bytes) : null;
  return indexed ? new Blob(indexed, { type: 'audio/mp4' }) : new Blob([bytes], { type });
});
