import type { FootageFile } from '../../../common/films/footage.ts';
import { desktopBridge } from '../../bridge.ts';
import type { FilmStore } from '../../film/saving.ts';
import { type CaptureTimes, sortByCapture } from '../../projects/library/capture-order.ts';
import { mostFrequent } from '../../projects/library/wedding-date.ts';
import { calendarDay } from '../../shared/calendar-day.ts';

/** When the footage was shot: files lie in that order, and most of them tell the wedding's day. */

const dayOf = (time: number): string | null => {
  const date = new Date(time);
  if (!time || Number.isNaN(date.getTime()) || date.getFullYear() < 2000) return null;
  return calendarDay(date);
};

export const mostFrequentCaptureDate = (files: FootageFile[], times: CaptureTimes): string | null =>
  mostFrequent(files.flatMap(({ path }) => dayOf(times[path] || 0) ?? []));

export const followCaptureDates = (film: FilmStore): (() => void) => {
  const times: CaptureTimes = {};
  let isFollowing = true;

  const look = async (): Promise<void> => {
    const paths = film.getState().files.map(({ path }) => path);
    const unknown = paths.filter((path) => path && !(path in times));
    if (unknown.length > 0) {
      for (const path of unknown) times[path] = 0;
      const found = await desktopBridge()
        ?.getCaptureTimes(unknown)
        .catch(() => null);
      if (!isFollowing) return;
      Object.assign(times, found);
    }
    const { files, weddingDate } = film.getState();
    // Of a file that is away nobody knows the time: until it is back all keep their places.
    const away = files.filter(({ path }) => times[path] === null);
    for (const { path } of away) delete times[path];
    const sorted = away.length > 0 ? files : sortByCapture(files, times);
    const day = mostFrequentCaptureDate(sorted, times) ?? weddingDate;
    if (sorted !== files || day !== weddingDate) film.setState({ files: sorted, weddingDate: day });
  };

  void look();
  const stop = film.subscribe(({ files }, before) => {
    // A tag changes neither the order nor the day.
    const isSame =
      files.length === before.files.length &&
      files.every(({ path }, index) => path === before.files[index]?.path);
    if (!isSame) void look();
  });
  return () => {
    isFollowing = false;
    stop();
  };
};
