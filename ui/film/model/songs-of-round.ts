import type { FlowState } from '../../../common/films/flow.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';
import type { Song } from '../../../common/films/songs.ts';

/** What a film's round was cut to, whatever is chosen for the next one; empty where nobody knows. */
export const songsOfRound = (
  { boardWorkspace }: Pick<DraftRound, 'boardWorkspace'>,
  { made, songs }: Pick<FlowState, 'made' | 'songs'>,
): Song[] => boardWorkspace?.roundSongs ?? made?.songs ?? songs;
