/**
 * Filters of a film's edit. None of them can load a program or a library, and none reads or writes
 * a file unless an option names one. Whatever is not listed is refused, new filters included.
 */
const EDITING = new Set(
  `
  trim settb setpts fps framerate framestep select split null copy concat loop reverse tpad
  freezeframes shuffleframes random decimate mpdecimate dejudder minterpolate mix tmix telecine
  scale scale2ref zscale crop pad fillborders rotate transpose hflip vflip perspective zoompan v360
  lenscorrection deshake setsar setdar format noformat setfield setparams setrange colorspace tonemap
  tile untile hstack vstack xstack overlay blend tblend fade xfade drawbox drawgrid thumbnail
  yadif bwdif w3fdif kerndeint interlace interleave weave fieldorder
  eq hue huesaturation curves colorbalance colorchannelmixer colorcontrast colorcorrect colorize
  colorlevels colortemperature selectivecolor exposure vibrance monochrome pseudocolor negate
  normalize histeq grayworld limiter threshold lut lut2 lutrgb lutyuv geq palettegen paletteuse
  boxblur gblur avgblur smartblur bilateral unsharp cas edgedetect hqdn3d nlmeans atadenoise deband
  deflicker gradfun noise vignette lagfun rgbashift chromashift chromanr swapuv
  chromakey chromahold colorkey colorhold lumakey despill premultiply unpremultiply
  alphaextract alphamerge maskedmerge mergeplanes extractplanes
  color nullsrc gradients testsrc testsrc2 smptebars smptehdbars
  atrim asettb asetpts asetrate asetnsamples aselect asplit anull aloop areverse apad adelay
  aresample aformat amix amerge join pan channelmap channelsplit volume afade acrossfade atempo
  rubberband highpass lowpass bandpass bandreject bass treble equalizer anequalizer superequalizer
  highshelf lowshelf tiltshelf aemphasis acompressor compand mcompand alimiter agate dynaudnorm
  loudnorm speechnorm sidechaincompress sidechaingate silenceremove afftdn anlmdn adeclick adeclip
  deesser asoftclip acrusher aecho aphaser apulsator chorus flanger tremolo vibrato dcshift
  crossfeed earwax extrastereo haas stereotools stereowiden
  aeval aevalsrc anoisesrc anullsrc sine
`
    .trim()
    .split(/\s+/),
);

/** Those that take a file's name after this many other values, without naming it. */
const VALUES_BEFORE_FILE: Record<string, number> = {
  curves: 6,
  deshake: 10,
  paletteuse: 6,
  selectivecolor: 10,
};

const LABELS = String.raw`(?:\s*\[[\w.:-]+\])*`;
const NAME = String.raw`([a-z][a-z\d_]*)(?:@[\w.-]+)?`;
const OPTIONS = String.raw`(?:\\[^]|'[^']*'|[^\\'[\],;])*`;

/** One filter as FFmpeg reads it, with the sign that follows it. */
const FILTER = new RegExp(
  String.raw`${LABELS}\s*${NAME}\s*(?:=(${OPTIONS}))?${LABELS}\s*(?:[,;]|$)`,
  'gy',
);

const REFUSED_ANYWHERE = [
  /\b(?:movie|amovie|subtitles|ass|drawtext|frei0r|ladspa|lv2|libvmaf)\b/,
  /\b(?:file|https?|ftp|tcp|udp|rtp|rtmp|pipe|data|crypto|gopher|concat|subfile|async)\s*:/,
  /\/(?:etc|users|home|var|root|system|library|private|opt|bin|usr)\b/,
  /(?:file|filename|plot|debug_kdtree)\s*=/,
];

/** An option whose name begins with a slash is read from a file. */
const OPTION_FROM_FILE = /(?:^|:)\s*\//;

/** FFmpeg drops them too, so "mo\vie" is a movie. */
const withoutQuotes = (text: string): string => text.replace(/[\\']/g, '');

const isEditing = (name: string, quoted: string): boolean => {
  const options = withoutQuotes(quoted);
  const mostValues = VALUES_BEFORE_FILE[name] ?? Number.POSITIVE_INFINITY;
  const values = options.split(':').length;
  return EDITING.has(name) && values <= mostValues && !OPTION_FROM_FILE.test(options);
};

const MAX_GRAPH = 200_000;

/** Whether a filter graph of the service can reach neither files nor programs nor the network. */
export const isFilterComplexSafe = (graph: unknown): graph is string => {
  if (typeof graph !== 'string' || graph.length > MAX_GRAPH) return false;
  // One space in place of many: FFmpeg reads the same, and matching takes no longer than reading.
  const text = graph.toLowerCase().replace(/\s+/g, ' ');
  const read = withoutQuotes(text);
  if (REFUSED_ANYWHERE.some((pattern) => pattern.test(read))) return false;
  const filters = [...text.matchAll(FILTER)];
  const isWhole = filters.map(([filter]) => filter).join('') === text;
  return isWhole && filters.every(([, name = '', options = '']) => isEditing(name, options));
};

export const isMapSafe = (map: unknown): map is string =>
  typeof map === 'string' && /^\[?[\w.-]+\]?(?::[\w.-]+)*$/.test(map);
