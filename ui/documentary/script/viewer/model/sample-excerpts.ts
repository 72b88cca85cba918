/*
 * Turns a fixed table of excerpts into clips with ids, times and words, ready to be shown where
 * real speech would be. Each row's clock texts become seconds, and its text is split into words
 * that share the excerpt's duration evenly.
 */
import type { SpeechClip, TranscriptWord } from '../../../../../common/films/documentary.ts';

/** Speech that shows how a script is made, while there is none of the day itself. */

export interface SampleClip extends SpeechClip {
  id: string;
  index: number;
  start: number;
  end: number;
  words: TranscriptWord[];
}

/** Where it starts, how long it is, and what is said. */
const SAMPLE_EXCERPTS = [
  ['0:12', '0:09', 'מהרגע שפגשתי אותך ידעתי שמצאתי את הבית שלי.'],
  ['0:35', '0:13', 'אני מבטיח לאהוב אותך בימים הקלים ובימים הקשים, ותמיד להקשיב לך עד הסוף.'],
  ['1:04', '0:07', 'איתך אני צוחקת יותר ומפחדת פחות.'],
  [
    '1:28',
    '0:16',
    'שתדעו תמיד לסלוח, לצחוק ולשבת יחד לשולחן, גם כשהיום היה ארוך והדרך הביתה הייתה קשה.',
  ],
  ['2:03', '0:08', 'תודה שבחרת בי, ושאת בוחרת בי כל יום מחדש.'],
  ['2:26', '0:12', 'שהבית שלכם יהיה מלא באור, בחברים טובים ובריח של קפה בבוקר.'],
  ['3:02', '0:06', 'מזל טוב, אנחנו אוהבים אתכם!'],
] as const;

/**
 * Each part multiplies what came before by 60: '1:04' goes from 0 to 1, then to 1 * 60 + 4 = 64.
 */
const secondsOf = (clock: string): number =>
  clock.split(':').reduce((total, part) => total * 60 + Number(part), 0);

export const sampleClips: SampleClip[] = SAMPLE_EXCERPTS.map(([from, length, text], index) => {
  const [start, duration] = [secondsOf(from), secondsOf(length)];
  const texts = text.split(/\s+/);
  // The last excerpt has 5 words in 6 seconds from 182, so its words begin at 182, 183.2, 184.4
  // and so on; place 5 gives 188, the clip's end.
  const timeOf = (place: number) => start + (duration * place) / texts.length;
  const id = `sample-${index}`;
  const end = start + duration;
  return {
    ...{ id, path: id, index, start, end, text },
    ranges: [{ start, end }],
    words: texts.map((word, place) => ({
      text: word,
      start: timeOf(place),
      end: timeOf(place + 1),
      sourceIndex: place,
    })),
  };
});
