import type { Footage } from '../footage/footage.ts';
import type { FrameRateGate } from '../gates/frame-rates.ts';
import type { Music } from '../music/music.ts';
import type { FirstRound } from '../run/first-round.ts';
import type { Run } from '../run/run.ts';
import type { FootageScan, SoundScan } from '../scans/scans.ts';
import type { CutMap } from '../sections/cut-map.ts';
import type { SavedProjects } from './saved-projects.ts';
import type { FilmStore, Saving } from './saving.ts';
import type { Steps } from './steps.ts';

/** A film under way: its record, and one object for each concern that changes it. */
export interface Flow {
  /** Whose film it is; after a sign-out nothing of it is written any more. */
  owner: string | null;
  film: FilmStore;
  saving: Saving;
  projects: SavedProjects;
  music: Music;
  cutMap: CutMap;
  footage: Footage;
  footageScan: FootageScan;
  soundScan: SoundScan;
  frameRates: FrameRateGate;
  run: Run;
  firstRound: FirstRound;
  steps: Steps;
}
