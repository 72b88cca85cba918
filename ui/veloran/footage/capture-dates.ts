/*
 * Puts a film's files in the order of their capture and sets its wedding date to the day most of
 * them were shot on. Each look gathers times into one map shared by all looks, then sorts the
 * files the film holds by then. A subscription starts another look when the paths or their order
 * change.
 */
import type { FootageFile } from '../../../common/films/footage.ts';
import type { FilmStore } from '../../film/saving.ts';
import {
  type CaptureTimes,
  findCaptureTimes,
  sortOnceKnown,
} from '../../projects/library/capture-order.ts';
import { mostFrequent } from '../../projects/library/wedding-date.ts';
import { calendarDay } from '../../shared/calendar-day.ts';

/** When the footage was shot: files lie in that order, and most of them tell the wedding's day. */

const dayOf = (time: number): string | null => {
  const date = new Date(time);
  // A missing time arrives here as 0; like an invalid one or a year before 2000 it gives no day,
  // so the file has no say in the date.
  if (!time || Number.isNaN(date.getTime()) || date.getFullYear() < 2000) return null;
  return calendarDay(date);
};

export const mostFrequentCaptureDate = (files: FootageFile[], times: CaptureTimes): string | null =>
  mostFrequent(files.flatMap(({ path }) => dayOf(times[path] || 0) ?? []));

export const followCaptureDates = (film: FilmStore): (() => void) => {
  const times: CaptureTimes = {};
  let isFollowing = true;

  const look = async (): Promise<void> => {
    await findCaptureTimes(times, film.getState().files);
    if (!isFollowing) return;
    // Read again after the wait: the files may have changed meanwhile, and sorting the earlier
    // list would bring it back.
    const { files, weddingDate } = film.getState();
    const sorted = sortOnceKnown(files, times);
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
    // Unsubscribing cannot stop a look that is already waiting; this keeps it from writing to the
    // film afterwards.
    isFollowing = false;
    stop();
  };
};
