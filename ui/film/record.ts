import { type BoardEdits, NO_BOARD_EDITS } from '../../common/films/board-edits.ts';
import type { FlowState, StoredFlow } from '../../common/films/flow.ts';
import type { FootageFile } from '../../common/films/footage.ts';
import type { DupScanSession } from '../../common/films/footage-scan.ts';
import type { MadeOf } from '../../common/films/made-of.ts';
import type { Review } from '../../common/films/review.ts';
import type { DraftRound } from '../../common/films/rounds.ts';
import { normalizeSectionId } from '../../common/films/section-id.ts';
import type { Section } from '../../common/films/sections.ts';
import type { Song, SongAnalysis } from '../../common/films/songs.ts';
import { workspaceSnapshot } from '../../common/films/workspace-snapshot.ts';
import { asMade } from './model/as-made.ts';
import { buildBeatMap, isUsableAnalysis } from './model/beat-map.ts';
import { fileKey } from './model/file-tags.ts';
import { isPlannedMusic, planInputSignature } from './model/plan-signature.ts';
import { collectRoundEvidence } from './model/round-evidence.ts';
import { speechOfBoard } from './model/round-speech.ts';
import { normalizeDupScan } from './model/scan-records.ts';
import { normalizeSections } from './model/sections.ts';
import { NEW_SONG } from './model/song-list.ts';
import { restoreStepIndex, STEP_ORDER_VERSION } from './model/steps.ts';
import { restoreRoundParts } from './stored-rounds.ts';

/** A stored film, whichever version wrote it, as the flow works with it. */

/** The time alone would be the same for films that are opened in one moment. */
const newProjectId = (): string =>
  `proj_${Date.now().toString(36)}${Math.random().toString(36).slice(2, 8)}`;

const restoreSong = (song: Partial<Song>): Song => ({ ...NEW_SONG, ...song });

/** Of a film that was found again, nobody knows the cuts. */
const restoreRound = (round: Partial<DraftRound>): DraftRound =>
  ({ ...round, picks: round.picks ?? [] }) as DraftRound;

/** Earlier films kept the analysis of their one song by itself. */
const restoreAnalyses = (
  { songAnalyses, songAnalysis }: StoredFlow,
  [first]: Song[],
): Record<string, SongAnalysis> => {
  if (songAnalyses) return songAnalyses;
  return songAnalysis && first?.path ? { [first.path]: songAnalysis } : {};
};

/** Once, a round that was taken up again held the edits of all rounds before it. */
const restoreEdits = (stored: BoardEdits): BoardEdits => {
  // The board knows a member that is not there, but not one that is null.
  const members = Object.entries(stored).filter(([, value]) => value !== null);
  const edits: BoardEdits = Object.fromEntries(members);
  if (!edits.roundWorkspaces) return edits;
  const own = Object.entries(edits.roundWorkspaces).map(([path, workspace]) => [
    path,
    workspaceSnapshot(workspace),
  ]);
  return { ...edits, roundWorkspaces: Object.fromEntries(own) };
};

const restoreAnalysisState = (
  stored: StoredFlow,
  songs: Song[],
  analyses: Record<string, SongAnalysis>,
): FlowState['analysisState'] => {
  const isComplete =
    songs.length > 0 &&
    songs.every(({ path }) => isUsableAnalysis(analyses[path])) &&
    buildBeatMap(songs, analyses) !== null;
  if (isComplete) return 'done';
  const { analysisState } = stored;
  if (analysisState === 'error' || analysisState === 'cancelled') return analysisState;
  return songs.length > 0 && analysisState === 'done' ? 'error' : 'idle';
};

const restoreGenerateState = ({
  generateState,
  review,
  cloudJobId,
}: StoredFlow): FlowState['generateState'] => {
  if (generateState !== 'running') return generateState ?? 'idle';
  if (review) return 'done';
  return cloudJobId ? 'running' : 'idle';
};

const restoreSections = ({ sections, preflightContract, review }: StoredFlow): Section[] => {
  const contract = preflightContract ?? review?.song_contract;
  const colors = new Map(contract?.content_sections?.map(({ id, color }) => [id, color]));
  return normalizeSections(
    sections?.map((section) =>
      section.color ? section : { ...section, color: colors.get(section.id) },
    ),
  );
};

/** One without its parts is none: the music is looked at again. */
const restoreContract = ({
  preflightContract,
  review,
}: StoredFlow): FlowState['preflightContract'] => {
  const contract = preflightContract ?? review?.song_contract;
  return contract?.slots && contract.content_sections ? contract : null;
};

/** A scan that was being started when the page went away cannot be taken up again. */
const restoreDupScan = (stored: StoredFlow, files: FootageFile[]): DupScanSession => {
  const session = normalizeDupScan(stored.dupScan, files);
  if (session.status !== 'preparing') return session;
  return {
    ...session,
    status: 'failed',
    reason: 'interrupted',
    autoRetries: 2,
    completedAt: Date.now(),
  };
};

