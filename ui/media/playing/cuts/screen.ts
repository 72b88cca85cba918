/** Where the film is seen: a picture stays until the next one is drawn over it. */
export interface Screen {
  /** `turned`: degrees to the right. */
  draw(video: HTMLVideoElement, turned: number): void;
  clear(): void;
}

/** The film's own shape: what does not fill it lies on black, as it will in the finished film. */
export const SCREEN = { width: 1280, height: 720 };

export const createScreen = (canvas: HTMLCanvasElement): Screen => {
  const { width, height } = Object.assign(canvas, SCREEN);
  const pen = canvas.getContext('2d', { alpha: false });
  const clear = () => pen?.fillRect(0, 0, width, height);
  return {
    clear,
    draw: (video, turned) => {
      const { videoWidth, videoHeight } = video;
      if (!pen || !videoWidth || !videoHeight) return;
      const isLying = turned % 180 !== 0;
      const [across, down] = isLying ? [videoHeight, videoWidth] : [videoWidth, videoHeight];
      const scale = Math.min(width / across, height / down);
      if (across * scale < width - 1 || down * scale < height - 1) clear();
      pen.save();
      pen.translate(width / 2, height / 2);
      pen.rotate((turned * Math.PI) / 180);
      pen.scale(scale, scale);
      pen.drawImage(video, -videoWidth / 2, -videoHeight / 2, videoWidth, videoHeight);
      pen.restore();
    },
  };
};
