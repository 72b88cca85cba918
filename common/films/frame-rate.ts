/** Frames in a second of every film; each cut lies on one. */
export const FILM_FPS = 25;
