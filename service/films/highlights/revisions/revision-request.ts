/*
 * Checks what a client sent for a revision and gives it an id. `readRequest` reads the cuts, then
 * the pictures, then the notes, and refuses at the first thing that does not fit. `idOf` hashes
 * the checked result together with owner and job, so defaults are already filled in when the id is
 * made.
 */
import { createHash } from 'node:crypto';
import { normalizeSectionId } from '../../../../common/films/section-id.ts';
import { type Fields, fieldsOf, finite, listField, textField } from '../../../requests/fields.ts';
import { refuse } from '../../../requests/refusal.ts';
import { decodePicture, MOST_PICTURES } from './pictures.ts';
import type { Cut } from './round.ts';

export type RevisionRequest = { baseline: Cut[]; notes: string; pictures: Buffer[] };

const MOST_CUTS = 5000;

const cutOf = (entry: unknown): Cut => {
  const from = fieldsOf(entry);
  // A speed that `finite` gives nothing for counts as 1, while start and dur have no default. A
  // start of 0 passes; a dur of 0 is refused.
  const [start, dur, speed] = [finite(from.start), finite(from.dur), finite(from.speed) ?? 1];
  if (start === undefined || start < 0 || dur === undefined || dur <= 0 || speed <= 0)
    return refuse(422, 'A shot of this round has no place in its clip.');
  return {
    ...{ file: textField(from, 'file', 255), start, dur, speed },
    sectionId: normalizeSectionId(from.sectionId),
    liveAudio: from.liveAudio === true,
  };
};

const notesOf = ({ notes }: Fields): string => {
  const text = typeof notes === 'string' ? notes : '';
  return text.length <= 20_000 ? text : refuse(413, 'These notes are too long.');
};

/** What a client sent of a revision, or a refusal. */
export const readRequest = (from: Fields): RevisionRequest => {
  const baseline = listField(from, 'baseline', MOST_CUTS).map(cutOf);
  if (baseline.length === 0) refuse(422, 'This round has no shots.');
  const images = listField({ images: from.images ?? [] }, 'images', MOST_PICTURES);
  const pictures = images.map(decodePicture);
  const notes = notesOf(from);
  if (notes.trim() === '' && pictures.length === 0)
    refuse(422, 'Write what is to change in this round.');
  return { baseline, notes, pictures };
};

/** The same wishes for the same round are one revision, however often they are sent. */
export const idOf = (owner: string, job: string, request: RevisionRequest): string => {
  const { baseline, notes, pictures } = request;
  const hash = createHash('sha256');
  // The number of pictures here and the length before each picture mark where one ends and the
  // next begins, so the same bytes divided differently give another id.
  hash.update(JSON.stringify([owner, job, baseline, notes, pictures.length]));
  for (const picture of pictures) hash.update(`${picture.length}:`).update(picture);
  return `revision_${hash.digest('hex').slice(0, 24)}`;
};
