import { parse, relative, sep } from 'node:path';
import type { Desk } from './desk.ts';
import type { UserPromise } from './engine.ts';
import { filesIn, writtenOfProjects } from './records.ts';

/** In the user's data, beside what a project names; each with the reason why it may stay. */
const BY_DESIGN: Record<string, RegExp> = {
  'Settings, accounts and notes of a line for each film or clip':
    /^(?:[\w.-]+\.(?:json|secure|sock|log|key)(?:\.bak)?|logs|upload-receipts|training_feedback)$/,
  'The window’s own data': /^browser$/,
  'Projects, whose every state is kept for good':
    /^(?:project-store|saved_projects|veloran_projects)$/,
  'Made again when missing: makes room before the disk is full':
    /^(?:veloran-draft-cache|veloran_timeline_cache|proxies_v4_480p|filmstrip_cache)$/,
  'Speech as it was cut and heard, which films are made of again':
    /^(?:documentary-(?:build|broll|preview|recorders)-v1|audio-scan-v1|dup-frame-cache-v1)$/,
  'What was drawn or heard of clips and songs, a few kilobytes each':
    /^(?:audio-waveforms|dup-scan-frames|export-audio|local-corrections|join-black)$/,
  'Timelines that their user opened in an editor': /^(?:exports|projects\/ceremony)$/,
};

/**
 * Whatever is made for a project lies under a name of its own, which the project's record holds for as long
 * as it needs it: what no record names is needed by none. What one named at the start goes at the next.
 */
const unneededFiles = ({ stage: { userData }, writtenAtStart }: Desk): string[] => {
  const projects = writtenAtStart + writtenOfProjects(userData);
  const isByDesign = (folder: string) =>
    Object.values(BY_DESIGN).some((names) => names.test(folder));
  return filesIn(userData)
    .map((file) => relative(userData, file))
    .filter((file) => {
      const [top = '', ...names] = file.split(sep);
      const folder = top === 'projects' ? `${top}/${names.shift()}` : top;
      // What lies deeper is called the same in all of them.
      const [name] = names;
      const isNeeded = name !== undefined && projects.includes(parse(name).name);
      return !isByDesign(folder) && !isNeeded;
    });
};

/** What every product promises, after everything that is done. */
export const promisesOfAll: UserPromise[] = [
  {
    promise: 'Nothing goes wrong',
    check: async ({ desk }) => {
      const errors = desk.errors();
      if (errors.length > 0) throw new Error(errors.join('\n'));
      // A cut that failed has the same title, with its reason below.
      const failure = desk.page.getByText(/Something went wrong\W*Please try again/);
      if (await failure.first().isVisible())
        throw new Error('The window says: Something went wrong');
    },
  },
  {
    promise: 'Nothing stays on the disk that no project needs',
    // That is when it is looked through.
    after: ['Quit and start', 'Kill and start', 'Start while the service is slow'],
    atOnce: true,
    check: async ({ desk }) => {
      let left: string[] = [];
      const isClear = () => {
        left = unneededFiles(desk);
        return left.length === 0;
      };
      await desk.until(isClear, 'a start to clear away').catch(() => {
        throw new Error(`No project needs these:\n${left.join('\n')}`);
      });
    },
  },
];
