const AUDIO = /\.(wav|mp3|m4a|aac|aiff?|flac|ogg|wma)$/i;

export const isAudioFile = (path: string): boolean => AUDIO.test(path);

/** More are not listened to. */
export const MOST_RECORDERS = 5;

/** Those that are added to a full list are left out. */
export const recorderList = (paths: string[]): string[] =>
  [...new Set(paths.filter(isAudioFile))].slice(0, MOST_RECORDERS);
