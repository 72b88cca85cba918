import { useStore } from 'zustand';
import type { Flow } from '../../veloran/flow/flow.ts';
import { isFirstRoundPending } from '../../veloran/run/first-round.ts';
import { isAtService } from '../../veloran/run/run.ts';
import { footageCheckOf } from '../../veloran/scans/footage-check.ts';
import { useOpenFilm } from '../open-film.ts';
import type { Activity } from './activity.tsx';
import { StatusLine } from './status-line.tsx';

/** What is being done for the film, wherever its editor is at work. */
const useActivity = ({ film, run, footage, soundScan }: Flow): Activity | null => {
  const { requested, phase, totalBytes, pct } = useStore(run.state);
  const reach = useStore(footage.state);
  const isRound = useStore(film, isFirstRoundPending);
  const isRunning = useStore(film, isAtService) || requested;
  const isScanning = useStore(
    film,
    (state) => footageCheckOf(state, reach, soundScan.isInUse()) === 'running',
  );
  if (isRunning && !isRound && phase === 'upload' && totalBytes > 0 && pct < 100)
    return { word: 'Uploading', percent: Math.round(pct) };
  if (isScanning) return { word: 'Analyzing', percent: null };
  return isRunning || isRound ? { word: 'Processing' } : null;
};

const FlowStatus = ({ flow }: { flow: Flow }) => {
  const activity = useActivity(flow);
  return <StatusLine status={activity ? 'processing' : 'idle'} activity={activity} />;
};

/** In the header: how the work on the highlights film is getting on. */
export const FilmStatus = () => {
  const flow = useOpenFilm((state) => state.flow);
  return flow && <FlowStatus flow={flow} />;
};
