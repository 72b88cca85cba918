/** Seconds as FFmpeg reads them: it refuses 5e-17, which a subtraction may leave of 0. */
export const ffmpegTime = (seconds: number): string => seconds.toFixed(9);
