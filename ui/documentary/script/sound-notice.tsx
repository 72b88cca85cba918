import { useStore } from 'zustand';
import { Button, Spinner } from '../../kit/controls.tsx';
import { SOUND_UNAVAILABLE } from '../model/sound-gate.ts';
import { hasSpeech } from './model/status.ts';
import type { Script } from './script.ts';

export interface NoticeProps {
  script: Script;
  /** Why a film can't be made now. */
  gateError: string;
  /** Reads the sound again. */
  onRetry: () => void;
}

/** What stands in the way of a script, and the way on. */
export const SoundNotice = ({ script, gateError, onRetry }: NoticeProps) => {
  const { given, speech, state, lists } = script;
  const { status, map } = useStore(given);
  const { options, error, busy } = useStore(speech.state);
  const isEmpty = useStore(lists, ({ list }) => list.length === 0);
  const isUnused = useStore(state, ({ dismissed }) => dismissed.length === 0);

  const isSilent = status === 'done' && map !== null && !hasSpeech(map);
  const hasFailed = status === 'failed' || error !== '';
  const hasNothing = status === 'done' && isEmpty && isUnused && (options !== null || isSilent);
  if (hasFailed || status === 'unavailable' || hasNothing)
    return (
      <p className="doc-soundnotice" role="status">
        <b>{SOUND_UNAVAILABLE}</b>
        {isSilent && !hasFailed && 'Nobody speaks in this footage.'}
        {hasFailed && (
          <Button size="small" onClick={error ? speech.retry : onRetry}>
            Try again
          </Button>
        )}
      </p>
    );
  if (gateError && gateError !== 'Preparing sound' && !isEmpty)
    return (
      <p className="doc-soundnotice" role="status">
        <b>{gateError}</b>
      </p>
    );
  if (busy || status === 'preparing' || status === 'waiting')
    return (
      <p className="doc-soundnotice" role="status">
        <Spinner />
        Preparing sound
      </p>
    );
  return null;
};
