import { TIMELINE_KIND } from '../../common/films/chapter-kinds.ts';
import type { LiveSyncRow } from '../../common/films/live-chapter.ts';
import type { AudioLane, VideoSlice } from '../../common/films/timeline-slices.ts';
import { probe } from '../media/probe-recording.ts';
import { liveExportLanes, type SoundFacts } from './live-export-lanes.ts';

interface EditorChapter {
  kind: string;
  video?: VideoSlice[];
  audio?: AudioLane[];
  sync?: LiveSyncRow[];
}

/** A Live chapter with its sources in place of its mixed sound; other chapters stay as they are. */
export const liveChapterForEditor = async <Chapter extends EditorChapter>(
  chapter: Chapter,
): Promise<Chapter> => {
  const { kind, video = [], sync = [] } = chapter;
  if (kind !== TIMELINE_KIND.live || sync.length === 0) return chapter;
  const files = [...video.map(({ file }) => file), ...sync.map(({ recorder }) => recorder)];
  const media = new Map<string, SoundFacts>();
  await Promise.all(
    [...new Set(files)].map(async (file) => {
      // A file that cannot be read leaves its clip's other sound in place.
      const facts = file && (await probe(file).catch(() => null));
      if (facts) media.set(facts.path, facts);
    }),
  );
  const audio = liveExportLanes({ video, sync, media });
  return audio.length > 0 ? { ...chapter, audio } : chapter;
};
