import { useStore } from 'zustand';
import { Button } from '../kit/controls.tsx';
import { openAll, showOverview } from './canvas/arrange.ts';
import { refusalOf } from './rounds/build.ts';
import { useBoard, useBoardView, useShownFilm } from './use-board.ts';

const READY = 'Build the film from the board and selected replacements';

const Zoom = () => {
  const zoom = useStore(useBoard().camera.state, (camera) => Math.round(camera.zoom * 100));
  return <span>{zoom}%</span>;
};

const ViewTools = () => {
  const { arrange, camera } = useBoard();
  const clusters = useShownFilm((film) => film.clusters);
  const entries = useShownFilm((film) => film.entries);
  const isAllOpen = useBoardView((view) =>
    clusters.every(({ id }) => !view.collapsed.includes(id)),
  );
  const fit = () => {
    arrange(showOverview(clusters.map(({ id }) => id)));
    camera.fit();
  };
  const openEvery = () => {
    arrange(
      openAll(
        clusters.map(({ id }) => ({
          id,
          count: entries.filter(({ sectionId }) => sectionId === id).length,
        })),
      ),
    );
    camera.fit();
  };
  return (
    <div className="ui-segments vel-viewtools">
      <Zoom />
      <button type="button" className="caps" title="Show the complete board overview" onClick={fit}>
        FIT
      </button>
      <button
        type="button"
        className="caps"
        title="Open all sections"
        aria-pressed={isAllOpen}
        onClick={openEvery}
      >
        ALL
      </button>
    </div>
  );
};

const GenerateButton = () => {
  const { build } = useBoard();
  const status = useStore(build.state, (state) => state.status);
  const refusal = useShownFilm(refusalOf);
  const isEmpty = useShownFilm(({ entries }) => entries.length === 0);
  return (
    <Button
      kind="primary"
      size="small"
      className="caps vel-generatebtn"
      title={refusal ?? READY}
      disabled={status !== null || isEmpty || refusal !== null}
      onClick={() => void build.generate()}
    >
      {status ?? (refusal ? 'ADJUST SHOTS' : 'GENERATE')}
    </Button>
  );
};

export const BoardTools = () => {
  const count = useShownFilm(({ entries }) => entries.length);
  return (
    <div className="vel-boardtools">
      <span className="caps vel-cutcount">
        <b className="tabular">{count}</b> · FINAL CUTS
      </span>
      <ViewTools />
      <GenerateButton />
    </div>
  );
};
