import type { StoreApi } from 'zustand/vanilla';
import type { Section } from '../../../common/films/sections.ts';
import type { SongContract } from '../../../common/films/song-contract.ts';

export interface CutMapState {
  status: 'idle' | 'building' | 'done' | 'error';
  error: string;
  /** The last change of the sections only moved boundaries. */
  isResize: boolean;
}

/** Which shots the music gives the film, fitted to the sections. */
export interface CutMap {
  state: StoreApi<CutMapState>;
  changeSections(sections: Section[]): void;
  /** The film's cut map, asked of the service only when the one at hand does not fit. */
  ensureContract(): Promise<SongContract | null>;
  /** Fits a finished board's cut map to changed songs or sections; null without a board. */
  syncSectionsToContract(): Promise<boolean | null>;
  /** The music is another one: nothing that is known of its cuts holds. */
  reset(): void;
}
