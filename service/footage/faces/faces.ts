import jsfeat from './shared-jsfeat.ts';
import 'jsfeat/cascades/bbf_face.js';

const { bbf, data_t, matrix_t, U8C1_t } = jsfeat;
bbf.prepare_cascade(bbf.face_cascade);

/** Sizes that the picture is looked through in, between one half and the next. */
const INTERVAL = 4;
/** Smaller ones are a few pixels wide. */
const SMALLEST_PICTURE = 48;
/** A face is found again and again a pixel further on; a chance likeness is not. */
const LEAST_FINDS = 4;

/** Those who look, more or less, into the camera: how far from the left each is, from 0 to 1. */
export const findFaces = (frame: Uint8Array, width: number, height: number): number[] => {
  const data = new data_t(frame.length, new Uint8Array(frame).buffer);
  const picture = new matrix_t(width, height, U8C1_t, data);
  const sizes = bbf.build_pyramid(picture, SMALLEST_PICTURE, SMALLEST_PICTURE, INTERVAL);
  return bbf
    .group_rectangles(bbf.detect(sizes, bbf.face_cascade), 1)
    .filter(({ neighbors }) => neighbors >= LEAST_FINDS)
    .map((face) => (face.x + face.width / 2) / width);
};

/** `frame` in shades of grey. */
export const showsFace = (frame: Uint8Array, width: number, height: number): boolean =>
  findFaces(frame, width, height).length > 0;
