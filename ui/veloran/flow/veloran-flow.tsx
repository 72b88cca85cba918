import './veloran-flow.css';
import {
  type ComponentType,
  type MouseEvent,
  useDeferredValue,
  useEffect,
  useRef,
  useState,
} from 'react';
import { useStore } from 'zustand';
import { describeClickedControl } from '../../board/feedback/clicked-control.ts';
import { isGenerating } from '../../film/making.ts';
import { FLOW_STEPS, type FlowStepId, stepOf } from '../../film/model/steps.ts';
import { useDottedBackdrop } from '../../kit/dotted-backdrop.ts';
import { StepRail } from '../../kit/step-rail.tsx';
import { SpeechEditor } from '../documentary/speech-steps.tsx';
import { FootagePage } from '../footage/footage-page.tsx';
import { SongPage } from '../music/song-page.tsx';
import { SectionsPage } from '../sections/sections-page.tsx';
import { TagPage } from '../tag/tag-page.tsx';
import { FlowContext, HighlightsContext, useFilm, useFlow } from './context.ts';
import { ExportStep } from './export-step.tsx';
import type { Highlights } from './highlights.ts';
import { ProjectsButton, SavedFlash } from './projects-button.tsx';
import { isStepLocked } from './steps.ts';

const PAGES: Record<FlowStepId, ComponentType<{ visible: boolean }> | null> = {
  song: SongPage,
  footage: FootagePage,
  sections: SectionsPage,
  assign: ({ visible }) => (
    <>
      <TagPage />
      <SpeechEditor visible={visible} />
    </>
  ),
  grid: null,
};

const Rail = () => {
  const { steps, making, film } = useFlow();
  const busy = useStore(making, isGenerating);
  const current = useFilm(stepOf);
  const locked = useFilm((state) =>
    FLOW_STEPS.filter(({ id }) => isStepLocked(state, id, busy))
      .map(({ id }) => id)
      .join(),
  ).split(',');
  return (
    <StepRail
      steps={FLOW_STEPS.map((step) => ({ ...step, locked: locked.includes(step.id) }))}
      current={current}
      onStep={steps.open}
      onBack={busy ? undefined : steps.back}
    >
      <SavedFlash />
      <ProjectsButton projectId={film.getState().projectId} />
    </StepRail>
  );
};

const Stage = ({ visible, isOpen }: { visible: boolean; isOpen: boolean }) => {
  // The rail answers a click at once; a page with all its parts is drawn without holding up the next.
  const wanted = useFilm(stepOf);
  // A board is drawn as it was left: that is known once the film is open.
  const step = useDeferredValue(isOpen || wanted !== 'grid' ? wanted : null);
  const Page = step && PAGES[step];
  const pressedOn = useRef(step);
  /** The second click of a double one is not meant for the page that the first has opened. */
  const stayOnPage = (event: MouseEvent) => {
    if (event.detail > 1 && pressedOn.current !== step) event.stopPropagation();
    else pressedOn.current = step;
  };
  return (
    <section className="vel-stage" data-step={step ?? undefined} onClickCapture={stayOnPage}>
      {Page && <Page visible={visible} />}
      <ExportStep visible={visible && step === 'grid'} />
    </section>
  );
};

interface Props {
  /** Begins the film; it ends with the component. */
  create: () => Highlights;
  visible?: boolean;
}

/** The five steps from songs and footage to a film on its board. */
export const VeloranFlow = ({ create, visible = true }: Props) => {
  const [flow] = useState(create);
  const root = useDottedBackdrop<HTMLDivElement>();
  const [isOpen, setOpen] = useState(false);
  useEffect(() => {
    let close = () => {};
    const open = () => {
      close = flow.open();
      setOpen(true);
    };
    // With a large film each takes a moment: to leave the last one, to find out what the board shows,
    // and to open this one.
    let timer = setTimeout(() => {
      if (flow.film.getState().review) flow.board.shown.getState();
      timer = setTimeout(open);
    });
    return () => {
      clearTimeout(timer);
      close();
    };
  }, [flow]);
  const noteClick = ({ target, currentTarget }: MouseEvent) => {
    // What is drawn elsewhere, as the board's Storage, is clicked here too.
    if (target instanceof Element && currentTarget.contains(target))
      flow.board.track('control_click', describeClickedControl(target));
  };
  return (
    <HighlightsContext value={flow}>
      <FlowContext value={flow}>
        <div ref={root} className="vel-root" data-film onClickCapture={noteClick}>
          <Rail />
          <Stage visible={visible} isOpen={isOpen} />
        </div>
      </FlowContext>
    </HighlightsContext>
  );
};
