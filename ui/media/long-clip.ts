/** From this length on a clip is looked at in moments. */
export const LONG_CLIP_SECONDS = 30;
