import type { ColorGrade } from '../../../common/picture/color-grade.ts';
import { desktopBridge } from '../../bridge.ts';
import { loadPosterImage } from '../../media/posters/graded-poster.ts';
import { loadPoster, posterCache } from '../../media/posters/poster-cache.ts';
import { autoColorFromImage } from '../model/auto-color.ts';
import { middleOf, type ShotPicture } from '../model/shot-picture.ts';

const WIDTH = 160;
const HEIGHT = 90;

const analyze = async (picture: ShotPicture): Promise<ColorGrade | null> => {
  const { path, rotation } = picture;
  const url = await loadPoster(posterCache, desktopBridge(), {
    path,
    at: middleOf(picture),
    rotation,
  });
  if (!url) return null;
  const image = await loadPosterImage(url);
  const context = new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d', { willReadFrequently: true });
  context?.drawImage(image, 0, 0, WIDTH, HEIGHT);
  const pixels = context?.getImageData(0, 0, WIDTH, HEIGHT);
  return pixels ? autoColorFromImage(pixels).color : null;
};

/** The grade that each shot's own picture asks for; one that cannot be seen gets none. */
export const analyzeShots = async (pictures: ShotPicture[]): Promise<[string, ColorGrade][]> => {
  const grades = await Promise.all(
    pictures.map(async (picture): Promise<[string, ColorGrade][]> => {
      const { path, settingsKey } = picture;
      const grade = path && settingsKey ? await analyze(picture).catch(() => null) : null;
      return settingsKey && grade ? [[settingsKey, grade]] : [];
    }),
  );
  return grades.flat();
};
