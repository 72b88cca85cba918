import { isRecord } from './record.ts';

/** Tells whether a stored value is of the kind that everything works with that reads it. */
export type Shape = (value: unknown) => boolean;

export const text: Shape = (value) => typeof value === 'string';
export const number: Shape = (value) => typeof value === 'number';
export const flag: Shape = (value) => typeof value === 'boolean';

export const either =
  (...shapes: Shape[]): Shape =>
  (value) =>
    shapes.some((shape) => shape(value));

export const listOf =
  (item: Shape): Shape =>
  (value) =>
    Array.isArray(value) && value.every(item);

export const mapOf =
  (item: Shape): Shape =>
  (value) =>
    isRecord(value) && Object.values(value).every(item);

/** Null is as good as absent, but for what is needed; members that are not named are not looked at. */
export const recordOf = <Stored>(
  members: { [Name in keyof Stored]?: Shape } = {},
  needed: (keyof Stored & string)[] = [],
): Shape => {
  const named = Object.entries(members) as [string, Shape][];
  const isAbsent = (member: unknown) => member === undefined || member === null;
  return (value) => {
    if (!isRecord(value)) return false;
    for (const name of needed) if (isAbsent(value[name])) return false;
    for (const [name, shape] of named) {
      const member = value[name];
      if (!isAbsent(member) && !shape(member)) return false;
    }
    return true;
  };
};
