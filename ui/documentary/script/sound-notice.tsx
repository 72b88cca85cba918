/*
 * Picks one notice at most for a script, out of the states of its sound, its speech options and
 * its list, and draws it as a status paragraph. The checks of `useNotice` go from failure over
 * empty results to waiting and preparing, and the first that fits wins, so their order decides
 * what is shown. When none fits, null comes back and no paragraph is drawn. Its store hooks stand
 * before the first return, since React needs the same hooks in each render.
 */
import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { Button, Spinner } from '../../kit/controls.tsx';
import { endsOnTag, SOUND_UNAVAILABLE } from '../model/sound-gate.ts';
import { hasSpeech } from './model/status.ts';
import type { Script } from './script.ts';

export interface NoticeProps {
  script: Script;
  /** Why a film can't be made now. */
  gateError: string;
  /** Reads the sound again. */
  onRetry: () => void;
}

const useNotice = ({ script, gateError, onRetry }: NoticeProps): ReactNode => {
  const { given, speech, state, lists } = script;
  const { status, map, types } = useStore(given);
  const { options, error, busy } = useStore(speech.state);
  const isEmpty = useStore(lists, ({ list }) => list.length === 0);
  const isUnused = useStore(state, ({ dismissed }) => dismissed.length === 0);

  // An error of the speech options is retried there, even if the status is 'failed' too; else the
  // sound itself is read again.
  if (status === 'failed' || error)
    return (
      <>
        <b>{SOUND_UNAVAILABLE}</b>
        <Button size="small" onClick={error ? speech.retry : onRetry}>
          Try again
        </Button>
      </>
    );
  const isSilent = status === 'done' && map !== null && !hasSpeech(map);
  // Dismissed proposals also leave the list empty, so one of them is enough to keep this from
  // counting as nothing found.
  const hasNothing = status === 'done' && isEmpty && isUnused && (options !== null || isSilent);
  if (hasNothing && !isSilent)
    return (
      <>
        <b>No {types[0]?.toLowerCase()} were found</b>
        Choose other speech in the transcript.
      </>
    );
  if (status === 'unavailable' || hasNothing)
    return (
      <>
        <b>{SOUND_UNAVAILABLE}</b>
        {isSilent && 'Nobody speaks in this footage.'}
      </>
    );
  // With an empty list the gate's message is held back, and the checks below still get their turn.
  if (gateError && !endsOnTag(gateError) && !isEmpty) return <b>{gateError}</b>;
  if (status === 'waiting')
    return (
      <>
        <b>A recorder is offline</b>
        Connect its drive, or remove it on the Footage page.
      </>
    );
  if (!busy && status !== 'preparing') return null;
  return (
    <>
      <Spinner />
      Preparing sound
    </>
  );
};

/** What stands in the way of a script, and the way on. */
export const SoundNotice = (props: NoticeProps) => {
  const notice = useNotice(props);
  return (
    notice && (
      <p className="doc-soundnotice" role="status">
        {notice}
      </p>
    )
  );
};
