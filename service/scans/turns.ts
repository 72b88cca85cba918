import type { TimeSpan } from '../../common/films/documentary.ts';

export type TurnWord = TimeSpan & { text: string; type: 'word'; speaker_id: string };

/** A client parts what one speaker says only after a long pause, and after so long in mid-sentence. */
const LONGEST_TURN = 14;
const ENOUGH_FOR_A_TURN = 5;
const PAUSE_BETWEEN_TURNS = 1;

/** Who speaks is not known: every turn of some whole sentences has a speaker of its own. */
export const inTurns = (sentences: (TimeSpan & { text: string })[][]): TurnWord[] => {
  let turn = 0;
  let [start, end] = [Number.NEGATIVE_INFINITY, 0];
  return sentences.flatMap((sentence) => {
    const from = sentence[0]?.start ?? 0;
    const to = sentence.at(-1)?.end ?? 0;
    const isOver = end - start >= ENOUGH_FOR_A_TURN || from - end >= PAUSE_BETWEEN_TURNS;
    if (isOver || to - start > LONGEST_TURN) {
      turn += 1;
      start = from;
    }
    end = to;
    return sentence.map(
      (word): TurnWord => ({
        ...{ text: word.text, start: word.start, end: word.end },
        ...{ type: 'word', speaker_id: `turn ${turn}` },
      }),
    );
  });
};