const restoreAudioScan = ({ audioScan }: StoredFlow): FlowState['audioScan'] => {
  if (!audioScan) return { status: 'idle', signature: '', error: '' };
  const { map, ...scan } = audioScan;
  return { ...scan, mapPath: map?._mapPath ?? scan.mapPath ?? '' };
};

/** Null: the film was made of the footage as it is. An empty note says nothing of such a film. */
const notedTags = (
  { boardAssignmentSnapshot: noted }: StoredFlow,
  review: Review | null,
  files: FootageFile[],
): Record<string, string> | null => {
  if (!noted || Object.keys(noted).length > 0) return noted ?? null;
  const sections = new Map(review?.sources?.map(({ file, section_id }) => [file, section_id]));
  const isSame = files.every(
    ({ name, tag }) =>
      sections.has(name) && normalizeSectionId(sections.get(name)) === normalizeSectionId(tag),
  );
  return isSame ? null : noted;
};

/** Earlier versions noted what a film was made of in many places, beside the setup of the next one. */
const restoreMade = (
  stored: StoredFlow,
  film: Pick<
    FlowState,
    'review' | 'songs' | 'sections' | 'files' | 'drafts' | 'boardEdits' | 'boardPlanInput'
  >,
): MadeOf | null => {
  if (stored.made) return { ...stored.made, songs: stored.made.songs.map(restoreSong) };
  const { submittedFiles } = stored;
  const { review, boardEdits } = film;
  if (!review && !submittedFiles) return null;
  const tags = notedTags(stored, review, film.files);
  const files = submittedFiles ?? film.files;
  const { roundSongs, roundSections } = boardEdits;
  const isOwnMusic = isPlannedMusic(film.boardPlanInput, film.songs);
  return {
    songs: roundSongs ?? (isOwnMusic ? film.songs : []),
    sections: roundSections ?? film.sections,
    files: tags ? files.map((file) => ({ ...file, tag: tags[fileKey(file)] || null })) : files,
    speech: speechOfBoard({ ...film, made: null }),
  };
};

/** What is read of earlier versions alone. */
const EARLIER = [
  ...['submittedFiles', 'boardAssignmentSnapshot', 'boardDocumentarySignature'],
  ...['askedDocumentarySignature', 'contractSongPath', 'isSetUpForNext'],
];

const withoutEarlier = (stored: StoredFlow): Partial<FlowState> =>
  Object.fromEntries(Object.entries(stored).filter(([name]) => !EARLIER.includes(name)));

/** Members that this version does not know stay in the film. */
export const restoreFilm = (
  stored: StoredFlow,
  rounds = restoreRoundParts(stored.drafts ?? []),
): FlowState => {
  const songs = (stored.songs ?? []).map(restoreSong);
  const files = stored.files ?? [];
  const sections = restoreSections(stored);
  const songAnalyses = restoreAnalyses(stored, songs);
  const review = stored.review && 'tovix_edit' in stored.review ? stored.review : null;
  const drafts = rounds.map(restoreRound);
  const cloudJobId = stored.cloudJobId ?? null;
  const boardEdits = restoreEdits(stored.boardEdits ?? NO_BOARD_EDITS);
  const boardPlanInput = stored.boardPlanInput ?? planInputSignature(songs, sections);
  // Of a film that the service alone had kept no round can be made: its songs are not here.
  const isMade = drafts.length > 0 || (review !== null && !songs[0]?.path);
  const film: FlowState = {
    ...withoutEarlier(stored),
    projectId: stored.projectId || newProjectId(),
    sharedMovieId: stored.sharedMovieId ?? null,
    sharedOfferedPaths: stored.sharedOfferedPaths ?? files.map(({ path }) => path),
    stepIndex: restoreStepIndex(stored),
    stepOrderVersion: STEP_ORDER_VERSION,
    weddingDate: stored.weddingDate ?? null,
    songs,
    crossfade: stored.crossfade ?? 2,
    songAnalyses,
    musicBed: stored.musicBed ?? null,
    files,
    fpsSkippedFiles: stored.fpsSkippedFiles ?? [],
    footageMode: stored.footageMode ?? 'auto',
    songAnalysis: buildBeatMap(songs, songAnalyses),
    analysisState: restoreAnalysisState(stored, songs, songAnalyses),
    dupScan: restoreDupScan(stored, files),
    audioScan: restoreAudioScan(stored),
    sections,
    preflightContract: restoreContract(stored),
    capacityWarningRevealed: stored.capacityWarningRevealed ?? false,
    capacityAllowance: stored.capacityAllowance ?? null,
    boardPlanInput,
    generateState: restoreGenerateState(stored),
    review,
    cloudJobId,
    drafts,
    initialRoundPreparedJobId: stored.initialRoundPreparedJobId ?? (isMade ? cloudJobId : null),
    boardEdits,
    made: restoreMade(stored, {
      ...{ review, songs, sections, files, drafts },
      boardEdits,
      boardPlanInput,
    }),
    completedEvidence: collectRoundEvidence(drafts, files, stored.completedEvidence ?? []),
  };
  return stored.isSetUpForNext ? asMade(film) : film;
};
