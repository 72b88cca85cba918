import { applyColorPixels, type ColorGrade, hasColor } from '../../common/picture/color-grade.ts';

/** Grades what a canvas shows. One that cannot be read stays as it is. */
export const gradeCanvas = (
  canvas: HTMLCanvasElement | OffscreenCanvas,
  grade: ColorGrade | null | undefined,
): void => {
  const { width, height } = canvas;
  if (!width || !height || !hasColor(grade)) return;
  try {
    const context = canvas.getContext('2d') as CanvasRenderingContext2D | null;
    const pixels = context?.getImageData(0, 0, width, height);
    if (!pixels) return;
    applyColorPixels(pixels.data, grade);
    context?.putImageData(pixels, 0, 0);
  } catch {
    // The canvas holds a picture of another origin.
  }
};
