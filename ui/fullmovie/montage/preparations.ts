/*
 * Starts the footage scan, the sound scan and the request for cuts in the background while a film
 * is being set up. Changes to the film record restart two timers, and the conditions are checked
 * when a timer fires, against the state of that moment. Footage that comes online starts the scan
 * timer too. The returned function unsubscribes and clears both timers.
 */
import type { FlowState } from '../../../common/films/flow.ts';
import { haveTagsChanged } from '../../film/model/file-tags.ts';
import type { Flow } from '../../veloran/flow/flow.ts';
import { isMusicReady } from '../../veloran/music/music.ts';

/** After the last change of the footage, before the service looks at it. */
const SCAN_AFTER_MS = 700;
/**
 * Counted from the last change of any part of the record: changes at 0 and 300 ms lead to one
 * request at 700 ms.
 */
const CUT_AFTER_MS = 400;

/** Begins by itself what the steps of a highlights film begin when they are left. */
export const followPreparations = (flow: Flow): (() => void) => {
  const { film, footage, footageScan, soundScan, cutMap, making } = flow;
  let scan: ReturnType<typeof setTimeout> | undefined;
  let cut: ReturnType<typeof setTimeout> | undefined;

  const scanFootage = async (): Promise<void> => {
    const state = film.getState();
    // A film already made with unchanged tags needs no new scan.
    const isFilmOfThem = state.review !== null && !haveTagsChanged(state);
    if (state.files.length === 0 || isFilmOfThem || making.getState().what !== null) return;
    // A refusal ends this attempt; the subscription to the footage state below begins another once
    // the drive is back.
    if (!(await footage.confirm({ automatic: true }))) return;
    void footageScan.ensureDupScan({ navigation: true });
    void soundScan.ensureSoundScan();
  };

  const askForCuts = (): void => {
    const { sections, preflightContract } = film.getState();
    const isWanted = sections.length > 0 && isMusicReady(film.getState()) && !preflightContract;
    const isIdle = cutMap.state.getState().status === 'idle' && making.getState().what === null;
    if (isWanted && isIdle) void cutMap.ensureContract();
  };

  const scanSoon = (): void => {
    clearTimeout(scan);
    scan = setTimeout(scanFootage, SCAN_AFTER_MS);
  };

  // The first call has no `before`, so it starts the scan timer even if nothing changes
  // afterwards.
  const prepare = (now: FlowState, before?: FlowState): void => {
    if (now.files !== before?.files) scanSoon();
    clearTimeout(cut);
    cut = setTimeout(askForCuts, CUT_AFTER_MS);
  };
  prepare(film.getState());
  const stops = [
    film.subscribe(prepare),
    // Footage whose drive was away waits for its first look.
    footage.state.subscribe(({ reach }, before) => {
      if (reach === 'online' && before.reach !== 'online') scanSoon();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
    clearTimeout(scan);
    clearTimeout(cut);
  };
};
