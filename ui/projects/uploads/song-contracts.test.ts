/*
 * Checks what is sent when a cut map is asked for, with a bridge that reports ten seconds of
 * silence at the end of the song.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { contractFromAnalysis, recontractVeloran } from './song-contracts.ts';

afterEach(() => vi.unstubAllGlobals());

test('the service learns where a song really ends, in the words of each call', async () => {
  const silenceRanges = [{ start: 50, end: 60 }];
  const page = openCloudPage({
    detectSongEnding: async () => ({ trailingSilence: 10, silenceRanges }),
  });
  const music = { bpm: 120, beats: [1], downbeats: [], musicRegions: [], segments: [] };
  const asked = { song: 'Vows', duration: 60, ...music, slotKinds: {}, sections: [] };
  await contractFromAnalysis({ songPath: '/song.mp3', ...asked });
  // Without a path nobody listens to the song, so the request goes out as it was given, with no
  // word of its ending.
  await contractFromAnalysis(asked);
  expect(page.bodies('/veloran/contract-from-analysis')).toEqual([
    { ...asked, endingPolicy: 1, trailingSilence: 10, silenceRanges },
    asked,
  ]);
  const contract = { slots: [], content_sections: [], song_duration: 60 };
  await recontractVeloran({ songPath: '/song.mp3', contract, sections: [] });
  // Here the facts about the ending go inside the contract, with underscores in their names. The
  // path is left out of both calls.
  expect(page.bodies('/veloran/recontract')).toEqual([
    {
      sections: [],
      contract: {
        ...contract,
        ending_policy: 1,
        trailing_silence: 10,
        silence_ranges: silenceRanges,
      },
    },
  ]);
});
