/*
 * Shows the slots of a finished reel, the reserves that could replace each shot, and the reel's
 * video. ReelBoard makes one store from its manifest and hands it to the parts, which read it with
 * useStore and change it through step, select and replace. The header buttons and the undo and
 * redo keys both end in board.step. The video is shared with the timeline by a ref, so that
 * choosing a slot also moves the film to the start of that slot.
 */
import './reel-board.css';
import { Redo2, Undo2 } from 'lucide-react';
import { type RefObject, useEffect, useMemo, useRef } from 'react';
import { useStore } from 'zustand';
import type { ReelSlot } from '../../../common/bridge/pipeline.ts';
import { Button } from '../../kit/controls.tsx';
import { baseName } from '../../shared/base-name.ts';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { listenToKeys } from '../../shared/keyboard.ts';
import { undoRedoShortcut } from '../../shared/undo-redo-shortcut.ts';
import type { ReelManifest } from '../model/manifest.ts';
import { ReelPoster } from '../reel-poster.tsx';
import { createReelBoard, currentSlot, type ReelBoardStore } from './board.ts';
import { posterOf, ReelCandidatePoster } from './candidate-poster.tsx';

interface BoardProps {
  board: ReelBoardStore;
}

const STEPS = [
  { way: 'undo', label: 'Undo', Icon: Undo2 },
  { way: 'redo', label: 'Redo', Icon: Redo2 },
] as const;

const Header = ({ board }: BoardProps) => {
  // Each button goes by its own count: undo is off while done is 0, redo while undone is 0.
  const { manifest, done, undone } = useStore(board.state);
  return (
    <header>
      <h2>Reel board</h2>
      <p>{manifest.slots.length} cuts</p>
      {STEPS.map(({ way, label, Icon }) => (
        <Button
          key={way}
          size="small"
          aria-label={`${label} reel edit`}
          disabled={(way === 'undo' ? done : undone) === 0}
          onClick={() => board.step(way)}
        >
          <Icon aria-hidden="true" />
          {label}
        </Button>
      ))}
    </header>
  );
};

/** Where the shot comes from. */
const Facts = ({ slot: { primary = {} } }: { slot: ReelSlot }) => {
  // A slot without a primary still gets its three rows, with a dash for source and length and a
  // start of 0.
  const { source_path, start = 0, duration } = primary;
  // Cut off rather than rounded, since a rounded tenth could become 10: a start of 12.97 gives 9.
  const tenth = Math.floor((start % 1) * 10);
  const facts = [
    ['Source', source_path && baseName(source_path)],
    ['From', `${formatMinutesSeconds(start)}.${tenth}`],
    ['Length', duration && `${duration.toFixed(1)}s`],
  ];
  return (
    <dl>
      {facts.map(([name, fact]) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>{fact || '—'}</dd>
        </div>
      ))}
    </dl>
  );
};

const Choices = ({ board }: BoardProps) => {
  // There may be no current slot. The primary's poster is then drawn without a candidate, and the
  // reserves and facts are left out.
  const slot = useStore(board.state, currentSlot);
  return (
    <div className="reel-choices">
      <div>
        <h3>Slot {slot?.slot_id} · Primary</h3>
        <ReelCandidatePoster candidate={slot?.primary} />
      </div>
      <div>
        <h3>Reserves · click to replace</h3>
        <div className="reel-reserves">
          {slot?.reserves.map((reserve, index) => (
            <button
              // biome-ignore lint/suspicious/noArrayIndexKey: the place keeps the focus when its shot changes
              key={index}
              type="button"
              title={reserve.candidate_id}
              aria-label={`Replace slot ${slot.slot_id} with ${reserve.candidate_id}`}
              onClick={() => board.replace(slot, reserve.candidate_id ?? '')}
            >
              <ReelCandidatePoster candidate={reserve} compact />
            </button>
          ))}
        </div>
        {slot && <Facts slot={slot} />}
      </div>
    </div>
  );
};

/**
 * Takes a start that came as text, such as "12.5", and turns one that is negative or no number
 * into 0. A NaN would spread through the lengths and make setting currentTime throw.
 */
const startOf = ({ start_seconds = 0 }: ReelSlot): number =>
  Math.max(0, Number(start_seconds) || 0);

