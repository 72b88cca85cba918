/*
 * Converts seconds to the nearest whole film frame, and frames back.
 */
import { FILM_FPS } from '../../../common/films/frame-rate.ts';

export const toFrames = (seconds: number): number => Math.round(seconds * FILM_FPS);

export const toSeconds = (frames: number): number => frames / FILM_FPS;
