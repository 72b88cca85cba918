/*
 * Lays out the page on which clips get their sections, both as a step of the film and embedded in
 * a chapter's setup. TagPage makes one tag step, opens it once mounted and passes it to the
 * notices, the checks and the footer. The clips and sections come from the film store, and changes
 * go back through the footage and the cut map or through callbacks of the surrounding setup. When
 * Generate stops, the step sets its attention, and the page scrolls to the matching place.
 */
import './tag-page.css';
import { useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { FlowState } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import { autoTagFromReview, qualityReviewEnabled } from '../../film/model/quality-review.ts';
import { isDupScanComplete } from '../../film/model/scan-records.ts';
import { Progress, Spinner } from '../../kit/controls.tsx';
import { PageHead } from '../../kit/page-head.tsx';
import { useFilm, useFlow } from '../flow/context.ts';
import { FootagePool } from '../footage/pool/footage-pool.tsx';
import type { FootagePoolProps } from '../footage/pool/props.ts';
import { ChapterFooter, type ChapterSetup } from './chapter-footer.tsx';
import { TagNotices } from './tag-notices.tsx';
import { TagPrompt } from './tag-prompt.tsx';
import { createTagStep, type TagStep } from './tag-step.ts';
import { useTagStep } from './use-tag-step.ts';

/**
 * The key stays empty until there are sections and the scan covers the files; after that it is the
 * scan's signature, so another scan result gives another key.
 */
const scanKey = ({ dupScan, files, sections }: FlowState): string =>
  sections.length > 0 && isDupScanComplete(dupScan, files) ? (dupScan.signature ?? '') : '';

/** Once a film was made of the footage, its tags are the user's own. */
const wantsProposals = ({ review, made }: FlowState): boolean =>
  !review && !made && qualityReviewEnabled();

/** The sections that the scan proposes for the clips. */
const useProposals = () => {
  const review = useFilm(({ dupScan }) => dupScan.qualityReview ?? null);
  const sections = useFilm((film) => film.sections);
  const recommendationsEnabled = useFilm(wantsProposals);
  const recommendationKey = useFilm(scanKey);
  // The function keeps its identity until the review or the sections change, so a render for
  // another reason does not look like a new proposal to the pool.
  const recommendFiles = useMemo(
    () => (files: FootageFile[]) => autoTagFromReview(files, review, sections),
    [review, sections],
  );
  return { recommendationsEnabled, recommendationKey, recommendFiles, qualityReview: review };
};

/** Why Generate has to wait, and how far that is. */
const GenerateChecks = ({ step }: { step: TagStep }) => {
  const { frameRates, cutMap, footageScan, documentary } = useFlow();
  // A running check is not shown while the board is current, because the film can then be opened
  // without waiting for it.
  const isScanning = useTagStep(step, () => step.check() === 'running' && !step.isBoardCurrent());
  const { share } = useStore(footageScan.progress);
  const gate = useStore(frameRates.state, (state) => state.gate);
  const isStarting = useStore(step.state, (state) => state.isStarting);
  const isCutting = useStore(cutMap.state, ({ status }) => status === 'building');
  const isChecking = isStarting || gate === 'checking' || gate === 'probing' || isCutting;
  const isListening = useStore(documentary.sound.outlook, ({ waiting }) => waiting);
  // Sound is named while both wait; if the scan is over and sound is still awaited, the general
  // text is used, provided something else is being checked.
  const text = isListening && isScanning ? 'Preparing sound…' : 'Checking song and footage…';
  // The status paragraph stays in place when it has no text, since screen readers announce changes
  // inside a live region that already exists.
  return (
    <div className="tag-checking">
      {isScanning && <Progress label="Footage check progress" value={share} />}
      {isChecking && !isScanning && <Spinner />}
      <p role="status">{(isChecking || isScanning) && text}</p>
    </div>
  );
};

/**
 * Selectors for the two values of attention. They depend on class names set in other components,
 * so renaming a class there stops the scrolling without an error.
 */
const STOPPED_AT = { capacity: '.mp-capacity', notice: '.tag-notices .ui-notice, .mp-offline' };

/** Brings what Generate stopped at into view: the page may be scrolled far down. */
const useAttention = (step: TagStep) => {
  const page = useRef<HTMLDivElement>(null);
  const attention = useStore(step.state, (state) => state.attention);
  // Runs when attention changes. The same value set twice in a row does not scroll again; it has
  // to be cleared in between.
  useEffect(() => {
    if (!attention) return;
    const places = page.current?.querySelectorAll(STOPPED_AT[attention]) ?? [];
    // Matches come in document order and may be hidden by styles, so the first one that is visible
    // is taken. Without one the page stays where it is.
    const shown = [...places].find((place) => place.checkVisibility());
    shown?.scrollIntoView({ behavior: 'smooth', block: 'center' });
  }, [attention]);
  return { page, attention };
};

type PoolOptions = Pick<
  FootagePoolProps,
  'onFilesImported' | 'allowSectionAdd' | 'removeSectionFiles' | 'projectSections'
>;

interface Props extends PoolOptions, ChapterSetup {
  /** In place of the film's own way to change them. */
  onSectionsChange?: FootagePoolProps['onSectionsChange'];
  /** In place of the film's own way to its songs. */
  onSwitchSong?: () => void;
  /** Inside a chapter's setup, which has a heading and preparations of its own. */
  embedded?: boolean;
}

/** The clips get their sections here, and become a film when nothing stands in its way. */
export const TagPage = ({ embedded = false, ...props }: Props) => {
  const flow = useFlow();
  const { footage, cutMap, steps, documentary } = flow;
  // The initializer runs once per mounted page, so the step and its state outlive renders. Calling
  // createTagStep directly would start over at each of them.
  const [step] = useState(() => createTagStep(flow));
  // What open returns is handed to React as the effect's clean-up.
  useEffect(() => step.open(), [step]);
  const { page, attention } = useAttention(step);
  const { asksForTags, isStarting } = useStore(step.state);
  // With a current board the main button reads "Back to export" and stays usable while the step is
  // busy; it is still disabled while a start is under way.
  const isBoardCurrent = useTagStep(step, step.isBoardCurrent);
  const isBusy = useTagStep(step, step.isBusy);
  // Several props of FootagePool below call hooks. The pool therefore has to be rendered
  // unconditionally, or the order of hooks would change between renders.
  return (
    <div ref={page} className="tag-page" data-embedded={embedded} data-attention={attention}>
      {!embedded && (
        <PageHead title="Tag your clips" line="Mark which part of the day each clip belongs to.">
          <GenerateChecks step={step} />
        </PageHead>
      )}
      <TagNotices step={step} onSwitchSong={props.onSwitchSong} />
      <FootagePool
        files={useFilm((state) => state.files)}
        onFilesChange={footage.changeFiles}
        onFilesImported={props.onFilesImported}
        sections={useFilm((state) => state.sections)}
        onSectionsChange={props.onSectionsChange ?? cutMap.changeSections}
        allowSectionAdd={props.allowSectionAdd}
        removeSectionFiles={props.removeSectionFiles}
        projectSections={props.projectSections}
        allowAdd={embedded}
        compactDropCopy={embedded}
        inlineLoading={embedded}
        showSelectionHint={!embedded}
        onClipPointed={documentary.pointAt}
        onLoadingChange={(isReading) => step.state.setState({ isReading })}
        {...useProposals()}
        capacityShortages={useTagStep(step, step.shownShortages)}
        capacityAttention={attention === 'capacity'}
        onAdjustSections={embedded ? undefined : steps.shortenSections}
        onGenerate={embedded ? undefined : () => void step.generate()}
        generateLabel={isBoardCurrent ? 'Back to export' : 'Generate'}
        generateDisabled={isStarting || (isBusy && !isBoardCurrent)}
      />
      {embedded && <ChapterFooter step={step} {...props} />}
      {asksForTags && <TagPrompt onClose={() => step.state.setState({ asksForTags: false })} />}
    </div>
  );
};
