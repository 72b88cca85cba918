/*
 * Joins the script's stores to the transcript board. The speech map, what is eligible and the
 * current list go in as one view, and what the user does on the board comes back as actions on the
 * same script. Whether the board has to wait is worked out from the sound status and the speech
 * store together.
 */
import { type DragEvent, useMemo } from 'react';
import { useStore } from 'zustand';
import type { SpeechClip } from '../../../common/films/documentary.ts';
import type { ScriptClip } from '../../../common/films/script.ts';
import { transcriptViewFiles } from '../model/transcript-view.ts';
import { addFromTranscript, playWords, resetTranscript, toggleHeld } from './actions.ts';
import { hasSpeech, type SoundStatus } from './model/status.ts';
import type { Script } from './script.ts';
import { TranscriptBoard } from './transcript/transcript-board.tsx';

const OPEN: SoundStatus[] = ['preparing', 'waiting', 'failed'];

/**
 * The plain text beside the id lets a target that only takes text receive the words; a clip
 * without an id carries an empty one.
 */
const carryText = ({ dataTransfer }: DragEvent, { id = '', text }: SpeechClip): void => {
  dataTransfer.setData('application/x-tovix-documentary', id);
  dataTransfer.setData('text/plain', text);
};

/** Nobody can say yet what may be used: the notice above tells why. */
const useIsWaiting = ({ speech, given }: Script): boolean => {
  const { status, soundEnabled } = useStore(given);
  const isOpen = useStore(
    speech.state,
    ({ map, options, error }) => error !== '' || (options === null && hasSpeech(map)),
  );
  // With sound on and status 'done', an empty options list counts as an answer, while null with
  // speech in the map, or an error text, keeps the board waiting. With sound off it never waits.
  return soundEnabled && (status === 'done' ? isOpen : OPEN.includes(status));
};

/** All speech that may be used and is not in the script. */
export const ScriptTranscript = ({ script }: { script: Script }) => {
  const { playing, drag, state, speech, given, lists, view } = script;
  const { list } = useStore(lists);
  const { transcriptOrder, transcriptPositions } = useStore(state);
  const map = useStore(speech.state, (found) => found.map);
  const eligible = useStore(speech.state, (found) => found.eligible);
  // Worked out anew only when one of the three is another object, so a list changed in place would
  // leave the old view standing.
  const shown = useMemo(
    () => (map ? transcriptViewFiles(map, eligible, list) : { files: [] }),
    [map, eligible, list],
  );
  return (
    <TranscriptBoard
      map={shown}
      files={useStore(given, ({ files }) => files)}
      order={transcriptOrder}
      positions={transcriptPositions}
      revealClip={useStore(view, ({ reveal }) => reveal)}
      playback={useStore(playing.report)}
      isWaiting={useIsWaiting(script)}
      onAdd={(clip) => addFromTranscript(script, clip as ScriptClip)}
      onPlay={(clip) => playWords(script, clip)}
      onTogglePlayback={() => toggleHeld(script)}
      onDragClip={carryText}
      onPointerDragClip={(press, clip) => drag.begin(press, clip as ScriptClip)}
      onDragEnd={drag.end}
      onPositionsChange={(positions) =>
        script.change((before) => ({ ...before, transcriptPositions: positions }))
      }
      onResetFile={(path, place) => resetTranscript(script, path, place)}
    />
  );
};
