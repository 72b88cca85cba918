/*
 * Builds the filter elements for a clip's turn, scale, speed and sound levels. effectXml is the
 * common shell, and parameterXml and rangeXml supply its content. turnFilter and speedFilter
 * return an empty string when nothing changes, so callers can join their results unchecked. Level
 * keyframes are made by the callers, which combine LEVELS with the same helpers.
 */
import type { PictureTurn } from '../slices/picture-turn.ts';
import { tag } from './parts.ts';

/** What Premiere Pro does to a clip. */

interface Effect {
  name: string;
  id: string;
  category: string;
  /** The category if absent. */
  type?: string;
  media: 'video' | 'audio';
}

export const effectXml = (
  { name, id, category, type = category, media }: Effect,
  ...content: string[]
): string =>
  tag(
    'filter',
    tag(
      'effect',
      tag('name', name),
      tag('effectid', id),
      tag('effectcategory', category),
      tag('effecttype', type),
      tag('mediatype', media),
      ...content,
    ),
  );

export const LEVELS: Effect = {
  ...{ name: 'Audio Levels', id: 'audiolevels', category: 'audiolevels' },
  media: 'audio',
};

export const parameterXml = (id: string, name: string, ...content: string[]): string =>
  tag(
    'parameter authoringApp="PremierePro"',
    tag('parameterid', id),
    tag('name', name),
    ...content,
  );

export const rangeXml = (least: number, most: number): string =>
  tag('valuemin', least) + tag('valuemax', most);

/** Only quarter turns are known; empty for a picture that lies right as it is. */
export const turnFilter = ({ degrees, scale }: PictureTurn): string => {
  // Rounding comes before the comparison, so 89.9999 still counts as a quarter turn while 45 does
  // not.
  const turn = Math.round(degrees);
  const isTurned = [90, 180, 270].includes(turn);
  // Four decimals drop the noise of the multiplication, which could otherwise make an unscaled
  // picture differ from 100.
  const percent = Number((scale * 100).toFixed(4));
  if (!isTurned && percent === 100) return '';
  // 270 degrees one way are 90 the other, so the value becomes -90.
  const rotation = tag('value', turn === 270 ? -90 : turn);
  return effectXml(
    { name: 'Basic Motion', id: 'basic', category: 'motion', media: 'video' },
    tag('pproBypass', 'false'),
    percent === 100 ? '' : parameterXml('scale', 'Scale', rangeXml(0, 1000), tag('value', percent)),
    isTurned ? parameterXml('rotation', 'Rotation', rangeXml(-8640, 8640), rotation) : '',
  );
};

/** Plays a clip at its speed; empty at normal speed. */
export const speedFilter = (speed: number, isAudio: boolean): string => {
  if (Math.abs(speed - 1) < 1e-9) return '';
  // Each key serves as both id and name of its parameter. The speed is a percentage: 0.5 is
  // written as 50.
  const parameters = {
    variablespeed: '0',
    speed: String(Number((speed * 100).toFixed(8))),
    reverse: 'FALSE',
    frameblending: 'FALSE',
  };
  return effectXml(
    {
      ...{ name: 'Time Remap', id: 'timeremap', category: 'motion' },
      media: isAudio ? 'audio' : 'video',
    },
    ...Object.entries(parameters).map(([name, value]) =>
      parameterXml(name, name, tag('value', value)),
    ),
  );
};
