/*
 * Loads a still for each shot, draws it small on an offscreen canvas and works out a grade from
 * its pixels. The shots are handled side by side, and the grades come back keyed by settings key,
 * in the order of the pictures.
 */
import type { ColorGrade } from '../../../common/picture/color-grade.ts';
import { autoColorFromImage } from '../model/auto-color.ts';
import type { ShotPicture } from '../model/shot-picture.ts';
import { loadShotStill } from '../playback/shot-still.ts';

const WIDTH = 160;
const HEIGHT = 90;

const analyze = async (picture: ShotPicture): Promise<ColorGrade | null> => {
  const image = await loadShotStill(picture);
  if (!image) return null;
  const context = new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d', { willReadFrequently: true });
  // The whole still is fitted to 160 by 90, whatever its proportions.
  context?.drawImage(image, 0, 0, WIDTH, HEIGHT);
  const pixels = context?.getImageData(0, 0, WIDTH, HEIGHT);
  return pixels ? autoColorFromImage(pixels).color : null;
};

/** The grade that each shot's own picture asks for; one that cannot be seen gets none. */
export const analyzeShots = async (pictures: ShotPicture[]): Promise<[string, ColorGrade][]> => {
  const grades = await Promise.all(
    pictures.map(async (picture): Promise<[string, ColorGrade][]> => {
      const { path, settingsKey } = picture;
      // A failure becomes null here; otherwise one broken still would reject Promise.all and lose
      // every grade.
      const grade = path && settingsKey ? await analyze(picture).catch(() => null) : null;
      return settingsKey && grade ? [[settingsKey, grade]] : [];
    }),
  );
  return grades.flat();
};
