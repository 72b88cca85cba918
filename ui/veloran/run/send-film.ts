/*
 * Gathers what a film is made from, sends it to the service and notes in the film what was sent.
 * sendFilm builds the music bed first, then waits for the footage and sound scans, and only then
 * reads the film's state, so that their results are in it. That one reading feeds the whole
 * upload, while the store stays open to changes by the user. At the end the two are brought
 * together: made keeps the songs, sections and files as they were sent, with the new places of
 * clips that moved meanwhile.
 */
import type { FootageFile } from '../../../common/films/footage.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Song } from '../../../common/films/songs.ts';
import { followFiles } from '../../film/model/moved-files.ts';
import { sectionDisplayLabel } from '../../film/model/sections.ts';
import type { FilmPlace } from '../../film/place.ts';
import type { FilmStore } from '../../film/saving.ts';
import { uploadClips } from '../../film/upload-clips.ts';
import { foundSince, noteMoved } from '../../projects/library/moved-footage.ts';
import { weddingDateText } from '../../projects/library/wedding-date.ts';
import { uploadAndQueueVeloran } from '../../projects/uploads/highlights-upload.ts';
import { throwIfAborted } from '../../projects/uploads/upload-errors.ts';
import type { UploadProgress } from '../../projects/uploads/upload-progress.ts';
import { mapSame, withChanges } from '../../shared/keep-identity.ts';
import type { FilmDocumentary } from '../documentary/film-documentary.ts';
import type { Preferences } from '../flow/preferences.ts';
import type { Music } from '../music/music.ts';
import type { FootageScan, SoundScan } from '../scans/scans.ts';
import type { FrameRateGate } from '../tag/frame-rates.ts';
import { waitForFootageScan, waitForSoundMap } from './wait-for-scans.ts';

/** All that a film's making begins with. */
export interface SentParts {
  film: FilmStore;
  chapter: FilmPlace['chapter'];
  /** What the user called the film's project; null while it is called by its day. */
  chosenName: () => Promise<string | null>;
  preferences: Preferences;
  music: Pick<Music, 'buildBed'>;
  footageScan: FootageScan;
  soundScan: SoundScan;
  documentary: Pick<FilmDocumentary, 'prepare' | 'asked'>;
  frameRates: FrameRateGate;
}

interface Sending {
  signal: AbortSignal;
  onStage: (stage: string) => void;
  onJobCreated: (jobId: string) => void;
  onProgress: (progress: UploadProgress) => void;
}

/** What another computer, which has no song of the film, tells its editor to look for. */
const songsName = (songs: Song[]): string =>
  `${songs.map(({ name }) => name.replace(/\.wav$/, '')).join(' + ')}.wav`;

/** The files with their names in the cloud job. */
const withCloudNames = (
  files: FootageFile[],
  sources: Pick<FootageFile, 'path' | 'cloudName'>[],
): FootageFile[] => {
  // A file that has no name among the sources keeps the one it had, so a clip that joined the film
  // later loses nothing.
  const names = new Map(sources.map(({ path, cloudName }) => [path, cloudName]));
  return mapSame(files, (file) =>
    withChanges(file, { cloudName: names.get(file.path) ?? file.cloudName }),
  );
};

/** Brings a film to the service once its scans are done. */
export const sendFilm = async (
  parts: SentParts,
  { signal, onStage, onJobCreated, onProgress }: Sending,
): Promise<void> => {
  const { film, chapter, chosenName, preferences, music, footageScan, soundScan, frameRates } =
    parts;
  const song = await music.buildBed();
  // Fails before any scan is asked for, as no film can be sent without a bed.
  if (!song?.path) throw new Error('Music is still being prepared');
  onStage('AI is analyzing your footage');
  // Not awaited, so that it runs beside the footage scan; its result is waited for below.
  void soundScan.ensureSoundScan();
  await footageScan.ensureDupScan();
  await waitForFootageScan(film, footageScan, signal);
  const audioMap = await waitForSoundMap(film, soundScan, signal);
  onStage('Uploading');
  const script = await parts.documentary.prepare();
  const speech = parts.documentary.asked();
  const name = await chosenName();
  // Read after the last await before the upload. An earlier reading could miss scan results or
  // changes made during the waits.
  const current = film.getState();
  const movie = chapter();
  // Names the film when no name was chosen, followed by the chapter's name if there is a chapter.
  const day = weddingDateText(current.weddingDate);
  // A clip without an entry is sent with a source_fps of 0 and as not slowed in camera.
  const { fpsByPath, inCameraSlowByPath } = frameRates.state.getState();
  const clips = uploadClips(current);
  let sent = current.files;
  const jobId = await uploadAndQueueVeloran({
    preferences: preferences.read(),
    audioMap,
    documentary: script !== null,
    initialScan: current.dupScan,
    completedEvidence: current.completedEvidence,
    capacityAllowance: current.capacityAllowance,
    sourceMediaByPath: Object.fromEntries(
      clips.map(({ path }) => [
        path,
        {
          source_fps: fpsByPath[path] ?? 0,
          in_camera_slow: inCameraSlowByPath[path] === true,
        },
      ]),
    ),
    name: name ?? (movie ? `${day} · ${movie.name}` : day),
    clips,
    song: { ...song, name: songsName(current.songs) },
    songAnalysis: current.songAnalysis,
    approvedSongContract: current.preflightContract,
    sections: current.sections.map((section) => ({
      ...section,
      id: normalizeSectionId(section.id),
      label: sectionDisplayLabel(section),
    })),
    clientProjectId: current.projectId,
    weddingDate: current.weddingDate,
    fullMovieChapter: movie,
    signal,
    // The names go to both lists: to what was sent, for made, and to the film's files as they are
    // at that moment, so that changes since the upload began are kept.
    onSourcesResolved: (sources) => {
      sent = withCloudNames(sent, sources);
      film.setState(({ files }) => ({ files: withCloudNames(files, sources) }));
    },
    onJobCreated,
    onProgress,
  });
  // An upload that was given up may still be answered; it must not replace made or be noted as
  // submitted.
  throwIfAborted(signal);
  preferences.noteSubmitted(jobId);
  // What was changed while it went up is for the next film, but for where its clips were found meanwhile.
  const { songs, sections } = current;
  // Compares the files as sent with those in the film now. If /a.mp4 has become /archive/a.mp4
  // meanwhile, made gets the new path and keeps the old one among its earlierPaths.
  const moved = foundSince(sent, film.getState().files);
  const submittedAt = Date.now();
  const files = sent.map((file) => ({ ...file, submittedAt }));
  const made = followFiles(moved)({ songs, sections, speech, files });
  film.setState({ made: { ...made, files: noteMoved(made.files, moved) } });
};
