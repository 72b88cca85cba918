/*
 * Brings the cuts of a board back in line with the film's songs and sections. If the songs are
 * still the planned ones, the existing cuts are refitted and the service is asked only when that
 * fails; for other music the bed is built, analysed and cut anew. Each pass notes the input it
 * started from, drops its result if that input has changed, and then runs again until nothing
 * wants fitting. Results reach the film store through one write, which also records the songs and
 * sections they belong to.
 */
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { SlotKind, SongContract } from '../../../common/films/song-contract.ts';
import type { MusicBed } from '../../../common/films/songs.ts';
import { createSingleFlight } from '../../../common/single-flight.ts';
import { beginRoundResize } from '../../board/model/round-sections.ts';
import { buildBeatMap } from '../../film/model/beat-map.ts';
import {
  boardCutMap,
  type FittedContract,
  fitSectionsToCutMap,
  refitContractToSections,
  slotKindsBySection,
} from '../../film/model/contract-fitting.ts';
import { contractRequestOf, transitionAnchors } from '../../film/model/contract-request.ts';
import {
  isPlannedMusic,
  planInputSignature,
  wantsFitting,
} from '../../film/model/plan-signature.ts';
import { sameSpans } from '../../film/model/sections.ts';
import { withAutoSlow } from '../../film/model/slow-song.ts';
import { contractFromAnalysis } from '../../projects/uploads/song-contracts.ts';
import { line } from '../../service/request-while-heard.ts';
import { NO_CONNECTION } from '../../shared/sanitize-error-message.ts';
import { NOT_HEARD } from '../music/analysis.ts';
import type { CutMapParts } from './cut-map.ts';
import { isRewritten } from './round-songs.ts';

const SAME_SPAN = 0.01;

/**
 * A missing time becomes NaN, which is near nothing; 8 and 8.004 count as the same.
 */
const isNear = (one: unknown, other: unknown): boolean =>
  Math.abs(Number(one) - Number(other)) <= SAME_SPAN;

/**
 * Order counts as well as ids and times. A contract without content sections covers only an empty
 * list.
 */
const coversSections = ({ content_sections = [] }: SongContract, sections: Section[]): boolean =>
  content_sections.length === sections.length &&
  content_sections.every(
    ({ id, start, end }, index) =>
      id === sections[index]?.id &&
      isNear(start, sections[index]?.start) &&
      isNear(end, sections[index]?.end),
  );

/**
 * Compares exactly, without the tolerance above, and ignores the kind of a slot. A board without
 * cuts of its own never matches.
 */
const sameCuts = (one: SongContract['slots'] | undefined, other: SongContract['slots']): boolean =>
  one?.length === other.length &&
  one.every(
    ({ start, end, section }, index) =>
      start === other[index]?.start &&
      end === other[index]?.end &&
      section === other[index]?.section,
  );

/** The board's edits as they have to fill other cuts from now on. */
export const fitBoard = (
  { boardEdits, drafts, review, songs }: FlowState,
  contract: SongContract,
  sections: Section[],
): BoardEdits => ({
  ...beginRoundResize(boardEdits, {
    slots: contract.slots,
    rounds: drafts,
    sections,
    contract,
    songs,
    fallback: review?.song_contract?.slots,
  }),
  fixedSectionMap: {
    slots: structuredClone(contract.slots),
    songEnding: contract.song_ending ?? null,
  },
  hasNewCuts: true,
});

interface Parts extends CutMapParts {
  /** The service's cuts for the sections as they are now; null when it has none, which it tells. */
  askForCuts: () => Promise<SongContract | null>;
  /** Nobody waits for its cuts any more. */
  isClosed: () => boolean;
  /** The cuts follow, which may take a while. */
  begin: () => void;
  /** Why the cuts stay as they are; empty once they follow. */
  tell: (error: string) => void;
}

const NOT_TIMED = 'The new music could not be timed yet. Check the section lengths and try again.';

