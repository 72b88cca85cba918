import type { ComponentType } from 'react';
import { useStore } from 'zustand';
import type { Flow } from '../../veloran/flow/flow.ts';
import { footageCheckOf } from '../../veloran/scans/footage-check.ts';
import { useOpenFilm } from '../open-film.ts';
import { useProduct } from '../product.ts';
import { describeRun, type RunReport } from './describe-run.ts';
import { useRevisionActive } from './revision-activity.ts';
import { StatusLine } from './status-line.tsx';

/** What is being done for the film, wherever its editor is at work. */
const useFilmReport = ({ film, making, footage, soundScan }: Flow): RunReport => {
  const { what, uploadProgress } = useStore(making);
  const reach = useStore(footage.state);
  const isScanning = useStore(
    film,
    (state) => footageCheckOf(state, reach, soundScan.isInUse()) === 'running',
  );
  return {
    status: what === null ? 'idle' : 'processing',
    uploadProgress,
    scanStatus: isScanning && uploadProgress === null ? 'preparing' : null,
  };
};

interface ReportProps {
  report: RunReport;
}

const FilmReport = ({ flow, View }: { flow: Flow; View: ComponentType<ReportProps> }) => (
  <View report={useFilmReport(flow)} />
);

/** Draws how the run of the product on screen is getting on. */
export const WithRunReport = ({ View }: { View: ComponentType<ReportProps> }) => {
  const flow = useOpenFilm((state) => state.flow);
  const isMovie = useProduct(({ mode }) => mode === 'full-movie');
  if (isMovie) return <View report={{ status: 'idle', uploadOnlyActivity: true }} />;
  return flow ? <FilmReport flow={flow} View={View} /> : <View report={{ status: 'idle' }} />;
};

const Line = ({ report }: ReportProps) => {
  const { status, activity } = describeRun(report, useRevisionActive());
  return <StatusLine status={status} activity={status === 'processing' ? activity : null} />;
};

/** In the header, where the screen needs the window's width. */
export const FilmStatus = () => <WithRunReport View={Line} />;
