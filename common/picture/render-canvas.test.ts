/*
 * Checks the size of single sources first, then the one canvas that a whole film gets from all of
 * them. The sources are plain objects shaped like FFprobe's answers, so no media is read. Expected
 * sizes are even and, for films, landscape.
 */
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

// An undefined rotation leaves the turn to the file, while 0 is a choice by hand and overrides its
// tag.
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

const PHONE = stream(2160, 3840);
/**
 * Stored lying but shown upright, so it lends a film its fineness and not its shape.
 */
const TURNED = stream(3840, 2160, { tags: { rotate: '90' } });
const HD = stream(1920, 1080);
const ACTION = stream(2704, 2028);

// Shapes are compared as width / height to one decimal: ACTION is 1.3, HD 1.8 and 4096 by 2160 is
// 1.9. With two HD shots against one, ACTION is fitted to HD's shape: 2704 / 1920 scales 1080 to
// 1521, which is made even as 1522.
test.each<[string, SourceStream[], number, number]>([
  ['is as fine as its largest source', [HD, stream(3840, 2160)], 3840, 2160],
  ['stays landscape with a larger upright clip', [PHONE, HD, HD], 3840, 2160],
  ['stays landscape with a larger clip that was turned', [TURNED, HD], 3840, 2160],
  ['is landscape even when all clips are upright', [stream(1080, 1920)], 1920, 1080],
  ['has the shape of most shots', [ACTION, HD, HD], 2704, 1522],
  ['has the cameras’ own shape', [stream(4096, 2160), HD, stream(4096, 2160)], 4096, 2160],
])('a film %s', (_name, streams, width, height) => {
  expect(roundCanvas(streams.map((each): CanvasSource => ({ stream: each })))).toEqual({
    width,
    height,
  });
});

test('a film needs sources whose size is known', () => {
  expect(() => roundCanvas([])).toThrow('No source media');
  // One missing side is enough to fail; no size is assumed for it.
  expect(() => roundCanvas([{ stream: { height: 1080 } }])).toThrow(
    'Source resolution unavailable',
  );
});
