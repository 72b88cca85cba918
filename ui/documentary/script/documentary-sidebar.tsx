import type { ReactNode } from 'react';
import type { SoundType } from '../../../common/films/documentary.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { AudioScanState, SpokenMap } from '../../../common/films/sound-map.ts';
import type { RevisionNotes } from '../../kit/notes/model/notes.ts';

/** What the page around it is told. */
export type ScriptStatus = 'idle' | 'preparing' | 'done' | 'empty' | 'failed';

export interface DocumentarySidebarProps {
  /** Null while the recorders are prepared. */
  map: SpokenMap | null;
  /** Of the sound; "unavailable" where the service makes no such films. */
  status: AudioScanState['status'] | 'waiting' | 'unavailable';
  files: FootageFile[];
  /** Of the project's documentary. */
  storageKey: string;
  /** One at most. */
  types: SoundType[];
  /** Excerpts may be asked for. */
  soundEnabled?: boolean;
  /** Why a film can't be made now. */
  gateError: string;
  onStatus: (status: ScriptStatus) => void;
  /** Reads the sound again. */
  onRetry: () => void;
  preferences: RevisionNotes;
  onPreferencesChange: (value: RevisionNotes) => void;
  /** The page's clips, above the bar that opens the script's windows. */
  children: ReactNode;
}

export const DocumentarySidebar = ({ children }: DocumentarySidebarProps) => children;
