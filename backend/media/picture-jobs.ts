import { scaleFromBright } from '../tools/bright-colours.ts';
import { widthFilter } from '../tools/filters.ts';
import { createSlots } from '../tools/slots.ts';
import { readMp4BrightColours } from './mp4-header.ts';

/** Width of posters and of a filmstrip's tiles; the height follows the picture. */
export const FILMSTRIP_THUMB_W = 320;
/** FFmpeg's JPEG quality, from 1 (best) to 31. */
export const FILMSTRIP_QUALITY = '3';
const FILMSTRIP_MAX_CONCURRENT = 2;

/** Posters and filmstrips wait in one line, so that browsing footage never takes the whole machine. */
export const enqueueFilmstrip = createSlots(FILMSTRIP_MAX_CONCURRENT);

/** A `scale` filter that also brings a film's colours to a screen's. */
export const scaleForScreen = async (film: string, scale: string): Promise<string> => {
  const colours = await readMp4BrightColours(film).catch(() => null);
  return colours ? scaleFromBright(scale, colours) : scale;
};

/** Fits a film's pictures into a thumbnail's width. */
export const thumbnailScale = (film: string): Promise<string> =>
  scaleForScreen(film, widthFilter(FILMSTRIP_THUMB_W));
