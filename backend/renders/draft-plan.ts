/*
 * Turns a draft request into a plan: what the film is made of, where each part is kept and what
 * the final encode needs. Keys grow from the inside out: each cut's from canvas, source and
 * settings, a section's from its cuts, the film's from all cuts, sounds and opening. The opening
 * is therefore made before the film can be named, while cuts, sections and film are only named
 * here.
 */
import { join } from 'node:path';
import type { DraftBuildCut, DraftBuildRequest } from '../../common/bridge/renders.ts';
import { type Canvas, roundCanvas } from '../../common/picture/render-canvas.ts';
import type { ReportWork } from '../../common/progress/work-progress.ts';
import { lengthOf } from './cut-plan.ts';
import { cutKey, filmKey, sectionKey } from './draft-keys.ts';
import type { FilmParts } from './final-encode.ts';
import { usableLiveSound } from './live-sound.ts';
import { makeOpening } from './opening.ts';
import { resolvePlannedEnding } from './song-end-policy.ts';
import { readSource, readVersion, type Source } from './sources.ts';

/** Where cuts are kept, and sections that were joined from them. */
export const draftCaches = (userData: string) => ({
  cuts: join(userData, 'veloran-draft-cache/cuts'),
  sections: join(userData, 'veloran-draft-cache/sections'),
});

/** A cut, and where it is kept. */
export interface DraftCut {
  cut: DraftBuildCut;
  source: Source;
  key: string;
  file: string;
}

/** Neighbouring cuts of the same section, and where they are kept joined. */
export interface DraftSection {
  cuts: DraftCut[];
  file: string;
}

export interface DraftPlan {
  /** The film's file. */
  film: string;
  canvas: Canvas;
  sections: DraftSection[];
  parts: FilmParts;
  /** The documentary is not in the film. */
  soundUnavailable: boolean;
}

const sectionOf = ({ cut }: DraftCut): string => cut.sectionId || 'film';

/**
 * Only neighbours are grouped, so cuts of sections a, a, b, a make three groups and the film's
 * order is kept.
 */
const groupSections = (cuts: DraftCut[], folder: string): DraftSection[] => {
  const groups: DraftCut[][] = [];
  for (const cut of cuts) {
    const group = groups.at(-1);
    if (group?.[0] && sectionOf(group[0]) === sectionOf(cut)) group.push(cut);
    else groups.push([cut]);
  }
  return groups.map((group) => {
    const keys = group.map(({ key }) => key);
    // The name depends on the section and its cuts, not on its place in the film, so a section
    // that only moves finds its file again.
    const name = sectionKey(sectionOf(group[0] as DraftCut), keys);
    return { cuts: group, file: join(folder, `${name}.mp4`) };
  });
};

/**
 * Reads the sources, and raises when they or the song's ending cannot make this film. What goes
 * before it is made here: the film is known by it.
 */
export const planDraft = async (
  userData: string,
  request: DraftBuildRequest,
  report: ReportWork,
): Promise<DraftPlan> => {
  const { songPath, songEnding, liveAudio = [], requestKey, round } = request;
  const ending = resolvePlannedEnding(songEnding, request.cuts);
  const sources = await Promise.all(request.cuts.map(({ file }) => readSource(file)));
  const canvas = roundCanvas(
    sources.map(({ stream }, index) => ({ stream, rotation: request.cuts[index]?.rotation })),
  );
  // Read only to raise early: the film's key holds the song's path, not this version.
  await readVersion(songPath).catch(() => {
    throw new Error('Music file is unavailable');
  });
  const live = await usableLiveSound(liveAudio);

  const caches = draftCaches(userData);
  const cuts = request.cuts.map((cut, index): DraftCut => {
    const source = sources[index] as Source;
    const key = cutKey(canvas, source, cut);
    return { cut, source, key, file: join(caches.cuts, `${key}.mp4`) };
  });
  const sections = groupSections(cuts, caches.sections);

  const opening = await makeOpening(request.documentary, { userData, canvas, report });
  const cutKeys = cuts.map(({ key }) => key);
  const missingSounds = liveAudio.length - live.length;
  // Three sounds asked for with one usable give 2 here, and that count changes the key: once they
  // are back, another film is made.
  const key = await filmKey(request, { ...opening, canvas, cutKeys, missingSounds });
  // With a request key the same film gets the same name and can be found again. Otherwise the
  // clock is in the name, so a later build makes its film anew.
  const name = requestKey ? `initial_${key.slice(0, 20)}` : `draft_${Number(round)}_${Date.now()}`;
  return {
    film: join(userData, 'veloran-drafts', `${name}.mp4`),
    canvas,
    sections,
    parts: {
      sections: sections.map(({ file }) => file),
      cutsEnd: lengthOf(request.cuts),
      songPath,
      live,
      ending,
      documentary: opening.documentary,
    },
    soundUnavailable: opening.soundUnavailable,
  };
};
