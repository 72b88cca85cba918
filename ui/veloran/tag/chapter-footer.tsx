/*
 * Shows how far a chapter is from being made into a film, and offers the button for it or hands
 * the same action to a host. The preparation props are mirrored into the step's store, and the
 * step's answers come back through useTagStep. With onApi given, the footer draws no Generate
 * button, and the host drives the step through the api it receives.
 */
import { useEffect, useLayoutEffect } from 'react';
import { useStore } from 'zustand';
import { hasTags } from '../../film/model/file-tags.ts';
import { Button } from '../../kit/controls.tsx';
import { useFilm, useFlow } from '../flow/context.ts';
import type { TagStep } from './tag-step.ts';
import { useTagStep } from './use-tag-step.ts';

/** How a chapter's setup has the film of its clips made. */
export interface TagStepApi {
  ready: boolean;
  run(): void;
  /** False when the footage does not fit the song. */
  preflight(): Promise<boolean>;
}

export interface ChapterSetup {
  embeddedGenerateLabel?: string;
  preparationReady?: boolean;
  preparationBusy?: boolean;
  preparationStatus?: string;
  preparationFailed?: boolean;
  onRetryPreparation?: () => void;
  /** Whoever takes it has a button of its own. */
  onApi?: (api: TagStepApi | null) => void;
  onBusyChange?: (busy: boolean) => void;
}

/** Whether the chapter's film can be made, and the way to it. */
export const ChapterFooter = ({ step, ...setup }: ChapterSetup & { step: TagStep }) => {
  const { embeddedGenerateLabel = 'Generate', onApi, onBusyChange } = setup;
  const { preparationReady = true, preparationBusy = false, preparationStatus } = setup;
  // A layout effect runs before the passive effects below, so the step knows the chapter's state
  // by the time a host receives its api.
  useLayoutEffect(
    () => step.state.setState({ chapter: { ready: preparationReady, busy: preparationBusy } }),
    [step, preparationReady, preparationBusy],
  );
  const check = useTagStep(step, step.check);
  const isScanning = check === 'running';
  const isBusy = useTagStep(step, step.isBusy);
  const isBoardCurrent = useTagStep(step, step.isBoardCurrent);
  const isTagged = useFilm(hasTags);
  const { frameRates } = useFlow();
  // Subscribes to the rates without using the value: isTooSlow also depends on this store, and a
  // change there would not wake useFilm.
  useStore(frameRates.state);
  const isTooSlow = useFilm(frameRates.isTooSlow);
  const isShort = useTagStep(step, () => step.missing.shortages().length > 0);
  const canGenerate = preparationReady && !isBusy && isTagged;
  // Stricter than canGenerate. With tagged clips that are too slow for the song, the footer's own
  // button can still be pressed, while a host is told that the step is not ready.
  const isReady = canGenerate && !isShort && !isTooSlow && !isBoardCurrent;

  useEffect(() => onBusyChange?.(isScanning), [onBusyChange, isScanning]);
  useEffect(() => {
    onApi?.({
      ready: isReady,
      run: () => void step.generate(),
      preflight: async () => (await step.checkFrameRates()) === 'allowed',
    });
    // Runs before each new api as well as on unmounting, so a host is not left with an outdated
    // ready.
    return () => onApi?.(null);
  }, [onApi, isReady, step]);

  // The order decides which message wins: missing tags are named before missing footage, for
  // example.
  const status = () => {
    if (isBusy) return '';
    if (preparationStatus) return preparationStatus;
    if (!isTagged) return 'Tag your clips to continue.';
    if (isShort) return 'Add footage or shorten the sections.';
    if (isBoardCurrent) return 'The film is made of these clips.';
    // The page's notices say so, with what to do.
    if (check === 'failed' || isTooSlow) return '';
    return preparationReady && check === 'done' ? 'Ready' : 'Preparing…';
  };
  const text = status();
  return (
    <footer className="tag-footer" data-waiting={text !== '' && text !== 'Ready'}>
      <span role="status">{text}</span>
      {setup.preparationFailed && (
        <Button size="small" onClick={setup.onRetryPreparation}>
          Try again
        </Button>
      )}
      {!onApi && (
        <Button
          kind="primary"
          size="large"
          disabled={!canGenerate}
          aria-busy={isBusy}
          onClick={() => void step.generate()}
        >
          {embeddedGenerateLabel}
        </Button>
      )}
    </footer>
  );
};
