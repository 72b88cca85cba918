/** A value as the name of a file or folder; the empty text when nothing is left of it. */
const cleanName = (value: unknown): string =>
  String(value ?? '')
    .replace(/[\\/:*?"<>|]/g, '-')
    .replace(/\s+/g, ' ')
    .trim();

export const safeTrainingName = (value: unknown, fallback: string): string =>
  cleanName(value) || fallback;

/** The first value that names a folder; none leads out of the folder above. */
export const folderName = (values: unknown[], fallback: string): string =>
  values.map(cleanName).find((name) => !/^\.*$/.test(name)) ?? fallback;
