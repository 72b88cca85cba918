import { isRecord, type JsonRecord } from '../../common/record.ts';
import { refuse } from './refusal.ts';

/** What a client sent, read field by field: nothing in it is trusted to have its type. */
export type Fields = JsonRecord;

export const fieldsOf = (value: unknown): Fields =>
  isRecord(value) ? value : refuse(400, 'A JSON object is expected.');

/** For parts that a client may leave out: an empty one stands in for anything else. */
export const recordOf = (value: unknown): Fields => (isRecord(value) ? value : {});
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

export const textField = (from: Fields, name: string, longest = 1000): string => {
  const value = from[name];
  if (typeof value !== 'string' || value.trim() === '') return refuse(400, `"${name}" is missing.`);
  return value.length <= longest ? value : refuse(400, `"${name}" is too long.`);
};

export const optionalText = (from: Fields, name: string, longest = 1000): string =>
  from[name] === undefined || from[name] === null || from[name] === ''
    ? ''
    : textField(from, name, longest);

export const finite = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined;

export const listField = (from: Fields, name: string, most = 10_000): unknown[] => {
  const value = from[name];
  if (!Array.isArray(value)) return refuse(400, `"${name}" must be a list.`);
  return value.length <= most ? value : refuse(413, `"${name}" is too long.`);
};
