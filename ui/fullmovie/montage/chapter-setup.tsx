/*
 * Lays out the song, sections and footage of a montage chapter on one page. Values are read from
 * the flow's stores, which come through context, and changes go back through the chapter's film
 * and song. The sections appear only once there is a song. What still holds the chapter up is
 * worked out here as one line of text and handed to the footage part, together with a way to try
 * again and one to get to the song.
 */
import { type ReactNode, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { Spinner } from '../../kit/controls.tsx';
import { useFilm, useFlow } from '../../veloran/flow/context.ts';
import { isMusicReady } from '../../veloran/music/music.ts';
import { SectionsEditor } from '../../veloran/sections/editor/sections-editor.tsx';
import { TagPage } from '../../veloran/tag/tag-page.tsx';
import { useRecord } from '../context.ts';
import type { ChapterFilm } from './chapter-film.ts';
import { createChapterSong } from './chapter-song.ts';
import { SongZone } from './song-zone.tsx';

/**
 * One array for all renders, so that a missing library does not look like a new list each time.
 */
const NO_SECTIONS: never[] = [];
/** "Generate full movie" starts the chapter: the page has no button for it. */
const startedByMovie = () => {};

const Label = ({ children, busy }: { children: string; busy?: ReactNode }) => (
  <h3 className="hm-intro-label">
    {children}
    {busy && <small role="status">{busy}</small>}
  </h3>
);

const Working = ({ children }: { children: ReactNode }) => (
  <>
    <Spinner /> {children}
  </>
);

/** The footage of a long day takes minutes. */
const FootageCheck = () => {
  // A share of 0.426 is shown as 43%; at 0 no number stands there.
  const share = useStore(useFlow().footageScan.progress, (progress) => progress.share);
  return (
    <Working>
      Analyzing your footage
      {/* Whoever listens hears once that it began. */}
      {share > 0 && <span aria-hidden="true">{Math.round(100 * share)}%</span>}
    </Working>
  );
};

interface Props {
  film: ChapterFilm;
  visible: boolean;
}

/** The chapter's song with its sections over it. */
const SongAndSections = ({ film, visible }: Props) => {
  const { cutMap } = useFlow();
  // Made once and kept, because its store holds the reading state and the error, which a new one
  // on each render would lose. It stays with the film of the first render, so another film needs a
  // new mount.
  const [song] = useState(() => createChapterSong(film));
  const songs = useFilm((state) => state.songs);
  const sections = useFilm((state) => state.sections);
  const analysis = useFilm((state) => state.songAnalysis);
  const analysisState = useFilm((state) => state.analysisState);
  const isReady = useFilm(isMusicReady);
  const contract = useFilm((state) => state.preflightContract);
  const library = useRecord((record) => record.library.sections);
  const { status, error } = useStore(cutMap.state);
  // Asks for a song too, so that a state without one is not told as an analysis of it.
  const isHearing = songs.length > 0 && analysisState === 'running';
  // An analysis may be done and the music still not ready: the label then asks for another song.
  const hasNoBeat = songs.length > 0 && analysisState === 'done' && !isReady;
  // While the song is analysed, inert keeps pointer and keyboard out of the whole block, and the
  // editor is disabled as well.
  return (
    <>
      <Label
        busy={
          (isHearing && <Working>Analyzing your song</Working>) ||
          (hasNoBeat && 'No clear beat in this song. Try another one.')
        }
      >
        Songs
      </Label>
      <SongZone song={song} />
      {songs.length > 0 && (
        <>
          <Label>Sections</Label>
          <div className="hm-intro-sections" inert={isHearing}>
            <SectionsEditor
              embedded
              keepBoundaryPosition
              visible={visible}
              disabled={isHearing}
              songs={songs}
              sections={sections}
              analysis={analysis}
              analysisState={analysisState}
              fixedCutSlots={contract?.slots ?? null}
              contractState={status}
              contractError={error}
              projectSections={library ?? NO_SECTIONS}
              onSectionsChange={film.changeSections}
              onSongTrim={song.trim}
              onSongFades={song.fade}
              onRelinkSong={() => void song.relink()}
            />
          </div>
        </>
      )}
    </>
  );
};

/** What the chapter waits for, in the order in which the user can do it. */
const usePreparationStatus = (): string => {
  // All stores are read before the first return, as React needs the same hooks in the same order
  // on each render.
  const { footage, cutMap } = useFlow();
  const reach = useStore(footage.state, (state) => state.reach);
  const cuts = useStore(cutMap.state, (state) => state.status);
  const analysisState = useFilm((state) => state.analysisState);
  const hasSong = useFilm(({ songs }) => songs.length > 0);
  const hasFootage = useFilm(({ files }) => files.length > 0);
  // The first line that applies wins: with neither song nor footage the user reads "Choose a
  // song." and, once that is settled, "Add your footage." An empty text means that nothing is left
  // to do.
  if (reach === 'offline') return 'Connect the drive with the original files.';
  if (analysisState === 'error') return 'Song analysis failed.';
  if (cuts === 'error') return 'Unable to prepare song timing.';
  if (!hasSong) return 'Choose a song.';
  // Asked after the missing song, since its advice makes sense only when there was a song to
  // cancel.
  if (analysisState === 'cancelled') return 'Song analysis cancelled. Choose a song to continue.';
  return hasFootage ? '' : 'Add your footage.';
};

/** Everything that a montage chapter is made of, on one page. */
export const ChapterSetup = ({ film, visible }: Props) => {
  const { music, cutMap } = useFlow();
  const page = useRef<HTMLDivElement>(null);
  const [isScanning, setScanning] = useState(false);
  const status = usePreparationStatus();
  const cuts = useStore(cutMap.state, (state) => state.status);
  // The footage part goes by the contract itself to call the preparation ready, not by an empty
  // status text.
  const hasContract = useFilm(({ preflightContract }) => preflightContract !== null);
  // Either step can fail without the other, and both lead to the same retry.
  const hasFailed = useFilm(({ analysisState }) => analysisState === 'error') || cuts === 'error';
  const library = useRecord((record) => record.library.sections);
  // Starts both steps again without asking which one failed; neither is awaited here.
  const retry = (): void => {
    void music.analyse();
    void cutMap.ensureContract();
  };
  const showSong = (): void => {
    // Looked for within this page only, so that the song of another page is not scrolled to. If
    // there is none, the press does nothing.
    const zone = page.current?.querySelector('.hm-intro-song');
    zone?.scrollIntoView({ behavior: 'smooth', block: 'center' });
    // Focusing would scroll at once and cut the smooth scroll short, so preventScroll leaves the
    // movement to the line above.
    zone?.querySelector('button')?.focus({ preventScroll: true });
  };
  return (
    <div ref={page} className="hm-intro">
      <SongAndSections film={film} visible={visible} />
      <Label busy={isScanning && <FootageCheck />}>Footage</Label>
      <TagPage
        embedded
        allowSectionAdd
        removeSectionFiles
        embeddedGenerateLabel={film.preset.generateLabel}
        projectSections={library ?? NO_SECTIONS}
        onSectionsChange={film.changeSections}
        preparationReady={hasContract}
        preparationBusy={cuts === 'building'}
        preparationStatus={status}
        preparationFailed={hasFailed}
        onRetryPreparation={retry}
        onSwitchSong={showSong}
        onBusyChange={setScanning}
        onApi={startedByMovie}
      />
    </div>
  );
};
