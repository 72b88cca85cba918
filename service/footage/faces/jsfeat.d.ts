// What is used of a package that brings no types.
declare module 'jsfeat' {
  type Picture = { readonly cols: number; readonly rows: number };
  type Found = { x: number; y: number; width: number; height: number; neighbors: number };
  const jsfeat: {
    U8C1_t: number;
    data_t: new (bytes: number, buffer: ArrayBuffer) => object;
    matrix_t: new (columns: number, rows: number, type: number, data: object) => Picture;
    bbf: {
      /** Brought by the cascade's own file. */
      face_cascade: object;
      prepare_cascade(cascade: object): void;
      build_pyramid(picture: Picture, width: number, height: number, interval: number): Picture[];
      detect(pyramid: Picture[], cascade: object): Found[];
      group_rectangles(found: Found[], neighbors: number): Found[];
    };
  };
  export default jsfeat;
}

declare module 'jsfeat/cascades/bbf_face.js';
