import { expect, test } from 'vitest';
import {
  type CanvasSource,
  roundCanvas,
  type SourceStream,
  sourceCanvas,
} from './render-canvas.ts';

const stream = (width: number, height: number, more: SourceStream = {}) => ({
  width,
  height,
  ...more,
});

test.each<[string, SourceStream, number | undefined, number, number]>([
  ['odd sides', stream(1919, 1079), undefined, 1920, 1080],
  [
    'turned',
    stream(1920, 1080, { side_data_list: [{}, { rotation: -90 }] }),
    undefined,
    1080,
    1920,
  ],
  ['turned by its tag', stream(1920, 1080, { tags: { rotate: '270' } }), undefined, 1080, 1920],
  ['set upright by hand', stream(1920, 1080, { tags: { rotate: '90' } }), 0, 1920, 1080],
])('%s', (_name, source, rotation, width, height) => {
  expect(sourceCanvas(source, rotation)).toEqual({ width, height });
});

test('a round takes its largest source, the first of equal ones', () => {
  const of = (...sources: SourceStream[]): CanvasSource[] =>
    sources.map((each) => ({ stream: each }));
  expect(roundCanvas(of(stream(1080, 1920), stream(3840, 2160)))).toEqual(stream(3840, 2160));
  expect(roundCanvas(of(stream(1920, 1080), stream(1080, 1920)))).toEqual(stream(1920, 1080));
  expect(() => roundCanvas([])).toThrow('No source media');
  expect(() => roundCanvas(of({ height: 1080 }))).toThrow('Source resolution unavailable');
});
