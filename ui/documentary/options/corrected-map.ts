import type { DocumentaryTimingLayout } from '../../../common/bridge/scans.ts';
import type { SpokenFile, SpokenMap } from '../../../common/films/sound-map.ts';
import { createMemory } from '../../../common/memory.ts';
import { desktopBridge } from '../../bridge.ts';
import { buildAudioMap, type Transcript, UNREAD } from '../../film/model/audio-map.ts';
import { requestWhileHeard } from '../../service/request-while-heard.ts';
import { sourceWordsFromReels } from '../model/transcripts.ts';

/** What is heard in the footage with every word, in time to the sound's packet. */

const TIMING = 'mp3-packet-v1';
const WORDS = 2;
const MAP_ENDING = '.audio-map.json';

type CorrectedMap = Omit<SpokenMap, '_mapPath' | '_documentaryReplacement'>;

export const readFile = async <Content>(path: string): Promise<Content | null> => {
  try {
    return ((await desktopBridge()?.readJsonFile(path)) as Content | undefined) ?? null;
  } catch {
    return null;
  }
};

type Reel = DocumentaryTimingLayout['reels'][number];

const readTranscript = async (scanId: string, isPartial = false): Promise<Transcript> => {
  const path = `/veloran/audio-scan/result/${encodeURIComponent(scanId)}`;
  const { status, result } = await requestWhileHeard<{ status: string; result?: Transcript }>(path);
  if (status === 'done' && Array.isArray(result?.words)) return result;
  // Given up when the map was made, a reel is never read again: the others have their speech.
  if (isPartial && status === 'failed') return UNREAD;
  throw new Error('Transcript unavailable');
};

const readReel = async (
  { scanId, manifest }: Reel,
  { signature, partial }: SpokenMap,
): Promise<SpokenFile[]> => {
  const result = await readTranscript(scanId, partial);
  const words = sourceWordsFromReels(result, manifest);
  return buildAudioMap(result, manifest, signature).files.map((file) => ({
    ...file,
    words: words.get(file.path) ?? [],
  }));
};

/** A source that lies on two reels has what is heard on both. */
const joinReels = (reels: SpokenFile[][]): SpokenFile[] => {
  const files = new Map<string, SpokenFile>();
  for (const file of reels.flat()) {
    const known = files.get(file.path);
    files.set(file.path, {
      ...(known ?? file),
      utterances: [...(known?.utterances ?? []), ...(file.utterances ?? [])],
      events: [...(known?.events ?? []), ...(file.events ?? [])],
      words: [...(known?.words ?? []), ...(file.words ?? [])],
    });
  }
  return [...files.values()];
};

const correct = async (map: SpokenMap, mapPath: string): Promise<CorrectedMap | null> => {
  const { signature } = map;
  const kept = await readFile<CorrectedMap>(
    mapPath.replace(MAP_ENDING, `-documentary-corrected${MAP_ENDING}`),
  );
  const isKept =
    kept?.signature === signature &&
    !kept.partial &&
    kept._documentaryTiming === TIMING &&
    kept._documentaryWords === WORDS;
  if (isKept) return kept;
  const layout = await readFile<DocumentaryTimingLayout>(`${mapPath}.documentary-layout.json`);
  if (!layout) return null;
  const reels = await Promise.all(layout.reels.map((reel) => readReel(reel, map)));
  // The recorders can change while the cameras' sound stays the same.
  const { _mapPath, _documentaryReplacement, ...own } = map;
  const corrected = {
    ...own,
    files: joinReels(reels),
    _documentaryTiming: TIMING,
    _documentaryWords: WORDS,
  };
  // What is missing may be read later.
  if (map.partial) return corrected;
  const name = `${signature}-documentary-corrected`;
  await desktopBridge()?.audioScanWriteMap(name, JSON.stringify(corrected));
  return corrected;
};

const corrected = createMemory<CorrectedMap | null>({
  isKept: (map) => map !== null && !map.partial,
});

/** The same map where nothing more is known of its words. */
export const loadCorrectedAudioMap = async (map: SpokenMap): Promise<SpokenMap> => {
  const { _mapPath } = map;
  if (!_mapPath) return map;
  const known = await corrected(_mapPath, () => correct(map, _mapPath));
  if (!known) return map;
  // A map can have been made of more footage than the film has now.
  const paths = new Set(map.files.map(({ path }) => path));
  const files = known.files.filter(({ path }) => paths.has(path));
  return { ...known, files, _mapPath, movedFrom: map.movedFrom };
};
