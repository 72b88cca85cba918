import { useEffect, useState } from 'react';
import { type ColorGrade, hasColor, normalizeColor } from '../../../common/picture/color-grade.ts';
import { desktopBridge } from '../../bridge.ts';
import { gradeCanvas } from '../grade-canvas.ts';
import { mediaUrlToPath } from '../media-url.ts';

const decoded = async (address: string): Promise<HTMLImageElement> => {
  const image = new Image();
  image.crossOrigin = 'anonymous';
  image.src = address;
  await image.decode();
  return image;
};

/** A poster whose pixels can be read, which those of a file's own address cannot. */
export const loadPosterImage = async (url: string): Promise<HTMLImageElement> => {
  const path = mediaUrlToPath(url);
  const bytes = path
    ? await desktopBridge()
        ?.readPosterBase64(path)
        .catch(() => null)
    : null;
  return decoded(bytes ? `data:image/jpeg;base64,${bytes}` : url);
};

const USUAL_SIZE = { width: 320, height: 180 };
const QUALITY = 0.88;

export const gradeImageToDataUrl = async (url: string, grade: ColorGrade): Promise<string> => {
  const image = await loadPosterImage(url);
  const canvas = document.createElement('canvas');
  canvas.width = image.naturalWidth || USUAL_SIZE.width;
  canvas.height = image.naturalHeight || USUAL_SIZE.height;
  canvas
    .getContext('2d', { willReadFrequently: true })
    ?.drawImage(image, 0, 0, canvas.width, canvas.height);
  gradeCanvas(canvas, grade);
  const graded = canvas.toDataURL('image/jpeg', QUALITY);
  // Else the tile that shows it would be empty for a moment.
  await decoded(graded);
  return graded;
};

const KEPT = 400;

/** By poster and grade; the oldest goes first. */
const graded = new Map<string, string>();

const keep = (key: string, picture: string): void => {
  graded.set(key, picture);
  for (const oldest of graded.keys()) {
    if (graded.size <= KEPT) break;
    graded.delete(oldest);
  }
};

/** The grades that each poster is still to have. What nobody waits for any more is never made. */
const wanted = new Map<string, Map<string, ColorGrade>>();
const listeners = new Map<string, Set<(picture: string) => void>>();

const work = async (url: string, grades: Map<string, ColorGrade>): Promise<void> => {
  for (const [key, grade] of grades) {
    grades.delete(key);
    if (!listeners.has(key)) continue;
    const picture = graded.get(key) ?? (await gradeImageToDataUrl(url, grade).catch(() => null));
    if (!picture) continue;
    keep(key, picture);
    for (const listener of listeners.get(key) ?? []) listener(picture);
  }
  wanted.delete(url);
};

interface Wanted {
  key: string;
  grade: ColorGrade;
}

/** Has a poster graded and answers how to do without it. */
export const awaitGradedPoster = (
  url: string,
  { key, grade }: Wanted,
  listener: (picture: string) => void,
): (() => void) => {
  const own = listeners.get(key) ?? new Set();
  listeners.set(key, own.add(listener));
  const known = wanted.get(url);
  const grades = known ?? new Map();
  wanted.set(url, grades.set(key, grade));
  if (!known) void work(url, grades);
  return () => {
    own.delete(listener);
    if (own.size === 0 && listeners.get(key) === own) listeners.delete(key);
  };
};

/** The poster in a shot's own colours; null when it has none, or before its first is made. */
export const useGradedPoster = (
  url: string | null | undefined,
  grade: ColorGrade | null | undefined,
): string | null => {
  const [last, setLast] = useState<{ url: string; picture: string } | null>(null);
  const look = url && hasColor(grade) ? JSON.stringify(normalizeColor(grade)) : null;
  const key = look && `${url}|${look}`;
  const known = key ? graded.get(key) : undefined;

  useEffect(() => {
    if (!url || !look) return;
    const show = (picture: string) => setLast({ url, picture });
    const ready = graded.get(`${url}|${look}`);
    if (ready) return show(ready);
    return awaitGradedPoster(url, { key: `${url}|${look}`, grade: JSON.parse(look) }, show);
  }, [url, look]);

  if (!key) return null;
  return known ?? (last && last.url === url ? last.picture : null);
};
