import type { HeardFile, SoundEvent } from '../../../common/films/sound-map.ts';

/** What the guests are heard to do, by the words in which a transcript tells it. */

type Label = SoundEvent['label'];

/** The first that matches gives the label. */
const SOUND_EVENT_PATTERNS: [RegExp, Label][] = [
  [/applause|clapping|claps/i, 'applause'],
  [/cheer|whoop|woohoo|crowd shout/i, 'cheering'],
  [/laugh|giggle/i, 'laughter'],
  [/כפיים/, 'applause'],
  [/(צעקו|קריאו|קולו).*(שמחה|קהל|המון)|(שמחה|קהל|המון).*(צעקו|קריאו|קולו)/s, 'cheering'],
  [/צחוק|צוחק|צחקוק/, 'laughter'],
];

/** Empty for a sound that no film needs. */
export const soundEventLabel = (text: string): Label | '' => {
  const words = text.replace(/[[\]()]/g, ' ').trim();
  return SOUND_EVENT_PATTERNS.find(([pattern]) => pattern.test(words))?.[1] ?? '';
};

/** Reads a map whose events were labelled by other rules. */
export const normalizeAudioMapEvents = <Map extends { files?: HeardFile[] }>(map: Map): Map => {
  if (!Array.isArray(map.files)) return map;
  const files = map.files.map((file) => ({
    ...file,
    events: (file.events ?? []).flatMap((event) => {
      const label = soundEventLabel(event.label || event.text || '');
      return label ? { ...event, label } : [];
    }),
    utterances: file.utterances ?? [],
  }));
  return { ...map, files };
};
