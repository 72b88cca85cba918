/*
 * Gathers what the sections editor needs from the film's store, the music and the cut map, and
 * hands it over as props. Nothing is kept here: changed sections go to the cut map, a retry to the
 * music and Continue to the steps, and the results come back through the subscriptions.
 */
import { useStore } from 'zustand';
import { currentBed } from '../../film/music-bed.ts';
import { useFilm, useFlow } from '../flow/context.ts';
import { drawnSongOf } from '../music/song-picture.ts';
import { SectionsEditor } from './editor/sections-editor.tsx';

/** The step between the footage and its tags: the film's story on its music. */
export const SectionsPage = ({ visible }: { visible: boolean }) => {
  const { music, cutMap, steps } = useFlow();
  // If there is a bed, it is passed as the editor's one song in place of the film's songs.
  const bed = useFilm(currentBed);
  const songs = useFilm((film) => film.songs);
  const sections = useFilm((film) => film.sections);
  // A film that was made of them stays as it is.
  const areProposed = useFilm((film) => film.sectionsProposed === true && !film.review);
  const analysis = useFilm((film) => film.songAnalysis);
  const analysisState = useFilm((film) => film.analysisState);
  const contract = useFilm((film) => film.preflightContract);
  // The error is kept in the music's own store, while the state of the analysis is the film's.
  const analysisError = useStore(music.state, (state) => state.analysisError);
  const { status, error } = useStore(cutMap.state);
  return (
    <SectionsEditor
      visible={visible}
      songs={bed ? [bed] : songs}
      waveformSong={useFilm(drawnSongOf)}
      analysis={analysis}
      analysisState={analysisState}
      analysisError={analysisError}
      sections={sections}
      areProposed={areProposed}
      onSectionsChange={cutMap.changeSections}
      fixedCutSlots={contract?.slots ?? null}
      keepBoundaryPosition={contract?.preserve_requested_boundaries}
      contractState={status}
      contractError={error}
      onRetryAnalysis={() => void music.analyse()}
      onContinue={() => steps.next('sections')}
    />
  );
};
