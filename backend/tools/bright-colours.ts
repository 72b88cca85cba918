/** Phones film brighter than a screen's white. Taken for usual colours, such pictures are grey. */

/** The light of the value in variable 0, from 0 to 1, in nits. */
const LIGHT = {
  'arib-std-b67':
    '1000*pow(if(lte(ld(0),0.5),ld(0)*ld(0)/3,(exp((ld(0)-0.55991073)/0.17883277)+0.28466892)/12),1.2)',
  smpte2084:
    '10000*pow(max(pow(ld(0),1/78.84375)-0.8359375,0)/(18.8515625-18.6875*pow(ld(0),1/78.84375)),1/0.15930176)',
};

/** In the words of FFmpeg's `color_transfer`. */
export type BrightColours = keyof typeof LIGHT;

export const areBright = (colours: string): colours is BrightColours => colours in LIGHT;

/** Nits of a sheet of paper, which is white in a film. */
const PAPER = 203;
/** From this share of white on, all that is brighter comes closer together. */
const KNEE = 0.75;

const onAll = (value: string): string =>
  `lutrgb=${['r', 'g', 'b'].map((channel) => `${channel}='${value}'`).join(':')}`;

/** From the colours that such a picture can have to those of HD. */
const FEWER_HUES = [
  ...['rr=1.6605', 'rg=-0.5876', 'rb=-0.0728'],
  ...['gr=-0.1246', 'gg=1.1329', 'gb=-0.0083'],
  ...['br=-0.0182', 'bg=-0.1006', 'bb=1.1187'],
].join(':');

/** A `scale` filter, and after it the picture in a screen's red, green and blue. */
export const scaleFromBright = (scale: string, colours: BrightColours): string =>
  [
    `${scale}:in_color_matrix=bt2020`,
    'format=gbrp16le',
    onAll(
      [
        'st(0,val/maxval)',
        `st(1,${LIGHT[colours]}/${PAPER})`,
        `maxval*if(lt(ld(1),${KNEE}),ld(1),${KNEE}+${1 - KNEE}*tanh((ld(1)-${KNEE})/${1 - KNEE}))`,
      ].join(';'),
    ),
    `colorchannelmixer=${FEWER_HUES}`,
    onAll('maxval*pow(val/maxval,1/2.4)'),
  ].join();
