import type { StoreApi } from 'zustand/vanilla';
import type { FootageFile } from '../../../common/films/footage.ts';

export interface FootageState {
  /** Whether every file can be read at the moment. */
  reach: 'checking' | 'empty' | 'online' | 'offline';
  /** The user went on with files that were there: scans may start by themselves. */
  confirmed: boolean;
}

export interface Footage {
  state: StoreApi<FootageState>;
  /** Every decision on a tag gets its time. */
  changeFiles(files: FootageFile[]): void;
  /** Whether the files are there now; asked before work on them begins. */
  confirm(options?: { automatic?: boolean }): Promise<boolean>;
  /** Follows the drives, the capture dates and the tags that other films remember. */
  follow(): () => void;
}
