import { mapTexts } from '../../../common/map-texts.ts';
import type { ChapterResult, CutInputs } from '../../../common/projects/full-movie-project.ts';
import { sizeOf } from '../../media/size-of.ts';
import { pruneUntaggedFootage } from '../../projects/library/footage-library.ts';
import { deepEqual } from '../../shared/deep-equal.ts';
import type { Ceremony } from '../model/movie-record.ts';

/** What a cut is made of, and whether its setup has become another since. */

export const inputsOf = (cut: Ceremony): CutInputs => ({
  cameras: pruneUntaggedFootage(cut.cameras).map(({ id, role, files }) => ({ id, role, files })),
  recorderFiles: cut.recorderFiles,
  cameraAudioCamId: cut.cameraAudioCamId,
  ambienceCam: cut.ambienceCam,
});

/** With its files as they lie there now. */
export const withSources = async (inputs: CutInputs): Promise<CutInputs> => {
  const files = [...inputs.cameras.flatMap((camera) => camera.files), ...inputs.recorderFiles];
  const sources = files.map(async (path) => ({ path, bytes: await sizeOf(path) }));
  return { ...inputs, sources: await Promise.all(sources) };
};

/** All files are placed by their sound: a click that is taken back leaves them in another order. */
const inAnyOrder = ({ sources: _sources, ...inputs }: CutInputs): CutInputs => ({
  ...inputs,
  cameras: inputs.cameras.map((camera) => ({ ...camera, files: camera.files.toSorted() })),
  recorderFiles: inputs.recorderFiles.toSorted(),
});

/** The last good cut is of other files, or of another sound, than the setup has now. */
export const isSetupChanged = (cut: Ceremony): boolean => {
  if (!cut.result) return false;
  const { madeFrom } = cut.result;
  return !madeFrom || !deepEqual(inAnyOrder(madeFrom), inAnyOrder(inputsOf(cut)));
};

/** Of a cut of an older version only its files are known: the rest is taken to be the setup's. */
export const withInputs = (cut: Ceremony): ChapterResult | null => {
  const { result, uploadedFiles, cameras, audioFile, cameraAudioCamId } = cut;
  if (!result || result.madeFrom) return result;
  const sent = new Set(Object.values(uploadedFiles[result.jobId ?? ''] ?? {}));
  const sound = cameraAudioCamId || !audioFile ? [] : [audioFile];
  const files = [...pruneUntaggedFootage(cameras).flatMap((camera) => camera.files), ...sound];
  const isSame = files.length === sent.size && files.every((path) => sent.has(path));
  return isSame || sent.size === 0 ? { ...result, madeFrom: inputsOf(cut) } : result;
};

/** Files that were found elsewhere are the same ones. */
export const withMovedFiles = (cut: Ceremony, moved: Map<string, string>): Partial<Ceremony> => {
  const follow = (paths: string[]) => paths.map((path) => moved.get(path) ?? path);
  const { result, uploadedFiles, recorderFiles, audioFile } = cut;
  const madeFrom = result?.madeFrom && mapTexts(result.madeFrom, (text) => moved.get(text) ?? text);
  const sent = Object.entries(uploadedFiles).map(([jobId, files]) => [
    jobId,
    Object.fromEntries(
      Object.entries(files).map(([alias, path]) => [alias, moved.get(path) ?? path]),
    ),
  ]);
  return {
    recorderFiles: follow(recorderFiles),
    audioFile: moved.get(audioFile) ?? audioFile,
    uploadedFiles: Object.fromEntries(sent),
    ...(madeFrom && { result: { ...result, madeFrom } }),
  };
};
