/*
 * Draws the row of tools over the board: the number of cuts, the zoom, the view buttons, the hints
 * and the button that builds the film. Everything is read from the board's stores through
 * selectors, so each part follows its own values. Clicks go back to the board as a new
 * arrangement, a camera move, a reset or a build.
 */
import { useStore } from 'zustand';
import { Button } from '../kit/controls.tsx';
import { line } from '../service/request-while-heard.ts';
import { isSectionOpen, openAll, showOverview } from './canvas/arrange.ts';
import { useBoard, useBoardView, useFilm, useShownFilm } from './context.ts';
import { isChanged } from './edits/reset-board.ts';
import { Hints } from './hints.tsx';
import { refusalOf } from './rounds/build-error.ts';
import { clusterIds, clusterSizes } from './shown-film.ts';

const READY = 'Build the film from the board and selected replacements';

const Zoom = () => {
  // Rounding inside the selector spares a render until the whole percentage changes: 0.501 and
  // 0.504 both give 50.
  const zoom = useStore(useBoard().camera.state, (camera) => Math.round(camera.zoom * 100));
  return <span>{zoom}%</span>;
};

const ViewTools = () => {
  const { arrange, camera, rounds } = useBoard();
  const shownRound = useBoardView(({ dockRound }) => dockRound);
  // The film is compared with the draft of the round on show; if none has that path, it is
  // compared with undefined.
  const canReset = useFilm((film) =>
    isChanged(
      film,
      film.drafts.find(({ moviePath }) => moviePath === shownRound),
    ),
  );
  const film = useShownFilm((shown) => shown);
  const ids = clusterIds(film);
  // With no sections this is true as well, since every holds for an empty list.
  const isAllOpen = useBoardView((view) => ids.every((id) => isSectionOpen(view, id)));
  const fit = () => {
    // The sections are arranged first, so that the camera is fitted to the new layout and not the
    // old one.
    arrange(showOverview(ids));
    camera.fit();
  };
  const openEvery = () => {
    arrange(openAll(clusterSizes(film)));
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
      <button
        type="button"
        className="caps"
        title="Restore the selected round"
        disabled={!canReset}
        onClick={rounds.reset}
      >
        RESET
      </button>
    </div>
  );
};

const FITTING = 'Fitting the film to its music…';
/** Music that is still to be heard waits for minutes. */
const WAITING = 'Waiting for a connection…';

const GenerateButton = () => {
  const { build } = useBoard();
  const fitting = useStore(line, ({ isSilent }) => (isSilent ? WAITING : FITTING));
  // Null means that nothing is being built. Any other status replaces the label and makes a click
  // do nothing, which the handler must check itself because aria-disabled does not stop clicks.
  const status = useStore(build.state, (state) => (state.isFitting ? fitting : state.status));
  // A refusal disables the idle button, and its text becomes the tooltip.
  const refusal = useShownFilm(refusalOf);
  const isEmpty = useShownFilm(({ entries }) => entries.length === 0);
  return (
    <Button
      kind="primary"
      size="small"
      className="caps vel-generatebtn"
      title={refusal ?? READY}
      aria-busy={status !== null}
      // A disabled one would lose the focus to the page as soon as it is pressed.
      aria-disabled={status !== null}
      disabled={status === null && (isEmpty || refusal !== null)}
      onClick={() => status === null && void build.generate()}
    >
      {status ?? (refusal ? 'ADJUST SHOTS' : 'GENERATE')}
    </Button>
  );
};

export const BoardTools = ({ onAdjustSections }: { onAdjustSections: () => void }) => {
  const count = useShownFilm(({ entries }) => entries.length);
  return (
    <div className="vel-boardtools">
      <span className="caps vel-cutcount">
        <b className="tabular">{count}</b> · FINAL CUTS
      </span>
      <ViewTools />
      <Hints onAdjustSections={onAdjustSections} />
      <GenerateButton />
    </div>
  );
};
