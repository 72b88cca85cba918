import type { ProjectFile } from './project-file.ts';

export interface ReelProject extends ProjectFile {
  type: 'reel';
}
