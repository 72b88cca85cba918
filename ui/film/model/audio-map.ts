import type { ReelManifestRow } from '../../../common/bridge/scans.ts';
import type { HeardFile, SoundMap, Utterance } from '../../../common/films/sound-map.ts';
import { normalizeAudioMapEvents, soundEventLabel } from './sound-events.ts';

/** From the transcripts of joined reels back to what is heard in each source. */

/** Seconds of the reel. */
export interface HeardWord {
  start: number;
  end: number;
  /** "word" unless told, "spacing", or a kind of sound. */
  type?: string;
  text?: string;
  speaker_id?: string;
  speaker?: string;
}

export interface Transcript {
  words: HeardWord[];
  language_code?: string;
  /** Some of the reel could not be read. */
  partial?: boolean;
}

/** What a reel's transcript is when there is none. */
export const UNREAD: Transcript = { words: [], partial: true };

const LONGEST_PAUSE = 1.4;
const LONGEST_UTTERANCE = 14;
const LONGEST_EVENT_TEXT = 100;
/** A word may be heard this long into the next source. */
const OVERHANG = 0.05;

export const reelEntryAt = (
  manifest: ReelManifestRow[],
  time: number,
): ReelManifestRow | undefined =>
  manifest.find(({ reelStart, duration }) => reelStart <= time && time < reelStart + duration);

type ReadFile = HeardFile & Required<Pick<HeardFile, 'events' | 'utterances'>>;

interface OpenUtterance extends Omit<Utterance, 'text'> {
  words: string[];
}

const belongsTo = (open: OpenUtterance, speaker: string, start: number, end: number): boolean =>
  open.speaker === speaker &&
  start - open.end <= LONGEST_PAUSE &&
  end - open.start <= LONGEST_UTTERANCE;

const closeUtterance = ({ words, ...spoken }: OpenUtterance): Utterance[] => {
  const text = words.join(' ').replace(/\s+/g, ' ').trim();
  return text ? [{ ...spoken, text }] : [];
};

/** A word in the time of its source; null when it belongs to none. */
const placeWord = ({ start, end }: HeardWord, manifest: ReelManifestRow[]) => {
  if (!Number.isFinite(start) || !Number.isFinite(end)) return null;
  const entry = reelEntryAt(manifest, (start + end) / 2);
  if (!entry || end > entry.reelStart + entry.duration + OVERHANG) return null;
  const shift = entry.sourceStart - entry.reelStart;
  const length = entry.sourceDuration || entry.duration || 0;
  return {
    path: entry.path,
    start: Math.max(0, start + shift),
    end: Math.min(length, end + shift),
  };
};

export const buildAudioMap = (
  transcript: Transcript,
  manifest: ReelManifestRow[],
  signature = '',
): SoundMap => {
  const files = new Map<string, ReadFile>(
    manifest.map(({ path, name, fingerprint, sourceDuration, duration }) => [
      path,
      {
        path,
        name,
        fingerprint,
        duration: sourceDuration || duration || 0,
        events: [],
        utterances: [],
      },
    ]),
  );
  const open = new Map<string, OpenUtterance>();
  for (const word of transcript.words) {
    const place = placeWord(word, manifest);
    const file = place && files.get(place.path);
    const text = (word.text ?? '').trim();
    if (!file || !text || word.type === 'spacing') continue;
    const { path, start, end } = place;
    if (word.type && word.type !== 'word') {
      const label = soundEventLabel(text);
      if (label) file.events.push({ start, end, label, text: text.slice(0, LONGEST_EVENT_TEXT) });
      continue;
    }
    const speaker = word.speaker_id || word.speaker || 'unknown';
    const spoken = open.get(path);
    if (spoken && belongsTo(spoken, speaker, start, end)) {
      spoken.end = end;
      spoken.words.push(text);
      continue;
    }
    if (spoken) file.utterances.push(...closeUtterance(spoken));
    open.set(path, { start, end, speaker, words: [text] });
  }
  for (const [path, spoken] of open) files.get(path)?.utterances.push(...closeUtterance(spoken));
  return {
    schema: 'tovix_audio_map_v1',
    signature,
    language: transcript.language_code || '',
    partial: transcript.partial === true,
    files: [...files.values()],
  };
};

/** One map of all reels; a source that lies on two of them has what is heard on both. */
export const mergeAudioMaps = (maps: SoundMap[], signature: string): SoundMap => {
  const files = new Map<string, HeardFile>();
  for (const file of maps.flatMap((map) => map.files)) {
    const known = files.get(file.path);
    files.set(
      file.path,
      known
        ? {
            ...known,
            events: [...(known.events ?? []), ...(file.events ?? [])],
            utterances: [...(known.utterances ?? []), ...(file.utterances ?? [])],
          }
        : file,
    );
  }
  return normalizeAudioMapEvents({
    schema: 'tovix_audio_map_v1',
    signature,
    language: maps.find(({ language }) => language)?.language ?? '',
    partial: maps.some(({ partial }) => partial),
    files: [...files.values()],
  });
};
