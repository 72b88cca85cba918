import { sources } from '../films/flow-shape.ts';
import type { SourceNotes } from '../media/source.ts';
import { flag, listOf, number, recordOf, text } from '../shape.ts';

/** A film as it was left in the Studio; each of a project's films has a file of its own. */

/** A piece of the film; on the board it is a shot. */
export interface StoredClip {
  /** No other clip or song of the edit has it. */
  id: string;
  /** The source's path. */
  file: string;
  name: string;
  /** Second of the source at which it begins. */
  in: number;
  /** Seconds of the film. */
  dur: number;
  /** Seconds of the source that it may use from `in` on; null where nobody knows. */
  srcDur: number | null;
  speed: number;
  /** Of the film's clip list; carried along. */
  section: number | null;
  stabilize: boolean;
}

/** All times in seconds. A song that says nothing of them plays from the film's start to its end. */
export interface StudioSong {
  id: string;
  file: string;
  name: string;
  /** Of the film. */
  tlStartSec?: number;
  /** Into the file. */
  inSec?: number;
  durSec?: number;
  fadeInSec?: number;
  fadeOutSec?: number;
}

export interface StoredEdit {
  clips: StoredClip[];
  audio: StudioSong[];
  volume: number;
  /** What its files are known by. */
  sources?: SourceNotes;
  v: 1;
}

/** The Studio opens with it. */
export const isSoundEdit = recordOf<StoredEdit>(
  {
    clips: listOf(
      recordOf<StoredClip>(
        {
          ...{ id: text, file: text, name: text, stabilize: flag },
          ...{ in: number, dur: number, srcDur: number, speed: number },
        },
        ['file', 'dur'],
      ),
    ),
    audio: listOf(
      recordOf<StudioSong>(
        {
          ...{ id: text, file: text, name: text, tlStartSec: number, inSec: number },
          ...{ durSec: number, fadeInSec: number, fadeOutSec: number },
        },
        ['file'],
      ),
    ),
    volume: number,
    sources,
  },
  ['clips'],
);
