/*
 * Builds a `RunReport` from the live stores of the open film or full movie and gives it to a
 * `View` chosen by the caller. `WithRunReport` picks the product, a small component for each kind
 * subscribes to its stores, and `Line` turns the report into the header's status line through
 * `describeRun`. A change in those stores therefore redraws the line without anyone passing it on.
 */
import type { ComponentType } from 'react';
import { useStore } from 'zustand';
import { movieStatus } from '../../fullmovie/model/run-report.ts';
import type { Movie } from '../../fullmovie/movie.ts';
import type { Flow } from '../../veloran/flow/flow.ts';
import { footageCheckOf } from '../../veloran/scans/footage-check.ts';
import { useOpenFilm } from '../open-film.ts';
import { useProduct } from '../product.ts';
import { useOpenMovie } from '../shown-movie.ts';
import { describeRun, NO_ACTIVITY, type RunReport } from './describe-run.ts';
import { useRevisionActive } from './revision-activity.ts';
import { StatusLine } from './status-line.tsx';

/** What is being done for the film, wherever its editor is at work. */
export const useFilmReport = ({ film, making, footage, documentary }: Flow): RunReport => {
  const { what, uploadProgress, error } = useStore(making);
  // An error counts only while nothing is being made; otherwise the status is `processing`.
  const resting = error ? 'error' : 'idle';
  const reach = useStore(footage.state);
  const sound = useStore(documentary.sound.outlook);
  // Sound that is waiting but also `unproposed` does not count as waiting for the footage check.
  const heard = { ...sound, waiting: sound.waiting && !sound.unproposed };
  const isScanning = useStore(film, (state) => footageCheckOf(state, reach, heard) === 'running');
  // An upload hides the scan: at `uploadProgress` 40 the `scanStatus` is null even while the check
  // runs, so `describeRun` says uploading.
  return {
    status: what === null ? resting : 'processing',
    uploadProgress,
    scanStatus: isScanning && uploadProgress === null ? 'preparing' : null,
  };
};

interface ReportProps {
  report: RunReport;
}

/**
 * A component of its own, since the hooks in `useFilmReport` need a flow and must not be called
 * conditionally.
 */
const FilmReport = ({ flow, View }: { flow: Flow; View: ComponentType<ReportProps> }) => (
  <View report={useFilmReport(flow)} />
);

export const useMovieReport = ({ record, reports, uploadTotal }: Movie): RunReport => {
  const told = useStore(reports);
  const status = movieStatus(useStore(record), told);
  // With `uploadOnlyActivity`, `describeRun` gives the dash as its word unless the upload total is
  // a finite number.
  return { status, uploadProgress: uploadTotal(told), uploadOnlyActivity: true };
};

const MovieReport = ({ movie, View }: { movie: Movie; View: ComponentType<ReportProps> }) => (
  <View report={useMovieReport(movie)} />
);

/** Draws how the run of the product on screen is getting on. */
export const WithRunReport = ({ View }: { View: ComponentType<ReportProps> }) => {
  // All three stores are read before the first return, because hooks must run in the same order on
  // each render.
  const flow = useOpenFilm((state) => state.flow);
  const isMovie = useProduct(({ mode }) => mode === 'full-movie');
  const movie = useOpenMovie((state) => state.movie);
  if (isMovie && movie) return <MovieReport movie={movie} View={View} />;
  return flow ? <FilmReport flow={flow} View={View} /> : <View report={{ status: 'idle' }} />;
};

const Line = ({ report }: ReportProps) => {
  const { status, activity } = describeRun(report, useRevisionActive());
  // A full movie has an activity only while it uploads: the service's work is just its status.
  const isTold = status === 'processing' && activity.word !== NO_ACTIVITY;
  return <StatusLine status={status} activity={isTold ? activity : null} />;
};

/** In the header, where the screen needs the window's width. */
export const FilmStatus = () => <WithRunReport View={Line} />;
