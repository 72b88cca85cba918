import type { FilmPlayer, Playable } from './film-player.ts';

/** A file of a film; where others follow it, its length is known. */
export interface FilmFile {
  url: string;
  /** Seconds. */
  duration?: number;
}

/** Plays the files of a film one after another in one video, as if they were one. */
export interface FilmFiles {
  attach(video: HTMLVideoElement | null): void;
  /**
   * `length`: of the whole film, until its one file tells it. Other files than before are the same film,
   * made anew: whoever watches it goes on where they were.
   */
  take(files: FilmFile[], length: number): void;
}

export const createFilmFiles = (player: FilmPlayer): FilmFiles => {
  let video: HTMLVideoElement | null = null;
  let files: FilmFile[] = [];
  let length = 0;
  /** Of the file that plays. */
  let place = 0;
  /** Where that file is to be once it is open. */
  let arriving: { time: number; playing: boolean } | null = null;
  let listening = new AbortController();

  const startOf = (index: number): number =>
    files.slice(0, index).reduce((total, { duration = 0 }) => total + duration, 0);

  const placeAt = (time: number): number =>
    Math.max(
      0,
      files.findLastIndex((_file, index) => startOf(index) <= time),
    );

  const open = (index: number, time: number, playing: boolean): void => {
    const url = files[index]?.url;
    if (!video || !url) return;
    place = index;
    arriving = { time, playing };
    video.src = url;
  };

  const isGoingOn = (): boolean => Boolean(video?.ended) && place < files.length - 1;

  const report = (): void => {
    if (!video || arriving) return;
    const own = files.length === 1 && Number.isFinite(video.duration) ? video.duration : null;
    player.report({
      current: startOf(place) + video.currentTime,
      duration: own ?? (length || startOf(files.length)),
      playing: isGoingOn() || !(video.paused || video.ended),
    });
  };

  const arrive = (): void => {
    const wanted = arriving;
    arriving = null;
    if (video && wanted?.time) video.currentTime = wanted.time;
    if (wanted?.playing) video?.play().catch(() => {});
    report();
  };

  const openAt = (time: number, playing: boolean): void => {
    const index = placeAt(time);
    open(index, time - startOf(index), playing);
  };

  const film: Playable = {
    get paused() {
      return arriving ? !arriving.playing : (video?.paused ?? true);
    },
    get currentTime() {
      return startOf(place) + (arriving?.time ?? video?.currentTime ?? 0);
    },
    set currentTime(time) {
      const within = time - startOf(place);
      if (placeAt(time) !== place) openAt(time, !film.paused);
      else if (arriving) arriving.time = within;
      else if (video) video.currentTime = within;
    },
    play: async () => {
      if (arriving) arriving.playing = true;
      else if (video?.ended && place > 0) open(0, 0, true);
      else await video?.play();
    },
    pause: () => {
      if (arriving) arriving.playing = false;
      video?.pause();
    },
  };

  return {
    attach: (element) => {
      listening.abort();
      player.attach(element && film);
      video = element;
      if (!video) return;
      listening = new AbortController();
      const { signal } = listening;
      for (const event of ['loadeddata', 'play', 'pause', 'timeupdate'])
        video.addEventListener(event, report, { signal });
      video.addEventListener('loadedmetadata', arrive, { signal });
      video.addEventListener(
        'ended',
        () => {
          if (isGoingOn()) open(place + 1, 0, true);
          else report();
        },
        { signal },
      );
    },
    take: (next, known) => {
      const isSame =
        next.length === files.length && next.every(({ url }, index) => url === files[index]?.url);
      const { currentTime, paused } = film;
      files = next;
      length = known;
      if (!isSame) openAt(currentTime, !paused);
    },
  };
};
