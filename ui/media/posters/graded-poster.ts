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

interface Wanted {
  key: string;
  grade: ColorGrade;
}

/** The grade that each poster is to have next. Those wanted in between are never made. */
const wanted = new Map<string, Wanted>();
const listeners = new Map<string, Set<(picture: string) => void>>();

const work = async (url: string): Promise<void> => {
  for (let next = wanted.get(url); next; next = wanted.get(url)) {
    const { key, grade } = next;
    const picture = graded.get(key) ?? (await gradeImageToDataUrl(url, grade).catch(() => null));
    if (picture) {
      keep(key, picture);
      for (const listener of listeners.get(key) ?? []) listener(picture);
    }
    if (!picture || wanted.get(url)?.key === key) wanted.delete(url);
  }
};

const request = (url: string, want: Wanted, listener: (picture: string) => void): (() => void) => {
  const { key } = want;
  const own = listeners.get(key) ?? new Set();
  listeners.set(key, own.add(listener));
  const isWorking = wanted.has(url);
  wanted.set(url, want);
  if (!isWorking) void work(url);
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
    return request(url, { key: `${url}|${look}`, grade: JSON.parse(look) }, show);
  }, [url, look]);

  if (!key) return null;
  return known ?? (last && last.url === url ? last.picture : null);
};
