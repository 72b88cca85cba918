import type { NotePicture } from './model/notes.ts';

export const MOST_PICTURES = 6;
const MOST_BYTES = 8 * 1024 * 1024;
const TOO_MANY = 'Up to 6 images, 8 MB each.';

/** What the service's editors can look at. */
export const KNOWN_PICTURES = ['image/png', 'image/jpeg', 'image/webp'];

const readDataUrl = (file: File): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });

interface Options {
  /** How many there are now. */
  count: () => number;
  /** Only those that `KNOWN_PICTURES` names. */
  isStrict: boolean;
  add: (picture: NotePicture) => void;
}

/** Adds the pictures among the files, one after the other; answers why the rest was left out. */
export const readPictures = async (
  files: Iterable<File>,
  { count, isStrict, add }: Options,
): Promise<string> => {
  for (const file of files) {
    if (!file.type.startsWith('image/')) continue;
    if (isStrict && !KNOWN_PICTURES.includes(file.type)) return 'Use PNG, JPEG or WebP images.';
    if (count() >= MOST_PICTURES || file.size > MOST_BYTES) return TOO_MANY;
    try {
      const data = await readDataUrl(file);
      // Others may have come while it was read.
      if (count() >= MOST_PICTURES) return TOO_MANY;
      add({ name: file.name, data });
    } catch {
      return 'Could not attach image.';
    }
  }
  return '';
};
