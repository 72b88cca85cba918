/*
 * Labels a chapter with its length: a pending one shows its meta text, another the duration it
 * brings, or else one read from the film's metadata and cached by URL for all labels.
 */
import { useEffect, useState } from 'react';
import { formatClockRounded } from '../../shared/format.ts';
import type { ChapterMonitorEntry } from '../model/hand-over.ts';

/** Seconds by a film's address. */
const videoDurationCache = new Map<string, number>();

/** Asks a film for its length, without loading its pictures. */
const useFilmLength = (url: string | null | undefined): number | undefined => {
  // The value is not read; setting it renders the label again, which then finds the length in the
  // cache.
  const [, setRead] = useState('');
  useEffect(() => {
    if (!url || videoDurationCache.has(url)) return;
    const video = document.createElement('video');
    video.muted = true;
    video.preload = 'metadata';
    video.onloadedmetadata = () => {
      // A stream without a known end reports Infinity, which is not kept.
      if (Number.isFinite(video.duration)) videoDurationCache.set(url, video.duration);
      setRead(url);
    };
    video.src = url;
    // Dropping the source and calling load() makes the element let go of a request still under
    // way.
    return () => {
      video.onloadedmetadata = null;
      video.removeAttribute('src');
      video.load();
    };
  }, [url]);
  return url ? videoDurationCache.get(url) : undefined;
};

export const ChapterDurationLabel = ({ entry }: { entry: ChapterMonitorEntry }) => {
  const { pending, meta, duration, videoUrl } = entry;
  // Null spares the video element where its answer would not be used; a duration of 0 counts as
  // unknown.
  const read = useFilmLength(pending || duration ? null : videoUrl);
  const length = duration || read;
  if (pending) return meta;
  return length ? formatClockRounded(length) : '';
};
