import { isRecord, type JsonRecord } from '../../common/record.ts';

/** Readers only ask whether a quality review has a key, so a long signature is stored as true. */
export const compactQualityReviewKey = (key: string, value: unknown): unknown =>
  key === 'qualityReviewKey' && typeof value === 'string' && value !== '' ? true : value;

/**
 * The plain search first, and without the quote, which is everywhere: so it passes over megabytes a
 * hundred times as fast.
 */
const hasLongKey = (text: string): boolean =>
  text.includes('qualityReviewKey') && /"qualityReviewKey"\s*:\s*"[^"]/.test(text);

/** Parses stored JSON with its quality-review keys made short. */
export const parseCompact = (text: string): unknown =>
  hasLongKey(text) ? JSON.parse(text, compactQualityReviewKey) : JSON.parse(text);

/** The same for a text that stays one; what is not JSON comes back as it is. */
export const compactText = (text: string): string => {
  if (!hasLongKey(text)) return text;
  try {
    return JSON.stringify(parseCompact(text));
  } catch {
    return text;
  }
};

const SELECTOR_MEMBERS = ['window_seconds', 'moment_policy'];
const EDIT_INTERNALS = ['model', 'raw', 'decision_logs', 'prompt', 'reasoning', 'usage'];

const cleanSelection = (record: JsonRecord): void => {
  if (/_select/i.test(String(record.schema))) record.schema = 'tovix_selection_v1';
  delete record.summary;
  delete record.learning;
  delete record.elapsed_seconds;
  const { selector, tovix_edit: edit } = record;
  if (isRecord(selector)) {
    record.selector = Object.fromEntries(
      SELECTOR_MEMBERS.filter((name) => name in selector).map((name) => [name, selector[name]]),
    );
  }
  if (isRecord(edit)) for (const name of EDIT_INTERNALS) delete edit[name];
};

/** A copy without what of the service's data must not reach the editor or the disk. */
export const customerData = <T>(value: T): T => clean(value) as T;

const clean = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(clean);
  if (!isRecord(value)) return value;
  const copy: JsonRecord = Object.fromEntries(
    Object.entries(value).map(([key, member]) => [
      key,
      clean(compactQualityReviewKey(key, member)),
    ]),
  );
  if (Array.isArray(copy.selections)) cleanSelection(copy);
  if (isRecord(copy.allin1)) {
    copy.music_analysis = copy.allin1;
    delete copy.allin1;
  }
  return copy;
};
