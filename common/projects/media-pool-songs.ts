import type { SourceNotes } from '../media/source.ts';
import type { MediaPoolProject } from './media-pool-project.ts';

/** What the songs of a media-pool project are known by. */
export const songNotes = (project: MediaPoolProject): SourceNotes => {
  const { songPath, song1Duration, song2Path, song2Duration } = project;
  return {
    ...(songPath && song1Duration && { [songPath]: { duration: song1Duration } }),
    ...(song2Path && song2Duration && { [song2Path]: { duration: song2Duration } }),
  };
};
