import { createStore, type StoreApi } from 'zustand/vanilla';
import type { PreferenceReport } from '../../../common/films/documentary.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import type { FilmWishes } from '../../../common/films/wishes.ts';
import {
  dedupePreferenceResults,
  type ListedReport,
} from '../../documentary/model/preference-reports.ts';
import { submittedKey } from '../../film/keys.ts';
import type { Keeper } from '../../projects/storage/kept-value.ts';
import { memoLast } from '../../shared/memo-last.ts';

/** What a film was asked with, and what became of that. */
interface Submitted extends FilmWishes {
  jobId: string;
  speechResults: PreferenceReport[];
  /** Of the pictures between and over its speech. */
  brollResults?: PreferenceReport[];
}

export interface Preferences {
  read(): FilmWishes;
  write(wishes: FilmWishes): void;
  /** For what shows them; they are read when it is first asked for. */
  shown(): StoreApi<FilmWishes>;
  /** Keeps what a film was asked with. */
  noteSubmitted(jobId: string): void;
  noteReports(reports: PreferenceReport[]): void;
  /** What became of the wishes in the film at hand; nothing once they are others. */
  reports(film: FlowState): ListedReport[];
  /** Whether the film at hand was asked with other wishes. */
  haveChanged(): boolean;
}

const NO_WISHES: FilmWishes = { text: '', images: [] };
const NONE: never[] = [];

interface Parts {
  keep: Keeper['keep'];
  /** Of the project and its owner. */
  key: string;
}

export const createPreferences = ({ keep, key }: Parts): Preferences => {
  const wishes = keep<FilmWishes>(key);
  const submitted = keep<Submitted>(submittedKey(key));
  let shown: StoreApi<FilmWishes> | null = null;
  const collect = memoLast((reported: PreferenceReport[][], broll: PreferenceReport[]) =>
    dedupePreferenceResults([...reported, broll]),
  );

  const read = (): FilmWishes => ({ ...NO_WISHES, ...wishes.get() });

  const haveChanged = (): boolean => {
    const [now, before] = [read(), { ...NO_WISHES, ...submitted.get() }];
    return (
      now.text !== before.text ||
      now.images.length !== before.images.length ||
      now.images.some(({ data }, index) => data !== before.images[index]?.data)
    );
  };

  return {
    read,
    haveChanged,

    shown: () => {
      shown ??= createStore(read);
      return shown;
    },

    write: ({ text, images }) => {
      wishes.set({ text, images });
      shown?.setState({ text, images });
    },

    noteSubmitted: (jobId) => submitted.set({ ...read(), jobId, speechResults: [] }),

    noteReports: (brollResults) => {
      const sent = submitted.get();
      if (sent) submitted.set({ ...sent, brollResults });
    },

    reports: ({ review, cloudJobId, drafts }) => {
      const sent = submitted.get();
      if (!sent || sent.jobId !== cloudJobId || drafts.length === 0 || haveChanged()) return NONE;
      return collect(review?.tovix_edit?.preference_reports ?? NONE, sent.brollResults ?? NONE);
    },
  };
};
