/*
 * Builds the short lists of parts that chapter films are made from, two of them fixed and one made
 * on request from a single section.
 */
import type { Section } from '../../../common/films/sections.ts';
import { sectionColor } from './sections.ts';

/** What a chapter's own highlights film offers in place of the sections of a whole day. */
export interface ChapterParts {
  label: string;
  generateLabel: string;
  parts: Section[];
}

/**
 * No song is known here, so the parts get places instead of times: the first runs from 0 to 1, the
 * second from 1 to 2.
 */
const preset = (label: string, parts: [id: string, label: string][]): ChapterParts => ({
  label,
  generateLabel: 'Generate',
  parts: parts.map(([id, name], index) => ({
    id,
    label: name,
    color: sectionColor(id, index),
    start: index,
    end: index + 1,
  })),
});

export const CHAPTER_PARTS = {
  intro: preset('Intro', [
    ['preparation', 'Preparation'],
    ['outdoor', 'Outdoor'],
    ['reception', 'Reception'],
  ]),
  outro: preset('Outro', [['outdoor', 'Outdoor']]),
};

export const customChapterParts = (label: string, sectionId: string): ChapterParts =>
  preset(label, [[sectionId, label]]);
