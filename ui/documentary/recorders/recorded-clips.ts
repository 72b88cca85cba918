import type { PreparedRecorder, SpeechClip } from '../../../common/films/documentary.ts';
import type { SourceFile } from '../../../common/media/source.ts';
import { desktopBridge } from '../../bridge.ts';
import { FilesOffline } from '../../media/missing-files.ts';
import { baseName } from '../../shared/base-name.ts';

/** Files as their film knows them. */
export type KnownFiles = (paths: string[]) => SourceFile[];

/** The recorders' sound for these speeches, without the service: which words a film has is settled. */
export const findRecordings = async (
  clips: SpeechClip[],
  recorders: string[],
  known: KnownFiles,
): Promise<PreparedRecorder[]> => {
  if (recorders.length === 0) return [];
  const paths = [...new Set(clips.map(({ path }) => path))];
  const files = paths.map((path) => ({ path, name: baseName(path) }));
  const beds = await desktopBridge()?.documentaryRecordersPrepare({
    ...{ files, recorders },
    known: known([...paths, ...recorders]),
  });
  const { prepared = [], report = [] } = beds ?? {};
  const away = report.filter(({ status }) => status === 'away').map(({ path }) => path);
  if (away.length > 0) throw new FilesOffline(away, paths);
  return prepared;
};

/** Speeches as their recorders heard them, and as their cameras did where none ran. */
export const heardBy = (clips: SpeechClip[], recordings: PreparedRecorder[]): SpeechClip[] =>
  clips.map((clip) => {
    const recording = recordings.find(({ originalPath }) => originalPath === clip.path);
    const { path: audioPath, originalPath = '', matches = [] } = recording ?? {};
    return { ...clip, audioPath, recorderSync: recording && { originalPath, matches } };
  });
