/*
 * Turns placed pieces into the contents of a spine, and a spine with its resources into a whole
 * FCPXML document. Pieces come as finished XML, so the numbers beside them alone decide where gaps
 * go. All places are counted in frames of the sequence until `frameTime` writes them as fractions.
 */
import { element } from '../timeline-text.ts';
import { frameTime, type Rational } from './times.ts';

/** Frames of the sequence. */
export interface Place {
  at: number;
  end: number;
}

export const gapXml = (
  name: string,
  { at, end }: Place,
  sequence: Rational,
  ...content: string[]
): string =>
  element(
    'gap',
    {
      name,
      offset: at ? frameTime(at, sequence) : '0s',
      start: '0s',
      duration: frameTime(end - at, sequence),
    },
    ...content,
  );

/** Pieces end to end; a gap fills what none of them covers, with what `inGap` has for it. */
export const spineXml = (
  pieces: { at: number; length: number; xml: string }[],
  sequence: Rational,
  inGap: (gap: Place) => string[] = () => [],
): string[] => {
  let end = 0;
  // Pieces must come in order of `at`. With 10–30 and 50–55, gaps fill 0–10 and 30–50; a piece
  // that begins before the last one ended gets no gap, and nothing is added after the last.
  return pieces.flatMap(({ at, length, xml }) => {
    const place = { at: end, end: at };
    const gap = at > end ? [gapXml('Gap', place, sequence, ...inGap(place))] : [];
    end = at + length;
    return [...gap, xml];
  });
};

export interface Document {
  resources: string[];
  event: string;
  project: string;
  sequence: Rational;
  /** Frames. */
  length: number;
  spine: string[];
}

export const fcpxmlDocument = ({
  resources,
  event,
  project,
  sequence,
  length,
  spine,
}: Document): string => {
  // The resources must hold a format with the id `r1`, to which the sequence refers.
  const film = element(
    'sequence',
    {
      format: 'r1',
      duration: frameTime(length, sequence),
      tcStart: '0s',
      tcFormat: 'NDF',
      audioLayout: 'stereo',
      audioRate: '48k',
    },
    element('spine', {}, ...spine.map((xml) => `\n${xml}`)),
  );
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<!DOCTYPE fcpxml>',
    element(
      'fcpxml',
      { version: '1.9' },
      element('resources', {}, ...resources.map((xml) => `\n${xml}`)),
      element(
        'library',
        {},
        element('event', { name: event }, element('project', { name: project }, film)),
      ),
    ),
    '',
  ].join('\n');
};
