import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { Song } from '../../common/films/songs.ts';
import type { ProjectRecord } from '../../common/projects/highlights-project.ts';
import { statesBackwards } from './kept-states.ts';
import { parseFilm } from './parse-film.ts';
import { relinkProjectMedia } from './project-media-relink.ts';
import { isValidProjectId } from './project-owner-policy.ts';

/** The states of a project with rounds of one film, the newest first. */
function* filmStates(folder: string, jobId: string): Generator<ProjectRecord> {
  for (const text of statesBackwards(folder)) {
    if (!text.includes(jobId)) continue;
    try {
      const state = parseFilm(text);
      const { review, drafts, cloudJobId } = state.flow;
      if (cloudJobId === jobId && review && drafts?.length) yield state;
    } catch {
      // One state is damaged; others may be whole.
    }
  }
}

/**
 * Films as they were finished, found among the states that are kept of their projects: those may have gone
 * on to other films, or be deleted. `completed` has the states with a new round, `revisions` has all.
 */
export const createFinishedFilms = (completed: string, revisions: string) => {
  /** As it was when its last round was made. */
  const findCompleted = (id: string, jobId: string): ProjectRecord | null => {
    const [kept] = filmStates(join(completed, id), jobId);
    return kept ? relinkProjectMedia(kept) : null;
  };

  /** The first state with the last rounds: later ones have them beside what was set up for the next film. */
  const findRevision = (id: string, jobId: string): ProjectRecord | null => {
    let first: ProjectRecord | null = null;
    for (const state of filmStates(join(revisions, id), jobId)) {
      if (first && !isDeepStrictEqual(state.flow.drafts, first.flow.drafts)) break;
      first = state;
    }
    return first && relinkProjectMedia(first);
  };

  /** Each change leaves another state. */
  const isUnchanged = (id: string): boolean => {
    const states = join(revisions, id);
    return existsSync(states) && readdirSync(states).length === 1;
  };

  return {
    find: (id: string, jobId: string): ProjectRecord | null =>
      isValidProjectId(id) ? (findCompleted(id, jobId) ?? findRevision(id, jobId)) : null,

    /** Earlier versions did not note what a film was made of, and its project may be set up for another one. */
    withMade: (record: ProjectRecord): ProjectRecord => {
      const { id, flow } = record;
      if (flow.made !== undefined || !flow.review || !flow.cloudJobId) return record;
      const kept = findCompleted(id, flow.cloudJobId);
      if (!kept) return record;
      const { songs, sections, files, submittedFiles } = kept.flow;
      const made = {
        ...{ songs: (songs ?? []) as Song[], sections: sections ?? [], speech: null },
        files: submittedFiles ?? files ?? [],
      };
      // One that was made for an earlier film began with what was set up for the film after that.
      const isSetUpForNext = record.weddingId !== undefined && isUnchanged(id);
      return { ...record, flow: { ...flow, made, ...(isSetUpForNext && { isSetUpForNext }) } };
    },
  };
};
