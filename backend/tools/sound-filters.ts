/** Keeps what is loud from breaking, and leaves the rest as it is, in time and level. */
export const LIMITER = 'alimiter=limit=0.95:level=disabled:latency=1';

/** One channel sounds from both sides as loud as it is, as it does where the song is edited. */
export const IN_STEREO =
  'aformat=sample_fmts=fltp:channel_layouts=stereo|mono,pan=stereo|FL=FL+FC|FR=FR+FC';

/** Brings a soft speaker to the loudness of the others. */
export const EVEN_SPEECH = 'dynaudnorm=g=9:m=30:r=0.1';

/**
 * A film's music fades while the last picture gives way to black: a song that rings out by itself is
 * hardly changed, one that its editor shortened does not break off.
 */
export const fadeUnderBlack = (pictureEnd: number, soundEnd: number): string => {
  const seconds = soundEnd - pictureEnd;
  return seconds > 0
    ? `,afade=t=out:st=${pictureEnd.toFixed(3)}:d=${seconds.toFixed(3)}:curve=qsin`
    : '';
};
