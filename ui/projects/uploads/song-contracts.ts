import type { SongEndingFacts } from '../../../common/bridge/renders.ts';
import type { SlotKind, SongContract } from '../../../common/films/song-contract.ts';
import type { MusicRegion, SongSegment } from '../../../common/films/songs.ts';
import { desktopBridge } from '../../bridge.ts';
import { requestWhileHeard } from '../../service/request-while-heard.ts';

/** What the service makes of a film's music: where it is cut. */

/** A cut map is computed before anything of it is sent. */
const LONGEST_SILENCE_MS = 120_000;

/** Where the song really ends; null where nobody can listen to it. */
const songEnding = async (
  songPath: string | undefined,
  duration: number | undefined,
): Promise<SongEndingFacts | null> => {
  const bridge = desktopBridge();
  if (!songPath || !bridge) return null;
  return bridge.detectSongEnding(songPath, Number(duration));
};

interface AskedSection {
  id: string;
  label: string;
  /** Seconds of the film's music. */
  start: number;
  end: number;
}

/** All times in seconds of the film's music. */
export interface ContractRequest {
  /** The song's name. */
  song: string;
  /** Used here, never sent. */
  songPath?: string;
  duration: number;
  bpm: number;
  beats: number[];
  downbeats: number[];
  musicRegions: MusicRegion[];
  segments: SongSegment[];
  /** Where a section may begin although a bar is under way. */
  transitionAnchors?: number[];
  /** The shots that each section keeps, by its id. */
  slotKinds: Record<string, SlotKind[]>;
  sections: AskedSection[];
}

export const contractFromAnalysis = async ({
  songPath,
  ...asked
}: ContractRequest): Promise<SongContract> => {
  const ending = await songEnding(songPath, asked.duration);
  const body = {
    ...asked,
    ...(ending && {
      endingPolicy: 1,
      trailingSilence: ending.trailingSilence,
      silenceRanges: ending.silenceRanges ?? [],
    }),
  };
  return requestWhileHeard(
    '/veloran/contract-from-analysis',
    { method: 'POST', body },
    LONGEST_SILENCE_MS,
  );
};

export const recontractVeloran = async ({
  songPath,
  contract,
  sections,
}: {
  /** Used here, never sent. */
  songPath?: string;
  contract: SongContract;
  sections: AskedSection[];
}): Promise<SongContract> => {
  const ending = await songEnding(songPath, contract.song_duration);
  const body = {
    sections,
    contract: ending
      ? {
          ...contract,
          ending_policy: 1,
          trailing_silence: ending.trailingSilence,
          silence_ranges: ending.silenceRanges ?? [],
        }
      : contract,
  };
  return requestWhileHeard('/veloran/recontract', { method: 'POST', body }, LONGEST_SILENCE_MS);
};