/** Seconds of each slot; the last one is as long as its shot. */
const lengthsOf = (slots: ReelSlot[]): number[] =>
  slots.map((slot, index) => {
    const next = slots[index + 1];
    // Relies on the slots being in order of their starts. Starts of 0, 1.5 and 4 with a last shot
    // of 2 seconds give 1.5, 2.5 and 2; a last shot of unknown length counts as 1.
    return next ? startOf(next) - startOf(slot) : (slot.primary?.duration ?? 1);
  });

/** The whole reel, every cut as long as it lasts. */
const Strip = ({ slots, current }: { slots: ReelSlot[]; current: ReelSlot | undefined }) => {
  // The lengths become shares of the strip's width, with 0.1 as the least, so that a cut without
  // length keeps a sliver.
  const lengths = lengthsOf(slots);
  // The four marks divide this sum into thirds: an end of 30 puts them at 0, 10, 20 and 30
  // seconds.
  const end = lengths.reduce((sum, seconds) => sum + seconds, 0);
  return (
    <div className="reel-strip" aria-hidden="true">
      {slots.map((slot, index) => (
        <i
          key={slot.slot_id}
          data-current={slot === current}
          style={{ flexGrow: Math.max(0.1, lengths[index] ?? 0) }}
        >
          <ReelPoster {...posterOf(slot.primary)} />
        </i>
      ))}
      <p>
        {[0, 1, 2, 3].map((third) => (
          <span key={third}>{formatMinutesSeconds(Math.round((end * third) / 3))}</span>
        ))}
      </p>
    </div>
  );
};

const Timeline = ({
  board,
  monitor,
}: BoardProps & { monitor: RefObject<HTMLVideoElement | null> }) => {
  const { slots } = useStore(board.state, ({ manifest }) => manifest);
  // Compared with the slots by identity below, so it has to be an object out of this same manifest
  // to be marked.
  const current = useStore(board.state, currentSlot);
  const show = (slot: ReelSlot) => {
    board.select(slot);
    // This is the slot's place in the finished reel, not the shot's place in its source. The ref
    // is null while no video is mounted.
    if (monitor.current) monitor.current.currentTime = startOf(slot);
  };
  return (
    <div className="reel-timeline">
      <h3>Timeline · 45 slots</h3>
      <div className="reel-slots">
        {slots.map((slot) => (
          <button
            key={slot.slot_id}
            type="button"
            aria-label={`Timeline slot ${slot.slot_id}`}
            aria-current={slot === current}
            onClick={() => show(slot)}
          >
            <ReelCandidatePoster candidate={slot.primary} compact />
            {slot.slot_id}
          </button>
        ))}
      </div>
      <Strip slots={slots} current={current} />
    </div>
  );
};

interface Props {
  manifest: ReelManifest;
  resultUrl: string;
}

/** The shots behind a finished reel, and what else would fit in their places. */
export const ReelBoard = ({ manifest, resultUrl }: Props) => {
  // Lasts as long as the manifest is the same object; another one, even with equal contents, makes
  // a new board.
  const board = useMemo(() => createReelBoard(manifest), [manifest]);
  const monitor = useRef<HTMLVideoElement>(null);
  const page = useRef<HTMLElement>(null);
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const way = undoRedoShortcut(event);
      // Other keys pass through with their usual effect; only undo and redo are kept from the
      // browser.
      if (!way) return;
      event.preventDefault();
      board.step(way);
    };
    // The section is looked up when it is asked for, not when the effect runs. React calls what
    // comes back as the cleanup before it listens for another board.
    return listenToKeys(() => page.current, press);
  }, [board]);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: a click on the board is none on its card
    <section
      ref={page}
      className="reel-board"
      aria-label="Reels board"
      onClick={(event) => event.stopPropagation()}
    >
      <Header board={board} />
      <div className="reel-edit">
        <Choices board={board} />
        <Timeline board={board} monitor={monitor} />
      </div>
      <div>
        <h3>Monitor · 9:16</h3>
        {/* biome-ignore lint/a11y/useMediaCaption: a wedding film has none */}
        <video ref={monitor} src={resultUrl} controls playsInline aria-label="Reel monitor" />
      </div>
    </section>
  );
};