/** Keeps a finished board in step with songs and sections that changed since. */
export const createBoardSync = (parts: Parts) => {
  const { film, analysis, bed, changes, askForCuts, isClosed, begin, tell } = parts;
  const syncs = createSingleFlight<boolean | null>();
  // Replaces contract, sections, board edits and plan input in one write, so subscribers never see
  // new cuts beside old sections.
  const take = (contract: SongContract, sections?: Section[], isOtherMusic = false): void => {
    const state = film.getState();
    const { review, songs } = state;
    const next = sections ?? state.sections;
    const { roundSlots, roundSongs } = state.boardEdits;
    const withCuts = (boardEdits: BoardEdits): BoardEdits =>
      fitBoard({ ...state, boardEdits }, contract, next);
    // The cuts of another song come back only with it.
    const canComeBack = (roundSongs || !isOtherMusic) && !isRewritten(roundSongs, songs);
    // Must come before the write below. It passes a function, not finished edits, so the same cuts
    // can be laid over other edits. A board that had no cuts yet gets no such note.
    if (roundSlots && canComeBack) changes.noteCuts(withCuts);
    film.setState({
      review: {
        ...review,
        song_contract: { ...contract, content_sections: contract.content_sections },
      },
      preflightContract: contract,
      sections: next,
      boardEdits: withCuts(state.boardEdits),
      boardPlanInput: planInputSignature(songs, next),
    });
  };

  // Throws when there is no beat map or the request fails; cutToMusic turns that into its next
  // attempt or a message.
  const contractForSong = async (
    music: MusicBed | null,
    { slotKinds, clean }: { slotKinds: Record<string, SlotKind[]>; clean: boolean },
  ): Promise<SongContract> => {
    const heard = await analysis.analyse();
    // Read after the wait, so the request describes the songs and sections of this moment.
    const { songs, songAnalyses, sections } = film.getState();
    const analyses = heard ?? songAnalyses;
    const map = buildBeatMap(songs, analyses);
    if (!map) throw new Error('The new music analysis is not ready');
    // A length of zero counts as unknown and falls back to that of the beat map.
    const duration = music?.duration || map.duration || 0;
    const contract = await contractFromAnalysis({
      song: music?.name ?? '',
      songPath: music?.path ?? '',
      ...contractRequestOf(map, duration),
      segments: clean ? [] : map.segments,
      ...(clean && { transitionAnchors: transitionAnchors(map, duration) }),
      slotKinds,
      sections: sections.map(({ id, label, start, end }) => ({
        id,
        label: label || id,
        start: Number(start),
        end: Number(end),
      })),
    });
    return withAutoSlow(contract, songs, analyses);
  };

  /** Null when a section is too short for the cuts that the film has. */
  const fitToOwnCuts = (contract: SongContract, sections: Section[]): FittedContract | null => {
    const { boardEdits, drafts } = film.getState();
    try {
      return fitSectionsToCutMap(boardCutMap(boardEdits, drafts, contract), sections, contract);
    } catch {
      return null;
    }
  };

  /** False when no cuts follow the sections. */
  const fitCuts = async (contract: SongContract, isNewest: () => boolean): Promise<boolean> => {
    const { sections, songs, boardEdits, preflightContract } = film.getState();
    /** The round has the borders as well: they would move back once another one was looked at. */
    const withBorders = (edits: BoardEdits): BoardEdits =>
      edits.roundSlots ? { ...edits, roundSections: sections } : edits;
    // For cuts that already suit the sections: only the plan input and the round's borders are
    // written, and a step is noted only if the borders moved.
    const keepCuts = () => {
      const boardPlanInput = planInputSignature(songs, sections);
      if (!sameSpans(sections, boardEdits.roundSections ?? [])) changes.noteCuts(withBorders);
      // The edits are read anew because the board may have changed while the service was asked.
      film.setState({ boardPlanInput, boardEdits: withBorders(film.getState().boardEdits) });
    };
    if (coversSections(contract, sections) && boardEdits.roundSlots) {
      keepCuts();
      return true;
    }
    // Both ways work without a request; the board's own cuts are tried only when the preflight
    // contract does not fit.
    let fitted =
      refitContractToSections(preflightContract, sections) ?? fitToOwnCuts(contract, sections);
    if (!fitted) {
      const cuts = await askForCuts();
      // True although nothing was taken: it makes sync start over with the changed input.
      if (!isNewest()) return true;
      fitted = refitContractToSections(cuts, sections);
      if (cuts && !fitted) tell('Some sections are too short for the music. Make them longer.');
    }
    if (!fitted) return false;
    // Equal cuts leave the borders where they were put, such as 8.4 inside a shot from 8 to 10;
    // take would write the fitted ones instead.
    if (sameCuts(boardEdits.roundSlots, fitted.contract.slots)) keepCuts();
    else take(fitted.contract, fitted.sections);
    return true;
  };

  /** False when the music cannot be cut. */
  const cutToMusic = async (old: SongContract, isNewest: () => boolean): Promise<boolean> => {
    // Undefined marks a failed mix. Null passes, since contractForSong then uses the beat map's
    // length.
    const music = await bed.build().catch(() => undefined);
    if (music === undefined) {
      tell('The music could not be mixed. Check that the drives with the songs are connected.');
      return false;
    }
    const slotKinds = slotKindsBySection(old, film.getState().sections);
    const isHeard = () => {
      const { songs, songAnalyses } = film.getState();
      return buildBeatMap(songs, songAnalyses) !== null;
    };
    // The first attempt keeps the slot kinds of the old cuts for each section; the second drops
    // them and the segments and sends transition anchors.
    const attempts = [
      { slotKinds, clean: false, failure: 'boundary sync failed' },
      { slotKinds: {}, clean: true, failure: 'clean contract rebuild failed' },
    ];
    for (const { failure, ...pattern } of attempts) {
      try {
        const contract = await contractForSong(music, pattern);
        // An outdated contract is dropped, yet true is returned so that sync goes round again.
        if (isNewest()) take(contract, undefined, true);
        return true;
      } catch (error) {
        if (isClosed()) return false;
        if (!isNewest()) return true;
        console.error(`[veloran] ${failure}`, error);
        // Without a beat map the second attempt would fail in the same way.
        if (!isHeard()) break;
      }
    }
    const whyNot = line.getState().isSilent ? NO_CONNECTION : NOT_TIMED;
    tell(isHeard() ? whyNot : NOT_HEARD);
    return false;
  };

  // Null means there is no board or section to fit, true that the cuts follow, false that they
  // could not.
  const sync = async (): Promise<boolean | null> => {
    const { review, sections, songs, boardPlanInput } = film.getState();
    const contract = review?.song_contract;
    if (!contract || sections.length === 0) return null;
    if (!wantsFitting(film.getState())) return true;
    begin();
    // The input is compared by content, so a change that was taken back meanwhile does not make
    // the answer outdated.
    const wanted = planInputSignature(songs, sections);
    const isNewest = () => {
      const now = film.getState();
      return planInputSignature(now.songs, now.sections) === wanted;
    };
    const isCut = isPlannedMusic(boardPlanInput, songs)
      ? await fitCuts(contract, isNewest)
      : await cutToMusic(contract, isNewest);
    // Songs and sections may have changed meanwhile.
    return isCut ? sync() : false;
  };

  return async (): Promise<boolean | null> => {
    const isFitted = await syncs.run('film', sync);
    // Only success clears the message; after null or false the last one stays.
    if (isFitted) tell('');
    return isFitted;
  };
};
