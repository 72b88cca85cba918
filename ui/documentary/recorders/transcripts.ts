import type { RecorderBedsRequest } from '../../../common/bridge/recorders.ts';
import type { PreparedRecorder } from '../../../common/films/documentary.ts';
import type {
  RecorderTranscripts,
  SoundMap,
  SpokenFile,
  SpokenMap,
  StoredSoundMap,
} from '../../../common/films/sound-map.ts';
import { desktopBridge } from '../../bridge.ts';
import { normalizeAudioMapEvents } from '../../film/model/sound-events.ts';
import { scanWeddingSound } from '../requests/wedding-sound.ts';

/** Speeches as the sound recorders heard them. */

/** What was heard on the recorders' sound beds, as the words of the cameras' files. */
export const filesOfCameras = (beds: SpokenFile[], origins: PreparedRecorder[]): SpokenFile[] => {
  const byBed = new Map(origins.map((origin) => [origin.path, origin]));
  return beds.flatMap((file) => {
    const origin = byBed.get(file.path);
    if (!origin) return [];
    const { originalPath, matches } = origin;
    const recorderSync = { originalPath, matches };
    return { ...file, path: originalPath, audioPath: file.path, recorderSync };
  });
};

/** What was heard together with clips that the film had before: those that are left need no other reading. */
const findTranscript = async (sound: { path: string }[]): Promise<StoredSoundMap | null> => {
  const map = await desktopBridge()
    ?.audioScanReadMap(sound)
    .catch(() => null);
  return map && !map.partial ? normalizeAudioMapEvents(map) : null;
};

export interface HeardRecorders {
  result: RecorderTranscripts;
  /** Files that were not there: the answer is another one once they are. */
  away: string[];
}

export const prepareRecorderTranscripts = async (
  request: RecorderBedsRequest,
): Promise<HeardRecorders> => {
  const { recorders } = request;
  const beds = await desktopBridge()?.documentaryRecordersPrepare(request);
  const { prepared: origins = [], report = [] } = beds ?? {};
  const away = report.filter(({ status }) => status === 'away').map(({ path }) => path);
  if (origins.length === 0 || away.some((path) => recorders.includes(path)))
    return { result: { files: [] }, away };
  const sound = origins.map(({ path, name }) => ({ path, name }));
  const transcript = (await findTranscript(sound)) ?? (await scanWeddingSound(sound));
  const result = {
    _transcript: transcript,
    _origins: origins,
    files: filesOfCameras(transcript.files, origins),
  };
  return { result, away };
};

/**
 * What the recorders heard takes the place of what the cameras heard at the same time; a recorder that
 * heard nobody does not silence a camera that did.
 */
export const mergeRecorderTranscripts = <Map extends SoundMap | null>(
  map: Map,
  replacement: RecorderTranscripts | null,
): Map | SpokenMap => {
  if (!map || !replacement?.files.length) return map;
  const files = new Map<string, SpokenFile>(map.files.map((file) => [file.path, file]));
  for (const file of replacement.files)
    if (file.utterances?.length || !files.get(file.path)?.utterances?.length)
      files.set(file.path, file);
  return { ...map, files: [...files.values()], _documentaryReplacement: replacement };
};

/** The same where it has none of those cameras' files. */
export const withoutCameras = (
  heard: RecorderTranscripts,
  isGone: (path: string) => boolean,
): RecorderTranscripts => {
  const { files, _origins = [] } = heard;
  if (!_origins.some(({ originalPath }) => isGone(originalPath))) return heard;
  return {
    ...heard,
    files: files.filter(({ path }) => !isGone(path)),
    _origins: _origins.filter(({ originalPath }) => !isGone(originalPath)),
  };
};
