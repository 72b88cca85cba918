/*
 * Keeps a project's script in storage, one key for each part, all made from the same base. Reading
 * joins the stored parts with a saved snapshot and puts an empty record where none is stored.
 * Writing skips what has not changed, which it knows from the values it wrote itself: `written`
 * and `plan` live in one store object, so a second one for the same base starts without them.
 */
import type { DocumentaryPlan } from '../../../common/films/documentary.ts';
import { isRecord } from '../../../common/record.ts';
import { readStored } from '../../shared/stored-json.ts';
import { clipFromWords } from '../model/words.ts';
import {
  loadDocumentarySnapshot,
  readList,
  selectedDocumentaryClips,
  snapshotKey,
} from '../saved-script.ts';
import { projectTexts, documentaryStateStore as store } from '../state-store.ts';
import type { ScriptClip, ScriptState } from './model/changes.ts';

/** A project's script as it is kept, each part under a key of its own. */

interface StoredScript extends Omit<ScriptState, 'sampleOrder'> {
  /** Ids of proposals that the script has met. */
  seen: string[];
}

const ENDINGS: Record<keyof StoredScript, string> = {
  selected: '',
  returned: ':returned',
  edits: ':edits',
  dismissed: ':dismissed',
  seen: ':seen-options',
  order: ':order',
  transcriptOrder: ':transcript-order',
  transcriptPositions: ':transcript-positions',
};

/** The plan has a clip as it was shortened, and what else it held only as words. */
const asItWas = (clip: ScriptClip): ScriptClip => clipFromWords(clip, clip.words ?? []) ?? clip;

export interface ScriptStore {
  /** The project's script was never opened. */
  isNew: boolean;
  read(): StoredScript;
  /** Writes what is not as it was written last. */
  write(script: Partial<StoredScript>): void;
  writePlan(plan: DocumentaryPlan): void;
}

export const createScriptStore = (base: string): ScriptStore => {
  const written: Partial<StoredScript> = {};
  let plan = '';
  const list = <Item>(part: keyof StoredScript) => readList<Item>(store, base + ENDINGS[part]);
  const record = <Value>(part: keyof StoredScript): Record<string, Value> => {
    const stored = readStored(store, base + ENDINGS[part]);
    // Callers can look up ids with `in` without a check of their own, which would throw on null.
    return isRecord(stored) ? (stored as Record<string, Value>) : {};
  };

  // `isNew` is settled here, once: later writes through this store do not change it.
  return {
    isNew: readStored(store, base) === null,

    read: () => {
      const saved = loadDocumentarySnapshot(projectTexts, base, { drafts: [] });
      const edits = record<ScriptState['edits'][string]>('edits');
      // Clips with an entry in `edits` are cut back to their own words below; the others stay as
      // they were returned.
      const returned = selectedDocumentaryClips(store, base, saved) as ScriptClip[];
      return {
        selected: list('selected'),
        returned: returned.map((clip) => (clip.id in edits ? asItWas(clip) : clip)),
        edits,
        dismissed: list('dismissed'),
        seen: list('seen'),
        order: list('order'),
        transcriptOrder: list('transcriptOrder'),
        transcriptPositions: record('transcriptPositions'),
      };
    },

    write: (script) => {
      for (const part of Object.keys(script) as (keyof StoredScript)[]) {
        // Parts are compared by identity, so a list that was changed in place would not be
        // written: hand over a new one.
        if (written[part] === script[part]) continue;
        store.setItem(base + ENDINGS[part], JSON.stringify(script[part]));
        // Noted after the write, so that a part whose `setItem` threw is tried again next time.
        Object.assign(written, { [part]: script[part] });
      }
    },

    writePlan: (next) => {
      const text = JSON.stringify(next);
      // Here the text is compared, so a new object with the same content writes nothing and sends
      // no event.
      if (text === plan) return;
      plan = text;
      store.setItem(`${base}:plan`, text);
      // Listeners run at once, within this call: they find the new plan in `store`, but its
      // snapshot is written after them.
      window.dispatchEvent(
        new CustomEvent('tovix-documentary-plan-change', { detail: { key: base } }),
      );
      projectTexts.setItem(snapshotKey(base), text);
    },
  };
};
