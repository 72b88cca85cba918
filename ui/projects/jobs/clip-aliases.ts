import { safeCloudFileName } from '../uploads/cloud-names.ts';

/** The names that a multicam job's sources have in the cloud, where counting starts at 1. */

export const cameraClipAlias = (cameraIndex: number, fileIndex: number, path: string): string =>
  `zaze-c${cameraIndex + 1}-f${fileIndex + 1}-${safeCloudFileName(path)}`;

export const recorderClipAlias = (path: string): string =>
  `zaze-recorder-${safeCloudFileName(path)}`;

/** From a source's name in the cloud to its file on this computer. */
export const multicamAliasMap = (
  cameras: { files?: string[] }[],
  recorder?: string | null,
): Record<string, string> => {
  const files = cameras.flatMap(({ files = [] }, camera) =>
    files.map((path, file) => [cameraClipAlias(camera, file, path), path]),
  );
  return Object.fromEntries(recorder ? [...files, [recorderClipAlias(recorder), recorder]] : files);
};
