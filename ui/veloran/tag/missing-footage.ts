import type { Section } from '../../../common/films/sections.ts';
import type { SongContract } from '../../../common/films/song-contract.ts';
import {
  footageCheckRecord,
  isFootageCheckCurrent,
  missingFootageSections,
} from '../../film/model/capacity-allowance.ts';
import { recountContractSlots } from '../../film/model/contract-fitting.ts';
import { hasTags, haveTagsChanged } from '../../film/model/file-tags.ts';
import type { FootageFacts, FootageShortage } from '../../film/model/footage-capacity.ts';
import { buildDuplicateMap } from '../../film/model/scan-records.ts';
import { memoLast } from '../../shared/memo-last.ts';
import { isLeftBehind } from '../flow/continue-to-film.ts';
import type { Flow } from '../flow/flow.ts';

/** Which sections the tagged clips cannot fill. */
export interface MissingFootage {
  /** The cuts that the clips are counted for. */
  contract(): SongContract | null;
  /** None while nobody knows the cuts. */
  shortages(): FootageShortage[];
  /** From now on the user sees them, and clips that come and go change them one by one. */
  reveal(): void;
  isRevealed(): boolean;
  /** Keeps what was revealed in step with the film until the returned function is called. */
  follow(): () => void;
}

interface Parts extends Pick<Flow, 'film' | 'footage' | 'frameRates' | 'cutMap'> {
  isScanned: () => boolean;
  /** The setup of a chapter tells what is missing without being asked. */
  isInChapter: () => boolean;
}

/** Always the same list: nothing is drawn again for it. */
export const NO_SHORTAGES: FootageShortage[] = [];

export const createMissingFootage = (parts: Parts): MissingFootage => {
  const { film, footage, frameRates, cutMap, isScanned, isInChapter } = parts;
  const recount = memoLast(recountContractSlots);
  const duplicatesIn = memoLast(buildDuplicateMap);
  const factsOf = memoLast(
    (
      found: FootageFacts['found'],
      evidence: FootageFacts['evidence'],
      allowance: FootageFacts['allowance'],
    ): FootageFacts => ({ found, evidence, allowance }),
  );
  const count = memoLast(missingFootageSections);

  const contract = (): SongContract | null => {
    const state = film.getState();
    const { preflightContract, review } = state;
    const isRetagged = review !== null && haveTagsChanged(state);
    return recount(preflightContract, review, isRetagged || isLeftBehind(state));
  };

  const countFor = (cuts: SongContract, isAllowed = true): FootageShortage[] => {
    const { files, sections, dupScan, completedEvidence, capacityAllowance } = film.getState();
    const found = duplicatesIn(dupScan, files);
    const facts = factsOf(found, completedEvidence, isAllowed ? capacityAllowance : null);
    return count(cuts, files, sections, facts);
  };

  const note = (cuts: SongContract): void => {
    const { capacityAllowance, files, sections } = film.getState();
    if (isFootageCheckCurrent(capacityAllowance, cuts, sections)) return;
    const shortages = countFor(cuts, false);
    film.setState({ capacityAllowance: footageCheckRecord(cuts, files, sections, shortages) });
  };

  const isRevealed = (): boolean => {
    const state = film.getState();
    return (
      state.capacityWarningRevealed || (isInChapter() && contract() !== null && hasTags(state))
    );
  };

  return {
    contract,
    isRevealed,

    shortages: () => {
      const cuts = contract();
      return cuts ? countFor(cuts) : NO_SHORTAGES;
    },

    reveal: () => {
      const cuts = contract();
      if (cuts) note(cuts);
      film.setState({ capacityWarningRevealed: true });
    },

    follow: () => {
      /** The service is asked once for the same sections, not at every change of the film. */
      let askedFor: Section[] | null = null;
      const look = (): void => {
        if (!isRevealed()) return;
        const { sections } = film.getState();
        const cuts = contract();
        if (cuts && isScanned()) note(cuts);
        if (cuts || frameRates.state.getState().gate !== 'idle' || askedFor === sections) return;
        askedFor = sections;
        void cutMap.ensureContract();
      };
      look();
      const stops = [
        film.subscribe(look),
        frameRates.state.subscribe(look),
        footage.state.subscribe(look),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
};
