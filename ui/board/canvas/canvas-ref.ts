/** The board's plane in the page, while it is drawn. */
export interface CanvasRef {
  current: HTMLDivElement | null;
}
