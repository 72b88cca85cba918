/*
 * Draws the picker page: length, song, clip tiles and the button that starts a run. ReelPicker
 * makes one picker per mounting and hands it to the parts, which read slices of its stores and
 * change them through its actions. Each change of the reel goes out through onSnapshot, while
 * onGenerate gets an order only when the button, or the question about repeating clips, is
 * confirmed.
 */
import './reel-picker.css';
import { Clapperboard, Music, Plus } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { ReelSnapshot } from '../../../common/projects/reel-project.ts';
import { Choice } from '../../kit/choice.tsx';
import { ConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { Button, Spinner } from '../../kit/controls.tsx';
import { PageHead } from '../../kit/page-head.tsx';
import { ShowProjects, type WayToProjects } from '../../kit/show-projects.tsx';
import { useFileDrop } from '../../kit/use-file-drop.ts';
import { droppedPaths } from '../../media/dropped-files.ts';
import { TileGrid } from '../../media/tiles/tile-grid.tsx';
import { followTileKeys } from '../../media/tiles/tile-keys.ts';
import type { RunStatus } from '../../projects/runs/run-status.ts';
import { baseName } from '../../shared/base-name.ts';
import { clipsNeeded, REEL_LENGTHS, resolvePicks, songAdvice, tilesOf } from '../model/picks.ts';
import { createPicker, isShort, orderOf, type Picker, whatIsLacking } from './picker.ts';
import { ReelTile } from './reel-tile.tsx';
import type { ReelOrder } from './run-request.ts';

interface Props extends WayToProjects {
  /** Of the reel that is being cut, whichever it is. */
  status: RunStatus;
  /**
   * Read once, when the component mounts. To show another reel the parent has to mount it anew
   * with another key.
   */
  initial: ReelSnapshot | null;
  /**
   * Should keep its identity between renders, because a new function makes the effect unsubscribe
   * and subscribe again.
   */
  onSnapshot: (reel: ReelSnapshot) => void;
  /** Settles when the reel is made, or cannot be. */
  onGenerate: (order: ReelOrder) => Promise<void>;
}

const TILES = { least: 150, gap: 8, rowGap: 12, aspect: 9 / 16, caption: 20 };

const LENGTHS = REEL_LENGTHS.map((value) => ({ value, label: `${value}s` }));

/** Hands the files that are dropped onto an element to the picker. */
const useClipDrop = (picker: Picker) =>
  useFileDrop({ onDrop: (dropped) => picker.add(droppedPaths(dropped)) });

const EmptyArea = ({ picker }: { picker: Picker }) => {
  // The same element takes drops and clicks; it gives way to the tiles as soon as the reel has a
  // clip.
  const { isOver, zone } = useClipDrop(picker);
  return (
    <button
      type="button"
      className="reels-empty"
      data-over={isOver}
      onClick={() => void picker.chooseClips()}
      {...zone}
    >
      <Clapperboard aria-hidden="true" />
      Drop clips here — or click to add
    </button>
  );
};

const Tiles = ({ picker }: { picker: Picker }) => {
  // Clips and picks are read apart, so that picking a shot leaves the memoized tile list as it is.
  const clips = useStore(picker.state, (reel) => reel.clips);
  const picked = useStore(picker.state, (reel) => reel.picked);
  // One clip can give several tiles, so the grid counts tiles and not clips.
  const tiles = useMemo(() => clips.flatMap(tilesOf), [clips]);
  // Numbers the picks by their order: picked keys b, a give b the place 1 and a the place 2.
  // Looking up a tile is then one step instead of a search through the picks.
  const places = useMemo(() => new Map(picked.map((key, index) => [key, index + 1])), [picked]);
  const { isOver, zone } = useClipDrop(picker);
  // Handed to the key handling below as a function, so the element is looked up when it is needed
  // and not while it is still null.
  const grid = useRef<HTMLDivElement>(null);
  useEffect(
    () =>
      followTileKeys(
        () => grid.current,
        () => undefined,
      ),
    [],
  );
  return (
    <div className="reels-tiles" data-poster-scroll-root="" data-over={isOver} {...zone}>
      <TileGrid ref={grid} shape={TILES} count={tiles.length} tabIndex={-1}>
        {(from, to) =>
          tiles.slice(from, to).map((tile) => {
            // A tile that only opens or closes a clip may have no key. It then finds no place
            // among the picks and gets 0, which means not picked.
            const { key = '', clip } = tile;
            const place = places.get(key) ?? 0;
            // The tile that opens a clip is the one that closes it, and keeps the focus.
            return <ReelTile key={`${clip.id} ${key}`} {...{ tile, place, picker }} />;
          })
        }
      </TileGrid>
    </div>
  );
};

const SongControls = ({ picker }: { picker: Picker }) => {
  const songPath = useStore(picker.state, (reel) => reel.songPath);
  const songStart = useStore(picker.state, (reel) => reel.songStart);
  // The raw text while the field is being edited, null otherwise. Without it a cleared field would
  // jump to 0 at once, since the store turns an empty value into 0; here it stays empty until
  // blur, and then shows the stored 0.
  const [typed, setTyped] = useState<string | null>(null);
  const name = songPath && baseName(songPath);
  return (
    <>
      <Button
        className={name ? 'reels-song' : ''}
        title={name ?? undefined}
        onClick={() => void picker.chooseSong()}
      >
        <Music aria-hidden="true" />
        <span>{name ?? 'Choose song'}</span>
      </Button>
      {name && (
        <label className="reels-from">
          from
          <input
            className="ui-input"
            type="number"
            min={0}
            step={1}
            value={typed ?? songStart}
            onChange={({ target }) => {
              // The text is kept as typed while the store gets the number, so the reel is right
              // even if the field never loses focus.
              setTyped(target.value);
              picker.setSongStart(target.valueAsNumber);
            }}
            onBlur={() => setTyped(null)}
          />
          s
        </label>
      )}
    </>
  );
};

/**
 * Starts a run at once when there are enough picks, with reuse off. With too few for the length it
 * asks first, and only a confirmed dialog sends an order that lets clips repeat.
 */
const GenerateButton = ({ picker, status, onGenerate }: Props & { picker: Picker }) => {
  const reel = useStore(picker.state);
  const [isAsked, ask] = useState(false);
  /** Its files are looked for. */
  const [isStarting, setStarting] = useState(false);
  // A run in progress outranks whatever the picks lack, even if it belongs to another reel. Null
  // enables the button; a text disables it and becomes its title.
  const lacking = status === 'idle' ? whatIsLacking(reel) : 'Another reel is being made';
  const generate = async (allowReuse: boolean) => {
    // Reads the store at the moment of the click instead of the rendered reel, so the order holds
    // the latest picks.
    const order = orderOf(picker.state.getState(), allowReuse);
    // Comes before the check, so the dialog closes even when no order can be made.
    ask(false);
    if (!order) return;
    // Covers the time in which the files are looked for and the run's status is not yet
    // processing; without it a second click could start the search again.
    setStarting(true);
    await onGenerate(order);
    // Reached also when the run gave up early, for example because files are missing: the picks
    // are still on screen and the button has to work again.
    setStarting(false);
  };
  return (
    <>
      <Button
        kind="primary"
        disabled={lacking !== null || isStarting}
        title={lacking ?? undefined}
        onClick={() => (isShort(reel) ? ask(true) : void generate(false))}
      >
        {isStarting && <Spinner label="Looking for the files" />}
        Generate Reel
      </Button>
      <ConfirmDialog
        open={isAsked}
        title={`You picked ${resolvePicks(reel).length} clips — a ${reel.length}s reel needs about ${clipsNeeded(reel.length)}.`}
        message={
          <>
            OK = repeat some clips to fill {reel.length}s
            <br />
            Cancel = go back and add more clips
          </>
        }
        confirmLabel="OK"
        onConfirm={() => void generate(true)}
        onCancel={() => ask(false)}
      />
    </>
  );
};

/** The song may end before the reel would. */
const SongEnd = ({ picker }: { picker: Picker }) => {
  // The song's length is null until it has been measured, and stays so if it cannot be read.
  const reel = useStore(picker.state);
  const seconds = useStore(picker.song, (song) => song.seconds);
  const advice = songAdvice(reel, seconds);
  return (
    advice && (
      <p className="reels-note" role="status">
        {advice}
      </p>
    )
  );
};

/** Picks the shots of a reel in their order, its song and its length. */
export const ReelPicker = (props: Props) => {
  const { initial, onSnapshot, onShowProjects } = props;
  // The initializer runs only on the first render, so later values of initial, which come back
  // from onSnapshot itself, do not reset the picks. The subscription below tells of changes only,
  // not of the state it starts with.
  const [picker] = useState(() => createPicker(initial));
  // What its files tell later is no change of the reel that is open then.
  useEffect(() => picker.state.subscribe(onSnapshot), [picker, onSnapshot]);
  // These three selectors give plain values, so a change that leaves them alone, such as the
  // song's start, does not render the whole page again.
  const length = useStore(picker.state, (reel) => reel.length);
  const count = useStore(picker.state, (reel) => reel.picked.length);
  const isEmpty = useStore(picker.state, (reel) => reel.clips.length === 0);
  return (
    <section className="reels-pick">
      <PageHead
        title="Reels"
        line="Pick your shots in the order you want them. Tovix cuts them to the beat, vertical and ready for social."
      >
        <ShowProjects onShowProjects={onShowProjects} />
      </PageHead>
      <div className="reels-controls">
        <Choice label="Length" options={LENGTHS} chosen={length} onChoose={picker.setLength} />
        <p>
          Pick about {clipsNeeded(length)} clips ({count} picked)
        </p>
        <div>
          <Button onClick={() => void picker.chooseClips()}>
            <Plus aria-hidden="true" />
            Add clips
          </Button>
          <SongControls picker={picker} />
          <GenerateButton {...props} picker={picker} />
        </div>
        <SongEnd picker={picker} />
      </div>
      {isEmpty ? <EmptyArea picker={picker} /> : <Tiles picker={picker} />}
    </section>
  );
};
