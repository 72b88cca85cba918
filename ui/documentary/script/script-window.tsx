/*
 * Shows a sample, the clip list or the transcript under two tabs, whose choice lives in the
 * script's view store. The sample goes before both tabs while the list is empty and the map has no
 * words. The notices and the carried text are drawn beside whichever of the three is shown.
 */
import { useStore } from 'zustand';
import { Tabs } from '../../kit/tabs.tsx';
import { grabSample } from './actions.ts';
import type { Script } from './script.ts';
import { ScriptList } from './script-list.tsx';
import { ScriptTranscript } from './script-transcript.tsx';
import { type NoticeProps, SoundNotice } from './sound-notice.tsx';
import { SampleTranscript } from './viewer/sample-transcript.tsx';

const TABS = [
  { id: 'clips', label: 'Selected clips' },
  { id: 'transcript', label: 'Transcript' },
] as const;

/** Nothing of the day can be read yet. */
const useIsSample = ({ speech, lists }: Script): boolean => {
  // Zustand compares what the selector returns, so a new map that gives the same answer causes no
  // redraw here.
  const hasWords = useStore(speech.state, ({ map }) =>
    map?.files.some((file) => file.words?.length),
  );
  // Clips that are already in the list end the sample even while the map is null.
  const isEmpty = useStore(lists, ({ list }) => list.length === 0);
  return isEmpty && !hasWords;
};

/**
 * Takes the same `drag.list` ref that `ScriptList` fills, so the drag finds whichever of the two
 * is mounted.
 */
const Sample = ({ script }: { script: Script }) => {
  const { drag, state, view } = script;
  const tab = useStore(view, (shown) => shown.tab);
  return (
    <SampleTranscript
      fullTranscript={tab === 'transcript'}
      order={useStore(state, ({ sampleOrder }) => sampleOrder)}
      listRef={drag.list}
      dropTarget={useStore(drag.state, ({ carried }) => carried?.target ?? null)}
      onPointerDrag={(press, clip) => grabSample(script, press, clip)}
    />
  );
};

/** The text of what is carried, beside the pointer. */
const Carried = ({ script: { drag } }: { script: Script }) => {
  const carried = useStore(drag.state, (state) => state.carried);
  if (!carried) return null;
  const { x, y } = carried.place;
  return (
    <p className="doc-carried" dir="auto" style={{ translate: `${x}px ${y}px` }}>
      <span>{carried.clip.text}</span>
    </p>
  );
};

const ClipNotice = ({ script: { playing } }: { script: Script }) => {
  const notice = useStore(playing.state, (state) => state.notice);
  return (
    notice && (
      <p className="doc-clipnotice" role="status">
        {notice}
      </p>
    )
  );
};

/** The film's speech: what was chosen of it, and all that was said. */
export const ScriptWindow = (props: NoticeProps) => {
  const { script } = props;
  const tab = useStore(script.view, (view) => view.tab);
  const isSample = useIsSample(script);
  // Each case is another component, so React unmounts the previous content on a switch and its
  // local state is lost.
  const Content = isSample ? Sample : tab === 'clips' ? ScriptList : ScriptTranscript;
  return (
    <>
      <Tabs
        label="Script"
        tabs={TABS}
        chosen={tab}
        onChoose={(id) => script.view.setState({ tab: id })}
      />
      <SoundNotice {...props} />
      <Content script={script} />
      <ClipNotice script={script} />
      <Carried script={script} />
    </>
  );
};
